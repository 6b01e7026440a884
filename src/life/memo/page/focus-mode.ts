import type { Dispose } from '../../../base/data/shared/disposers';
import { byId, onClick } from '../../../base/dom/page/elements';
import { isComposing } from '../../../base/dom/page/keys';
import { watchPopup } from '../../../shell/ui/page/popups';

interface FocusedText {
  title: string;
  text: string;
  onInput: () => void;
  /** With the text as it stands now; null: nothing is to be taken over. */
  onClose: (text: string | null) => void;
  onSave: () => void;
}

let focused: FocusedText | null = null;
let forget: Dispose | undefined;

const area = (): HTMLTextAreaElement => byId('diary-focus-text', HTMLTextAreaElement)!;

/** The text being written in focus mode; null while it is closed. */
export function focusText(): string | null {
  return focused && area().value;
}

function showCount(): void {
  byId('diary-focus-count')!.textContent = `${area().value.length} 字`;
}

export function openFocusMode(text: FocusedText): void {
  focused = text;
  area().value = text.text;
  byId('diary-focus-date')!.textContent = text.title;
  showCount();
  const overlay = byId('diary-focus-overlay')!;
  overlay.classList.add('show');
  forget = watchPopup(overlay, () => closeFocusMode(true));
  area().focus();
}

function closeFocusMode(save: boolean): void {
  if (!focused) return;
  const { onClose } = focused;
  const text = save ? area().value : null;
  focused = null;
  forget?.();
  byId('diary-focus-overlay')!.classList.remove('show');
  onClose(text);
}

function saveDiary(): void {
  const onSave = focused?.onSave;
  closeFocusMode(true);
  onSave?.();
}

export function initFocusMode(): void {
  onClick('diary-focus-save', saveDiary);
  onClick('diary-focus-exit', () => closeFocusMode(true));
  area().addEventListener('drop', (event) => event.preventDefault());
  area().addEventListener('input', () => {
    showCount();
    focused?.onInput();
  });
  area().addEventListener('keydown', (event) => {
    if (isComposing(event)) return;
    if (event.key === 'Enter' && (event.ctrlKey || event.metaKey)) saveDiary();
    if (event.key !== 'Escape') return;
    // The page's own Escape would go on and close the editor that comes back.
    event.stopPropagation();
    closeFocusMode(true);
  });
}

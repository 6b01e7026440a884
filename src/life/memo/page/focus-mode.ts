import type { Dispose } from '../../../base/data/shared/disposers';
import { byId, onClick } from '../../../base/dom/page/elements';
import { isComposing } from '../../../base/dom/page/keys';
import { watchPopup } from '../../../shell/ui/page/popups';

/** Whoever opens it holds the text, and hears of each change at once. */
interface FocusedText {
  title: string;
  text: string;
  onInput: (text: string) => void;
  /** The user goes back to the editor. */
  onClose: () => void;
  onSave: () => void;
}

let focused: FocusedText | null = null;
let forget: Dispose | undefined;

const area = (): HTMLTextAreaElement => byId('diary-focus-text', HTMLTextAreaElement)!;

function showCount(): void {
  byId('diary-focus-count')!.textContent = `${area().value.length} 字`;
}

export const isFocusMode = (): boolean => focused !== null;

/** For a text that changes otherwise than by typing here. */
export function showFocusText(text: string): void {
  if (!focused || area().value === text) return;
  area().value = text;
  showCount();
}

export function openFocusMode(text: FocusedText): void {
  focused = text;
  area().value = text.text;
  byId('diary-focus-date')!.textContent = text.title;
  showCount();
  const overlay = byId('diary-focus-overlay')!;
  overlay.classList.add('show');
  forget = watchPopup(overlay, closeFocusMode);
  area().focus();
}

/** Without a way back to the editor: it shows something else by now. */
export function endFocusMode(): void {
  focused = null;
  forget?.();
  byId('diary-focus-overlay')!.classList.remove('show');
}

function closeFocusMode(): void {
  const onClose = focused?.onClose;
  endFocusMode();
  onClose?.();
}

function saveDiary(): void {
  const onSave = focused?.onSave;
  closeFocusMode();
  onSave?.();
}

export function initFocusMode(): void {
  onClick('diary-focus-save', saveDiary);
  onClick('diary-focus-exit', closeFocusMode);
  area().addEventListener('drop', (event) => event.preventDefault());
  area().addEventListener('input', () => {
    showCount();
    focused?.onInput(area().value);
  });
  area().addEventListener('keydown', (event) => {
    if (isComposing(event)) return;
    if (event.key === 'Enter' && (event.ctrlKey || event.metaKey)) saveDiary();
    if (event.key !== 'Escape') return;
    // The page's own Escape would go on and close the editor that comes back.
    event.stopPropagation();
    closeFocusMode();
  });
}

import { byId, onClick } from '../../../base/dom/page/elements';
import { clearedWhen } from '../../../base/dom/page/fields';
import { onEnter } from '../../../base/dom/page/keys';
import { keeping } from '../../../shell/store/page/keep';
import type { Autosave } from '../../../shell/ui/page/autosave';
import { Dialog } from '../../../shell/ui/page/dialog';
import { showToast } from '../../../shell/ui/page/toast';
import { DEFAULT_COLOR } from '../shared/colors';
import { readTitle, TITLE_PROMPT } from '../shared/texts';
import { askModel } from './ask-model';
import { unhideNote } from './folder-list';
import { paint } from './note-controls';
import { addStickyNote, getStickyNote, updateStickyNote } from './note-records';
import { keepUnsaved, unsavedNotes, watchUnsaved } from './unsaved-texts';

const TITLE_LIMIT_MS = 20_000;

/** The next time it offers what was typed. */
const dialog = new Dialog('sticky-quick-modal', { holdsText: () => false });
const input = (): HTMLTextAreaElement | null => byId('sticky-quick-input', HTMLTextAreaElement);

/** What stood in the field whenever the dialog was closed without saving, by Escape, a careless click or the end of the application. */
let unsaved = '';
let draft: Autosave | undefined;

/** With what stands in the field now. */
const allUnsaved = (): string => [unsaved, input()!.value].filter((text) => text.trim()).join('\n');

export function openQuickCapture(): void {
  const field = input();
  // A second press takes nothing from what is being typed.
  if (!field || (dialog.isOpen && !dialog.isLeaving)) return;
  unsaved = allUnsaved();
  byId('sticky-quick-recall')!.hidden = !unsaved;
  field.value = '';
  dialog.open(field);
}

function recall(): void {
  const field = input()!;
  field.value = allUnsaved();
  unsaved = '';
  byId('sticky-quick-recall')!.hidden = true;
  field.focus();
}

/** Empty when there is no model, or none that answers. */
async function titleFor(text: string): Promise<string> {
  const options = { systemPrompt: TITLE_PROMPT, temperature: 0.3, maxTokens: 200, timeoutMs: TITLE_LIMIT_MS };
  return askModel(text, options).then(readTitle, () => '');
}

/** The note is there at once, and gets its title when that comes. */
async function saveQuickCapture(): Promise<void> {
  const field = input()!;
  const text = field.value.trim();
  if (!text) return;
  // The field still holds what is a note from now on.
  draft?.cancel();
  const { answer: note, kept } = keeping(() => {
    keepUnsaved({ idea: unsaved });
    return addStickyNote('', text);
  });
  if (!(await clearedWhen(kept, [field]))) return;
  // Whoever types the next one already goes on with it.
  if (!field.value) dialog.close();
  unhideNote(note);
  showToast('已保存到便利贴', 'success');
  const title = await titleFor(text);
  if (title && getStickyNote(note.id)?.title === '') updateStickyNote(note.id, { title });
}

export function initQuickCapture(): void {
  paint(dialog.element.querySelector<HTMLElement>('.modal-content')!, DEFAULT_COLOR);
  unsaved = unsavedNotes().idea;
  draft = watchUnsaved([input()!], () => ({ idea: allUnsaved() }));
  onClick('sticky-quick-recall', recall);
  onClick('sticky-quick-save', () => void saveQuickCapture());
  onEnter(input()!, () => void saveQuickCapture());
}

import { byId, onClick } from '../../../base/dom/page/elements';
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

interface Idea {
  text: string;
  /** Once it is stored. */
  noteId?: string;
}

/** The idea whose title the model is making up. */
let waiting: Idea | null = null;
/** What stood in the field whenever the dialog was closed without saving, by Escape, a careless click or the end of the application. */
let unsaved = '';
let draft: Autosave | undefined;

/** With what stands in the field now. */
const allUnsaved = (): string => [unsaved, input()!.value].filter((text) => text.trim()).join('\n');

export function openQuickCapture(): void {
  const field = input();
  // A second press takes nothing from what is being typed.
  if (!field || (dialog.isOpen && !dialog.isLeaving)) return;
  if (waiting) void storeUntitled(waiting);
  else unsaved = allUnsaved();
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

/** False when the idea did not reach the disk. */
async function keep(title: string): Promise<boolean> {
  if (waiting === null) return true;
  const idea = waiting;
  waiting = null;
  const isWaitedFor = dialog.isOpen && !dialog.isLeaving;
  // The field still holds what is a note from now on.
  draft?.cancel();
  const { answer: note, kept } = keeping(() => {
    keepUnsaved({ idea: unsaved });
    return addStickyNote(title, idea.text);
  });
  idea.noteId = note.id;
  if (!(await kept)) return false;
  // Whoever hasn't waited is at something else, perhaps on the same board.
  if (isWaitedFor) unhideNote(note);
  return true;
}

/** Makes room for the next idea: this one is a note at once, and gets its title when that comes. */
async function storeUntitled({ text }: Idea): Promise<void> {
  setBusy(false);
  if (await keep('')) {
    showToast('已保存到便利贴', 'success');
    return;
  }
  unsaved = [unsaved, text].filter(Boolean).join('\n');
  byId('sticky-quick-recall')!.hidden = false;
  draft?.soon();
}

function giveTitle({ noteId = '' }: Idea, title: string): void {
  if (title && getStickyNote(noteId)?.title === '') updateStickyNote(noteId, { title });
}

/** Empty when there is no model, or none that answers. */
async function titleFor(text: string): Promise<string> {
  const options = { systemPrompt: TITLE_PROMPT, temperature: 0.3, maxTokens: 200, timeoutMs: TITLE_LIMIT_MS };
  return askModel(text, options).then(readTitle, () => '');
}

function setBusy(isBusy: boolean): void {
  const save = byId('sticky-quick-save', HTMLButtonElement);
  if (save) save.disabled = isBusy;
  // A disabled field would lose the focus, and Escape with it.
  if (isBusy) dialog.element.focus();
  input()!.disabled = isBusy;
  // The end of the save would empty the field, and what was taken back into it would be lost.
  byId('sticky-quick-recall', HTMLButtonElement)!.disabled = isBusy;
  byId('sticky-quick-hint')!.hidden = isBusy;
  byId('sticky-quick-waiting')!.hidden = !isBusy;
}

async function saveQuickCapture(): Promise<void> {
  const text = input()?.value.trim();
  if (!text || waiting !== null) return;
  const idea: Idea = { text };
  waiting = idea;
  setBusy(true);
  const title = await titleFor(text);
  if (waiting !== idea) {
    giveTitle(idea, title);
    return;
  }
  const isKept = await keep(title);
  input()!.value = isKept ? '' : text;
  setBusy(false);
  if (!isKept) {
    draft?.soon();
    return;
  }
  dialog.close();
  showToast('已保存到便利贴', 'success');
}

export function initQuickCapture(): void {
  paint(dialog.element.querySelector<HTMLElement>('.modal-content')!, DEFAULT_COLOR);
  unsaved = unsavedNotes().idea;
  draft = watchUnsaved([input()!], () => ({ idea: allUnsaved() }));
  onClick('sticky-quick-recall', recall);
  onClick('sticky-quick-save', () => void saveQuickCapture());
  onEnter(input()!, () => void saveQuickCapture());
  // Later than `beforeunload` nothing reaches the main process any more.
  window.addEventListener('beforeunload', () => void keep(''));
}

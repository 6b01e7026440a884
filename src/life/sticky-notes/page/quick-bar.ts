import { byId, onClick, setText } from '../../../base/dom/page/elements';
import { clearedWhen } from '../../../base/dom/page/fields';
import { onEnter } from '../../../base/dom/page/keys';
import { keeping } from '../../../shell/store/page/keep';
import type { Autosave } from '../../../shell/ui/page/autosave';
import { showToast } from '../../../shell/ui/page/toast';
import { draftPrompt, readDraft, strangeNumbers } from '../shared/texts';
import { askModel } from './ask-model';
import { chosenEntry, unhideNote } from './folder-list';
import { chosenColor, colorDots, fillFolders, onAiButton } from './note-controls';
import { addStickyNote } from './note-records';
import { keepUnsaved, unsavedNotes, watchUnsaved } from './unsaved-texts';

/** From this share of its limit on the counter warns. */
const NEARLY_FULL = 0.9;

const title = (): HTMLInputElement => byId('sticky-quick-title', HTMLInputElement)!;
const content = (): HTMLTextAreaElement => byId('sticky-quick-content', HTMLTextAreaElement)!;
const folder = (): HTMLSelectElement => byId('sticky-quick-folder', HTMLSelectElement)!;

/** Shows how much room is left. */
function countTitle(): void {
  const { length } = title().value;
  const max = title().maxLength;
  const counter = byId('sticky-quick-title-count')!;
  counter.textContent = `${length}/${max}，剩余 ${Math.max(0, max - length)} 字`;
  counter.classList.toggle('danger', length > NEARLY_FULL * max);
}

/** From then on it stays: without it the board would move up, and a second click on "添加" open the note that comes there. */
function showContent(): void {
  byId('sticky-quick-more')!.hidden = false;
}

function fill(name: string, text: string): void {
  title().value = name;
  content().value = text;
  countTitle();
}

function startNote(): void {
  title().focus();
}

/** For which entry of the folder list the folder was last chosen. */
let offered: string | undefined;

/** New notes go where the board is open, so that they show up there, or into the folder that the user picks for them. */
export function updateQuickFolderSelect(): void {
  const entry = chosenEntry();
  fillFolders(folder(), entry === offered ? folder().value : entry);
  offered = entry;
}

async function quickAdd(): Promise<void> {
  const name = title().value.trim();
  const text = content().value.trim();
  if (!name && !text) {
    startNote();
    return;
  }
  const color = chosenColor(byId('sticky-quick-colors')!);
  const { answer: note, kept } = keeping(() => {
    keepUnsaved({ title: '', content: '' });
    return addStickyNote(name || '未命名', text, color, folder().value);
  });
  const clear = (): void => {
    fill('', '');
    showOther(null);
    startNote();
  };
  if (!(await clearedWhen(kept, [title(), content()], clear))) return;
  unhideNote(note);
  showToast('便利贴已添加');
}

interface Version {
  name: string;
  text: string;
}

/** The user's own text beside the model's, or the other way round. */
let other: Version | null = null;

function showOther(version: Version | null): void {
  other = version;
  byId('sticky-quick-other')!.hidden = !version;
  setText('sticky-quick-other-text', version ? [version.name, version.text].filter(Boolean).join('\n') : '');
}

/** Puts a text into the fields. What stood there goes beside them, and is back by one press. */
function exchange({ name, text }: Version): void {
  const before = { name: title().value, text: content().value };
  showOther(before.name || before.text ? before : null);
  showContent();
  fill(name, text);
  startNote();
}

async function aiGenerate(): Promise<void> {
  const keywords = title().value.trim();
  const details = content().value.trim();
  if (!keywords) {
    startNote();
    showToast('请先在输入框中写下你的想法关键词', 'warning');
    return;
  }
  const draft = readDraft(await askModel(draftPrompt(keywords, details)), keywords);
  // Only what the user has typed is kept without their word.
  typed?.flush();
  exchange({ name: draft.title, text: draft.content });
  // Whoever has gone on to another page meanwhile hears where it is.
  const done = strangeNumbers(draft.content, `${keywords}\n${details}`) || 'AI 已生成，点击添加保存';
  showToast(title().checkVisibility() ? done : '便利贴写好了，在「想法便利贴」里等你添加');
}

/** A title is one short line: whatever else is pasted there goes whole into the text. */
function takeLongPaste(event: ClipboardEvent): void {
  const text = event.clipboardData?.getData('text/plain').trim() ?? '';
  const { value, maxLength, selectionStart, selectionEnd } = title();
  const room = maxLength - value.length + (selectionEnd ?? 0) - (selectionStart ?? 0);
  if (text.length <= room && !text.includes('\n')) return;
  event.preventDefault();
  showContent();
  content().value = [content().value, text].filter(Boolean).join('\n');
  content().dispatchEvent(new Event('input', { bubbles: true }));
  content().focus();
}

let typed: Autosave | undefined;

export function initQuickBar(): void {
  const sheet = byId('sticky-quick')!;
  colorDots(byId('sticky-quick-colors')!, sheet);
  const unsaved = unsavedNotes();
  fill(unsaved.title, unsaved.content);
  if (unsaved.content) showContent();
  typed = watchUnsaved([title(), content()], () => ({ title: title().value, content: content().value }));
  title().addEventListener('input', countTitle);
  title().addEventListener('paste', takeLongPaste);
  for (const event of ['input', 'focus']) title().addEventListener(event, showContent);
  onEnter(title(), () => void quickAdd());
  onClick('sticky-add-btn', () => void quickAdd());
  onClick('sticky-quick-swap', () => other && exchange(other));
  onClick('sticky-new-note', startNote);
  onAiButton('sticky-ai-btn', '生成中...', 'AI 生成失败', aiGenerate);
}

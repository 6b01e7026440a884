import { copyText } from '../../../base/dom/page/clipboard';
import { byId, onClick, setText } from '../../../base/dom/page/elements';
import { onEnter } from '../../../base/dom/page/keys';
import { tellDeleted } from '../../../shell/recycle/page/restore-latest';
import { bringBack } from '../../../shell/recycle/page/trash';
import { keeping } from '../../../shell/store/page/keep';
import type { StickyNote } from '../../../shell/store/shared/records';
import { Autosave } from '../../../shell/ui/page/autosave';
import { type CloseReason, Dialog } from '../../../shell/ui/page/dialog';
import { askToDiscard, showConfirm } from '../../../shell/ui/page/dialogs';
import { editsOf } from '../../../shell/ui/page/edits';
import { findFormDraft, keepFormDraft } from '../../../shell/ui/page/form-drafts';
import { CAME_BACK, JOINED } from '../../../shell/ui/page/record-form';
import { showToast } from '../../../shell/ui/page/toast';
import type { NoteFields } from '../shared/notes';
import { expandPrompt, formatTime, readExpansion, strangeNumbers } from '../shared/texts';
import { askModel } from './ask-model';
import { deleteStickyNote } from './board';
import { getFolderName } from './folder-records';
import { chooseColor, chosenColor, colorDots, fillFolders, onAiButton, paint } from './note-controls';
import { archiveStickyNote, getStickyNote, unarchiveStickyNote, updateStickyNote } from './note-records';

/** Of which both versions stay when two have written them. */
const TEXTS = { title: 'line', content: 'text' } as const;

interface Form {
  /** The note as it was last seen: it may be changed or deleted elsewhere. */
  note: StickyNote;
  filled: NoteFields;
  /** The user's own content, while a model's text stands in its place: that one is stored by "保存" alone. */
  own: string | null;
  /** Whether the disk has taken what was saved last. */
  kept: Promise<boolean>;
}

interface OpenNote {
  id: string;
  /** Null while the note is only looked at. */
  form: Form | null;
}

/** Stays until the dialog has left the screen, whoever closes it. */
let open: OpenNote | null = null;
const autosave = new Autosave(saveForm, { pause: 800 });
let onClosed: () => void = () => {};

const dialog = new Dialog('sticky-detail-modal', {
  close: leave,
  onClosed: closed,
  holdsText: () => hasWorkedOn(open?.form),
  onLoss: takeOwnText,
});
const sheet = (): HTMLElement => dialog.element.querySelector<HTMLElement>('.modal-content')!;
const title = (): HTMLInputElement => byId('sticky-detail-title', HTMLInputElement)!;
const content = (): HTMLTextAreaElement => byId('sticky-detail-content', HTMLTextAreaElement)!;
const folder = (): HTMLSelectElement => byId('sticky-detail-folder', HTMLSelectElement)!;
const colors = (): HTMLElement => byId('sticky-detail-colors')!;

export const isDetailOpen = (): boolean => open !== null;

function showMode(mode: 'view' | 'edit'): void {
  for (const part of dialog.element.querySelectorAll<HTMLElement>('[data-mode]'))
    part.hidden = part.dataset.mode !== mode;
  setText('sticky-detail-heading', mode === 'view' ? '便利贴详情' : '编辑便利贴');
}

function fillFrame({ color, archived, createdAt, updatedAt }: StickyNote): void {
  paint(sheet(), color);
  setText('sticky-detail-times', `创建于 ${formatTime(createdAt)} · 更新于 ${formatTime(updatedAt)}`);
  setText('sticky-archive-btn', archived ? '取消归档' : '归档');
}

function showNote(note: StickyNote): void {
  open = { id: note.id, form: null };
  fillFrame(note);
  setText('sticky-view-title', note.title || '无标题');
  setText('sticky-view-folder', getFolderName(note.folderId));
  setText('sticky-view-content', note.content || '（无内容）');
  showMode('view');
}

export function openStickyDetail(id: string): void {
  if (!getStickyNote(id)) return;
  saveForm();
  showNote(getStickyNote(id)!);
  dialog.open(byId('sticky-edit-btn'));
}

function enterEditMode(): void {
  const note = open && getStickyNote(open.id);
  if (!note) return;
  fillFrame(note);
  title().value = note.title ?? '';
  content().value = note.content;
  chooseColor(colors(), note.color);
  fillFolders(folder(), note.folderId);
  open = { id: note.id, form: { note, filled: readForm(), own: null, kept: Promise.resolve(true) } };
  const draft = findFormDraft(DRAFT, note.id)?.typed.content;
  if (typeof draft === 'string') {
    open.form!.own = note.content;
    suggested = '';
    content().value = draft;
  }
  showOwnText();
  showMode('edit');
  content().focus();
}

const readForm = (): NoteFields => ({
  title: title().value.trim(),
  content: content().value.trim(),
  color: chosenColor(colors()),
  folderId: folder().value || null,
});

/** Names what was made of a model's text and isn't saved yet. */
const DRAFT = 'sticky-detail-modal';
let suggested = '';

/** Whether the user has written something into a model's text. */
const hasWorkedOn = (form?: Form | null): boolean =>
  typeof form?.own === 'string' && ![form.own, suggested].includes(content().value);

/** Beside the model's text, as long as that stands in its place. */
function showOwnText(): void {
  const own = open?.form?.own;
  byId('sticky-detail-own')!.hidden = !own;
  setText('sticky-detail-own-text', own ?? '');
}

function takeOwnText(): void {
  if (!open?.form || open.form.own === null) return;
  content().value = open.form.own;
  endSuggestion();
}

function endSuggestion(): void {
  if (!open?.form) return;
  open.form.own = null;
  keepFormDraft(DRAFT, open.id);
  showOwnText();
}

function onInput(): void {
  if (open?.form?.own === content().value) endSuggestion();
  autosave.soon();
}

/** Into the note that the form was filled from, whichever is open by now. */
function saveForm(): Promise<boolean> {
  autosave.cancel();
  if (!open?.form) return Promise.resolve(true);
  const { id, form } = open;
  if (hasWorkedOn(form)) keepFormDraft(DRAFT, id, { typed: { content: content().value }, seen: {} });
  const typed = { ...readForm(), ...(form.own !== null && { content: form.own.trim() }) };
  const now = getStickyNote(id);
  const { changes, isJoined } = editsOf({ filled: form.filled, seen: form.note }, typed, now ?? form.note, TEXTS);
  // What has been saved by itself a moment ago may still be on its way to the disk.
  if (Object.keys(changes).length === 0) return form.kept;
  const { answer, kept } = keeping(() => {
    if (!now) bringBack('stickynote', form.note);
    return updateStickyNote(id, changes);
  });
  const before = { ...form };
  if (answer) form.note = answer;
  form.filled = { ...typed, ...changes };
  form.kept = kept;
  if (isJoined) showJoined(form.filled);
  void kept.then((isKept) => {
    if (!isKept) {
      Object.assign(form, before);
      editAgain(id, typed);
    } else if (isJoined || !now) showToast(isJoined ? JOINED : CAME_BACK, 'info');
  });
  return kept;
}

/** Who goes on typing has both versions before them. */
function showJoined(joined: NoteFields): void {
  for (const [field, text] of [[title(), joined.title] as const, [content(), joined.content] as const]) {
    if (field.value.trim() === text) continue;
    const { selectionStart, selectionEnd } = field;
    field.value = text;
    field.setSelectionRange(selectionStart, selectionEnd);
  }
}

/** What could not be written is in the form again, unless it is there still. */
function editAgain(id: string, typed: NoteFields): void {
  if (!open || dialog.isLeaving) openStickyDetail(id);
  if (open?.id !== id || open.form) return;
  enterEditMode();
  title().value = typed.title;
  content().value = typed.content;
  chooseColor(colors(), typed.color);
  folder().value = typed.folderId ?? '';
}

/** What is typed later no longer counts. */
function endForm(): void {
  saveForm();
  if (open) open.form = null;
}

/** Shows the note as it is stored now; closes when it has been deleted elsewhere. */
function showAgain(): void {
  const note = open && getStickyNote(open.id);
  if (!note) {
    close();
    return;
  }
  showNote(note);
  byId('sticky-edit-btn')!.focus();
}

function backToView(): Promise<boolean> {
  const kept = saveForm();
  showAgain();
  return kept;
}

async function saveAndShow(): Promise<void> {
  const kept = backToView();
  if (open && !open.form && (await kept)) showToast('便利贴已更新');
}

async function saveByWord(): Promise<void> {
  endSuggestion();
  await saveAndShow();
}

function close(): void {
  endForm();
  dialog.close();
}

/** Escape and the closing button lead from the form back to the note. */
function leave(reason: CloseReason): void {
  if (open?.form && (reason === 'escape' || reason === 'button')) {
    void backToView();
    return;
  }
  if (open?.form && reason === 'click') void saveAndShow();
  close();
}

/** However the dialog was closed: by its buttons, by a click or a wheel turn outside, or by another page. */
function closed(): void {
  endForm();
  open = null;
  onClosed();
}

async function deleteNote(): Promise<void> {
  const id = open?.id;
  if (!id || !(await showConfirm('确定要删除这张便利贴吗？', '删除便利贴'))) return;
  close();
  if (await deleteStickyNote(id)) tellDeleted('便利贴已删除');
}

async function copyNote(): Promise<void> {
  const note = open && getStickyNote(open.id);
  if (!note) return;
  const text = [note.title?.trim(), note.content.trim()].filter(Boolean).join('\n');
  if (!text) showToast('便利贴内容为空', 'warning');
  else if (await copyText(text)) showToast('便利贴已复制，去粘贴吧');
  else showToast('复制失败，请手动选中复制', 'error');
}

async function toggleArchive(): Promise<void> {
  if (dialog.holdsText) {
    if (!(await askToDiscard())) return;
    dialog.forget();
  }
  void saveForm();
  const note = open && getStickyNote(open.id);
  if (!note) return;
  const { kept } = keeping(() => (note.archived ? unarchiveStickyNote(note.id) : archiveStickyNote(note.id)));
  showAgain();
  if (await kept) showToast(note.archived ? '已取消归档' : '已归档');
}

/** So that Ctrl+Z brings the earlier text back; setting the value would not let it. */
function replaceText(field: HTMLTextAreaElement, text: string): void {
  const focused = document.activeElement as HTMLElement | null;
  field.focus();
  field.select();
  if (!document.execCommand('insertText', false, text)) field.value = text;
  focused?.focus();
}

async function aiExpand(): Promise<void> {
  saveForm();
  // The button that was pressed can't hold the focus while it is busy.
  content().focus();
  const id = open?.id;
  const note = id && getStickyNote(id);
  if (!note) return;
  const before = content().value;
  const isEdited = (): boolean => open?.id === id && !!open?.form;
  const text = readExpansion(await askModel(expandPrompt(note.title, note.content)));
  const isChanged = isEdited() && content().value !== before;
  if (isChanged && !(await showConfirm('你刚才又改了内容，要用 AI 扩展的内容替换吗？', '替换确认'))) return;
  if (!isEdited()) {
    showToast('便利贴已经不在编辑了，AI 扩展的内容没有写入', 'info');
    return;
  }
  const { form } = open!;
  form!.own ??= content().value;
  suggested = text;
  replaceText(content(), text);
  autosave.cancel();
  showOwnText();
  showToast(strangeNumbers(text, `${note.title}\n${form!.own}`) || 'AI 已扩展，点击保存更新');
}

/** `whenClosed` runs once the dialog has left the screen. */
export function initDetailModal(whenClosed: () => void): void {
  onClosed = whenClosed;
  colorDots(colors(), sheet());
  for (const field of [title(), content()]) field.addEventListener('input', onInput);
  onEnter(title(), () => void saveByWord());
  onClick('sticky-edit-btn', enterEditMode);
  onClick('sticky-save-btn', saveByWord);
  onClick('sticky-detail-back', () => replaceText(content(), open?.form?.own ?? content().value));
  onClick('sticky-delete-btn', () => void deleteNote());
  onClick('sticky-archive-btn', toggleArchive);
  onClick('sticky-copy-btn', () => void copyNote());
  onAiButton('sticky-expand-btn', '展开中...', 'AI 展开失败', aiExpand);
  // Later than `beforeunload` nothing reaches the main process any more.
  window.addEventListener('beforeunload', () => open?.form && saveForm());
}

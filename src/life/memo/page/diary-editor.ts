import { isDay, localDateStr, monthDay, parseDay, weekdayOf } from '../../../base/data/shared/dates';
import { shiftDay } from '../../../base/data/shared/days';
import { byId, onClick } from '../../../base/dom/page/elements';
import { readPlainText, writePlainText } from '../../../base/dom/page/plain-text';
import { holdsUnread } from '../../../base/dom/page/read-fields';
import { keeping } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import type { Day, DiaryRecord } from '../../../shell/store/shared/records';
import { Autosave } from '../../../shell/ui/page/autosave';
import { Dialog } from '../../../shell/ui/page/dialog';
import { showConfirm } from '../../../shell/ui/page/dialogs';
import { CAME_BACK } from '../../../shell/ui/page/record-form';
import { showToast } from '../../../shell/ui/page/toast';
import { type DraftPlace, originalOf } from '../shared/drafts';
import { findDraft, findUnfinished, keepDraft } from './diary-drafts';
import { getUserDiaries, saveDiary } from './diary-records';
import { caretToEnd, initToolbar } from './diary-toolbar';
import { endFocusMode, initFocusMode, isFocusMode, openFocusMode, showFocusText } from './focus-mode';

/** A draft of one line is quickly written again, and goes without a question. */
const LINE_LENGTH = 40;

/** What the text in the editor belongs to: a new diary of a day, or a written one that is being changed. */
let place: DraftPlace = { date: '', diaryId: null };
/** The day under which the text will be saved: a written diary can move to another one. */
let chosenDate: Day = '';
/** What the written diary held when its text came into the editor. Another device may change it meanwhile. */
let original = '';
/** The stored text as it stands in the editor: as long as nobody has typed, it is the same. Null: a draft stands there. */
let untouched: string | null = null;
/** A text that a model has written, and nobody has changed yet: it is saved, but never kept as a draft. */
let suggested: string | null = null;
/** What the user had written before a model's text took its place. */
let ownText: string | undefined;
/** What the day held already when the user's words came to it: they go on to another day without that. Null: they stay. */
let heldByDay: string | null = '';
/** Flushed before the text makes room for another. */
const autosave = new Autosave(() => void storeDraft(), { pause: 2000 });
let onDateShown: (date: Day) => void = () => {};
let onAdded: (diary: Pick<DiaryRecord, 'date' | 'content'>) => void = () => {};

/** Holds the text that is being written, also in focus mode. */
const area = (): HTMLElement => byId('diary-text')!;
/** What was typed stays as a draft. */
const dialog = new Dialog('diary-edit-modal', { holdsText: () => false });

export const editorPlace = (): DraftPlace => place;
export const editorDate = (): Day => chosenDate;

export const editorText = (): string => readPlainText(area());

/** Also in focus mode. */
export const isEditorOpen = (): boolean => (dialog.isOpen && !dialog.isLeaving) || isFocusMode();

function showText(text: string): void {
  writePlainText(area(), text);
  showFocusText(text);
  showCount();
}

export function showEditorStatus(text: string): void {
  byId('diary-draft-status')!.textContent = text;
}

function showCount(): void {
  const { length } = editorText();
  byId('diary-count')!.textContent = `${length} 字`;
  area().classList.toggle('empty', length === 0);
}

async function storeDraft(): Promise<void> {
  const text = editorText();
  if (text === suggested) return;
  const typedAt = place;
  const movedTo = chosenDate === place.date ? undefined : chosenDate;
  const isChanged = text !== untouched || movedTo !== undefined;
  const isKept = await keepDraft(typedAt, isChanged ? text : '', { original, ownText, movedTo });
  if (!isKept) showEditorStatus('⚠️ 草稿保存失败（本地存储已满），请尽快点「保存日记」正式保存');
  else if (typedAt === place && !autosave.isPending && editorText() === text)
    showEditorStatus(`草稿已保存 · ${new Date().toLocaleTimeString('zh-CN', { hour12: false })}`);
}

/** Puts a model's text in the place of the user's, which stays as a draft until that one is saved, and comes back by a button. */
export function suggestText(text: string): void {
  autosave.flush();
  const before = editorText();
  if (before !== suggested && before !== untouched) ownText = before;
  suggested = text;
  showText(text);
  byId('diary-draft-discard')!.hidden = false;
  byId('diary-draft-other')!.hidden = true;
}

function onInput(): void {
  showCount();
  showEditorStatus('正在输入...');
  byId('diary-draft-discard')!.hidden = ownText === undefined;
  byId('diary-draft-other')!.hidden = true;
  autosave.soon();
}

const editedDiary = (): DiaryRecord | undefined => getUserDiaries().find((diary) => diary.id === place.diaryId);

/** The text of the only diary written about a day. */
function textOfDay(date: Day): string {
  const ofDay = getUserDiaries().filter((diary) => diary.date === date);
  return ofDay.length === 1 ? ofDay[0]!.content : '';
}

function chooseDate(date: Day): void {
  chosenDate = date;
  const day = parseDay(date)!;
  byId<HTMLInputElement>('diary-date')!.value = date;
  byId('diary-date-label')!.textContent = `${day.getFullYear()}年${monthDay(day)}`;
  byId('diary-weekday')!.textContent = weekdayOf(day);
  onDateShown(date);
}

/** Shows the draft of the editor's place, else what is stored there. */
function fill(stored: string): void {
  const draft = findDraft(place);
  original = draft ? originalOf(draft, stored, editedDiary()?.updatedAt) : stored;
  suggested = null;
  ownText = draft?.ownText;
  showText(draft?.text ?? stored);
  untouched = draft && draft.text !== draft.original ? null : editorText();
  const isChanged = place.diaryId !== null && original !== stored;
  const note = isChanged ? ' · 这篇日记后来在别处改过，保存时两份都会留下' : '';
  showEditorStatus(draft ? `已恢复草稿${note}` : '');
  byId('diary-draft-discard')!.hidden = !draft;
  offerUnfinished();
}

/** Who went on after midnight, or was kept from it, finds the text of the other day from here. */
function offerUnfinished(): void {
  const unfinished = place.diaryId || editorText() ? undefined : findUnfinished(place.date);
  const button = byId('diary-draft-other', HTMLButtonElement)!;
  button.hidden = !unfinished;
  if (!unfinished) return;
  button.textContent = `${monthDay(parseDay(unfinished.date)!)}还有一篇没写完，接着写`;
  button.onclick = () => {
    showNew(unfinished.date);
    area().focus();
    caretToEnd(area());
  };
}

/** Shows the text of another place: its draft, else what is stored. The typed text is kept as a draft first. */
function showPlace(next: DraftPlace, stored: () => string): void {
  autosave.flush();
  // It is never stored, and meant for the one text.
  area().style.textAlign = '';
  place = next;
  fill(stored());
  heldByDay = original ? null : '';
  chooseDate(findDraft(place)?.movedTo ?? place.date);
}

/** As long as nothing is typed, the editor follows what another device or the chat makes of the diary. */
function followDiary(): void {
  const content = editedDiary()?.content;
  if (content !== undefined && content !== original && editorText() === untouched) fill(content);
}

const showNew = (date: Day): void => showPlace({ date, diaryId: null }, () => textOfDay(date));

/** What the user writes, whatever day they choose for it. */
function ownWords(): string {
  const text = editorText();
  const isOwn = heldByDay !== null && suggested === null && ownText === undefined && text.startsWith(heldByDay);
  return isOwn ? text.slice(heldByDay!.length).trim() : '';
}

/** The user's words go along, behind what the other day holds. Whoever has written nothing looks at the days. */
function moveNew(date: Day): void {
  const words = ownWords();
  if (words) {
    autosave.cancel();
    void keepDraft(place, heldByDay === original ? '' : heldByDay!, { original });
  }
  showNew(date);
  const held = editorText();
  heldByDay = held && !words ? null : held;
  if (!words) return;
  showText(held ? `${held}\n\n${words}` : words);
  onInput();
  autosave.flush();
}

/** A written diary takes its text along: saved with that of another day, it would lose its own. */
function showDay(date: Day): void {
  if (!parseDay(date) || date === chosenDate) return;
  if (place.diaryId) {
    chooseDate(date);
    autosave.soon();
  } else moveNew(date);
}

function step(days: number): void {
  showDay(shiftDay(chosenDate, days));
}

async function discardDraft(): Promise<void> {
  const text = editorText().trim();
  const isLong = text.length > LINE_LENGTH || text.includes('\n');
  const question = `这份草稿有 ${text.length} 字，放弃后就找不回来了。确定放弃吗？`;
  if (isLong && !(await showConfirm(question, '放弃草稿'))) return;
  autosave.cancel();
  void keepDraft(place, ownText ?? '', { original });
  showPlace(place, () => editedDiary()?.content ?? '');
  area().focus();
  caretToEnd(area());
}

/** Null: a new one. */
export function openDiaryEditModal(diary: DiaryRecord | null): void {
  endFocusMode();
  byId('diary-edit-title')!.textContent = diary ? '编辑日记' : '写日记';
  byId('diary-save-btn')!.textContent = diary ? '更新日记' : '保存日记';
  const date = diary && isDay(diary.date) ? diary.date : localDateStr();
  showPlace({ date, diaryId: diary?.id ?? null }, () => diary?.content ?? '');
  showModal();
}

/** Brings the editor back to what it has shown once. */
export function reopenEditor({ date, diaryId }: DraftPlace): void {
  openDiaryEditModal(getUserDiaries().find(({ id }) => id === diaryId) ?? null);
  if (!place.diaryId && date !== place.date) showNew(date);
}

function showModal(): void {
  dialog.open(area());
  caretToEnd(area());
}

/** The diary that is being changed: also that of the day with whose text a new one began, when it has only been added to. */
function meantDiary(text: string): DiaryRecord | undefined {
  if (place.diaryId) return editedDiary();
  const isAddedTo = original.trim() !== '' && text.includes(original.trim());
  return isAddedTo
    ? getUserDiaries().find(({ date, content }) => date === place.date && content === original)
    : undefined;
}

/**
 * Of what two devices have written both stays: a text whose diary has been changed elsewhere meanwhile becomes one of its
 * own. Where only the day was chosen anew, the diary keeps its newest text, and where it wasn't, its newest day. Null:
 * nothing was changed.
 */
function saveText(text: string): { isTaken: boolean; notice: string } | null {
  const { id: diaryId = place.diaryId, date: day, content: written } = meantDiary(text) ?? {};
  const isUntouched = text === untouched;
  const hasMoved = chosenDate !== place.date;
  if (diaryId && isUntouched && (!hasMoved || day === undefined)) return null;
  const content = written !== undefined && isUntouched ? written : text;
  const isApart = written !== undefined && written !== original && written !== content;
  const date = hasMoved || !isDay(day) ? chosenDate : day;
  const isTaken = saveDiary(date, content, isApart ? null : diaryId);
  if (isTaken && !diaryId) onAdded({ date, content });
  if (isApart) return { isTaken, notice: '这篇日记在别处也改过，两份都留下了' };
  if (!diaryId) return { isTaken, notice: '日记保存成功' };
  return { isTaken, notice: written === undefined ? CAME_BACK : '日记已更新' };
}

/** While one is under way, a second press would store the diary twice. */
let saving = false;

async function save(): Promise<void> {
  if (saving) return;
  const saved = place;
  const date = chosenDate;
  const text = editorText();
  if (!date || !text.trim()) {
    showToast('请填写日期和内容', 'warning');
    return;
  }
  if (holdsUnread(byId('diary-date'))) return;
  const panel = dialog.element.querySelector<HTMLElement>('.modal-content')!;
  saving = true;
  panel.inert = true;
  const { answer, kept } = keeping(() => saveText(text));
  const isStored = !answer || (answer.isTaken && (await kept));
  panel.inert = false;
  saving = false;
  if (!isStored) {
    void keepDraft(saved, text, { original, ownText, movedTo: date });
    area().focus();
    return;
  }
  void keepDraft(saved, '');
  if (answer) showToast(answer.notice);
  if (place !== saved) return;
  autosave.cancel();
  dialog.close();
  showPlace({ date, diaryId: null }, () => '');
}

function focusOn(): void {
  const title = byId('diary-date-label')!.textContent ?? '';
  const onText = (text: string): void => {
    writePlainText(area(), text);
    onInput();
  };
  const onClose = (): void => {
    showModal();
    autosave.flush();
  };
  dialog.close();
  openFocusMode({ title, text: editorText(), onInput: onText, onClose, onSave: () => void save() });
}

export function initDiaryEditor(whenDateShown: typeof onDateShown, whenAdded = onAdded): void {
  onDateShown = whenDateShown;
  onAdded = whenAdded;
  chosenDate = localDateStr();
  place = { date: chosenDate, diaryId: null };
  initToolbar(area());
  initFocusMode();
  area().addEventListener('input', onInput);
  const dateField = byId<HTMLInputElement>('diary-date')!;
  dateField.addEventListener('change', () => showDay(dateField.value));
  Store.on('diaries', followDiary);
  onClick('diary-new-btn', () => openDiaryEditModal(null));
  onClick('diary-day-before', () => step(-1));
  onClick('diary-day-after', () => step(1));
  onClick('diary-draft-discard', () => void discardDraft());
  onClick('diary-focus-btn', focusOn);
  onClick('diary-save-btn', () => void save());
}

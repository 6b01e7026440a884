/*
 * Draws the list of folders and fixed entries for the sticky notes, and handles choosing, naming,
 * pinning and deleting in it. Two module variables carry the state: `chosen` is the entry picked
 * last, `named` the row that is a text field at the moment. renderSidebar draws the list anew from
 * these and the stored records, so a change of state shows only after the next render. Naming runs
 * from startNaming through a key or a blur to endNaming, and giveName saves the result.
 */
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { byId } from '../../../base/dom/page/elements';
import { endsTyping } from '../../../base/dom/page/keys';
import { keeping } from '../../../shell/store/page/keep';
import type { StickyNote } from '../../../shell/store/shared/records';
import { showConfirm } from '../../../shell/ui/page/dialogs';
import { showItemMenu } from '../../../shell/ui/page/item-menu';
import { nameInRow } from '../../../shell/ui/page/name-in-row';
import { inOrder } from '../shared/folders';
import { ALL, ARCHIVED, notesIn, WITHOUT_FOLDER } from '../shared/notes';
import { addFolder, deleteFolder, getFolderName, getFolders, pinFolderToTop, renameFolder } from './folder-records';
import { getStickyNotes } from './note-records';

/** A click that takes the focus from a name field still finds everything in its place. */
const LEAVE_MS = 150;
const NEW = 'new';

interface Entry {
  id: string;
  name: string;
  icon: string;
  isFolder?: boolean;
}

/**
 * May still name a folder that is gone, so read it through chosenEntry. As the id is kept, a
 * folder that comes back with the same id is the chosen one again.
 */
let chosen = ALL;
/** The folder whose name is being typed, or `NEW`. */
let named: string | null = null;
let onChoice: () => void = () => {};

/** The entry whose notes the board shows. A folder that is gone would leave an empty board. */
export function chosenEntry(): string {
  const entries = [WITHOUT_FOLDER, ARCHIVED, ...getFolders().map(({ id }) => id)];
  return entries.includes(chosen) ? chosen : ALL;
}

const list = (): HTMLElement => byId('sticky-folder-list')!;

export function renderSidebar(): void {
  const notes = getStickyNotes();
  const folders = inOrder(getFolders()).map(({ id, name }) => ({ id, name, icon: '#i-folder', isFolder: true }));
  const entries: Entry[] = [
    { id: ALL, name: '全部', icon: '#i-sticky-notes' },
    { id: WITHOUT_FOLDER, name: '未分类', icon: '#i-inbox' },
    ...folders,
    { id: ARCHIVED, name: '已归档', icon: '#i-archive' },
  ];
  render(
    html`${repeat(
      entries,
      ({ id }) => id,
      (entry) => row(entry, notes),
    )}${named === NEW ? html`<li class="sticky-entry">${nameField('')}</li>` : nothing}`,
    list(),
  );
}

function row({ id, name, icon, isFolder }: Entry, notes: StickyNote[]): TemplateResult {
  // A row that is being named carries neither `data-id` nor `data-folder`, so clicks and the
  // folder menu pass it by.
  if (id === named) return html`<li class="sticky-entry">${nameField(name)}</li>`;
  return html`<li class="sticky-entry" data-id=${id} data-folder=${isFolder ? id : nothing} draggable=${!!isFolder}>
    <button class="side-item ${id === chosenEntry() ? 'active' : ''}" type="button" aria-current=${id === chosenEntry()} title=${isFolder ? name : nothing}>
      <svg class="icon"><use href=${icon}></use></svg>
      <span class="grow">${name}</span>
      <span class="count">${notesIn(notes, getFolders(), id).length}</span>
    </button>
    ${isFolder ? html`<button class="sticky-rename" type="button" title="重命名" aria-label=${nameInRow('重命名', name)}>✎</button>` : nothing}
  </li>`;
}

const nameField = (name: string): TemplateResult =>
  html`<input
    class="input"
    type="text"
    placeholder="文件夹名称"
    aria-label="文件夹名称"
    value=${name}
    @keydown=${onNameKey}
    @blur=${leaveName}
  />`;

function startNaming(entry: string, typed?: string): void {
  // A field that is open starts over.
  named = null;
  // This render takes an open field out of the page. Without it, naming the same entry again would
  // reuse the input with whatever was typed in it, and a timer pending from leaveName would find
  // it still connected and end the new naming.
  renderSidebar();
  named = entry;
  renderSidebar();
  const field = list().querySelector('input')!;
  field.value = typed ?? field.value;
  field.focus();
  field.select();
}

/** Puts the name back in the place of its field, with the new text when it is `taken`. */
function endNaming({ value }: HTMLInputElement, taken: boolean): void {
  const entry = named;
  const name = value.trim();
  named = null;
  // giveName runs up to its `await` before it returns, so the render below already shows the new
  // name. `named` must be null by then, because giveName reads it later to see whether another
  // naming has begun.
  if (entry && name && taken) void giveName(entry, name);
  renderSidebar();
}

async function giveName(entry: string, name: string): Promise<void> {
  const { kept } = keeping(() => {
    if (entry === NEW) addFolder(name);
    else if (name !== getFolderName(entry)) renameFolder(entry, name);
  });
  // After a failed save the field opens again with the typed text, unless another one has been
  // opened meanwhile.
  if (!(await kept) && named === null) startNaming(entry, name);
}

function onNameKey(event: KeyboardEvent): void {
  if (!endsTyping(event)) return;
  event.preventDefault();
  // Read before endNaming clears it. The button is looked up afterwards, because the row only gets
  // one back with that render.
  const entry = named;
  endNaming(event.currentTarget as HTMLInputElement, event.key === 'Enter');
  const button = entry && entry !== NEW ? entryElement(entry)?.querySelector('button') : byId('sticky-new-folder');
  button?.focus();
}

function leaveName(event: Event): void {
  const field = event.currentTarget as HTMLInputElement;
  // Leaving a rename takes the text, but leaving the field of a new folder drops it. Once a key
  // has ended the naming, the field is out of the page and the timer does nothing.
  setTimeout(() => field.isConnected && endNaming(field, named !== NEW), LEAVE_MS);
}

const entryElement = (id: string): HTMLElement | undefined =>
  [...list().querySelectorAll<HTMLElement>('.sticky-entry')].find((element) => element.dataset.id === id);

async function askToDelete(id: string): Promise<void> {
  const question = `删除文件夹「${getFolderName(id)}」？便利贴将归入未分类`;
  if (!(await showConfirm(question, '删除文件夹'))) return;
  deleteFolder(id);
}

function choose(entry: string): void {
  chosen = entry;
  onChoice();
}

/** Leads to an entry that shows what was just added. */
export function unhideNote(note: StickyNote): void {
  // With folder A shown, a new note in folder B leads to B, and one without a folder leads to
  // `ALL`.
  if (notesIn([note], getFolders(), chosenEntry()).length === 0) choose(note.folderId ?? ALL);
}

function onClick(event: MouseEvent): void {
  const target = event.target as Element;
  const id = target.closest<HTMLElement>('.sticky-entry')?.dataset.id;
  if (!id) return;
  if (target.closest('.sticky-rename')) startNaming(id);
  else choose(id);
}

function showFolderMenu(event: MouseEvent): void {
  const id = (event.target as Element).closest<HTMLElement>('.sticky-entry')?.dataset.folder;
  if (!id) return;
  showItemMenu(event, [
    { label: '重命名', icon: '#i-pencil', act: () => startNaming(id) },
    { label: '置顶', icon: '#i-arrow-up-to-line', act: () => pinFolderToTop(id) },
    { label: '删除', icon: '#i-trash-2', danger: true, act: () => void askToDelete(id) },
  ]);
}

/** `chosenHere` runs when another entry is chosen. */
export function initFolderList(chosenHere: () => void): void {
  onChoice = chosenHere;
  list().addEventListener('click', onClick);
  list().addEventListener('contextmenu', showFolderMenu);
  byId('sticky-new-folder')!.addEventListener('click', () => startNaming(NEW));
  // The name field pushes the button away: the second click of a double click lands beside it, and would end the naming.
  list().parentElement!.addEventListener('mousedown', (event) => {
    // `detail` counts clicks in quick succession. Cancelling the mousedown keeps the focus where
    // it is, so no blur follows; inputs are spared so that a double click can still select a word.
    if (event.detail > 1 && !(event.target instanceof HTMLInputElement)) event.preventDefault();
  });
}

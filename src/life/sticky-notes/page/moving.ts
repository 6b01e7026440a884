/*
 * Lets notes be dragged from the board onto the entries of the folder list, and folders onto each
 * other to reorder them. A dragstart stores the id under a type that tells the two apart; taker
 * decides on each dragover and again on the drop whether the entry accepts it. The card menu
 * reaches the same moveNote without dragging. The listeners sit on the containers, so they go on
 * working when rows and cards are drawn anew.
 */
import { byId } from '../../../base/dom/page/elements';
import { type MenuEntry, showItemMenu } from '../../../shell/ui/page/item-menu';
import { inOrder } from '../shared/folders';
import { ALL, ARCHIVED, WITHOUT_FOLDER } from '../shared/notes';
import { getFolders, reorderFolder } from './folder-records';
import { archiveStickyNote, getStickyNote, unarchiveStickyNote, updateStickyNote } from './note-records';

/** Notes travel as plain text, folders as this. Both carry their id. */
const FOLDER_TYPE = 'application/x-sticky-folder';

const entryAt = ({ target }: Event): HTMLElement | null => (target as Element).closest<HTMLElement>('.sticky-entry');

function moveNote(noteId: string, entry: string): void {
  if (entry === ARCHIVED) archiveStickyNote(noteId);
  else if (entry !== ALL) updateStickyNote(noteId, { folderId: entry === WITHOUT_FOLDER ? null : entry });
}

/** The entry under the pointer, when it takes what is dragged. */
function taker(event: DragEvent): HTMLElement | null {
  const entry = entryAt(event);
  // During a dragover the browser reveals only the types of the data, not the data itself, so the
  // type alone must tell a folder from a note. The browser lowercases types, so `FOLDER_TYPE` has
  // to be lowercase to be found.
  const isFolder = event.dataTransfer?.types.includes(FOLDER_TYPE);
  // A folder can land only on another folder's row, a note on any entry with an id except `ALL`.
  const takes = isFolder ? entry?.dataset.folder : entry?.dataset.id && entry.dataset.id !== ALL;
  return takes ? entry : null;
}

function drop(event: DragEvent): void {
  const target = taker(event)?.dataset.id;
  if (!target) return;
  event.preventDefault();
  // Readable now that this is the drop. It comes back empty when a note is dragged, which leads to
  // moveNote.
  const folder = event.dataTransfer!.getData(FOLDER_TYPE);
  if (folder) reorderFolder(folder, target);
  else moveNote(event.dataTransfer!.getData('text/plain'), target);
}

function markTaker(entry: HTMLElement | null): void {
  for (const marked of document.querySelectorAll('.sticky-entry.drop-here')) marked.classList.remove('drop-here');
  entry?.classList.add('drop-here');
}

/** What dragging does, for the keyboard: the menu key opens it on a card. */
function showPlaces(event: MouseEvent): void {
  const id = (event.target as Element).closest<HTMLElement>('.sticky-note-card')?.dataset.id;
  const note = id && getStickyNote(id);
  if (!note) return;
  if (note.archived) {
    showItemMenu(event, [{ label: '取消归档', icon: '#i-archive-restore', act: () => unarchiveStickyNote(note.id) }]);
    return;
  }
  const to = (entry: string, label: string, icon: string): MenuEntry => {
    return { label, icon, act: () => moveNote(note.id, entry) };
  };
  // Offers only places where the note is not yet. With folders A and B, a note in A gets B, no
  // folder and the archive; a note without a folder gets A, B and the archive.
  const folders = inOrder(getFolders()).filter((folder) => folder.id !== note.folderId);
  showItemMenu(event, [
    ...folders.map((folder) => to(folder.id, `移到「${folder.name}」`, '#i-folder')),
    ...(note.folderId ? [to(WITHOUT_FOLDER, '移到未分类', '#i-inbox')] : []),
    to(ARCHIVED, '归档', '#i-archive'),
  ]);
}

export function initMoving(): void {
  const board = byId('sticky-board')!;
  const folders = byId('sticky-folder-list')!;
  board.addEventListener('dragstart', (event) => {
    const card = (event.target as Element).closest<HTMLElement>('.sticky-note-card');
    if (!card) return;
    event.dataTransfer!.setData('text/plain', card.dataset.id!);
    card.classList.add('dragging');
  });
  board.addEventListener('contextmenu', showPlaces);
  board.addEventListener('dragend', ({ target }) => (target as Element).classList.remove('dragging'));
  folders.addEventListener('dragstart', (event) => {
    const id = entryAt(event)?.dataset.folder;
    if (id) event.dataTransfer!.setData(FOLDER_TYPE, id);
  });
  folders.addEventListener('dragover', (event) => {
    const entry = taker(event);
    // Cancelling the dragover is what allows a drop here; without it the browser would refuse the
    // entry.
    if (entry) event.preventDefault();
    markTaker(entry);
  });
  // A dragleave also bubbles up when the pointer passes between children of one row. The next
  // dragover then sets the mark again.
  for (const event of ['dragleave', 'drop', 'dragend']) folders.addEventListener(event, () => markTaker(null));
  folders.addEventListener('drop', drop);
  // A note let go over a field would leave its id there.
  byId('sticky-quick')!.addEventListener('dragover', (event) => {
    // Only cards get this class, so text dragged in from elsewhere can still be dropped into the
    // field.
    if (!board.querySelector('.dragging')) return;
    event.preventDefault();
    event.dataTransfer!.dropEffect = 'none';
  });
}

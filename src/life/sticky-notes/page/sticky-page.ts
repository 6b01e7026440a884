import { byId } from '../../../base/dom/page/elements';
import { Store } from '../../../shell/store/page/store';
import { keepFresh } from '../../../shell/ui/page/pages';
import { notesIn } from '../shared/notes';
import { drawBoard } from './board';
import { initDetailModal, isDetailOpen, openStickyDetail } from './detail-modal';
import { chosenEntry, initFolderList, renderSidebar } from './folder-list';
import { getFolders } from './folder-records';
import { initMoving } from './moving';
import { getStickyNotes, migrateNotes } from './note-records';
import { initQuickBar, updateQuickFolderSelect } from './quick-bar';

let started = false;
/** The board stands still behind an open note, and catches up once. */
let isLate = false;

/** Board and folder list. `silent`: new cards are there at once. */
export function renderBoard({ silent = false }: { silent?: boolean } = {}): void {
  renderSidebar();
  isLate = isDetailOpen();
  if (!isLate) drawBoard(notesIn(getStickyNotes(), getFolders(), chosenEntry()), silent);
}

/** The cards name their folders, too. */
function showFolders(): void {
  renderBoard();
  updateQuickFolderSelect();
}

/** The router calls it whenever the page is entered. */
export function initStickyNotesModule(): void {
  migrateNotes();
  showFolders();
  if (started) return;
  started = true;
  Store.on('stickynotes', () => renderBoard());
  Store.on('stickyFolders', showFolders);
}

/** Before the data are there: binds controls, reads nothing. */
export function bindStickyPage(): void {
  initQuickBar();
  initMoving();
  initDetailModal(() => isLate && renderBoard({ silent: true }));
  initFolderList(showFolders);
  keepFresh('stickynotes', () => renderBoard({ silent: true }));
  byId('sticky-board')!.addEventListener('click', ({ target }) => {
    const card = (target as Element).closest<HTMLElement>('.sticky-note-card');
    if (card) openStickyDetail(card.dataset.id!);
  });
}

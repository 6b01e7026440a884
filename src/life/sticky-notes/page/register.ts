import { publish } from '../../../shell/modules/page/modules';
import { deleteStickyNote } from './board';
import { openStickyDetail } from './detail-modal';
import { renderSidebar } from './folder-list';
import { addStickyNote, getStickyNotes } from './note-records';
import { closeQuickCapture, initQuickCapture, openQuickCapture, saveQuickCapture } from './quick-capture';
import { bindStickyPage, initStickyNotesModule, renderBoard } from './sticky-page';

export function registerStickyNotes(): void {
  publish('getStickyNotes', getStickyNotes);
  publish('addStickyNote', addStickyNote);
  publish('deleteStickyNote', deleteStickyNote);
  publish('openStickyDetail', openStickyDetail);
  publish('initStickyNotesModule', initStickyNotesModule);
  publish('renderBoard', renderBoard);
  publish('renderSidebar', renderSidebar);
  publish('openQuickCapture', openQuickCapture);
  publish('closeQuickCapture', closeQuickCapture);
  publish('saveQuickCapture', saveQuickCapture);
  initQuickCapture();
  bindStickyPage();
}

/*
 * Sets up the sticky notes page once its code is loaded: publishes what other modules call, binds
 * the controls and registers the route. Binding comes before `registerPage`, so that the controls
 * are ready when `enter` first draws the board.
 */
import { byId } from '../../../base/dom/page/elements';
import { publish } from '../../../shell/modules/page/modules';
import { focusLater } from '../../../shell/ui/page/outside';
import { registerPage } from '../../../shell/ui/page/pages';
import { deleteStickyNote } from './board';
import { openStickyDetail } from './detail-modal';
import { renderSidebar } from './folder-list';
import { initQuickCapture, openQuickCapture } from './quick-capture';
import { bindStickyPage, initStickyNotesModule, renderBoard } from './sticky-page';

export function registerNotesPage(): void {
  publish('deleteStickyNote', deleteStickyNote);
  publish('openStickyDetail', openStickyDetail);
  publish('renderBoard', renderBoard);
  publish('renderSidebar', renderSidebar);
  publish('openQuickCapture', openQuickCapture);
  initQuickCapture();
  bindStickyPage();
  registerPage({
    route: 'stickynotes',
    enter: initStickyNotesModule,
    newRecord: () => focusLater(() => byId('sticky-quick-title')),
    deleteFocused(focused) {
      const id = focused.closest<HTMLElement>('.sticky-note-card')?.dataset.id;
      // Focus outside a card, or on one without an id, deletes nothing.
      if (id) deleteStickyNote(id);
    },
  });
}

import { byId } from '../../../base/dom/page/elements';
import { publish } from '../../../shell/modules/page/modules';
import { focusLater } from '../../../shell/ui/page/outside';
import { registerPage } from '../../../shell/ui/page/pages';
import { registerShortcut } from '../../../shell/ui/page/shortcuts';
import { deleteStickyNote } from './board';
import { openStickyDetail } from './detail-modal';
import { renderSidebar } from './folder-list';
import { addStickyNote, getStickyNotes } from './note-records';
import { initQuickCapture, openQuickCapture } from './quick-capture';
import { bindStickyPage, initStickyNotesModule, renderBoard } from './sticky-page';

export function registerStickyNotes(): void {
  publish('getStickyNotes', getStickyNotes);
  publish('addStickyNote', addStickyNote);
  publish('deleteStickyNote', deleteStickyNote);
  publish('openStickyDetail', openStickyDetail);
  publish('renderBoard', renderBoard);
  publish('renderSidebar', renderSidebar);
  initQuickCapture();
  bindStickyPage();
  registerShortcut({ key: 'n', shift: true, typing: true, act: openQuickCapture });
  registerPage({
    route: 'stickynotes',
    section: 'stickynotes-module',
    enter: initStickyNotesModule,
    newRecord: () => focusLater(() => byId('sticky-quick-title')),
    deleteFocused(focused) {
      const id = focused.closest<HTMLElement>('.sticky-note-card')?.dataset.id;
      if (id) deleteStickyNote(id);
    },
  });
}

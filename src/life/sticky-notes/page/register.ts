/*
 * Makes sticky notes known to the shell while the code of their page waits behind a dynamic
 * import. The record functions are published at once, since they need no page.
 */
import { registerLater } from '../../../shell/modules/page/later';
import { modules, publish } from '../../../shell/modules/page/modules';
import { registerWayBack } from '../../../shell/recycle/page/trash';
import { registerPage } from '../../../shell/ui/page/pages';
import { registerShortcut } from '../../../shell/ui/page/shortcuts';
import { deleteFolder, restoredFolder } from './folder-records';
import { addStickyNote, getStickyNotes, removeNote, updateStickyNote } from './note-records';

export function registerStickyNotes(): void {
  publish('getStickyNotes', getStickyNotes);
  publish('addStickyNote', addStickyNote);
  publish('updateStickyNote', updateStickyNote);
  publish('removeNote', removeNote);
  publish('deleteFolder', deleteFolder);
  registerWayBack('stickyFolder', restoredFolder);
  registerLater({
    name: '便利贴',
    // `registerNotesPage` publishes the five names listed below; a name added here must be
    // published there as well.
    load: () => import('./notes-page').then(({ registerNotesPage }) => registerNotesPage()),
    entries: ['deleteStickyNote', 'renderBoard', 'renderSidebar'],
    opens: ['openStickyDetail', 'openQuickCapture'],
  });
  registerPage({ route: 'stickynotes', section: 'stickynotes-module', later: '便利贴' });
  // Without a published `openQuickCapture` the key does nothing.
  registerShortcut({ key: 'n', shift: true, typing: true, act: () => modules.openQuickCapture?.() });
}

/*
 * Tells the type checker which sticky-note functions can be called through `modules`. The imports
 * are types only and load no code, and `Pick` takes each signature from its source.
 */
import type * as board from './board';
import type * as detail from './detail-modal';
import type * as folders from './folder-list';
import type * as folderRecords from './folder-records';
import type * as notes from './note-records';
import type * as capture from './quick-capture';
import type * as page from './sticky-page';

/**
 * Merges into the existing interface; it publishes nothing at run time.
 */
declare module '../../../shell/modules/page/modules' {
  interface Modules
    extends Pick<typeof notes, 'getStickyNotes' | 'addStickyNote' | 'updateStickyNote' | 'removeNote'>,
      Pick<typeof folderRecords, 'deleteFolder'>,
      Pick<typeof board, 'deleteStickyNote'>,
      Pick<typeof detail, 'openStickyDetail'>,
      Pick<typeof page, 'renderBoard'>,
      Pick<typeof folders, 'renderSidebar'>,
      Pick<typeof capture, 'openQuickCapture'> {}
}

/*
 * Adds four functions of the bin to `Modules`, with types taken from the implementations, so the
 * two cannot drift apart.
 */
import type * as dialog from './dialog';
import type * as latest from './restore-latest';
import type * as trash from './trash';

declare module '../../modules/page/modules' {
  interface Modules
    extends Pick<typeof trash, 'moveToTrash'>,
      Pick<typeof dialog, 'openTrashModal' | 'initTrashModal'>,
      Pick<typeof latest, 'restoreLatestFromTrash'> {}
}

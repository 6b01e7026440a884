/*
 * Publishes the bin's functions, binds its controls at once, and leaves the cleaning until the
 * store is ready.
 */
import { onClick } from '../../../base/dom/page/elements';
import { publish } from '../../modules/page/modules';
import { runStep } from '../../modules/page/steps';
import { Store } from '../../store/page/store';
import { onNewDay } from '../../ui/page/new-day';
import { initTrashModal, openTrashModal } from './dialog';
import { restoreLatestFromTrash } from './restore-latest';
import { cleanExpiredTrash } from './trash';

export function registerTrash(): void {
  publish('openTrashModal', openTrashModal);
  publish('initTrashModal', initTrashModal);
  publish('restoreLatestFromTrash', restoreLatestFromTrash);
  initTrashModal();
  onClick('navbar-trash-btn', openTrashModal);
  document.addEventListener('store-ready', () =>
    runStep('回收站清理', async () => {
      // The cleaning works on the loaded bin, so this comes first. If it fails, `runStep` logs it
      // and no cleaning is set up for new days either.
      await Store.read('trash');
      cleanExpiredTrash();
      onNewDay(cleanExpiredTrash);
    }),
  );
}

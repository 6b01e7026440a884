import { keeping } from '../../store/page/keep';
import { Store } from '../../store/page/store';
import { refreshPage } from '../../ui/page/pages';
import { showToast } from '../../ui/page/toast';
import { trashType } from '../shared/types';
import { getTrash, restoreFromTrash } from './trash';

/** Puts a record back and shows it where it belongs. */
export async function restoreRecord(id: string, name = ''): Promise<void> {
  const { answer, kept } = keeping(() => restoreFromTrash(id));
  if (!answer) return showToast('恢复失败', 'error');
  if (!(await kept)) return;
  showToast(`已恢复${name}`, 'success');
  refreshPage();
}

/** Puts back what was deleted last. */
export async function restoreLatestFromTrash(): Promise<void> {
  // The bin is read after the start.
  await Store.read('trash');
  const [latest] = getTrash();
  if (latest) await restoreRecord(latest.id, trashType(latest.type).name);
  else showToast('回收站为空', 'info');
}

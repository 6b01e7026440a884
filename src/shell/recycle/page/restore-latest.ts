import type { Dispose } from '../../../base/data/shared/disposers';
import { keeping } from '../../store/page/keep';
import { Store } from '../../store/page/store';
import type { Ms } from '../../store/shared/records';
import { Motion } from '../../ui/page/motion/motion';
import { refreshPage } from '../../ui/page/pages';
import { showToast } from '../../ui/page/toast';
import { trashType } from '../shared/types';
import { deletedTogether, getTrash, restoreFromTrash } from './trash';

const WITH_WAY_BACK_S = 8;

/** Of the latest deletion: it goes once that is taken back in another way. */
let latestNotice: { id: string; close: Dispose } | undefined;

/** Puts records back and shows them where they belong. */
async function restoreRecords(ids: readonly string[], name: string): Promise<void> {
  const { answer: restored, kept } = keeping(() => ids.filter(restoreFromTrash));
  if (restored.length === 0) return showToast('恢复失败', 'error');
  if (!(await kept)) return;
  if (latestNotice && restored.includes(latestNotice.id)) latestNotice.close();
  showToast(`已恢复${restored.length > 1 ? ` ${restored.length} 个` : ''}${name}`, 'success');
  refreshPage();
}

export const restoreRecord = (id: string, name = ''): Promise<void> => restoreRecords([id], name);

/** What one press has deleted comes back by one press. */
const restoreDeleted = (id: string): Promise<void> => {
  const together = deletedTogether(id);
  return restoreRecords(
    together.map((entry) => entry.id),
    together[0] ? trashType(together[0].type).name : '',
  );
};

/** Says that something was deleted, right after that, with the way back. */
export function tellDeleted(text: string): void {
  const [latest] = getTrash();
  const action = latest && { label: '撤销', act: () => restoreDeleted(latest.id) };
  const close = Motion.toast('info', text, WITH_WAY_BACK_S, action);
  latestNotice = latest && { id: latest.id, close };
}

const changes: { at: Ms; takeBack: () => boolean }[] = [];

/** For a small change that goes back like a deletion does. `takeBack`: false when it is no longer there. */
export function rememberChange(takeBack: () => boolean): void {
  changes.push({ at: Date.now(), takeBack });
}

/** Takes back what came last: a deletion, or a change that was remembered. */
export async function restoreLatestFromTrash(): Promise<void> {
  // The bin is read after the start.
  await Store.read('trash');
  const [latest] = getTrash();
  while (changes.length > 0 && changes.at(-1)!.at >= (latest?.deletedAt ?? 0)) if (changes.pop()!.takeBack()) return;
  if (latest) await restoreDeleted(latest.id);
  else showToast('回收站为空', 'info');
}

import { bridge } from '../../bridge/page/bridge';
import { keeping } from '../../store/page/keep';
import { refreshPage } from '../../ui/page/pages';
import { showToast } from '../../ui/page/toast';
import { isUnderway } from '../../ui/page/underway';
import { getTrash, restoreFromTrash } from './trash';
import { trashType } from './types';

const holdsText = (field: HTMLInputElement | HTMLTextAreaElement): boolean =>
  !!field.value.trim() && field.checkVisibility();

/** Reloading would cut off a running agent task, or what features name, and lose what stands in a form. */
async function isBusy(): Promise<boolean> {
  const fields = document.querySelectorAll<HTMLInputElement | HTMLTextAreaElement>('input[type="text"], textarea');
  if (isUnderway() || [...fields].some(holdsText)) return true;
  try {
    return (await bridge?.ipc.invoke('agent-is-running'))?.running ?? false;
  } catch {
    return false;
  }
}

let restoring = false;

/** Puts back what was deleted last, and shows it everywhere by starting the page anew. */
export async function restoreLatestFromTrash(): Promise<void> {
  if (restoring) return;
  const latest = getTrash()[0];
  if (!latest) return showToast('回收站为空', 'info');
  restoring = true;
  const { answer, kept } = keeping(() => restoreFromTrash(latest.id));
  if (!answer) showToast('恢复失败', 'error');
  else if (await kept) {
    showToast(`已恢复${trashType(latest.type).name}`, 'success');
    // The page that is leaving restores nothing more: it would be cut off halfway.
    if (!(await isBusy())) return location.reload();
    refreshPage();
  }
  restoring = false;
}

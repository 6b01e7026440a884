import { bridge } from '../../bridge/page/bridge';
import type { PageBridge } from '../../bridge/shared/page-bridge';
import { keyNames } from '../../store/page/key-names';
import { detachStore } from '../../store/page/store';
import { showAlert } from '../../ui/page/dialogs';
import { showToast } from '../../ui/page/toast';

export interface Replacement {
  name: '恢复' | '导入' | '清空';
  /** Gives the keys that failed. */
  replace: (ipc: PageBridge['ipc']) => Promise<string[]>;
  /** Shown when the copy of the old data could not be written: then nothing changes. */
  refusal: string;
  success: string;
  /** Time to read the notice before the page starts anew. */
  pauseMs: number;
}

let isReplacing = false;

/** Replaces all data of the user. The old ones are kept in a backup of their own first. */
export async function replaceData({ name, replace, refusal, success, pauseMs }: Replacement): Promise<void> {
  if (!bridge) return showToast('仅桌面端可用', 'warning');
  if (isReplacing) return;
  isReplacing = true;
  try {
    await bridge.ipc.invoke('save-backup-file', 'safety');
  } catch (error) {
    isReplacing = false;
    console.error(`${name}前备份失败:`, error);
    return showToast(refusal, 'error');
  }
  detachStore();
  const failed = await replace(bridge.ipc).catch((error) => {
    console.error(`${name}失败:`, error);
    return null;
  });
  if (failed?.length === 0) showToast(success, 'success');
  else
    await showAlert(
      `${failed ? `「${keyNames(failed)}」` : '数据'}没能${name}。原来的数据已经存成「安全副本」，可以在自动备份记录里恢复。`,
      `${name}没有全部完成`,
    );
  setTimeout(() => location.reload(), failed?.length === 0 ? pauseMs : 0);
}

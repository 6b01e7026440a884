import { errorMessage } from '../../../base/data/shared/objects';
import { pause } from '../../../base/data/shared/timers';
import { bridge, closeBridge } from '../../bridge/page/bridge';
import type { PageBridge } from '../../bridge/shared/page-bridge';
import type { Refusal } from '../../bridge/shared/types';
import { keyNames } from '../../store/page/key-names';
import { detachStore } from '../../store/page/store';
import { diskReason } from '../../store/shared/disk-reason';
import type { DataReplacement } from '../../store/shared/records';
import { showAlert } from '../../ui/page/dialogs';
import { showToast } from '../../ui/page/toast';

/** Said before other data take the place of all that tasks work on. */
export const ENDS_WORK = '正在进行的任务会先停下来。';

/** By then the pages have heard of an end, and written what they keep of it. */
const STORED_MS = 500;

export interface Replacement {
  name: DataReplacement['name'];
  /** Tasks go on, since the data that they work on stay. */
  keepsWork?: true;
  /** `copy` names the backup with the data from before. */
  replace: (ipc: PageBridge['ipc'], copy: string) => Promise<Refusal | null>;
  /** Shown when the copy of the old data could not be written: then nothing changes. */
  refusal: string;
  success: string;
  /** Time to read the notice before the page starts anew. */
  pauseMs: number;
}

function refusalText(name: Replacement['name'], { what, reason, othersReplaced }: Refusal): string {
  const others = othersReplaced ? `其他数据都已${name}。` : '所有数据都和原来一样，没有变动。';
  return `${what.length > 0 ? `「${keyNames(what)}」` : '数据'}没能${name}：${diskReason(reason)}。${others}`;
}

let isReplacing = false;
let isWorkOver = false;

/** Nothing new begins on data that are about to go. What waits is taken up by the page that starts anew. */
export const isWorkEnded = (): boolean => isWorkOver;

const safetyCopy = async ({ ipc }: PageBridge): Promise<string> =>
  (await ipc.invoke('save-backup-file', 'safety')).name;

/** Ends what runs. A second copy then holds also what the pages have stored of it; without room for one, the first stays. */
async function copyOfEnd(page: PageBridge, first: string): Promise<string> {
  isWorkOver = true;
  const hadWork = await page.ipc.invoke('end-work').catch(() => false);
  if (!hadWork) return first;
  await pause(STORED_MS);
  return safetyCopy(page).catch(() => first);
}

/** Replaces all data of the user. The old ones are kept in a backup of their own first. */
export async function replaceData(replacement: Replacement): Promise<void> {
  const { name, replace, refusal, success, pauseMs, keepsWork } = replacement;
  if (!bridge) return showToast('仅桌面端可用', 'warning');
  if (isReplacing) return;
  isReplacing = true;
  let copy: string;
  try {
    copy = await safetyCopy(bridge);
  } catch (error) {
    isReplacing = false;
    console.error(`${name}前备份失败:`, error);
    return showToast(`${refusal}（${diskReason(error)}）`, 'error');
  }
  if (!keepsWork) copy = await copyOfEnd(bridge, copy);
  detachStore();
  const replaced = replace(bridge.ipc, copy);
  closeBridge();
  const refused = await replaced.catch(
    (error): Refusal => ({ what: [], reason: errorMessage(error), othersReplaced: false }),
  );
  if (refused) await showAlert(refusalText(name, refused), `${name}没有${refused.othersReplaced ? '全部' : ''}完成`);
  else showToast(success, 'success');
  setTimeout(() => location.reload(), refused ? 0 : pauseMs);
}

/** Tells, once, that the application ended while it replaced the data, and what became of them. */
export async function tellTakenBack(): Promise<void> {
  const takenBack = await bridge?.ipc.invoke('tell-taken-back');
  if (!takenBack) return;
  const { name, isWhole } = takenBack;
  if (isWhole) showToast(`上次${name}没有完成，已退回${name}前的数据`, 'warning', 10_000);
  else
    await showAlert(
      `${name}到一半时Lorwen关掉了，${name}前的数据也没能全部放回来。它们都在「安全副本」里，可以在自动备份记录里恢复。`,
      `上次${name}没有完成`,
    );
}

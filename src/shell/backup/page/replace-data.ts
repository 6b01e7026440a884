import { errorMessage, isRecord, type JsonRecord } from '../../../base/data/shared/objects';
import { bridge } from '../../bridge/page/bridge';
import { keyNames } from '../../store/page/key-names';
import { detachStore, Store } from '../../store/page/store';
import { userDataKeys } from '../../store/shared/snapshot';
import { showAlert } from '../../ui/page/dialogs';
import { showToast } from '../../ui/page/toast';
import { buildExportPayload } from './snapshot';

export interface Replacement {
  /** The new data; keys of the user's that it lacks are deleted. */
  data: JsonRecord;
  name: '恢复' | '导入' | '清空';
  /** Shown when the copy of the old data could not be written: then nothing changes. */
  refusal: string;
  success: string;
  /** Time to read the notice before the page starts anew. */
  pauseMs: number;
}

/** Replaces all data of the user. The old ones are kept in a backup of their own first. */
export async function replaceData({ data, name, refusal, success, pauseMs }: Replacement): Promise<void> {
  try {
    await bridge?.ipc.invoke('save-backup-file', JSON.stringify(await buildExportPayload('_backupDate')), 'safety');
  } catch (error) {
    console.error(`${name}前备份失败:`, error);
    return showToast(refusal, 'error');
  }
  detachStore();
  const failed = await write(data);
  if (failed.length === 0) showToast(success, 'success');
  else
    await showAlert(
      `「${keyNames(failed)}」没能${name}。原来的数据已经存成「安全副本」，可以在自动备份记录里恢复。`,
      `${name}没有全部完成`,
    );
  setTimeout(() => location.reload(), failed.length === 0 ? pauseMs : 0);
}

/** Writes first and deletes last, so that whatever interrupts it leaves old or new data, never none. Gives the keys that failed. */
async function write(data: JsonRecord): Promise<string[]> {
  if (!bridge) return [];
  const { ipc } = bridge;
  const keys = userDataKeys(Store.load('agentSessions'), data.agentSessions);
  const attempt = async (key: string, act: () => Promise<unknown>): Promise<string[]> => {
    try {
      await act();
      return [];
    } catch (error) {
      console.error('[Store] 数据替换失败:', key, errorMessage(error));
      return [key];
    }
  };
  const isNew = (key: string): boolean => Object.hasOwn(data, key);
  const save = (key: string) => ({
    page: 'replacement',
    save: 1,
    changes: [{ key, change: { to: data[key] }, knownFailure: 1 }],
  });
  const writes = keys.filter(isNew).map((key) => attempt(key, () => ipc.invoke('store-save', save(key))));
  const failed = (await Promise.all(writes)).flat();
  if (failed.length > 0) return failed;
  const old = keys.filter((key) => !isNew(key));
  return (await Promise.all(old.map((key) => attempt(key, () => ipc.invoke('store-delete', key))))).flat();
}

/** The user's data in a text; null when it is damaged or holds none. */
export function readUserData(text: string): JsonRecord | null {
  try {
    const data: unknown = JSON.parse(text);
    return isRecord(data) && userDataKeys().some((key) => Object.hasOwn(data, key)) ? data : null;
  } catch {
    return null;
  }
}

import { errorMessage } from '../../../base/data/shared/objects';
import { isStoreKey, keyInfo, MIGRATE_KEYS } from '../shared/keys';

/** Page-local mark of an interrupted take-over. */
const UNFINISHED = 'lorwenMigrationUnfinished';

/** Main-owned files and the display mode are written before there is anything of the user's. */
const isUsersData = (key: string): boolean => isStoreKey(key) && key !== 'appMode' && !keyInfo(key).writer;

/**
 * Takes over what earlier editions kept in the page's own storage, when the data folder holds nothing of the user's yet
 * or an earlier take-over was interrupted. `take` caches a value and writes it. False: there was nothing to take over.
 */
export async function migrateEarlierData(
  files: string[],
  take: (key: string, value: unknown) => Promise<unknown>,
): Promise<boolean> {
  if (files.some(isUsersData) && !localStorage.getItem(UNFINISHED)) return false;
  const pending = MIGRATE_KEYS.filter((key) => localStorage.getItem(key) !== null);
  if (pending.length > 0) localStorage.setItem(UNFINISHED, '1');

  const migrate = async (key: string): Promise<boolean> => {
    try {
      // A file that is there has been taken over before, and may have grown since.
      if (!files.includes(key) || !isUsersData(key)) await take(key, parseOrText(localStorage.getItem(key)!));
      localStorage.removeItem(key);
      return true;
    } catch (error) {
      console.warn('[Store] 迁移 key 失败:', key, errorMessage(error));
      return false;
    }
  };
  const moved = await Promise.all(pending.map(migrate));
  if (moved.every(Boolean)) localStorage.removeItem(UNFINISHED);
  if (moved.length > 0) console.info(`[Store] 已迁移 ${moved.filter(Boolean).length} 项旧数据`);
  return moved.length > 0;
}

/** Earlier editions wrote some texts without JSON encoding. */
function parseOrText(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}

import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { isPathInside, isValidStoreKey } from '../../../base/files/main/paths';
import type { Bridge } from '../../bridge/main/bridge';
import type { FileEntry } from '../../bridge/shared/types';
import type { Host } from '../../host/main/host';
import type { Log } from '../../log/main/log';
import { isAvailable } from './storage-cipher';
import type { StoreFiles } from './store-files';

/** The page has better things to do while it starts. */
const PREPARE_DELAY_MS = 1000;

/** What the store's channels need of the running application. */
interface StoreContext {
  readonly host: Host;
  readonly userData: string;
  readonly log: Log;
  readonly bridge: Bridge;
  readonly store: StoreFiles;
}

/** The pages' way to the data files. */
export function registerStore(context: StoreContext): void {
  const { bridge, store, log, userData, host } = context;
  const ahead = store.readAhead(host.session.prepareValue);

  bridge.handle('store-save', (save) => store.save(save));
  bridge.handle('store-read', (key) => store.readForPage(key));
  store.updates.add((update) => bridge.broadcast('store-external-update', update));
  bridge.handle('store-load', (key, extra) => {
    if (key === '__list-files__') return listFolder(extra?.dirPath, userData);
    if (!isValidStoreKey(key)) return null;
    try {
      return store.readFromDisk(key);
    } catch (error) {
      log.error('[Store] store-load 解析失败:', { key, error });
      return undefined;
    }
  });
  bridge.handle('store-load-all', async () => {
    await ahead;
    setTimeout(() => store.prepareChanges(), PREPARE_DELAY_MS).unref();
    return { ...store.loadAll(), usesKeyFile: !isAvailable(host.cipher) };
  });
}

/** A folder below the user-data folder; nothing of any other. */
function listFolder(folder: unknown, userData: string): FileEntry[] {
  if (typeof folder !== 'string' || !isPathInside(folder, userData) || isPathInside(userData, folder)) return [];
  try {
    return readdirSync(folder, { withFileTypes: true })
      .filter(({ name }) => !name.startsWith('.'))
      .map((entry) => ({ name: entry.name, isDirectory: entry.isDirectory(), path: join(folder, entry.name) }))
      .sort((a, b) => Number(b.isDirectory) - Number(a.isDirectory) || a.name.localeCompare(b.name));
  } catch {
    return [];
  }
}

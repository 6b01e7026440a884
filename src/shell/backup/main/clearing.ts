import { mkdirSync, readdirSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { errorMessage } from '../../../base/data/shared/objects';
import { moveFileSync } from '../../../base/files/main/atomic';
import type { MainContext } from '../../start/main/context';

/** Of the user-data folder, whoever clears all data: what isn't named here goes. The store clears `data` key by key. */
const STAYS = [
  'data',
  'storage.key',
  'logs', // emptied
  'skills',
  'bgm',
  'unfinished', // empty but for what is being written
];
/** What restoring a backup needs, while there are any. */
const STAYS_WITH_BACKUPS = [
  'backups',
  '.agent-snapshots',
  'workmode-assets',
  'security/rules.json',
  'security/tool-control.json',
  'security/sensitive-rules.json',
];
/** Keys of the store: how the application looks, and which release has introduced itself. */
export const KEYS_THAT_STAY: readonly string[] = ['appMode', 'appTheme', 'changelogReadVersion'];

/** What is being cleared. A start finds it when the application ended meanwhile. */
const ASIDE = '.cleared';

/** What could not be cleared, with the reason. */
export interface Left {
  names: string[];
  reason: string;
}

/** Makes the place for what is cleared, before anything changes. */
export function placeAside({ userData }: Pick<MainContext, 'userData'>): string {
  const aside = join(userData, ASIDE, String(Date.now()));
  mkdirSync(aside, { recursive: true });
  return aside;
}

/** Moves all that is to go out of sight at once, so that nobody reads or continues it. `removeCleared` deletes it. */
export function clearFiles({ host, store, userData }: MainContext, aside: string, withBackups: boolean): Left {
  const left: Left = { names: [], reason: '' };
  const attempt = (name: string, clear: () => void): void => {
    try {
      clear();
    } catch (error) {
      left.names.push(name);
      left.reason = errorMessage(error);
    }
  };
  const clear = (folder: string, stays: readonly string[]): void => {
    for (const name of readdirSync(join(userData, folder))) {
      const path = folder ? `${folder}/${name}` : name;
      if (stays.includes(path)) continue;
      if (stays.some((other) => other.startsWith(`${path}/`))) clear(path, stays);
      else attempt(path, () => moveFileSync(join(userData, path), join(aside, path.replaceAll('/', ' '))));
    }
  };
  clear('', [ASIDE, ...STAYS, ...host.app.browserFiles, ...(withBackups ? [] : STAYS_WITH_BACKUPS)]);
  if (withBackups) attempt('data', () => store.removeStrangers());
  return left;
}

export const removeCleared = ({ userData }: Pick<MainContext, 'userData'>): Promise<void> =>
  rm(join(userData, ASIDE), { recursive: true, force: true, maxRetries: 5 });

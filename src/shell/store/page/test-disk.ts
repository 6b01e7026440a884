import { apply } from '../shared/changes';
import { partsOfKey } from '../shared/keys';
import type { PageSave, StoreUpdate } from '../shared/updates';

/**
 * A main process that keeps what the Store saves, for the tests of record functions. The bare import comes first, since
 * whatever imports the Store looks for the main process at once.
 */
export const disk = {
  stored: new Map<string, unknown>(),
  /** Keys whose files can't be written. */
  refused: new Set<string>(),
};

let number = 0;
let tell = (_update: StoreUpdate): void => {};

function save({ page, save, changes }: PageSave): { ok: true } {
  if (changes.some(({ key }) => disk.refused.has(key))) throw new Error('磁盘已满');
  for (const { key, change } of changes) {
    const value = apply(disk.stored.get(key), change, partsOfKey(key));
    if (value === undefined) disk.stored.delete(key);
    else disk.stored.set(key, value);
  }
  tell({ number: ++number, values: changes.map(({ key }) => ({ key, steps: [{ page, save }] })) });
  return { ok: true };
}

const ipc = {
  invoke: async (channel: string, request: PageSave) => (channel === 'store-save' ? save(request) : undefined),
  on: (channel: string, listener: typeof tell) => {
    if (channel === 'store-external-update') tell = listener;
    return () => {};
  },
  send: () => {},
};
Object.assign(globalThis, { lorwen: { ipc } });

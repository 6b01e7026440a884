/**
 * A main process that keeps what the Store saves, for the tests of record functions. The bare import comes first, since
 * whatever imports the Store looks for the main process at once.
 */
export const disk = {
  stored: new Map<string, unknown>(),
  /** Keys whose files can't be written. */
  refused: new Set<string>(),
};

const answers: Record<string, (key: string, value?: unknown) => unknown> = {
  'store-save': (key, value) => {
    if (disk.refused.has(key)) throw new Error('磁盘已满');
    disk.stored.set(key, value);
    return { ok: true };
  },
  'store-delete': (key) => {
    disk.stored.delete(key);
    return { ok: true };
  },
};

const ipc = {
  invoke: async (channel: string, key: string, value: unknown) => answers[channel]?.(key, value),
  on: () => () => {},
  send: () => {},
};
Object.assign(globalThis, { lorwen: { ipc } });

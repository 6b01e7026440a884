/*
 * Keeps the user's data in the page and passes changes on to the main process. `PageValues` holds
 * the values and sends or reads through `line`; the code here turns the outcome into answers, log
 * entries and notices. `preload` comes first: it loads everything, fills the cache, starts reading
 * the late keys, then takes over data of earlier editions. Updates from the main process enter
 * through `values.hear` and reach listeners through `notify`. The flags and key lists live as long
 * as the module, and merely importing it subscribes to updates.
 */
import { randomText } from '../../../base/data/shared/ids';
import { Listeners } from '../../../base/data/shared/listeners';
import { errorMessage } from '../../../base/data/shared/objects';
import { bridge } from '../../bridge/page/bridge';
import type { InvokeChannels } from '../../bridge/shared/channels';
import type { PageBridge } from '../../bridge/shared/page-bridge';
import { modules, publish } from '../../modules/page/modules';
import { diskReason } from '../shared/disk-reason';
import { LATE_KEYS } from '../shared/keys';
import type { StoreApi } from './api';
import type { EarlyData } from './early-data';
import { keyNames } from './key-names';
import { migrateEarlierData } from './migration';
import { PageValues, type StoreLine } from './page-values';

const ERROR_NOTICE_PAUSE_MS = 5000;
const CORRUPT_NOTICE_DELAY_MS = 1200;
/**
 * Two failed loads are survived; the third error goes to the caller of `preload`.
 */
const LOAD_TRIES = 3;

/**
 * Failures don't reject: undefined stands for a failed write as well as for a page without a main
 * process or a detached one.
 */
type Written = Promise<{ ok: true } | undefined>;

const reportListener = (error: unknown): void => console.warn('[store] 被吞掉的异常:', error);
const keyListeners = new Map<string, Listeners<[unknown]>>();
const allListeners = new Listeners<[string, unknown]>(reportListener);
/**
 * Only grows, while `lockedKeys` is replaced with each `preload`.
 */
const corruptKeys: string[] = [];
let lockedKeys: string[] = [];
let sealedParts: Record<string, number> = {};
let errorNoticeShown = false;
let corruptNoticeDue = false;
let detached = false;
let keyFileInUse = false;

const line: StoreLine = {
  // Without a main process, or once it must hear nothing more, changes stay in the page.
  send: async (save) => (detached ? undefined : bridge?.ipc.invoke('store-save', save)),
  async read(key) {
    const answer = await bridge?.ipc.invoke('store-read', key);
    // Without a main process a key just has no value.
    if (!answer) return { number: 0, value: undefined };
    sealedParts[key] = answer.sealed;
    announceCorruptKeys(answer.corruptKeys);
    return answer;
  },
};
const values = new PageValues(randomText(12), line, notify);

function notify(key: string, value: unknown): void {
  allListeners.emit(key, value);
  keyListeners.get(key)?.emit(value);
}

/**
 * Both forms end as one record: `save('userName', 'x')` becomes `{ userName: 'x' }`, and a record
 * can save several keys together.
 */
const save = ((first: string | Record<string, unknown>, value: unknown): Written => {
  const contents = typeof first === 'string' ? { [first]: value } : first;
  return written(contents, () => values.save(contents));
}) as StoreApi['save'];

async function written(contents: object, send: () => Promise<void>): Written {
  try {
    // `send` starts before anything is awaited, so the cache has changed by the time the caller
    // gets its promise.
    await send();
    // Looked up after the wait: a save still under way when the page is detached is answered with
    // undefined, too.
    return bridge && !detached ? { ok: true } : undefined;
  } catch (error) {
    console.error('Store.save 磁盘写入失败:', Object.keys(contents).join('、'), error);
    showDiskError(error);
    return undefined;
  }
}

/**
 * Failures at 0 s and 3 s give one notice, another at 6 s a second one; those in between don't
 * prolong the pause.
 */
function showDiskError(error: unknown): void {
  if (errorNoticeShown) return;
  errorNoticeShown = true;
  setTimeout(() => {
    errorNoticeShown = false;
  }, ERROR_NOTICE_PAUSE_MS);
  // It stands there until the next failure is told.
  modules.showToast?.(`数据保存到磁盘失败：${diskReason(error)}`, 'error', ERROR_NOTICE_PAUSE_MS);
}

/**
 * A failed deletion is logged but, unlike a failed save, shows no notice.
 */
async function invalidate(key: string): Written {
  try {
    await values.remove(key);
    return bridge && !detached ? { ok: true } : undefined;
  } catch (error) {
    console.error('Store.invalidate 磁盘删除失败:', key, error);
    return undefined;
  }
}

type AllData = ReturnType<InvokeChannels['store-load-all']>;

/** What `early-data.ts` asked for; good once. */
function takeEarlyData(): Promise<AllData> | undefined {
  const scope = globalThis as { lorwenEarlyData?: EarlyData };
  const { lorwenEarlyData: early } = scope;
  // Taken away at once, so that a retry or the second load of `preload` asks the main process anew
  // instead of getting the same answer.
  delete scope.lorwenEarlyData;
  for (const update of early?.updates ?? []) values.hear(update);
  early?.stopListening();
  return early?.answer;
}

async function preload(): Promise<void> {
  if (!bridge) return;
  values.expectData();
  const loaded = await loadAll(bridge);
  keyFileInUse = loaded.usesKeyFile;
  sealedParts = loaded.sealed;
  announceCorruptKeys(loaded.corruptKeys);
  announceLockedKeys(loaded.lockedKeys);
  values.fill(loaded);
  // Not awaited: the start doesn't wait for these keys, and one that fails gives a notice instead
  // of failing `preload`.
  for (const key of LATE_KEYS) values.read(key).catch(() => announceUnreadableKey(key));
  // Uses `values.save`, which rejects when a write fails; `save` would hide that from the
  // migration.
  const isMoved = await migrateEarlierData(Object.keys(loaded.data), (key, value) => values.save({ [key]: value }));
  // Without what the main process has found unusable.
  if (isMoved) values.fill(await loadAll(bridge));
}

async function loadAll({ ipc }: PageBridge): Promise<AllData> {
  for (let tries = 1; ; tries++) {
    try {
      // The `await` is needed: without it a rejection would pass by the `catch` and end the tries.
      return await (takeEarlyData() ?? ipc.invoke('store-load-all'));
    } catch (error) {
      console.warn('[Store] 磁盘加载失败:', errorMessage(error));
      if (tries === LOAD_TRIES) throw error;
    }
  }
}

/**
 * After ["diaries"], a report of ["diaries", "petState"] adds only the second. The notice reads
 * the whole list when its timer fires, so it names earlier keys again.
 */
function announceCorruptKeys(reported: string[]): void {
  const fresh = reported.filter((key) => !corruptKeys.includes(key));
  if (fresh.length === 0) return;
  corruptKeys.push(...fresh);
  console.error('[Store] 检测到损坏数据文件（已隔离保留）:', corruptKeys.join(', '));
  // The keys that come a moment later are told with the others.
  if (corruptNoticeDue) return;
  corruptNoticeDue = true;
  setTimeout(() => {
    corruptNoticeDue = false;
    const notice = `数据文件损坏：「${keyNames(corruptKeys)}」已隔离保留，可在 设置 → 数据与安全 里从备份恢复`;
    modules.showToast?.(notice, 'error', 10_000);
  }, CORRUPT_NOTICE_DELAY_MS);
}

/** Once the page is there. */
const warnSoon = (notice: string): void => {
  // `showToast` is looked up when the timer fires, so it may be set during the delay.
  setTimeout(() => modules.showToast?.(notice, 'error', 10_000), CORRUPT_NOTICE_DELAY_MS);
};

function announceLockedKeys(keys: string[]): void {
  lockedKeys = keys;
  if (keys.length === 0) return;
  warnSoon(
    `「${keyNames(keys)}」暂时打不开：数据文件夹里的密钥文件 storage.key 读不出来。内容都在，没有动过，让它能读了再打开一次Lorwen就好`,
  );
}

/** Its page would look as if there were nothing. */
function announceUnreadableKey(key: string): void {
  warnSoon(`「${keyNames([key])}」现在读不出来，内容都在。请关闭可能占用数据文件的程序，再打开一次Lorwen`);
}

function on(key: string, listener: (...args: never[]) => void): () => void {
  if (key === '*') return allListeners.add(listener as (key: string, value: unknown) => void);
  const listeners = keyListeners.get(key) ?? new Listeners(reportListener);
  keyListeners.set(key, listeners);
  return listeners.add(listener as (value: unknown) => void);
}

/**
 * From now until the page reloads, features change the cache alone. For whoever replaces the files under it:
 * a timer or the page's end would save an old value over the new one.
 */
export function detachStore(): void {
  detached = true;
}

/** Nothing must keep such a page from starting anew. */
export const isStoreDetached = (): boolean => detached;

/** The system offers no protected storage: a key file beside the data encrypts what is private. */
export function usesKeyFile(): boolean {
  return keyFileInUse;
}

bridge?.ipc.on('store-external-update', (update) => values.hear(update));

export const Store = {
  // A stored null gives the fallback as well; 0, false and an empty text don't.
  load: (key: string, fallback?: unknown) => values.load(key) ?? fallback,
  read: (key: string) => values.read(key),
  save,
  invalidate,
  preload,
  on,
  // Locked keys are listed with the damaged ones, in a new array each time.
  getLoadCorruptKeys: () => [...corruptKeys, ...lockedKeys],
  countSealed: (key: string) => sealedParts[key] ?? 0,
} as StoreApi;

publish('Store', Store);

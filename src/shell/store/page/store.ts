import { Listeners } from '../../../base/data/shared/listeners';
import { errorMessage, isRecord } from '../../../base/data/shared/objects';
import { bridge } from '../../bridge/page/bridge';
import type { InvokeChannels } from '../../bridge/shared/channels';
import type { PageBridge } from '../../bridge/shared/page-bridge';
import { modules, publish } from '../../modules/page/modules';
import type { StoreApi } from './api';
import { keyNames } from './key-names';
import { migrateEarlierData } from './migration';

const ERROR_NOTICE_PAUSE_MS = 5000;
const CORRUPT_NOTICE_DELAY_MS = 1200;
const LOAD_TRIES = 3;

type Written = Promise<{ ok: true } | undefined>;

const cache = new Map<string, unknown>();
const reportListener = (error: unknown): void => console.warn('[store] 被吞掉的异常:', error);
const keyListeners = new Map<string, Listeners<[unknown]>>();
const allListeners = new Listeners<[string, unknown]>(reportListener);
const corruptKeys: string[] = [];
let errorNoticeShown = false;
let detached = false;
let keyFileInUse = false;

function notify(key: string, value?: unknown): void {
  allListeners.emit(key, value);
  keyListeners.get(key)?.emit(value);
}

/** A copy as it will come back from the disk; a value that has no JSON form is handed on as it is, and refused there. */
function snapshotOf(value: unknown, cached: unknown): unknown {
  try {
    if (Array.isArray(value) && Array.isArray(cached)) {
      // Of thousands of records one has changed: the others are in the cache already.
      const known = new Set(cached.filter(isRecord));
      return value.map((item) => (known.has(item) ? item : JSON.parse(JSON.stringify([item]))[0]));
    }
    const text = JSON.stringify(value);
    return text === undefined ? value : JSON.parse(text);
  } catch {
    return value;
  }
}

interface Message {
  value: unknown;
  answer: Promise<{ ok: true }>;
}
const outgoing = new Map<string, Message>();

/** Saves of one key within one event leave as one message, which carries the last value. */
function send({ ipc }: PageBridge, key: string, value: unknown): Promise<{ ok: true }> {
  const open = outgoing.get(key);
  if (open) {
    open.value = value;
    return open.answer;
  }
  const message: Message = {
    value,
    answer: Promise.resolve().then(() => {
      if (outgoing.get(key) === message) outgoing.delete(key);
      return ipc.invoke('store-save', key, message.value);
    }),
  };
  outgoing.set(key, message);
  return message.answer;
}

function save(key: string, value: unknown): Written {
  const had = cache.has(key);
  const previous = cache.get(key);
  const snapshot = snapshotOf(value, previous);
  cache.set(key, snapshot);
  const written =
    bridge && !detached
      ? send(bridge, key, snapshot).catch((error) => {
          console.error('Store.save 磁盘写入失败:', key, error);
          if (cache.get(key) === snapshot) {
            if (had) cache.set(key, previous);
            else cache.delete(key);
            notify(key, previous);
          }
          showDiskError(error);
          return undefined;
        })
      : Promise.resolve(undefined);
  notify(key, snapshot);
  return written;
}

function showDiskError(error: unknown): void {
  if (errorNoticeShown) return;
  errorNoticeShown = true;
  setTimeout(() => {
    errorNoticeShown = false;
  }, ERROR_NOTICE_PAUSE_MS);
  modules.showToast?.(`数据保存到磁盘失败：${errorMessage(error) || '未知错误'}`, 'error');
}

async function invalidate(key: string): Written {
  cache.delete(key);
  if (!bridge || detached) return undefined;
  try {
    // After the saves that came before it, and no later save may join those.
    outgoing.delete(key);
    await Promise.resolve();
    return await bridge.ipc.invoke('store-delete', key);
  } catch (error) {
    console.error('Store.invalidate 磁盘删除失败:', key, error);
    return undefined;
  }
}

async function preload(): Promise<void> {
  if (!bridge) return;
  const { ipc } = bridge;
  const { data, corruptKeys: reported, usesKeyFile } = await loadAll(bridge);
  keyFileInUse = usesKeyFile;
  announceCorruptKeys(reported);
  for (const [key, value] of Object.entries(data)) cache.set(key, value);
  await migrateEarlierData(Object.keys(data), (key, value) => {
    cache.set(key, value);
    return ipc.invoke('store-save', key, value);
  });
}

type AllData = ReturnType<InvokeChannels['store-load-all']>;

/** What `early-data.ts` asked for; good once. */
function takeEarlyData(): Promise<AllData> | undefined {
  const scope = globalThis as { lorwenEarlyData?: Promise<AllData> };
  const { lorwenEarlyData } = scope;
  delete scope.lorwenEarlyData;
  return lorwenEarlyData;
}

async function loadAll({ ipc }: PageBridge): Promise<AllData> {
  for (let tries = 1; ; tries++) {
    try {
      return await (takeEarlyData() ?? ipc.invoke('store-load-all'));
    } catch (error) {
      console.warn('[Store] 磁盘加载失败:', errorMessage(error));
      if (tries === LOAD_TRIES) throw error;
    }
  }
}

function announceCorruptKeys(reported: string[]): void {
  const fresh = reported.filter((key) => !corruptKeys.includes(key));
  if (fresh.length === 0) return;
  corruptKeys.push(...fresh);
  console.error('[Store] 检测到损坏数据文件（已隔离保留）:', corruptKeys.join(', '));
  const notice = `数据文件损坏：「${keyNames(corruptKeys)}」已隔离保留，本次自动备份已暂停，可在设置-数据管理中从备份恢复`;
  setTimeout(() => modules.showToast?.(notice, 'error', 10_000), CORRUPT_NOTICE_DELAY_MS);
}

/** Follows a change that the main process made to a file. */
async function reload(key: string): Promise<void> {
  if (!bridge || !key) return;
  try {
    const value = await bridge.ipc.invoke('store-load', key);
    // Unreadable just now: with an empty cache the next save would write defaults over it.
    if (value === undefined) return;
    if (value === null) cache.delete(key);
    else cache.set(key, value);
    notify(key, value ?? undefined);
  } catch (error) {
    console.warn('[Store] 外部更新重载失败:', key, error);
  }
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

/** The system offers no protected storage: a key file beside the data encrypts what is private. */
export function usesKeyFile(): boolean {
  return keyFileInUse;
}

bridge?.ipc.on('store-external-update', ({ key }) => void reload(key));

export const Store = {
  load: (key: string, fallback?: unknown) => (cache.has(key) ? cache.get(key) : fallback),
  save,
  invalidate,
  preload,
  on,
  getLoadCorruptKeys: () => [...corruptKeys],
} as StoreApi;

publish('Store', Store);

import type { SessionStoreKey, StoreKey, StoreValue } from '../shared/keys';

type AnyKey = StoreKey | SessionStoreKey;
type ValueOf<K extends AnyKey> = K extends StoreKey ? StoreValue<K> : unknown;

/** The pages' data: all keys in memory, every change written through to the disk. */
export interface StoreApi {
  /** The cached value itself: copy it before changing it. */
  load<K extends StoreKey>(key: K): StoreValue<K> | undefined;
  load<K extends StoreKey, Fallback>(key: K, fallback: Fallback): StoreValue<K> | Fallback;
  load<T>(key: SessionStoreKey, fallback: T): T;
  /** Caches a copy and calls the listeners before it returns. undefined: not written, the cache holds the old value again. */
  save<K extends AnyKey>(key: K, value: ValueOf<K>): Promise<{ ok: true } | undefined>;
  /** Called before the listeners of the key. */
  on(key: '*', listener: (key: string, value: unknown) => void): () => void;
  /** Also after outside changes and rollbacks; undefined: the key was removed. */
  on<K extends AnyKey>(key: K, listener: (value: ValueOf<K> | undefined) => void): () => void;
  /** Removes key and file, calls no listener. undefined: the file is still there. */
  invalidate(key: AnyKey): Promise<{ ok: true } | undefined>;
  /** Rejects when the data could not be read: then no feature starts and nothing is written. */
  preload(): Promise<void>;
  /** Keys set aside at this start. */
  getLoadCorruptKeys(): string[];
}

declare module '../../modules/page/modules' {
  interface Modules {
    Store: StoreApi;
  }
}

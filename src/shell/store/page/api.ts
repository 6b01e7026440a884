import type { AnyStoreValue, LoadedKey, OnDemandKey, StoreKey, StoreValue } from '../shared/keys';

type AnyKey = StoreKey | OnDemandKey;
/** undefined: nothing was written, the page shows the old values again. */
type Written = Promise<{ ok: true } | undefined>;

/** The data, the same for all pages and the main process. Whatever changes them, everybody hears of it. */
export interface StoreApi {
  /** The value itself: copy it before changing it. */
  load<K extends LoadedKey>(key: K): StoreValue<K> | undefined;
  load<K extends LoadedKey, Fallback>(key: K, fallback: Fallback): StoreValue<K> | Fallback;
  /** For what a page doesn't have from its start: some keys, and in the float window all. From then on `load` knows it, too. */
  read<K extends AnyKey>(key: K): Promise<AnyStoreValue<K> | undefined>;
  /**
   * Shows a copy and calls the listeners before it returns. What reaches the disk is what the copy changes in the
   * value that the page had: of a key that it has never read, the copy replaces everything.
   */
  save<K extends AnyKey>(key: K, value: Readonly<AnyStoreValue<K>>): Written;
  /** Several values at once: written in this order, and taken back together when one fails. */
  save(values: { [K in StoreKey]?: StoreValue<K> }): Written;
  /** Called before the listeners of the key. */
  on(key: '*', listener: (key: string, value: unknown) => void): () => void;
  /** Called for each value that differs from the one before, whoever changed it; undefined: the key was removed. */
  on<K extends AnyKey>(key: K, listener: (value: AnyStoreValue<K> | undefined) => void): () => void;
  /** Removes key and file, calls no listener. undefined: the file is still there. */
  invalidate(key: AnyKey): Written;
  /** Rejects when the data could not be read: then no feature starts and nothing is written. */
  preload(): Promise<void>;
  /** Keys that seem to be without a value, but whose file was damaged or can't be decrypted now. */
  getLoadCorruptKeys(): string[];
  /** How many parts of a value cannot be decrypted on this computer. Private records among them are kept, and shown nowhere. */
  countSealed(key: StoreKey): number;
}

declare module '../../modules/page/modules' {
  interface Modules {
    Store: StoreApi;
  }
}

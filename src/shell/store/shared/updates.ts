import type { Change } from './changes';

/** One save of a page: what it changed, against what the page had, under one key or several. */
export interface PageSave {
  /** A page's run, from its start to its end or reload. */
  page: string;
  /** Counts the saves of a page from 1. */
  save: number;
  /** In the order in which they reach the disk. */
  changes: {
    key: string;
    change: Change;
    /** The last failed save of the key that the page knew of; 0: none. A later one has taken the ground from under this. */
    knownFailure: number;
  }[];
}

/** What has reached the disk since the last update. */
export interface StoreUpdate {
  /** Counts the updates of a run from 1. */
  number: number;
  values: { key: string; steps: UpdateStep[] }[];
}

/** One change of a value: by a save of a page, else by the main process. Without `change` only a new look at the value tells. */
export interface UpdateStep {
  change?: Change;
  page?: string;
  save?: number;
}

/** A value as it was after an update. */
export interface NumberedValue {
  number: number;
  /** undefined: none. */
  value: unknown;
  /** How many of its parts cannot be decrypted on this computer. */
  sealed: number;
  /** Keys whose damaged file was set aside since the page was told last. */
  corruptKeys: string[];
}

/** All that a page needs at its start. */
export interface LoadedData {
  data: Record<string, unknown>;
  /** The update that it contains last. */
  number: number;
  /** Keys whose damaged file was set aside. */
  corruptKeys: string[];
  /** Keys whose file is whole, but can't be decrypted in this run. Nothing is written over it. */
  lockedKeys: string[];
  /** How many parts under a key cannot be decrypted on this computer. Private records among them are kept, and shown nowhere. */
  sealed: Record<string, number>;
}

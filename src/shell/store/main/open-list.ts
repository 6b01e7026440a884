import { statSync } from 'node:fs';
import { parseJson } from '../../../base/data/shared/objects';
import { readJsonText } from '../../../base/files/main/json-file';
import { rest } from '../../../base/process/main/rest';
import { Secrets } from './secrets';
import { createStorageCipher, KEY_LENGTH } from './storage-cipher';
import type { StoreCodec } from './stored-value';

/** Records whose decryption takes some milliseconds. */
const OPENED_AT_ONCE = 100;

export interface OpenedList {
  /** As it lies on the disk. */
  stored: unknown[];
  opened: unknown[];
  /** `opened` as JSON, where a thread has had the time to write it. */
  json?: Uint8Array;
}

/** Decrypts a long list, and lets the process go on meanwhile. null when there is anything unusual about it. */
export async function openList(text: string, key: string, codec: StoreCodec): Promise<OpenedList | null> {
  const stored = parseJson(text);
  if (!Array.isArray(stored) || codec.encode(key, stored) !== stored) return null;
  const opened: unknown[] = [];
  let sealed = 0;
  for (let start = 0; start < stored.length; start += OPENED_AT_ONCE) {
    await rest();
    const some = stored.slice(start, start + OPENED_AT_ONCE);
    opened.push(...(codec.decode(key, some, () => sealed++) as unknown[]));
    if (sealed > 0) return null;
  }
  return { stored, opened };
}

const none = (): never => {
  throw new Error('No protected storage');
};
const noSystem = { available: () => false, encrypt: none, decrypt: none };
const silent = { info: () => {}, warn: () => {}, error: () => {} };

export interface ListFile {
  path: string;
  key: string;
  /** The key file that has encrypted the list. */
  keyPath: string;
}

/** The same for a thread. It neither makes a key file nor sets one aside. */
export async function openListFile({ path, key, keyPath }: ListFile): Promise<OpenedList | null> {
  if (statSync(keyPath, { throwIfNoEntry: false })?.size !== KEY_LENGTH) return null;
  const secrets = new Secrets(createStorageCipher(noSystem, keyPath, silent), silent);
  const list = await openList(readJsonText(path), key, secrets);
  return list && { ...list, json: Buffer.from(JSON.stringify(list.opened)) };
}

import { SYNC_KEYS } from '../../../shell/store/shared/keys';
import { stableStringify } from './canonical-text';
import { toHex } from './hex';
import {
  type Hashes,
  type HashValue,
  isRecordArray,
  type MergeResult,
  type MergeTimes,
  mergeKey,
  mergeRecords,
} from './merge';
import { type Base64, randBytes, Sealing, webBase64 } from './sealing';

const keys: ReadonlySet<string> = new Set(SYNC_KEYS);

async function webHash(value: unknown): Promise<string> {
  const text = new TextEncoder().encode(stableStringify(value));
  return toHex(new Uint8Array(await crypto.subtle.digest('SHA-256', text)));
}

interface SyncHost extends Base64 {
  /** SHA-256 of the canonical text, in lower-case hex. */
  hashValue: HashValue;
}

/** What desktop and phone do alike: compare values, merge them, agree on a key and seal messages. Keeps no state. */
export class SyncEngine extends Sealing {
  readonly SYNC_KEYS = SYNC_KEYS;
  readonly isRecordArray = isRecordArray;
  readonly stableStringify = stableStringify;
  readonly randBytes = randBytes;
  readonly hashValue: HashValue;
  readonly b64encode: Base64['b64encode'];
  readonly b64decode: Base64['b64decode'];

  constructor(host: SyncHost = { hashValue: webHash, ...webBase64 }) {
    super(host);
    this.hashValue = host.hashValue;
    this.b64encode = host.b64encode;
    this.b64decode = host.b64decode;
  }

  isSyncKey(key: string): key is (typeof SYNC_KEYS)[number] {
    return keys.has(key);
  }

  deviceShortId(): string {
    return toHex(randBytes(4));
  }

  mergeRecords(_key: string, local: readonly unknown[] = [], remote: readonly unknown[] = [], base?: Hashes) {
    return mergeRecords(this.hashValue, local, remote, base);
  }

  /** The local value is the receiving end's own; `undefined` stands for a missing one. */
  mergeKey(key: string, local: unknown, remote: unknown, base: unknown, times?: MergeTimes): Promise<MergeResult> {
    return mergeKey(this.hashValue, key, local, remote, base, times);
  }
}

import { recordOf } from '../../../base/data/shared/objects';
import type { JsonFile } from '../../../base/files/main/json-file';
import type { Raised } from '../shared/one-sided';
import { LastPushes } from './last-pushes';

const SEEN_MS = 600_000;
const SEEN_COUNT = 512;
const RAISED_COUNT = 500;

/** What the merges must know of one device. */
export interface DeviceShare {
  /** Keys whose damaged file was set aside since the device pushed them last: with its base, all in it would count as deleted. */
  lost: Set<string>;
  pushes: LastPushes;
}

/** What survives a restart: keys set aside, the messages seen, and in a folder of their own the last pushes. */
export class SyncState {
  private readonly shares = new Map<string, DeviceShare>();
  /** Copies of damaged files that the devices' lists take into account. */
  private copies = new Set<string>();
  /** Keys whose value was removed here on purpose. */
  readonly removed = new Set<string>();
  readonly raised: Raised = new Map();
  /** Ids of messages, with the time at which each came. */
  private readonly seen = new Map<string, number>();

  constructor(
    private readonly file: JsonFile,
    private readonly pushesFolder: string,
    private readonly now: () => number,
  ) {
    const stored = recordOf(file.read());
    for (const [id, share] of Object.entries(recordOf(stored.devices))) {
      const { lost } = recordOf(share);
      this.shares.set(id, this.share(id, Array.isArray(lost) ? lost.map(String) : []));
    }
    if (Array.isArray(stored.copies)) this.copies = new Set(stored.copies.map(String));
    if (Array.isArray(stored.removed)) this.removed = new Set(stored.removed.map(String));
    for (const [hash, former] of Object.entries(recordOf(stored.raised))) this.raised.set(hash, String(former));
    for (const [jti, time] of Object.entries(recordOf(stored.seen))) this.seen.set(jti, Number(time));
  }

  private share(device: string, lost: Iterable<string> = []): DeviceShare {
    return { lost: new Set(lost), pushes: new LastPushes(this.pushesFolder, device) };
  }

  save(): void {
    this.forgetOld();
    this.file.write({
      devices: Object.fromEntries([...this.shares].map(([id, { lost }]) => [id, { lost: [...lost] }])),
      copies: [...this.copies],
      removed: [...this.removed],
      raised: Object.fromEntries([...this.raised].slice(-RAISED_COUNT)),
      seen: Object.fromEntries(this.seen),
    });
  }

  shareOf(device: string): DeviceShare | undefined {
    return this.shares.get(device);
  }

  addDevice(device: string): void {
    const share = this.share(device);
    share.pushes.forgetAll();
    this.shares.set(device, share);
  }

  removeDevice(device: string): void {
    this.shares.get(device)?.pushes.forgetAll();
    this.shares.delete(device);
  }

  /** Takes in the names of all copies of damaged files, `<key>.corrupt-<time>`. */
  noteSetAside(copies: readonly string[]): void {
    const fresh = copies.filter((copy) => !this.copies.has(copy));
    if (fresh.length === 0) return;
    for (const copy of fresh) for (const { lost } of this.shares.values()) lost.add(copy.slice(0, copy.indexOf('.')));
    this.copies = new Set(copies);
    this.save();
  }

  /** `isRemoved`: else it has a value again. */
  noteRemoved(key: string, isRemoved: boolean): void {
    if (this.removed.has(key) === isRemoved || (isRemoved && this.shares.size === 0)) return;
    if (isRemoved) this.removed.add(key);
    else this.removed.delete(key);
    this.save();
  }

  /** False for a message that came before. */
  isFresh(jti: unknown): jti is string {
    if (typeof jti !== 'string' || !jti || this.seen.has(jti)) return false;
    this.seen.set(jti, this.now());
    if (this.seen.size > SEEN_COUNT) this.forgetOld();
    return true;
  }

  forget(jti: string): void {
    this.seen.delete(jti);
  }

  private forgetOld(): void {
    for (const [jti, time] of this.seen) if (this.now() - time > SEEN_MS) this.seen.delete(jti);
  }
}

import { isRecord, type JsonRecord } from '../../../base/data/shared/objects';
import type { StoreFiles } from '../../../shell/store/main/store-files';
import type { StoreKey } from '../../../shell/store/shared/keys';
import { inKeyOrder } from '../../../shell/store/shared/order';
import { type Hashes, isRecordArray, type MergeTimes, recordBaseOf, recordHashes } from '../shared/merge';
import { mergedParts, mergeParts, partHashes } from '../shared/merge-parts';
import { withWinningTimes } from '../shared/one-sided';
import type { SyncEngine } from '../shared/sync-engine';
import type { LastPush } from './last-pushes';
import type { DeviceShare } from './sync-state';
import type { ValueHashes } from './value-hashes';

export class UnreadableError extends Error {}

interface PushResult {
  /** Of what is stored now; null: nothing. */
  hash: string | null;
  conflicts: number;
  changed: boolean;
  value: unknown;
}

/** What both sides had: the value itself or a stand-in with its hash, and the hashes of its records or parts. */
interface Base {
  value: unknown;
  hashes: Hashes | undefined;
}

type Described = Omit<LastPush, 'result'>;

interface Merged {
  value: unknown;
  conflicts: number;
}

/** Makes one value of the desktop's and of the one that a phone sends. */
export class Pushes {
  constructor(
    private readonly engine: SyncEngine,
    private readonly hashes: ValueHashes,
    private readonly store: StoreFiles,
  ) {}

  /** One at a time for each key. Whoever saves during the merge is merged in, too. `shareNow` throws once the device is gone. */
  async take(shareNow: () => DeviceShare, key: StoreKey, message: JsonRecord): Promise<PushResult> {
    const share = shareNow();
    const remote = message.value ?? undefined;
    const mtime = typeof message.mtime === 'number' && message.mtime > 0 ? message.mtime : 0;
    const push = await this.describe(key, remote, message.base);
    for (;;) {
      const local = this.read(key);
      const base = share.lost.has(key) ? undefined : await this.baseOf(share, key, push, message.base);
      const merged = await this.merge(key, local.value, remote, base, { localMtime: local.time, remoteMtime: mtime });
      const before = local.value === undefined ? null : await this.engine.hashValue(local.value);
      const after = merged.value === undefined ? null : await this.engine.hashValue(merged.value);
      await share.pushes.announce(key, { ...push, result: after });
      const isDue = (): boolean => {
        shareNow();
        return this.read(key).value === local.value;
      };
      const changed = before !== after;
      const time = after === push.value ? mtime : Math.max(local.time, mtime);
      if (!(changed ? await this.write(key, merged.value, time, isDue) : isDue())) continue;
      share.pushes.settle(key);
      return { hash: after, conflicts: merged.conflicts, changed, value: merged.value };
    }
  }

  read(key: StoreKey): { value: unknown; time: number } {
    try {
      const { value, time } = this.store.readOpened(key);
      return { value: value ?? undefined, time };
    } catch (error) {
      throw new UnreadableError('读取失败', { cause: error });
    }
  }

  /** After a kill: a push that was cut off counts if the data file has what came of it. */
  async settleLeft({ pushes }: DeviceShare): Promise<void> {
    // All values first, since a page may change them soon.
    const held = pushes.unsettled().map((key) => [key, this.store.readWhole(key)] as const);
    for (const [key, value] of held)
      await pushes.settleLeft(key, value === null ? null : await this.engine.hashValue(value));
  }

  private async write(key: StoreKey, value: unknown, time: number, isDue: () => boolean): Promise<boolean> {
    if (value !== undefined) return this.store.replaceOpened(key, value, time, isDue);
    if (!isDue()) return false;
    this.store.remove(key);
    return true;
  }

  private async describe(key: StoreKey, remote: unknown, base: unknown): Promise<Described> {
    const { hashValue } = this.engine;
    return {
      base: base == null ? null : await hashValue(base),
      value: remote === undefined ? null : await hashValue(remote),
      hashes: remote === undefined ? {} : await this.hashesOf(key, remote, base == null),
    };
  }

  private hashesOf(key: StoreKey, value: unknown, leaves = false): Promise<Hashes> {
    const { hashValue } = this.engine;
    if (isRecordArray(value)) return recordHashes(value, hashValue);
    return partHashes(hashValue, value, mergedParts(key), leaves);
  }

  /** The phone comes with the same base again when it missed the answer: then both had what it pushed before. */
  private async baseOf(share: DeviceShare, key: StoreKey, push: Described, sent: unknown): Promise<Base | undefined> {
    const last = await share.pushes.get(key);
    if (!last || last.base !== push.base) {
      if (sent == null) return undefined;
      return { value: sent, hashes: recordBaseOf(sent) ?? (await this.hashesOf(key, sent)) };
    }
    if (last.base !== null) return { value: last.value && this.hashes.standIn(last.value), hashes: last.hashes };
    // Without any base the phone may have been emptied, and what it lacks was not deleted.
    if (push.value === null) return undefined;
    const kept = Object.entries(last.hashes).filter(([name]) => Object.hasOwn(push.hashes, name));
    return { value: last.value && this.hashes.standIn(last.value), hashes: Object.fromEntries(kept) };
  }

  private async merge(
    key: StoreKey,
    local: unknown,
    remote: unknown,
    base: Base | undefined,
    times: Required<MergeTimes>,
  ): Promise<Merged> {
    const { engine } = this;
    const isList = Array.isArray(local) && Array.isArray(remote);
    if (isList && (isRecordArray(local) || isRecordArray(remote))) return this.mergeLists(key, local, remote, base);
    const parts = mergedParts(key);
    const haveParts = isList || (isRecord(local) && isRecord(remote));
    if (parts && haveParts) {
      const remoteIsLater = times.remoteMtime > times.localMtime;
      const merge = { hashValue: engine.hashValue, base: base?.hashes, remoteIsLater };
      return { value: await mergeParts(merge, local, remote, parts), conflicts: 0 };
    }
    const { merged, conflicts } = await engine.mergeKey(key, local, remote, base?.value, times);
    return { value: merged, conflicts: conflicts.length };
  }

  private async mergeLists(
    key: StoreKey,
    local: unknown[],
    remote: unknown[],
    base: Base | undefined,
  ): Promise<Merged> {
    const { hashValue } = this.engine;
    const hashes = base?.hashes ?? {};
    const ours = await withWinningTimes(hashValue, local, remote, hashes);
    const theirs = await withWinningTimes(hashValue, remote, local, hashes);
    const { merged, conflicts } = await this.engine.mergeKey(key, ours, theirs, { __recHashes: hashes });
    return { value: inKeyOrder(key, merged as unknown[]), conflicts: conflicts.length };
  }
}

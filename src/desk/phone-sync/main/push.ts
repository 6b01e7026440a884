import type { JsonRecord } from '../../../base/data/shared/objects';
import type { StoreFiles } from '../../../shell/store/main/store-files';
import { keyInfo, type StoreKey } from '../../../shell/store/shared/keys';
import type { SyncEngine } from '../shared/sync-engine';
import { CommonBases } from './common-base';
import { merge } from './merging';
import type { DeviceShare, SyncState } from './sync-state';
import type { ValueHashes } from './value-hashes';

export class UnreadableError extends Error {}

export interface PushResult {
  /** Of what is stored now; null: nothing. */
  hash: string | null;
  conflicts: number;
  changed: boolean;
  value: unknown;
  /** Whether the phone's value is stored as it came. */
  taken: boolean;
  refused: string[];
}

/** Makes one value of the desktop's and of the one that a phone sends. */
export class Pushes {
  private readonly bases: CommonBases;

  constructor(
    private readonly engine: SyncEngine,
    hashes: ValueHashes,
    private readonly store: StoreFiles,
    private readonly state: Pick<SyncState, 'removed' | 'raised'>,
  ) {
    this.bases = new CommonBases(hashes);
  }

  /** One at a time for each key. Whoever saves during the merge is merged in, too. `shareNow` throws once the device is gone. */
  async take(shareNow: () => DeviceShare, key: StoreKey, message: JsonRecord): Promise<PushResult> {
    const share = shareNow();
    const remote = message.value ?? undefined;
    const mtime = typeof message.mtime === 'number' && message.mtime > 0 ? message.mtime : 0;
    const push = await this.bases.describe(key, remote, message.base, mtime);
    for (;;) {
      const local = this.read(key);
      const base = share.lost.has(key) ? undefined : await this.bases.find(share, key, push, message.base, local.value);
      const times = { localMtime: local.time, remoteMtime: mtime };
      const held = local.value ?? (base && remote !== undefined ? this.afterRemoval(key) : undefined);
      const merged = await merge(this.engine, key, held, remote, base, times, this.state.raised);
      const before = local.value === undefined ? null : await this.engine.hashValue(local.value);
      const after = merged.value === undefined ? null : await this.engine.hashValue(merged.value);
      const { hashes, ...described } = push;
      await share.pushes.announce(key, { ...described, result: after }, hashes);
      const isDue = (): boolean => {
        shareNow();
        return this.read(key).value === local.value;
      };
      const changed = before !== after;
      const taken = after === push.value;
      // The phone must take what differs from its own for the later one.
      const time = taken ? mtime : Math.max(local.time, mtime + 1);
      if (!(changed ? await this.write(key, merged.value, time, isDue) : isDue())) continue;
      if (!changed && !taken && time > local.time) this.store.setTime(key, time);
      share.pushes.settle(key);
      return { ...merged, hash: after, changed, taken };
    }
  }

  /** Without a value, phones would bring back their own. So when ours was removed, they are told an empty one. */
  private afterRemoval(key: StoreKey): unknown {
    return this.state.removed.has(key) ? emptyOf(key) : undefined;
  }

  read(key: StoreKey): { value: unknown; time: number } {
    try {
      const { value, time } = this.store.readOpened(key);
      return { value: value ?? undefined, time };
    } catch (error) {
      throw new UnreadableError('读取失败', { cause: error });
    }
  }

  /**
   * What a phone asks for. What it pushed last is merged in, so this counts as later even if the phone's clock is ahead:
   * else it would keep its own, and with its next push undo what has changed here since.
   */
  async give(share: DeviceShare, key: StoreKey): Promise<{ value: unknown; time: number }> {
    // Before the value is read: of a push that comes meanwhile, it may hold nothing yet.
    const last = await share.pushes.get(key);
    const { value = this.afterRemoval(key), time } = this.read(key);
    const later = Math.max(time, (last?.time ?? 0) + 1);
    return { value, time: value === undefined ? later : await this.bases.give(share, key, value, later) };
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
}

/** undefined: a key that has no such value. */
function emptyOf(key: StoreKey): unknown {
  const { form } = keyInfo(key);
  if (form === 'text') return '';
  return Array.isArray(form) ? [] : typeof form === 'object' ? {} : undefined;
}

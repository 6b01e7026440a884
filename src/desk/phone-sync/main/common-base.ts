import { rest } from '../../../base/process/main/rest';
import { keyInfo, type StoreKey } from '../../../shell/store/shared/keys';
import { elementHashes, type Hashes, isRecordArray, recordBaseOf, recordHashes } from '../shared/merge';
import { partHashes } from '../shared/merge-parts';
import type { KeptPush, LastPush } from './last-pushes';
import type { DeviceShare } from './sync-state';
import type { ValueHashes } from './value-hashes';

/** What both sides had. */
export interface Base {
  /** The value itself, or a stand-in with its hash. */
  value: unknown;
  /** Of its records or parts; undefined: nobody knows them any more. */
  hashes: Hashes | undefined;
}

/** A push, but for what comes of it. */
export interface Described extends Omit<LastPush, 'result'> {
  /** Of its records or parts. */
  hashes: Hashes;
}

const isHash = (base: unknown): base is string => typeof base === 'string' && /^[0-9a-f]{64}$/.test(base);

/** Whether two values of a key are merged element by element. */
export const areRecords = (key: StoreKey, ...values: unknown[]): boolean =>
  values.every(Array.isArray) && (keyInfo(key).synced?.[1] === 'records' || values.some(isRecordArray));

/** Knows by what a phone pushed and got last what it and this computer had in common. */
export class CommonBases {
  constructor(private readonly hashes: ValueHashes) {}

  async describe(key: StoreKey, remote: unknown, base: unknown, time: number): Promise<Described> {
    const { hashValue } = this.hashes;
    return {
      time,
      base: base == null ? null : await this.nameOf(base),
      value: remote === undefined ? null : await hashValue(remote),
      hashes: remote === undefined ? {} : await this.hashesOf(key, remote, base == null),
    };
  }

  /** By which a base is known when it comes again. Phones name the records in their own order. */
  private async nameOf(base: unknown): Promise<string> {
    if (isHash(base)) return base;
    const records = recordBaseOf(base);
    await rest();
    const names = Object.keys(records ?? {}).sort();
    return this.hashes.hashValue(records ? names.map((name) => [name, records[name]]) : base);
  }

  private async hashesOf(key: StoreKey, value: unknown, leaves = false): Promise<Hashes> {
    const { hashValue } = this.hashes;
    if (areRecords(key, value)) return elementHashes(value as unknown[], hashValue);
    return partHashes(hashValue, value, keyInfo(key).parts, leaves);
  }

  /**
   * Notes what a device gets. Whoever has its token can ask, so only its next push tells whether it was the device. Gives
   * the time of the value: later than that of any other since the last push, at least `time`.
   */
  async give({ pushes }: DeviceShare, key: StoreKey, value: unknown, time: number): Promise<number> {
    const { hashValue } = this.hashes;
    const hash = await hashValue(value);
    const given = await pushes.given(key);
    const latest = given.at(-1);
    if (latest?.value === hash) return Math.max(time, latest.time ?? 0);
    const later = Math.max(time, (latest?.time ?? 0) + 1);
    // A list may come back as a base of its records, which says all by itself.
    const more = areRecords(key, value)
      ? { records: await this.nameOf({ __recHashes: await recordHashes(value as unknown[], hashValue) }) }
      : { hashes: await this.hashesOf(key, value) };
    const others = given.filter((other) => other.value !== hash);
    await pushes.give(key, [...others, { value: hash, time: later, ...more }]);
    return later;
  }

  /** undefined: they have nothing in common yet. `local` is what this computer holds. */
  async find(
    share: DeviceShare,
    key: StoreKey,
    push: Described,
    sent: unknown,
    local: unknown,
  ): Promise<Base | undefined> {
    const last = await share.pushes.get(key);
    const given = await share.pushes.given(key);
    // The very same push again: what was given since has not arrived.
    const isRepeated = !!push.time && push.time === last?.time && push.value === last.value;
    const got = isRepeated
      ? undefined
      : given.find(({ value, records }) => value === push.base || records === push.base);
    // With the same base as before, the phone has missed the answer: then both had what it pushed.
    if (!got && last?.base === push.base && last.value !== push.base) return this.baseAfterMissed(last, push);
    if (sent == null) return undefined;
    if (!isHash(sent)) return { value: sent, hashes: recordBaseOf(sent) ?? (await this.hashesOf(key, sent)) };
    if (got?.hashes) return this.baseFrom(got.value, got.hashes);
    if (last?.value === sent) return this.baseFrom(sent, await last.hashes());
    const isOurs = local !== undefined && (await this.hashes.hashValue(local)) === sent;
    return { value: this.hashes.standIn(sent), hashes: isOurs ? await this.hashesOf(key, local) : undefined };
  }

  private async baseAfterMissed(last: KeptPush, push: Described): Promise<Base | undefined> {
    // Without any base the phone may have been emptied, and what it lacks was not deleted.
    if (last.base === null && push.value === null) return undefined;
    const hashes = await last.hashes();
    if (last.base !== null) return this.baseFrom(last.value, hashes);
    const kept = Object.entries(hashes).filter(([name]) => Object.hasOwn(push.hashes, name));
    return this.baseFrom(last.value, Object.fromEntries(kept));
  }

  private baseFrom(value: string | null, hashes: Hashes): Base {
    return { value: value && this.hashes.standIn(value), hashes };
  }
}

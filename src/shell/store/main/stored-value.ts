import { isRecord } from '../../../base/data/shared/objects';
import { holdsCredentials, withKeysOf } from '../shared/credentials';
import { seenPart, withUnseen } from '../shared/forms';
import { keyInfo, partsOfKey } from '../shared/keys';
import { isSealed } from '../shared/secret-parts';
import { ListBytes } from './list-bytes';

const LONG = 4 * 1024 * 1024; // bytes

/** Encrypts the sensitive parts of a value on its way to the disk and back. */
export interface StoreCodec {
  encode(key: string, value: unknown): unknown;
  /** Throws when the value cannot be read in this run. `onSealed` hears of each part that cannot be decrypted here. */
  decode(key: string, value: unknown, onSealed?: () => void): unknown;
}

/** What is stored under a key: all of it, what features see of it, and how it lies on the disk. Its contents never change. */
export class StoredValue {
  private list: ListBytes | null = null;
  /**
   * `whole` with what can't be decrypted here: an API key or login that reads as "" stays on the disk until another is
   * typed, for the other computer, account or edition that has sealed it.
   */
  private readonly kept: unknown;

  private constructor(
    private readonly codec: StoreCodec,
    readonly key: string,
    /** undefined: there is no value. */
    readonly whole: unknown,
    readonly seen: unknown,
    /** undefined: not counted yet. */
    private sealedParts: number | undefined,
    /** An earlier value, whose bytes this one shares. */
    private former: StoredValue | null,
    /** The value as it lies on the disk, until it has bytes. */
    private stored?: unknown,
    sealed?: unknown,
  ) {
    this.kept = holdsCredentials(key) ? withKeysOf(key, whole, sealed, isSealed) : whole;
  }

  static none(codec: StoreCodec, key: string): StoredValue {
    return new StoredValue(codec, key, undefined, undefined, 0, null);
  }

  /**
   * Takes a value as it lies on the disk. Throws a SyntaxError for one that the key cannot hold. `opened`: the same
   * decrypted, where somebody has done that already.
   */
  static from(codec: StoreCodec, key: string, content: unknown, opened?: unknown): StoredValue {
    const { form } = keyInfo(key);
    // Earlier editions wrapped some lists together with a version.
    const stored = Array.isArray(form) && isRecord(content) && Array.isArray(content.data) ? content.data : content;
    if (stored === null) return StoredValue.none(codec, key);
    let sealed = 0;
    const whole = opened ?? codec.decode(key, stored, () => sealed++);
    const seen = form ? seenPart(form, whole) : whole;
    if (seen === undefined) throw new SyntaxError(`No value of ${key}`);
    return new StoredValue(codec, key, whole, seen, sealed, null, stored, stored);
  }

  /** The number of parts that cannot be decrypted here. */
  get sealed(): number {
    if (this.sealedParts === undefined) {
      let sealed = 0;
      this.codec.decode(this.key, JSON.parse(this.json.toString()), () => sealed++);
      this.sealedParts = sealed;
    }
    return this.sealedParts;
  }

  /** The value once features have given theirs another content. What they don't see stays. */
  with(content: unknown, seen = content): StoredValue {
    if (content == null) return StoredValue.none(this.codec, this.key);
    const { form } = keyInfo(this.key);
    const whole = form ? withUnseen(form, this.whole, this.seen, content, partsOfKey(this.key)) : content;
    return this.next(whole, seen);
  }

  /** The same for a content from outside. What lacks its form is stored, too, but reaches no feature. */
  withEntering(content: unknown): StoredValue {
    return this.with(content, this.seenOf(content));
  }

  /** The same for all that is stored, what features don't see included. */
  withWhole(content: unknown): StoredValue {
    return this.next(content, this.seenOf(content));
  }

  private next(whole: unknown, seen: unknown): StoredValue {
    const former = this.list || this.stored ? this : this.former;
    const sealedParts = this.sealedParts === 0 ? 0 : undefined;
    return new StoredValue(this.codec, this.key, whole, seen, sealedParts, former, undefined, this.kept);
  }

  private seenOf(content: unknown): unknown {
    const { form } = keyInfo(this.key);
    const seen = form && content != null ? seenPart(form, content) : content;
    if (seen === undefined && content != null) throw new TypeError(`No value of ${this.key}`);
    return seen;
  }

  /** What its data file holds. */
  get json(): Buffer {
    if (Array.isArray(this.whole)) return this.listBytes().json;
    return Buffer.from(JSON.stringify(this.stored ?? this.codec.encode(this.key, this.kept)));
  }

  /** Whether the process would stand still while it is written. Only lists grow so long. */
  get isLong(): boolean {
    return Array.isArray(this.whole) && this.json.length > LONG;
  }

  /** Whether its bytes are those of a long list with few changes: copying them takes its time. */
  get wasLong(): boolean {
    return !this.list && Array.isArray(this.whole) && (this.former?.list?.json.length ?? 0) > LONG;
  }

  private listBytes(): ListBytes {
    const steps = this.prepare();
    while (!steps.next().done);
    return this.list ?? ListBytes.EMPTY;
  }

  /** Makes the bytes of a long list in small steps, so that its first change need not wait for them. */
  *prepare(): Generator<void, void> {
    const { whole, stored, codec, key } = this;
    if (this.list || !Array.isArray(whole)) return;
    const former = this.former?.listBytes() ?? ListBytes.EMPTY;
    const kept = this.kept as readonly unknown[];
    const encode = Array.isArray(stored)
      ? (_: unknown, place: number) => stored[place]
      : (_: unknown, place: number) => (codec.encode(key, [kept[place]]) as unknown[])[0];
    this.list = yield* former.steps(whole, encode);
    this.former = null;
    this.stored = undefined;
  }
}

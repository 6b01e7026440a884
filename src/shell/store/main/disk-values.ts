import { rm } from 'node:fs/promises';
import { Listeners } from '../../../base/data/shared/listeners';
import type { Log } from '../../log/main/log';
import { keyInfo } from '../shared/keys';
import type { DataFiles } from './data-files';
import { type OpenedList, openList } from './open-list';
import { type StoreCodec, StoredValue } from './stored-value';

/** The file is there and whole, but what protects its content is missing in this run: nothing may be written over it. */
export class LockedError extends Error {}

/** Shorter ones are open before a thread has started. */
const LONG_LIST = 1_000_000; // bytes

interface Known {
  value: StoredValue;
  /** Of the file that holds it. */
  stamp: string | null;
}

/** The values of the data files. They are read once, and again when another program has changed a file. */
export class DiskValues {
  private readonly known = new Map<string, Known>();
  /** Where long values lie on the disk that nobody has put yet. */
  private readonly ahead = new Map<StoredValue, string>();
  /** Keys whose damaged file was set aside since the pages were told last. */
  readonly corrupt = new Set<string>();
  /** Keys whose damaged file was set aside in this run, until they have a value again. */
  readonly lost = new Set<string>();
  /** Hears each key whose damaged file is set aside, when that happens. */
  readonly damaged: Listeners<[key: string]>;
  /** Hears when a file turns out to hold something else than was written to it. */
  readonly replaced: Listeners<[key: string]>;

  constructor(
    private readonly files: DataFiles,
    private readonly codec: StoreCodec,
    private readonly log: Log,
    /** Opens a long encrypted list in a thread of its own; undefined where only this process can decrypt. */
    private readonly openBeside?: (key: string, path: string) => Promise<OpenedList | null>,
  ) {
    const report = (error: unknown): void => log.warn('[Store] 被吞掉的异常:', error);
    this.damaged = new Listeners(report);
    this.replaced = new Listeners(report);
  }

  /** The value on the disk. Throws when it cannot be read just now. */
  get(key: string): StoredValue {
    const stamp = this.files.stamp(key);
    const known = this.known.get(key);
    if (known?.stamp === stamp) return known.value;
    const value = stamp === null ? null : this.read(key, known !== undefined);
    if (!value && known && known.value.whole !== undefined) {
      this.bringBack(known.value);
      return known.value;
    }
    const next = value ?? StoredValue.none(this.codec, key);
    this.keep(key, next);
    if (known) this.replaced.emit(key);
    return next;
  }

  /**
   * Reads a long encrypted list as `get` does, but lets the process go on meanwhile. Whatever is unusual about its file
   * is left to `get`. Gives the list's JSON where a thread has written it.
   */
  async openAhead(key: string): Promise<Uint8Array | undefined> {
    const { secret, form } = keyInfo(key);
    if (!secret || !Array.isArray(form) || this.known.has(key)) return undefined;
    try {
      const stamp = this.files.stamp(key);
      if (stamp === null) return undefined;
      const isLong = this.files.size(key) >= LONG_LIST;
      const list = await (this.openBeside && isLong
        ? this.openBeside(key, this.files.path(key))
        : openList(this.files.read(key), key, this.codec));
      if (!list || this.known.has(key) || this.files.stamp(key) !== stamp) return undefined;
      const value = StoredValue.from(this.codec, key, list.stored, list.opened);
      this.known.set(key, { value, stamp });
      return value.seen === value.whole ? list.json : undefined;
    } catch (error) {
      this.log.warn('[Store] 预读失败:', { key, error });
      return undefined;
    }
  }

  /** A file was lost or damaged while we run. What was in it is still here. */
  private bringBack(value: StoredValue): void {
    const { key } = value;
    try {
      this.put(key, value);
      this.log.warn('[Store] 数据文件丢失或损坏，已按内存中的内容重新写入:', key);
    } catch (error) {
      this.keep(key, value);
      this.log.error('[Store] 数据文件丢失或损坏，暂时无法重新写入:', { key, error });
    }
  }

  /** Tries once more what could not be brought back. */
  bringAllBack(): void {
    for (const { value, stamp } of [...this.known.values()])
      if (stamp === null && value.whole !== undefined) this.bringBack(value);
  }

  put(key: string, value: StoredValue): void {
    const aside = this.ahead.get(value);
    if (value.whole === undefined) this.files.remove(key);
    else if (aside !== undefined) this.files.putInPlace(key, aside);
    else this.files.write(key, value.json);
    this.ahead.delete(value);
    this.keep(key, value);
  }

  /** Brings a long value to the disk while the process goes on. It counts once it is `put`, which then takes no time. */
  async writeAhead(value: StoredValue): Promise<void> {
    this.ahead.set(value, await this.files.writeAside(value.key, value.json));
  }

  isAhead(value: StoredValue): boolean {
    return this.ahead.has(value);
  }

  /** Removes what was written ahead and never put. What can't be removed goes at the next start. */
  dropAhead(value: StoredValue): void {
    const aside = this.ahead.get(value);
    if (aside !== undefined) rm(aside, { force: true }).catch(() => {});
    this.ahead.delete(value);
  }

  /** The value of a content in its stored form; null stands for none. Throws for one that the key cannot hold. */
  valueOf(key: string, content: unknown): StoredValue {
    if (content === null) return StoredValue.none(this.codec, key);
    return StoredValue.from(this.codec, key, this.codec.encode(key, content));
  }

  /** Puts all of them in the place of what is there, or none. */
  putAll(values: readonly StoredValue[]): void {
    this.files.replaceAll(new Map(values.map((value) => [value.key, value.whole === undefined ? null : value.json])));
    for (const value of values) this.keep(value.key, value);
  }

  remove(key: string): void {
    this.files.remove(key);
    this.keep(key, StoredValue.none(this.codec, key));
  }

  setTime(key: string, ms: number): void {
    this.files.setTime(key, ms);
    const known = this.known.get(key);
    if (known) this.keep(key, known.value);
  }

  /** See `StoredValue.prepare`. */
  *prepare(): Generator<void, void> {
    for (const { value } of [...this.known.values()]) yield* value.prepare();
  }

  private keep(key: string, value: StoredValue): void {
    if (value.whole !== undefined) this.lost.delete(key);
    this.known.set(key, { value, stamp: this.files.stamp(key) });
  }

  /** null when the file was damaged and is set aside now. */
  private read(key: string, isKnown: boolean): StoredValue | null {
    const text = this.files.read(key);
    try {
      const content: unknown = JSON.parse(text);
      const stored = this.encoded(key, content);
      const value = StoredValue.from(this.codec, key, stored);
      if (stored !== content) this.migrate(key, value);
      return value;
    } catch (error) {
      if (!(error instanceof SyntaxError)) {
        this.log.error('[Store] store-load-all 解密失败:', { key, error });
        throw new LockedError('该数据暂时无法解密，为保护原文件已停止写入');
      }
      this.log.error('[Store] store-load-all 解析失败:', { key, error });
      if (!this.files.setAside(key)) throw new LockedError('该数据文件已损坏且无法隔离，为保护原文件已停止写入');
      if (!isKnown) {
        this.corrupt.add(key);
        this.lost.add(key);
        this.damaged.emit(key);
      }
      return null;
    }
  }

  /** Values written before their key was protected are encrypted once they are found. */
  private encoded(key: string, content: unknown): unknown {
    try {
      return this.codec.encode(key, content);
    } catch (error) {
      this.log.warn('[Store] 加密迁移写回失败（下次启动重试）:', { key, error });
      return content;
    }
  }

  private migrate(key: string, value: StoredValue): void {
    try {
      this.files.write(key, value.json);
      this.log.info('[Store] 明文敏感值已加密迁移:', key);
    } catch (error) {
      this.log.warn('[Store] 加密迁移写回失败（下次启动重试）:', { key, error });
    }
  }
}

import { setImmediate } from 'node:timers/promises';
import { Listeners } from '../../../base/data/shared/listeners';
import { deepFreeze, type JsonRecord } from '../../../base/data/shared/objects';
import { isValidStoreKey } from '../../../base/files/main/paths';
import { rest } from '../../../base/process/main/rest';
import type { HostSession } from '../../host/main/host';
import type { Log } from '../../log/main/log';
import { compare, isSame } from '../shared/changes';
import { type AnyStoreValue, isForStart, keyInfo, partsOfKey } from '../shared/keys';
import type { LoadedData, NumberedValue, PageSave, StoreUpdate, UpdateStep } from '../shared/updates';
import { DataFiles, RefusedError } from './data-files';
import { DiskValues, LockedError } from './disk-values';
import type { OpenedList } from './open-list';
import { PageSaves } from './page-saves';
import type { StoreCodec, StoredValue } from './stored-value';

export type { StoreCodec };

interface StoreFilesOptions {
  dir: string;
  log: Log;
  codec: StoreCodec;
  /** Opens a long encrypted list in a thread; undefined where only this process can decrypt. */
  openBeside?: (key: string, path: string) => Promise<OpenedList | null>;
  now?: () => Date;
}

/** Longer changes are not sent to the pages: they read the value anew. */
const LONG_CHANGE = 100_000; // characters

/**
 * The data folder: one value for each key, the same for all pages and for the main process's own code. Everybody gets
 * the values themselves, frozen: copy one to change it. Values change in one step, also where the disk is waited for, so
 * no operation sees another half done.
 */
export class StoreFiles {
  /** Hears what has reached the disk. */
  readonly updates: Listeners<[update: StoreUpdate]>;
  /** Hears each key whose damaged file is set aside, when that happens. */
  readonly damaged: Listeners<[key: string]>;
  private readonly files: DataFiles;
  private readonly disk: DiskValues;
  private readonly waiting: PageSaves;
  private readonly log: Log;
  private number = 0;
  /** Encrypted values that are being read, with their JSON where a thread writes it. */
  private readonly opening = new Map<string, Promise<Uint8Array | undefined>>();
  /** Keys of those that pages only read when they need them. */
  private readonly readByPages = new Set<string>();

  constructor({ dir, log, codec, openBeside, now = () => new Date() }: StoreFilesOptions) {
    this.log = log;
    const report = (error: unknown): void => log.warn('[Store] 被吞掉的异常:', error);
    this.updates = new Listeners(report);
    this.files = new DataFiles(dir, log, now);
    this.disk = new DiskValues(this.files, codec, log, openBeside);
    this.waiting = new PageSaves(this.disk, (values) => this.tell(values));
    this.damaged = this.disk.damaged;
    this.disk.replaced.add((key) => this.tell([{ key, steps: [{}] }]));
  }

  /** Takes a save of a page; settles once it is on the disk. */
  async save(save: PageSave): Promise<{ ok: true }> {
    for (const { key } of save.changes) this.readByPages.add(validKey(key));
    return this.waiting.add(save);
  }

  /** The newest value of a key, saves that still wait included; null without one. Throws when the file cannot be read. */
  read<K extends string>(key: K): AnyStoreValue<K> | null {
    return deepFreeze(this.waiting.newest(validKey(key)).seen ?? null) as AnyStoreValue<K> | null;
  }

  /** Whether a key is without a value because its file turned out to be damaged in this run. */
  isLost(key: string): boolean {
    return this.read(key) === null && this.disk.lost.has(key);
  }

  /** The value as it is on the disk now. */
  readFromDisk(key: string): unknown {
    return this.disk.get(validKey(key)).seen ?? null;
  }

  /** Changes a value on top of the newest one, so that neither a page's change nor the caller's is lost. null removes it. */
  update<K extends string>(key: K, change: (value: AnyStoreValue<K> | null) => AnyStoreValue<K> | null): void {
    this.waiting.settle(validKey(key));
    const before = this.disk.get(key);
    const content: unknown = change(deepFreeze(before.seen ?? null) as AnyStoreValue<K> | null);
    const parts = partsOfKey(key);
    const { value, change: made } = compare(before.seen, content ?? undefined, parts);
    if (value === undefined && content !== null) throw new TypeError('该数据无法保存为 JSON');
    if (!made) return;
    const after = before.withEntering(value);
    this.disk.put(key, after);
    const heard = after.seen === value ? made : compare(before.seen, after.seen, parts).change;
    if (heard) this.tell([{ key, steps: [{ change: heard }] }]);
  }

  /** Gives a key another value. */
  write<K extends string>(key: K, value: AnyStoreValue<K>): void {
    this.update(key, () => value);
  }

  /** Removes a key for good: neither a waiting save nor a left-over journal brings it back. */
  remove(key: string): void {
    this.waiting.settle(validKey(key));
    this.disk.remove(key);
    this.tell([{ key, steps: [{ change: { gone: true } }] }]);
  }

  /** Writes every waiting save now. */
  flush(): void {
    this.waiting.settleAll();
    this.disk.bringAllBack();
  }

  /**
   * All that is stored under a key, with what reaches no feature, for exports and their like; not to be changed.
   * Private records that cannot be decrypted here keep their encrypted text. null without a value.
   */
  readWhole(key: string): unknown {
    return this.waiting.newest(validKey(key)).whole ?? null;
  }

  /**
   * The same for the phone, with the time of the last change in milliseconds. Throws when any of it cannot be decrypted
   * here: what reads as empty or as encrypted text would come back as the user's own change.
   */
  readOpened(key: string): { value: unknown; time: number } {
    this.waiting.settle(validKey(key));
    const { whole = null, sealed } = this.disk.get(key);
    if (sealed > 0) throw new Error('有内容在这台电脑上无法解密');
    return { value: whole, time: this.files.time(key) };
  }

  /**
   * Puts what became of such a value in its place, as if it had changed at `time`; 0 stands for now. What both share is
   * neither encrypted nor sent anew. `isDue` is asked right before, since a long content takes its time: when it is not
   * any more, nothing changes, and the answer is false.
   */
  async replaceOpened(key: string, content: unknown, time: number, isDue: () => boolean): Promise<boolean> {
    const after = this.disk.get(validKey(key)).withWhole(content);
    for (const _ of after.prepare()) await rest();
    try {
      if (after.isLong) await this.disk.writeAhead(after);
      if (!isDue()) return false;
      this.waiting.settle(key);
      const before = this.disk.get(key);
      this.disk.put(key, after);
      if (time > 0) this.disk.setTime(key, time);
      const { value, change } = compare(before.seen, after.seen, partsOfKey(key));
      // Whoever applies a change lets no record's time go back, but here it may.
      if (change) this.tell([{ key, steps: [isSame(value, after.seen) ? { change } : {}] }]);
      return true;
    } finally {
      this.disk.dropAhead(after);
    }
  }

  /** Lets a value count as changed at `time`, in milliseconds. */
  setTime(key: string, time: number): void {
    this.disk.setTime(validKey(key), time);
  }

  /** The names of all damaged files that were set aside, `<key>.corrupt-<time>`. */
  setAsideCopies(): string[] {
    return this.files.setAsideCopies();
  }

  /** What lies in the data folder and belongs to no key, such as damaged files that were set aside. */
  removeStrangers(): void {
    this.files.removeStrangers();
  }

  /**
   * Puts values in the place of all that is stored under their keys; null removes one. Their parts may be encrypted already,
   * as in a backup. All or none: throws a `RefusedError` for the first that the disk refuses. Gives the keys whose new value
   * has another form than theirs: they stay as they are.
   */
  replaceAll(contents: ReadonlyMap<string, unknown>): string[] {
    const odd: string[] = [];
    const values = [...contents].flatMap(([key, content]) => {
      this.waiting.settle(validKey(key));
      try {
        return this.disk.valueOf(key, content);
      } catch (error) {
        if (!(error instanceof SyntaxError)) throw new RefusedError(key, error);
        odd.push(key);
        return [];
      }
    });
    this.disk.putAll(values);
    this.tell(
      values.map(({ key, seen }) => ({ key, steps: [{ change: seen === undefined ? { gone: true } : { to: seen } }] })),
    );
    return odd;
  }

  /** Every key that has a file. */
  keys(): string[] {
    this.flush();
    return this.files.keys();
  }

  /**
   * One JSON record of all that is stored under the keys, encrypted as on the disk, and of the fields in `more`; in pieces.
   * Keys without a value are missing, also when their file turns out to be damaged and is set aside. Throws when a
   * file cannot be read.
   */
  joinStored(keys: readonly string[], more: JsonRecord = {}): Buffer[] {
    const fields: Buffer[] = [];
    const add = (name: string, json: Buffer): void => {
      fields.push(Buffer.from(`${fields.length > 0 ? ',' : '{'}${JSON.stringify(name)}:`), json);
    };
    for (const key of keys) {
      const json = this.storedJson(key);
      if (json) add(key, json);
    }
    for (const [name, value] of Object.entries(more)) add(name, Buffer.from(JSON.stringify(value)));
    return [...fields, Buffer.from(fields.length > 0 ? '}' : '{}')];
  }

  private storedJson(key: string): Buffer | null {
    this.waiting.settle(validKey(key));
    try {
      const value = this.disk.get(key);
      return value.whole === undefined ? null : value.json;
    } catch (error) {
      // Nobody needs to decrypt what a snapshot holds.
      if (error instanceof LockedError) return Buffer.from(JSON.stringify(JSON.parse(this.files.read(key))));
      throw error;
    }
  }

  /** Begins with what is encrypted: threads may be at it while the application itself is still being read. */
  openAhead(): void {
    for (const key of this.startKeys())
      if (keyInfo(key).secret && !this.opening.has(key)) this.opening.set(key, this.disk.openAhead(key));
  }

  /**
   * Uses the time until the first page asks for its data: the browser takes longer to start than they to be read. After
   * each key it gets an answer to whatever it asks meanwhile. `prepare` gets each value that the page will get.
   */
  async readAhead(prepare: HostSession['prepareValue'] = () => {}): Promise<void> {
    try {
      this.openAhead();
      await setImmediate(); // The rest of the start comes first.
      for (const key of this.startKeys()) {
        if (this.opening.has(key)) continue;
        prepare(this.lookAt(key)?.seen);
        await setImmediate();
      }
      for (const [key, opened] of this.opening) {
        const json = await opened;
        this.opening.delete(key);
        prepare(this.lookAt(key)?.seen, json);
        await setImmediate();
      }
    } catch (error) {
      this.log.warn('[Store] 预读失败:', error);
    }
  }

  /** Every key's value. A file that does not parse is set aside; one that cannot be read makes all of it fail. */
  loadAll(): LoadedData {
    this.flush();
    // Without a prototype, a key named "__proto__" is a key like any other.
    const data: LoadedData['data'] = Object.create(null);
    const sealed: LoadedData['sealed'] = Object.create(null);
    const lockedKeys: string[] = [];
    for (const key of this.startKeys()) {
      const value = this.lookAt(key);
      if (!value) lockedKeys.push(key);
      else if (value.seen !== undefined) data[key] = value.seen;
      if (value?.sealed) sealed[key] = value.sealed;
    }
    return { data, sealed, corruptKeys: this.takeCorruptKeys(), lockedKeys, number: this.number };
  }

  private startKeys(): string[] {
    return this.files.keys().filter(isForStart);
  }

  /** null when it cannot be decrypted in this run. */
  private lookAt(key: string): StoredValue | null {
    try {
      return this.disk.get(key);
    } catch (error) {
      if (error instanceof LockedError) return null;
      throw error;
    }
  }

  /** A key's value for a page, which from now on hears of its changes. */
  async readForPage(key: string): Promise<NumberedValue> {
    await this.disk.openAhead(validKey(key));
    this.waiting.settle(key);
    this.readByPages.add(key);
    const { seen, sealed } = this.disk.get(key);
    return { value: seen, sealed, corruptKeys: this.takeCorruptKeys(), number: this.number };
  }

  private takeCorruptKeys(): string[] {
    const keys = [...this.disk.corrupt];
    this.disk.corrupt.clear();
    return keys;
  }

  /** Makes ready what the first change of each long list needs, and a backup, in slices that leave the process free. */
  async prepareChanges(): Promise<void> {
    for (const _ of this.disk.prepare()) await rest();
  }

  private tell(values: StoreUpdate['values']): void {
    const heard = values.filter(({ key }) => !keyInfo(key).onDemand || this.readByPages.has(key));
    if (heard.length === 0) return;
    this.updates.emit({
      number: ++this.number,
      values: heard.map(({ key, steps }) => ({ key, steps: steps.map(withoutLongChange) })),
    });
  }
}

function withoutLongChange({ change, ...step }: UpdateStep): UpdateStep {
  return change && JSON.stringify(change).length < LONG_CHANGE ? { ...step, change } : step;
}

function validKey(key: string): string {
  if (!isValidStoreKey(key)) throw new Error('非法的存储键名');
  return key;
}

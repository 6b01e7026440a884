import { existsSync, mkdirSync, readdirSync, readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { fileStamp } from '../../../base/data/shared/dates';
import { Listeners } from '../../../base/data/shared/listeners';
import { errorMessage, type JsonRecord } from '../../../base/data/shared/objects';
import { moveFileSync, removeFileSync, replaceFileSync } from '../../../base/files/main/atomic';
import { readBusyFile } from '../../../base/files/main/busy';
import { isMacCompanion, isValidStoreKey } from '../../../base/files/main/paths';
import type { Log } from '../../log/main/log';

/** Encrypts the sensitive parts of a value on its way to the disk and back. */
export interface StoreCodec {
  encode(key: string, value: unknown): unknown;
  /** Throws when the value cannot be read in this run. */
  decode(key: string, value: unknown): unknown;
  /** Whether a part that belongs encrypted still lies open. */
  needsEncoding(key: string, value: unknown): boolean;
}

export interface StoreFilesOptions {
  dir: string;
  log: Log;
  codec: StoreCodec;
  now?: () => Date;
}

export interface LoadedData {
  data: Record<string, unknown>;
  /** Keys whose value could not be read; what was in them is kept on the disk. */
  corruptKeys: string[];
}

interface Batch {
  value: unknown;
  timer: NodeJS.Timeout;
  waiters: { resolve(answer: { ok: true }): void; reject(error: unknown): void }[];
}

/** Saves of one key within this time become one write. */
const COALESCE_MS = 150;

/**
 * The files of the data folder, one JSON value for each key, and the only code that touches them.
 * Every operation but the waiting of `save` is synchronous, so none sees another half done.
 */
export class StoreFiles {
  private readonly batches = new Map<string, Batch>();
  /** Keys whose file could not be decrypted the last time: writing them would destroy it. */
  private readonly unreadable = new Set<string>();
  /** Hears what pages save, at once: the disk has it a moment later. */
  readonly pageSaves = new Listeners<[key: string, value: unknown]>((error) => this.reportListener(error));
  /** Hears each key whose damaged file is set aside, when that happens. */
  readonly damaged = new Listeners<[key: string]>((error) => this.reportListener(error));
  /** Every key's value for the next `loadAll`; void after any change. */
  private ahead: LoadedData['data'] | null = null;
  /** Keys that could not be read since the last `loadAll` came to its end: a file is set aside only once. */
  private readonly corrupt = new Set<string>();
  private readonly dir: string;
  private readonly log: Log;
  private readonly codec: StoreCodec;
  private readonly now: () => Date;

  constructor({ dir, log, codec, now = () => new Date() }: StoreFilesOptions) {
    this.dir = dir;
    this.log = log;
    this.codec = codec;
    this.now = now;
    mkdirSync(dir, { recursive: true });
    this.recoverJournals();
  }

  /** Writes a value a moment later, together with what else is saved under the key; settles once it is on the disk. */
  save(key: string, value: unknown): Promise<{ ok: true }> {
    this.pageSaves.emit(key, value);
    return new Promise((resolve, reject) => {
      const open = this.batches.get(key);
      const batch = open ?? { value, timer: setTimeout(() => this.issue(key), COALESCE_MS), waiters: [] };
      batch.value = value;
      batch.waiters.push({ resolve, reject });
      this.batches.set(key, batch);
    });
  }

  /** The value of a key, saves that still wait included; null without one. Throws when the file cannot be read. */
  read(key: string): unknown {
    this.issue(key);
    return this.readFromDisk(key);
  }

  /** The value as it is on the disk now. */
  readFromDisk(key: string): unknown {
    const path = this.path(key);
    return existsSync(path) ? this.codec.decode(key, JSON.parse(readText(path))) : null;
  }

  /**
   * All that is stored under a key, with the elements that reach no feature, for exports and their like. Private
   * records that cannot be decrypted here keep their encrypted text. null without a value.
   */
  readWhole(key: string): unknown {
    return this.read(key);
  }

  /** Puts a value in the place of all that is stored under a key. Its parts may be encrypted already, as in a backup. */
  replaceWhole(key: string, value: unknown): void {
    this.write(key, value);
  }

  /** Every key that has a file. */
  keys(): string[] {
    this.flush();
    return this.names().map((name) => name.slice(0, -'.json'.length));
  }

  /**
   * One JSON record of all that is stored under the keys, encrypted as on the disk, and of the fields in `more`.
   * Keys without a value are missing, also when their file turns out to be damaged and is set aside. Throws when a
   * file cannot be read.
   */
  joinStored(keys: readonly string[], more: JsonRecord = {}): Buffer {
    const fields: Buffer[] = [];
    const add = (name: string, json: Buffer): void => {
      fields.push(Buffer.from(`${fields.length > 0 ? ',' : '{'}${JSON.stringify(name)}:`), json);
    };
    for (const key of keys) {
      const json = this.storedJson(key);
      if (json) add(key, json);
    }
    for (const [name, value] of Object.entries(more)) add(name, Buffer.from(JSON.stringify(value)));
    return Buffer.concat([...fields, Buffer.from(fields.length > 0 ? '}' : '{}')]);
  }

  private storedJson(key: string): Buffer | null {
    this.issue(key);
    const path = this.path(key);
    if (!existsSync(path)) return null;
    const text = readText(path);
    try {
      JSON.parse(text);
      return Buffer.from(text);
    } catch (error) {
      this.setAside(key, error);
      return null;
    }
  }

  /** Writes at once. What pages have saved before is on the disk first, and overwritten. */
  write(key: string, value: unknown): void {
    this.issue(key);
    this.writeNow(key, value);
  }

  /** Changes a value on top of the newest one, so that neither the page's nor the caller's change is lost. */
  update(key: string, change: (value: unknown) => unknown): void {
    this.write(key, change(this.read(key)));
  }

  /** Removes a key for good: neither a waiting save nor a left-over journal brings it back. */
  remove(key: string): void {
    this.issue(key);
    this.ahead = null;
    removeFileSync(this.journal(key));
    removeFileSync(this.path(key));
    this.unreadable.delete(key);
  }

  /** Writes every waiting save now. */
  flush(): void {
    for (const key of [...this.batches.keys()]) this.issue(key);
  }

  /** Uses the time until the first page asks for its data: the browser takes longer to start than they to be read. */
  readAhead(): void {
    try {
      this.ahead = this.readAll();
    } catch (error) {
      this.log.warn('[Store] 预读失败:', error);
    }
  }

  /** Every key's value. A file that does not parse is set aside; one that cannot be read makes all of it fail. */
  loadAll(): LoadedData {
    this.flush();
    const data = this.ahead ?? this.readAll();
    const corruptKeys = [...this.corrupt];
    this.ahead = null;
    this.corrupt.clear();
    return { data, corruptKeys };
  }

  private readAll(): LoadedData['data'] {
    // Without a prototype, a key named "__proto__" is a key like any other.
    const data: LoadedData['data'] = Object.create(null);
    for (const name of this.names()) {
      const key = name.slice(0, -'.json'.length);
      const text = readText(join(this.dir, name));
      try {
        data[key] = this.parse(key, text);
        this.unreadable.delete(key);
      } catch (error) {
        this.corrupt.add(key);
        if (error instanceof SyntaxError) this.setAside(key, error);
        else this.lock(key, error);
      }
    }
    return data;
  }

  private names(): string[] {
    return readdirSync(this.dir, { withFileTypes: true })
      .filter((entry) => entry.name.endsWith('.json') && !isMacCompanion(entry.name) && !entry.isDirectory())
      .map(({ name }) => name);
  }

  private parse(key: string, text: string): unknown {
    const stored: unknown = JSON.parse(text);
    if (this.codec.needsEncoding(key, stored)) this.encodeStored(key, stored);
    return this.codec.decode(key, stored);
  }

  /** Values written before their key was protected are encrypted once they are found. */
  private encodeStored(key: string, value: unknown): void {
    try {
      this.writeNow(key, value);
      this.log.info('[Store] 明文敏感值已加密迁移:', key);
    } catch (error) {
      this.log.warn('[Store] 加密迁移写回失败（下次启动重试）:', { key, error });
    }
  }

  private setAside(key: string, error: unknown): void {
    this.log.error('[Store] store-load-all 解析失败:', { key, error });
    const now = this.now();
    const base = `${key}.corrupt-${fileStamp(now)}-${String(now.getMilliseconds()).padStart(3, '0')}`;
    const names = [base, ...Array.from({ length: 98 }, (_, i) => `${base}-${i + 2}`)];
    const free = names.find((name) => !existsSync(join(this.dir, name)));
    if (!free) return;
    try {
      moveFileSync(join(this.dir, `${key}.json`), join(this.dir, free));
      this.log.info('[Store] 损坏文件已隔离为:', free);
      this.damaged.emit(key);
    } catch (failure) {
      this.log.error('[Store] 损坏文件隔离失败:', { key, error: failure });
    }
  }

  private reportListener(error: unknown): void {
    this.log.warn('[Store] 被吞掉的异常:', error);
  }

  private lock(key: string, error: unknown): void {
    this.unreadable.add(key);
    this.log.error('[Store] store-load-all 解密失败:', { key, error });
  }

  /** Writes the open batch of a key, if there is one. */
  private issue(key: string): void {
    const batch = this.batches.get(key);
    if (!batch) return;
    clearTimeout(batch.timer);
    this.batches.delete(key);
    try {
      this.writeNow(key, batch.value);
      for (const waiter of batch.waiters) waiter.resolve({ ok: true });
    } catch (error) {
      for (const waiter of batch.waiters) waiter.reject(error);
    }
  }

  private writeNow(key: string, value: unknown): void {
    if (this.unreadable.has(key)) throw new Error('该数据暂时无法解密，为保护原文件已停止写入');
    const text = JSON.stringify(this.codec.encode(key, value));
    if (text === undefined) throw new TypeError('该数据无法保存为 JSON');
    this.ahead = null;
    replaceFileSync(this.path(key), text, this.journal(key));
  }

  private path(key: string): string {
    if (!isValidStoreKey(key)) throw new Error('非法的存储键名');
    return join(this.dir, `${key}.json`);
  }

  private journal(key: string): string {
    return `${this.path(key)}.journal`;
  }

  /** A journal that is newer than its target, or has none, was cut off before the last step of its write. */
  private recoverJournals(): void {
    for (const name of readdirSync(this.dir)) {
      if (!name.endsWith('.journal')) continue;
      const journal = join(this.dir, name);
      const target = journal.slice(0, -'.journal'.length);
      try {
        const wanted = !existsSync(target) || statSync(journal).mtimeMs > statSync(target).mtimeMs;
        if (!wanted || !parses(readFileSync(journal, 'utf8'))) removeFileSync(journal);
        else {
          moveFileSync(journal, target);
          this.log.info('[Store] journal 比正式文件新，已恢复数据:', name);
        }
      } catch (error) {
        // Whatever failed, a newer journal is kept for the next start.
        this.log.warn('[Store] journal 恢复失败:', { name, error: errorMessage(error) });
      }
    }
  }
}

/** Editors on Windows begin their files with a byte-order mark, which is no JSON. */
function readText(path: string): string {
  return readBusyFile(path)
    .toString()
    .replace(/^\uFEFF/, '');
}

function parses(text: string): boolean {
  try {
    JSON.parse(text);
    return true;
  } catch {
    return false;
  }
}

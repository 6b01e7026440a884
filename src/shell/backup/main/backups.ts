import { attempt } from '../../../base/data/shared/attempt';
import { KeyedQueue } from '../../../base/data/shared/keyed-queue';
import { isRecord, type JsonRecord, parseJson, recordOf } from '../../../base/data/shared/objects';
import { isValidStoreKey } from '../../../base/files/main/paths';
import type { BackupFileInfo, TakenBack } from '../../bridge/shared/types';
import type { Log } from '../../log/main/log';
import type { StoreFiles } from '../../store/main/store-files';
import type { StoreCodec } from '../../store/main/stored-value';
import { namesOf, type Parts, partsOf, recordFrom } from '../../store/shared/changes';
import { holdsCredentials, withOwnCredentials, withoutCredentials } from '../../store/shared/credentials';
import { isStoreKey, partsOfKey, type StoreKey } from '../../store/shared/keys';
import { inKeyOrder } from '../../store/shared/order';
import type { BackupMemory, DataReplacement } from '../../store/shared/records';
import { isCovered, originOf, readUserData, userDataKeys } from '../../store/shared/snapshot';
import type { BackupFiles, BackupKind } from './backup-files';

interface BackupsOptions {
  files: BackupFiles;
  store: StoreFiles;
  codec: StoreCodec;
  log: Log;
  version: string;
  now: () => Date;
}

/**
 * Snapshots of all data of the user, as they lie on the disk. When a data file is lost, the newest backup that still
 * holds its content stays until that is restored, however many others are written meanwhile.
 */
export class Backups {
  private readonly queue = new KeyedQueue();
  private takenBack: TakenBack | null = null;
  /** The backup that was looked at last: it makes no room for the copy that is made before it is restored. */
  private chosen = '';
  /** Those that the user can choose from make no room for the next backup, which may come by itself. */
  private offered: readonly string[] = [];

  constructor(private readonly at: BackupsOptions) {
    const { store } = at;
    store.damaged.add((key) => this.hold([key]));
    store.updates.add(({ values }) => {
      const removed = values.filter(({ steps }) => steps.some(({ change }) => change && 'gone' in change));
      if (removed.length > 0) this.forget(removed.map(({ key }) => key));
    });
  }

  /** Looks for data files that have vanished since the last run. */
  lookForLost(): void {
    const { store } = this.at;
    const there = new Set(store.keys());
    const present = store.read('backupMemory')?.present ?? this.presentBefore(there);
    const lost = present.filter((key) => !there.has(key));
    if (lost.length > 0) this.hold(lost);
  }

  /** What is remembered lies in the data folder, too. When it went with the rest, the newest backup tells what was there. */
  private presentBefore(there: ReadonlySet<string>): string[] {
    if (!this.at.store.isLost('backupMemory') && this.keys().some((key) => there.has(key))) return [];
    const [newest] = this.contents();
    return newest?.keys ?? [];
  }

  /** Gives the path of the new file. */
  save(kind: BackupKind = 'daily'): Promise<string> {
    const { store, files } = this.at;
    return this.queue.run('save', async () => {
      await store.prepareChanges();
      const content = this.content();
      const name = files.nameFor(kind);
      const path = await files.write(name, content, () => new Set([...this.held, this.chosen, ...this.offered]));
      this.offered = [];
      const there = new Set(store.keys());
      const present = this.keys().filter((key) => there.has(key));
      this.remember((memory) => ({ ...memory, present }));
      return path;
    });
  }

  private content(): Buffer[] {
    const { store, now, version } = this.at;
    return store.joinStored(this.keys(), { _backupDate: now().toISOString(), ...originOf(version) });
  }

  /** Newest first. */
  list(): BackupFileInfo[] {
    return this.at.files.list().map((file) => ({ ...file, lost: this.lostIn(file.name) }));
  }

  /** The same, for the user to choose from. */
  offer(): BackupFileInfo[] {
    const offered = this.list();
    this.offered = offered.map(({ name }) => name);
    return offered;
  }

  /** The keys for which a backup is kept. */
  private lostIn(name: string): string[] {
    return Object.entries(this.memory.lost).flatMap(([key, names]) => (names.includes(name) ? key : []));
  }

  check(name: string): { unreadable: string[] } | null {
    this.chosen = name;
    return this.checkText(this.at.files.read(name));
  }

  /** The keys of which something can't be decrypted here; null for a text that is damaged or holds no data. */
  checkText(text: string): { unreadable: string[] } | null {
    const data = readUserData(text);
    return data && { unreadable: Object.keys(data).filter((key) => this.isSealed(key, data[key])) };
  }

  private isSealed(key: string, value: unknown): boolean {
    let sealed = 0;
    try {
      this.at.codec.decode(key, value, () => sealed++);
      return sealed > 0;
    } catch {
      return true;
    }
  }

  /** All data in a readable text, with the fields in `more`. */
  export(withKeys: boolean, more: JsonRecord = {}): string {
    const { store, now, version } = this.at;
    const values = this.keys().map((key) => [key, store.readWhole(key)] as const);
    const data = Object.fromEntries(values.filter(([, value]) => value !== null));
    const payload = { ...data, ...more, _exportDate: now().toISOString(), ...originOf(version) };
    return JSON.stringify(withKeys ? payload : withoutCredentials(payload), null, 2);
  }

  /**
   * `lost`: only what this backup is kept for comes back, beside what was written since. Gives the keys that stay as they
   * are, since the backup holds nothing readable for them.
   */
  restore(name: string, part: 'all' | 'lost', copy: string): string[] {
    const data = this.read(this.at.files.read(name));
    const lost = this.lostIn(name);
    const odd = this.replaceAll({ name: '恢复', copy }, part === 'all' ? this.instead(data) : this.beside(data, lost));
    const restored = lost.filter((key) => !odd.includes(key));
    // The backup has done its work for what was restored: only now, since until then a start would take it back.
    attempt('更新备份记录', () =>
      this.changeLost((key, names) => (restored.includes(key) ? without(names, name) : names)),
    );
    return odd;
  }

  /** Puts an export in the place of all data. Gives the keys that stay as they are, as `restore` does. */
  import(text: string, copy: string): string[] {
    return this.replaceAll({ name: '导入', copy }, this.instead(this.withOwnCredentials(this.read(text))));
  }

  /** Where an export holds no API key or login, or one that can't be decrypted here, the user keeps the present one. */
  private withOwnCredentials(data: JsonRecord): JsonRecord {
    const { store, codec } = this.at;
    const keys = Object.keys(data).filter(holdsCredentials);
    const opened = keys.map((key) => [key, codec.decode(key, data[key])]);
    const own = recordOf(parseJson(Buffer.concat(store.joinStored([...keys, 'qweatherApiHost'])).toString()));
    const proxyConfig = codec.decode('proxyConfig', own.proxyConfig);
    return withOwnCredentials({ ...data, ...Object.fromEntries(opened) }, { ...own, proxyConfig });
  }

  /** Removes every value but these, also those that no backup holds. Which backup is kept for what counts as long as there are any. */
  clear(copy: string, stays: readonly string[], withBackups: boolean): void {
    const { store } = this.at;
    const kept = withBackups ? stays : [...stays, 'backupMemory'];
    const cleared = store.keys().filter((key) => isValidStoreKey(key) && !kept.includes(key));
    this.replaceAll({ name: '清空', copy }, new Map(cleared.map((key) => [key, null])));
  }

  private read(text: string): JsonRecord {
    const data = readUserData(text);
    if (!data) throw new Error('备份文件损坏');
    return data;
  }

  /**
   * Does what `StoreFiles.replaceAll` does. Notes where the data from before are as long as it is under way, for a start that
   * finds it cut off.
   */
  private replaceAll(replacement: DataReplacement, contents: ReadonlyMap<string, unknown>): string[] {
    const { store } = this.at;
    store.write('dataReplacement', replacement);
    try {
      // With the note itself: it is over when that is gone.
      return store.replaceAll(new Map([...contents, ['dataReplacement', null]]));
    } finally {
      this.endReplacement();
    }
  }

  /** While another program holds the note, it stays. A later start must not find it: it would take back all since then. */
  private endReplacement(): void {
    const { store } = this.at;
    if (store.read('dataReplacement')) attempt('清理替换记录', () => store.remove('dataReplacement'));
  }

  /** Takes back what the last run was replacing when it ended, before anybody sees half of it. */
  takeBack(): void {
    const { store, files, log } = this.at;
    const replacement = store.read('dataReplacement');
    if (!replacement) return;
    const { name, copy } = replacement;
    const putBack = (): true | undefined =>
      attempt('退回被中断的替换', () => {
        store.replaceAll(this.instead(this.read(files.read(copy))));
        return true;
      });
    const half = files.nameFor('safety');
    attempt('退回前备份', () => files.writeNow(half, this.content(), new Set([...this.held, copy])));
    let isWhole = putBack();
    if (!isWhole) {
      // The data from before need the room more.
      attempt('腾出空间', () => files.remove(half));
      isWhole = putBack();
    }
    // Whatever has failed: from now on the user works with these data, and they must not be replaced again.
    this.endReplacement();
    this.takenBack = { name, isWhole: isWhole === true };
    log.warn('[Backup] 上次替换数据时中断:', { name, copy, isWhole });
  }

  /** What was taken back at the start, once. Each page asks when it begins, and no replacement is under way then. */
  tellTakenBack(): TakenBack | null {
    this.endReplacement();
    const { takenBack } = this;
    this.takenBack = null;
    return takenBack;
  }

  /** What was lost, beside what was written since. */
  private beside(data: JsonRecord, lost: readonly string[]): Map<string, unknown> {
    const conversations = lost.includes('agentSessions') ? this.conversationsIn(data) : [];
    return new Map([...conversations, ...lost].map((key) => [key, this.withOld(key, data[key])]));
  }

  /** Those of which there is nothing now. Without their list, nobody could tell that they were missing. */
  private conversationsIn(data: JsonRecord): string[] {
    const { store } = this.at;
    return keysOf(data.agentSessions).filter((key) => !isStoreKey(key) && data[key] && !store.readWhole(key));
  }

  private withOld(key: string, stored: unknown): unknown {
    const { store, codec } = this.at;
    const all = joined(store.readWhole(key), codec.decode(key, stored), partsOfKey(key));
    return Array.isArray(all) ? inKeyOrder(key as StoreKey, all) : all;
  }

  /** Other data in the place of all that the user has. */
  private instead(data: JsonRecord): Map<string, unknown> {
    const keys = keysOf(this.at.store.read('agentSessions'), data.agentSessions);
    const contents = keys.map((key) => [key, data[key] ?? null] as const);
    return new Map(contents.filter(([key, content]) => content !== null || isCovered(key, data)));
  }

  private keys(): string[] {
    return keysOf(this.at.store.read('agentSessions'));
  }

  private get memory(): BackupMemory {
    return { present: [], lost: {}, ...this.at.store.read('backupMemory') };
  }

  private remember(change: (memory: BackupMemory) => BackupMemory): void {
    this.at.store.write('backupMemory', change(this.memory));
  }

  private get held(): ReadonlySet<string> {
    return new Set(Object.values(this.memory.lost).flat());
  }

  /** Names other backups for each lost key; null: it is lost no longer. */
  private changeLost(change: (key: string, names: string[]) => string[] | null): void {
    this.remember(({ present, lost }) => {
      const changed = Object.entries(lost).map(([key, names]) => [key, change(key, names)] as const);
      return { present, lost: Object.fromEntries(changed.filter((entry): entry is [string, string[]] => !!entry[1])) };
    });
  }

  /** Keeps, of the backups there are now, the newest that holds each key. Later ones may hold what was written since. */
  private hold(keys: readonly string[]): void {
    const own = this.keys();
    const missing = new Set(keys.filter((key) => own.includes(key)));
    if (missing.size === 0) return;
    const found = Object.fromEntries([...missing].map((key) => [key, [] as string[]]));
    for (const { name, keys } of this.contents()) {
      for (const key of keys) if (missing.delete(key)) found[key] = [name];
      if (missing.size === 0) break;
    }
    this.at.log.warn('[Backup] 数据丢失，仍有它的备份会一直保留:', found);
    this.remember(({ present, lost }) => {
      const held = Object.entries(found).map(([key, names]) => [key, [...new Set([...(lost[key] ?? []), ...names])]]);
      return { present: present.filter((key) => !found[key]), lost: { ...lost, ...Object.fromEntries(held) } };
    });
  }

  /** The keys of each backup, the newest first. */
  private *contents(): Generator<{ name: string; keys: string[] }> {
    const { files } = this.at;
    for (const name of files.made()) {
      const data = attempt('读取备份', () => readUserData(files.read(name)));
      if (data) yield { name, keys: Object.keys(data) };
    }
  }

  /** Keys that were removed on purpose: nobody will miss them. */
  private forget(keys: readonly string[]): void {
    if (this.memory.present.some((key) => keys.includes(key)))
      this.remember((memory) => ({ ...memory, present: memory.present.filter((key) => !keys.includes(key)) }));
  }
}

/** What was lost, beside what was written since: of a list's elements the newer version stays, of single values the lost one. */
function joined(present: unknown, lost: unknown, parts?: Parts): unknown {
  if (!parts || parts.by === 'place') return lost;
  if (Array.isArray(present) && Array.isArray(lost)) {
    const names = new Set(namesOf(present, parts));
    const lostNames = namesOf(lost, parts);
    return [...present, ...lost.filter((_, place) => !names.has(lostNames[place]!))];
  }
  if (!isRecord(present) || !isRecord(lost)) return lost;
  const fields = new Map(Object.entries(present));
  for (const [name, field] of Object.entries(lost))
    fields.set(name, joined(present[name], field, partsOf(parts, name)));
  return recordFrom(fields, parts);
}

/** null: none is left. */
function without(names: readonly string[], name: string): string[] | null {
  const left = names.filter((other) => other !== name);
  return left.length > 0 ? left : null;
}

/** `userDataKeys` without conversations whose name no file can have: one from a foreign text must not stop all backups. */
const keysOf = (...agentSessions: unknown[]): string[] => userDataKeys(...agentSessions).filter(isValidStoreKey);

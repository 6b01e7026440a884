import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, utimesSync } from 'node:fs';
import { basename, join } from 'node:path';
import { attempt } from '../../../base/data/shared/attempt';
import { errorMessage, parseJson } from '../../../base/data/shared/objects';
import {
  moveFileSync,
  removeFileSync,
  replaceFileSync,
  writeAside,
  writeWholeSync,
} from '../../../base/files/main/atomic';
import { readBusyFile, whenFree } from '../../../base/files/main/busy';
import { readJsonText, setFileAside } from '../../../base/files/main/json-file';
import { isMacCompanion, isValidStoreKey } from '../../../base/files/main/paths';
import { dropAside, newAside } from '../../../base/files/main/unfinished';
import type { Log } from '../../log/main/log';

const ENDING = '.json';

/** The disk refused the file of a key. Its message begins with the system's name for the reason. */
export class RefusedError extends Error {
  constructor(
    readonly key: string,
    cause: unknown,
  ) {
    super(errorMessage(cause), { cause });
  }
}

/** The files of the data folder, one for each key, and the only code that touches them. */
export class DataFiles {
  constructor(
    private readonly dir: string,
    private readonly log: Log,
    private readonly now: () => Date,
  ) {
    mkdirSync(dir, { recursive: true });
    this.recoverJournals();
  }

  /** Every key that has a file. Old names count too, which no key could have today. */
  keys(): string[] {
    return readdirSync(this.dir, { withFileTypes: true })
      .filter((entry) => entry.name.endsWith(ENDING) && !isMacCompanion(entry.name) && !entry.isDirectory())
      .map(({ name }) => name.slice(0, -ENDING.length));
  }

  /** Another one as soon as anybody has written the file; null when there is none. Throws when that cannot be told. */
  stamp(key: string): string | null {
    const stat = whenFree(() => statSync(this.path(key), { throwIfNoEntry: false }));
    return stat?.isFile() ? `${stat.ino} ${stat.size} ${stat.mtimeMs}` : null;
  }

  read(key: string): string {
    return readJsonText(this.path(key));
  }

  write(key: string, content: Uint8Array): void {
    replaceFileSync(this.checkedPath(key), content, undefined, this.journal(key));
  }

  /** Brings a long content to the disk while the process goes on, and gives its path for `putInPlace`. */
  writeAside(key: string, content: Uint8Array): Promise<string> {
    return writeAside(this.checkedPath(key), content);
  }

  putInPlace(key: string, aside: string): void {
    moveFileSync(aside, this.checkedPath(key));
  }

  /** Neither the file nor a left-over journal stays. */
  remove(key: string): void {
    const path = this.checkedPath(key);
    removeFileSync(this.journal(key));
    removeFileSync(path);
  }

  /**
   * Gives many files other contents, or removes them (null): all of them or, if it throws a `RefusedError`, none. What
   * needs room is written before anything changes, and the old files step aside until the last one is replaced.
   */
  replaceAll(contents: ReadonlyMap<string, Uint8Array | null>): void {
    const moved: [from: string, to: string][] = [];
    const move = (from: string, to: string): void => {
      moveFileSync(from, to);
      moved.push([from, to]);
    };
    const changed = [...contents]
      .filter(([key, content]) => !this.holds(key, content))
      .map(([key, content]) => {
        const path = this.path(key);
        return { key, content, path, fresh: newAside(path), former: newAside(path) };
      });
    const forEach = (act: (file: (typeof changed)[number]) => void): void => {
      for (const file of changed) {
        try {
          act(file);
        } catch (error) {
          throw new RefusedError(file.key, error);
        }
      }
    };
    try {
      forEach(({ content, fresh }) => content && writeWholeSync(fresh, content));
      forEach(({ key, content, path, fresh, former }) => {
        if (this.stamp(key) !== null) move(path, former);
        if (content) move(fresh, path);
      });
    } catch (error) {
      for (const [from, to] of moved.reverse()) attempt('放回原来的数据', () => moveFileSync(to, from));
      for (const { fresh } of changed) dropAside(fresh);
      throw error;
    }
    for (const { former } of changed) dropAside(former);
    // What can't be removed goes at the next start.
    for (const key of contents.keys()) attempt('清理残留文件', () => removeFileSync(this.journal(key)));
  }

  private holds(key: string, content: Uint8Array | null): boolean {
    if (this.stamp(key) === null) return content === null;
    return this.size(key) === content?.length && readBusyFile(this.path(key)).equals(content);
  }

  /** In bytes; 0 without a file. */
  size(key: string): number {
    return statSync(this.path(key), { throwIfNoEntry: false })?.size ?? 0;
  }

  /** When the value changed last, in milliseconds; 0 without a file. */
  time(key: string): number {
    return statSync(this.path(key), { throwIfNoEntry: false })?.mtimeMs ?? 0;
  }

  setTime(key: string, ms: number): void {
    whenFree(() => utimesSync(this.path(key), ms / 1000, ms / 1000));
  }

  /** Gives a damaged file a name that no key has, with its content. False: it is still in its place. */
  setAside(key: string): boolean {
    try {
      const aside = setFileAside(this.path(key), this.now(), join(this.dir, key));
      this.log.info('[Store] 损坏文件已隔离为:', basename(aside));
      return true;
    } catch (failure) {
      this.log.error('[Store] 损坏文件隔离失败:', { key, error: failure });
      return false;
    }
  }

  /** The names of all damaged files that were set aside, `<key>.corrupt-<time>`. */
  setAsideCopies(): string[] {
    return readdirSync(this.dir).filter((name) => name.includes('.corrupt-'));
  }

  removeStrangers(): void {
    const own = new Set(
      this.keys()
        .filter(isValidStoreKey)
        .map((key) => key + ENDING),
    );
    for (const name of readdirSync(this.dir))
      if (!own.has(name)) rmSync(join(this.dir, name), { recursive: true, force: true });
  }

  path(key: string): string {
    return join(this.dir, key + ENDING);
  }

  private checkedPath(key: string): string {
    if (!isValidStoreKey(key)) throw new Error('非法的存储键名');
    return this.path(key);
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
        if (!wanted || parseJson(readFileSync(journal, 'utf8')) === null) removeFileSync(journal);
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

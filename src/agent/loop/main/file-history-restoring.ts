import { createHash, randomUUID } from 'node:crypto';
import { constants, createReadStream, type Stats } from 'node:fs';
import { chmod, copyFile, mkdir, readFile, readlink, rename, rm, rmdir, stat, symlink } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { setImmediate } from 'node:timers/promises';
import { errorMessage } from '../../../base/data/shared/objects';
import { statsAt } from '../../../base/files/main/entry-kind';
import { isThere } from '../../../base/files/main/is-there';
import { sameName } from '../../../base/files/main/letter-case';
import { moveEntry } from '../../../base/files/main/move-entry';
import { resolveRealPath } from '../../../base/files/main/real-path';
import { withAside } from '../../../base/files/main/unfinished';
import { writeUserFile } from '../../../base/files/main/user-file';
import { portionsOf, severalAtOnce } from '../../../base/process/main/breaks';

interface Kept {
  at: number; // ms
  /** The stamp of what the task has left there. Whatever has another one was written by somebody else. */
  after?: string;
  /** When the task has found last that somebody else had written there since its conversation did. */
  othersAt?: number; // ms
}

/** A file that was moved and not copied. */
export interface MovedFile extends Kept {
  /** Where it went; "" when it is gone. */
  place: string;
  /** Where it lay until then. It still does, as its stamp tells, when the move came to nothing. */
  before: string;
  stamp: string;
  /** Where a rewind that was cut off may have left it. */
  aside?: string;
}

interface CopiedFile extends Kept {
  hash: string; // SHA-256 of the content
  mode: number;
  stamp?: string;
  /** Where the file itself has gone, with what was written in it since. */
  went?: string;
}

/** What was at a path before a task changed it. */
export type KeptFile =
  | CopiedFile
  | (Kept & { link: string })
  | (Kept & { folder: number }) // its mode
  | (Kept & { missing: true })
  | MovedFile;
export type KeptFiles = Record<string, KeptFile>;

/** Where a rewind puts what it replaces. */
export interface Farewell {
  /** Whether there is a copy of the file now. */
  backUp(path: string): boolean;
  trash(path: string): Promise<void>;
}

/** More is copied beside the file instead of being read at once. */
const MAX_READ_BYTES = 1024 ** 3;

const SIDE_BY_SIDE = 8;
const GONE = '它被移走以后又删掉了，可以到系统回收站里找找';

/** Puts files back as they were. */
export class Restoring {
  /** Where moved files are again, by where they were. */
  readonly returned = new Map<string, string>();
  /** Moved files that are there, but couldn't be put back. */
  readonly waiting = new Set<KeptFile>();
  /** New folders that still hold something. */
  readonly left: string[] = [];
  private readonly paths: string[];
  private readonly failures: string[] = [];
  private readonly changed = new Set<string>();
  private readonly realFolders = new Set<string>();
  /** Moved files that can't be taken from where they are. */
  private readonly stuck = new Set<string>();

  /** `places`: where the moved files lie. */
  constructor(
    private readonly files: KeptFiles,
    private readonly places: ReadonlyMap<KeptFile, string>,
    private readonly contents: string,
    private readonly farewell: Farewell,
  ) {
    this.paths = Object.keys(files).sort();
  }

  /** Gives each moved file a place where nothing else that is put back touches it. To be saved before `run`. */
  plan(): void {
    for (const path of this.paths) {
      const kept = this.files[path]!;
      const place = this.places.get(kept);
      // Beside a name there may be no room for a longer one.
      if ('place' in kept && place !== path)
        kept.aside ??= join(dirname(this.highestOf(place || path)), `.tmp-${randomUUID()}`);
    }
  }

  async run(): Promise<{ changed: string[]; failures: string[] }> {
    const isNew = (path: string): boolean => 'missing' in this.files[path]!;
    const deepestFirst = [...this.paths].reverse();
    await this.each(this.paths, (path) => this.takeAside(path));
    // What is new may stand where something else had been.
    await this.each(deepestFirst.filter(isNew), (path) => this.remove(path));
    const isFolder = (path: string): boolean => 'folder' in this.files[path]!;
    const files = this.paths.filter((path) => !isFolder(path));
    await this.each(this.paths.filter(isFolder), (path) => this.putBack(path));
    await this.each(files, (path) => this.putBack(path), SIDE_BY_SIDE);
    await this.each(deepestFirst, (path) => this.closeFolder(path));
    // A folder counts only when it had been empty.
    const filled = new Set([...this.changed].map((path) => dirname(path)));
    const changed = [...this.changed].filter((path) => !(isFolder(path) && filled.has(path)));
    return { changed: changed.sort(), failures: this.failures };
  }

  /** `work` gives whether the file was not as it had been. `count`: of files at a time. */
  private async each(paths: readonly string[], work: (path: string) => Promise<boolean>, count = 1): Promise<void> {
    this.realFolders.clear();
    const attempt = async (path: string): Promise<void> => {
      try {
        if (await work(path)) this.changed.add(path);
      } catch (error) {
        this.failures.push(`${path}：${errorMessage(error)}`);
      }
    };
    for (const portion of portionsOf(paths)) {
      await severalAtOnce(portion, count, attempt);
      await setImmediate();
    }
  }

  /** What stands at a path. Behind a folder that has become a link lie other files. */
  private look(path: string): Stats | null {
    return this.isReal(dirname(path)) ? statsAt(path) : null;
  }

  private isReal(folder: string): boolean {
    if (this.realFolders.has(folder)) return true;
    const real = resolveRealPath(folder);
    const isReal = real !== null && sameName(real) === sameName(folder);
    if (isReal) this.realFolders.add(folder);
    return isReal;
  }

  /** The highest of a path and the folders above it that the way back may remove. */
  private highestOf(path: string): string {
    let highest = path;
    for (let at = path; at !== dirname(at); at = dirname(at)) if (Object.hasOwn(this.files, at)) highest = at;
    return highest;
  }

  private async takeAside(path: string): Promise<boolean> {
    const kept = this.files[path]!;
    if (!('place' in kept) || !kept.aside) return false;
    if (await isThere(kept.aside)) {
      this.waiting.add(kept);
      return false;
    }
    const place = this.places.get(kept);
    const { aside } = kept;
    kept.aside = undefined;
    if (!place || !this.look(place)) throw new Error(GONE);
    this.waiting.add(kept);
    this.stuck.add(place);
    await rename(place, aside);
    this.stuck.delete(place);
    kept.aside = aside;
    return false;
  }

  private async remove(path: string): Promise<boolean> {
    const stats = this.look(path);
    if (!stats || this.stuck.has(path)) return false;
    if (!stats.isDirectory()) await this.farewell.trash(path);
    else await rmdir(path).catch(() => {});
    return !stats.isDirectory();
  }

  private async putBack(path: string): Promise<boolean> {
    const kept = this.files[path]!;
    const stats = this.look(path);
    if ('missing' in kept || (await this.isAsKept(path, kept, stats))) return false;
    if (!this.isReal(dirname(path))) throw new Error('它所在的文件夹现在是一个链接');
    await mkdir(dirname(path), { recursive: true });
    if ('folder' in kept) {
      // It is new.
      if (stats) await this.farewell.trash(path);
      await mkdir(path);
    } else if ('place' in kept) {
      await this.makeWay(path, stats);
      await rm(path, { force: true });
      await moveEntry(kept.aside!, path);
      this.waiting.delete(kept);
      this.returned.set(this.places.get(kept)!, path);
    } else if ('hash' in kept && stats?.isFile() && (await stat(this.contentOf(kept))).size < MAX_READ_BYTES) {
      const content = await readFile(this.contentOf(kept));
      await this.makeWay(path, stats);
      await writeUserFile(path, content, kept.mode);
      await chmod(path, kept.mode);
    } else await this.replace(path, kept, stats);
    return true;
  }

  private contentOf({ hash }: { hash: string }): string {
    return join(this.contents, hash);
  }

  private async isAsKept(path: string, kept: KeptFile, stats: Stats | null): Promise<boolean> {
    if ('place' in kept) return !kept.aside;
    if ('folder' in kept) return stats?.isDirectory() === true;
    if ('link' in kept) return stats?.isSymbolicLink() === true && (await readlink(path)) === kept.link;
    if (!('hash' in kept) || !stats?.isFile() || (stats.mode & 0o7777) !== kept.mode) return false;
    return (await hashOf(path)) === kept.hash;
  }

  /** The old file is ready before the present one goes. */
  private async replace(path: string, kept: KeptFile, stats: Stats | null): Promise<void> {
    await withAside(path, async (aside) => {
      if ('link' in kept) await symlink(kept.link, aside);
      else if ('hash' in kept) {
        await copyFile(this.contentOf(kept), aside, constants.COPYFILE_FICLONE);
        await chmod(aside, kept.mode);
      }
      await this.makeWay(path, stats);
      await rename(aside, path);
    });
  }

  /** What stands at the path stays to be had. */
  private async makeWay(path: string, stats: Stats | null): Promise<void> {
    const { backUp, trash } = this.farewell;
    if (stats && !(stats.isFile() && backUp(path))) await trash(path);
  }

  private async closeFolder(path: string): Promise<boolean> {
    const kept = this.files[path]!;
    const stats = 'folder' in kept || 'missing' in kept ? this.look(path) : null;
    if (!stats?.isDirectory()) return false;
    if ('folder' in kept && (stats.mode & 0o7777) !== kept.folder) await chmod(path, kept.folder);
    // A new folder stays when the user has put something into it.
    // Unless only its letters are: then it is back by now.
    const isBack = this.paths.some((other) => 'folder' in this.files[other]! && sameName(other) === sameName(path));
    if ('missing' in kept && !isBack) await rmdir(path).catch(() => this.left.push(path));
    return false;
  }
}

async function hashOf(path: string): Promise<string> {
  const hash = createHash('sha256');
  await pipeline(createReadStream(path), hash);
  return hash.digest('hex');
}

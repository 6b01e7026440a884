import { existsSync, readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { fileStamp, localDateStr, localTimeStr } from '../../../base/data/shared/dates';
import { sizeText } from '../../../base/data/shared/numbers';
import { compareText } from '../../../base/data/shared/text';
import { removeFileSync, replaceFile, replaceFileSync } from '../../../base/files/main/atomic';
import { readJsonText } from '../../../base/files/main/json-file';
import { isMacCompanion, isPathInside, isSafeFileName } from '../../../base/files/main/paths';
import type { BackupFileInfo } from '../../bridge/shared/types';

/** The day, and but for a day's first automatic one the kind and the time. */
const MADE = /^backup-(\d{4}-\d\d-\d\d)(?:-(later|own|safety)-(\d\d)(\d\d)(\d\d))?\.json$/;
/** Of each kind; of the automatic ones it is days. */
const KEPT = 14;

/** daily: of each day the first and the newest stay. own: made by the user. safety: from before all data were replaced. */
export type BackupKind = 'daily' | 'own' | 'safety';

/** null: it isn't ours. */
function kindOf(name: string): BackupKind | null {
  const made = MADE.exec(name);
  if (!made) return null;
  return made[2] === 'own' || made[2] === 'safety' ? made[2] : 'daily';
}

const dayOf = (name: string): string => MADE.exec(name)?.[1] ?? '';

/** By the time that their names tell. A day's first automatic one has none, and stands before the others. */
function byTime(one: string, other: string): number {
  const place = (name: string): string => name.replace(MADE, 'backup-$1 $3$4$5');
  return compareText(place(one), place(other));
}

/** The folder of the backups. */
export class BackupFiles {
  constructor(
    private readonly dir: string,
    private readonly now: () => Date,
  ) {}

  /** The oldest first. Those of days to come were made by a wrong clock, and count as older. */
  private names(): string[] {
    const today = localDateStr(this.now());
    const isToCome = (name: string): boolean => dayOf(name) > today;
    try {
      const names = readdirSync(this.dir).filter((name) => name.endsWith('.json') && !isMacCompanion(name));
      return names.sort(byTime).sort((a, b) => Number(isToCome(b)) - Number(isToCome(a)));
    } catch {
      return [];
    }
  }

  /** Those that the application has made, newest first. */
  made(): string[] {
    return this.names()
      .filter((name) => MADE.test(name))
      .reverse();
  }

  /** Newest first. */
  list(): Omit<BackupFileInfo, 'lost'>[] {
    return this.names()
      .reverse()
      .flatMap((name) => {
        try {
          const { size, mtime } = statSync(join(this.dir, name));
          const date = dayOf(name) || name;
          const [, , , hours, minutes] = MADE.exec(name) ?? [];
          // A file that was copied from elsewhere has another day's time.
          const written = localDateStr(mtime) === date ? localTimeStr(mtime) : '';
          return { name, date, time: hours ? `${hours}:${minutes}` : written, size, sizeStr: sizeText(size) };
        } catch {
          return [];
        }
      });
  }

  read(name: string): string {
    if (!isSafeFileName(name) || !name.endsWith('.json')) throw new Error('非法的备份文件名');
    const path = join(this.dir, name);
    if (!isPathInside(path, this.dir)) throw new Error('非法的备份文件路径');
    if (!existsSync(path)) throw new Error('File not found');
    return readJsonText(path);
  }

  nameFor(kind: BackupKind): string {
    const first = `backup-${localDateStr(this.now())}.json`;
    if (kind === 'daily' && !existsSync(join(this.dir, first))) return first;
    // No copy ever takes the place of another, also when both are made within one second.
    for (let time = this.now().getTime(); ; time += 1000) {
      const date = new Date(time);
      const name = `backup-${localDateStr(date)}-${kind === 'daily' ? 'later' : kind}-${fileStamp(date).slice(-6)}.json`;
      if (!existsSync(join(this.dir, name))) return name;
    }
  }

  /** Gives the path. The oldest of each kind make room, but for those that are `held` by then. */
  async write(name: string, content: readonly Uint8Array[], held: () => ReadonlySet<string>): Promise<string> {
    const path = join(this.dir, name);
    await replaceFile(path, content);
    this.makeRoom(name, held());
    return path;
  }

  /** The same at once, for the start. */
  writeNow(name: string, content: readonly Uint8Array[], held: ReadonlySet<string>): void {
    replaceFileSync(join(this.dir, name), Buffer.concat(content));
    this.makeRoom(name, held);
  }

  private makeRoom(name: string, held: ReadonlySet<string>): void {
    for (const kind of ['daily', 'own', 'safety']) {
      const others = this.names().filter((other) => kindOf(other) === kind && !held.has(other) && other !== name);
      // What was just written stays, even when the clock was set back and it counts as the oldest.
      const names = kindOf(name) === kind ? [...others, name] : others;
      const groups = new Map<string, string[]>();
      for (const other of names) {
        const group = kind === 'daily' ? dayOf(other) : other;
        groups.set(group, [...(groups.get(group) ?? []), other]);
      }
      const stays = [...groups.values()].slice(-KEPT).flatMap((group) => [group[0], group.at(-1)]);
      for (const old of names) if (!stays.includes(old)) removeFileSync(join(this.dir, old));
    }
  }

  remove(name: string): void {
    removeFileSync(join(this.dir, name));
  }
}

import { existsSync, readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { fileStamp, localDateStr } from '../../../base/data/shared/dates';
import { sizeText } from '../../../base/data/shared/numbers';
import { moveFileSync, removeFileSync, replaceFile, replaceFileSync } from '../../../base/files/main/atomic';
import { readJsonText } from '../../../base/files/main/json-file';
import { isMacCompanion, isPathInside, isSafeFileName } from '../../../base/files/main/paths';
import type { BackupFileInfo } from '../../bridge/shared/types';

/** The day, and the kind unless it is a daily one. */
const MADE = /^backup-(\d{4}-\d\d-\d\d)(?:-(own|safety)-\d{6})?\.json$/;
/** Of each kind. */
const KEPT = 14;

/** daily: a later one replaces it on the same day. own: made by the user. safety: from before all data were replaced. */
export type BackupKind = 'daily' | 'own' | 'safety';

/** null: it isn't ours. */
function kindOf(name: string): BackupKind | null {
  const made = MADE.exec(name);
  return made && ((made[2] as BackupKind | undefined) ?? 'daily');
}

/** The folder of the backups. */
export class BackupFiles {
  constructor(
    private readonly dir: string,
    private readonly now: () => Date,
  ) {}

  /** By name, so daily ones stand oldest first. Those of days to come were made by a wrong clock, and count as older. */
  private names(): string[] {
    const today = localDateStr(this.now());
    const isToCome = (name: string): boolean => (MADE.exec(name)?.[1] ?? '') > today;
    try {
      const names = readdirSync(this.dir).filter((name) => name.endsWith('.json') && !isMacCompanion(name));
      return names.sort().sort((a, b) => Number(isToCome(b)) - Number(isToCome(a)));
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
          const { size } = statSync(join(this.dir, name));
          const date = MADE.exec(name)?.[1] ?? name;
          return { name, date, size, sizeStr: sizeText(size) };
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
    if (kind === 'daily') return `backup-${localDateStr(this.now())}.json`;
    // No copy ever takes the place of another, also when both are made within one second.
    for (let time = this.now().getTime(); ; time += 1000) {
      const date = new Date(time);
      const name = `backup-${localDateStr(date)}-${kind}-${fileStamp(date).slice(-6)}.json`;
      if (!existsSync(join(this.dir, name))) return name;
    }
  }

  /** Gives the path. The oldest of each kind make room, but for those that are `held`. */
  async write(name: string, content: readonly Uint8Array[], held: ReadonlySet<string>): Promise<string> {
    const path = join(this.dir, name);
    await replaceFile(path, content);
    this.makeRoom(name, held);
    return path;
  }

  /** The same at once, for the start. */
  writeNow(name: string, content: readonly Uint8Array[], held: ReadonlySet<string>): void {
    replaceFileSync(join(this.dir, name), Buffer.concat(content));
    this.makeRoom(name, held);
  }

  private makeRoom(name: string, held: ReadonlySet<string>): void {
    for (const kind of ['daily', 'own', 'safety']) {
      // What was just written stays, even when the clock was set back and it counts as the oldest.
      const names = this.names().filter((other) => kindOf(other) === kind && !held.has(other) && other !== name);
      const room = kindOf(name) === kind ? KEPT - 1 : KEPT;
      for (const old of names.slice(0, -room)) removeFileSync(join(this.dir, old));
    }
  }

  remove(name: string): void {
    removeFileSync(join(this.dir, name));
  }

  /** Makes room for another file of this name; gives the new name. */
  setAside(name: string): string {
    const other = this.nameFor('safety');
    moveFileSync(join(this.dir, name), join(this.dir, other));
    return other;
  }
}

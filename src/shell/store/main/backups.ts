import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { fileStamp, localDateStr } from '../../../base/data/shared/dates';
import { isRecord, type JsonRecord } from '../../../base/data/shared/objects';
import { moveFileSync, removeFileSync, replaceFileSync } from '../../../base/files/main/atomic';
import { isMacCompanion, isPathInside, isSafeFileName } from '../../../base/files/main/paths';
import type { BackupFileInfo } from '../../bridge/shared/types';
import type { StoreCodec } from './store-files';

const DAILY = /^backup-\d{4}-\d\d-\d\d\.json$/;
const SAFETY = /^backup-\d{4}-\d\d-\d\d-safety-\d{6}\.json$/;
/** Of each kind. */
const KEPT = 14;

/** Snapshots of the user's data, one for each day, and one before each operation that replaces the data. */
export class Backups {
  constructor(
    private readonly dir: string,
    private readonly codec: StoreCodec,
    private readonly now: () => Date,
  ) {}

  /** Gives the path of the file. A later daily snapshot replaces the one of the same day. */
  save(text: string, kind: 'daily' | 'safety' = 'daily'): string {
    const snapshot = parseRecord(text);
    const path = kind === 'safety' ? this.safetyPath() : join(this.dir, `backup-${localDateStr(this.now())}.json`);
    if (kind === 'daily' && snapshot) this.keepWhatIsMissing(path, snapshot);
    replaceFileSync(path, snapshot ? changed(text, snapshot, (key, value) => this.codec.encode(key, value)) : text);
    this.prune(DAILY, path);
    this.prune(SAFETY, path);
    return path;
  }

  /** Newest first. */
  list(): BackupFileInfo[] {
    return names(this.dir)
      .reverse()
      .flatMap((name) => {
        try {
          const { size } = statSync(join(this.dir, name));
          const date = /^backup-(\d{4}-\d\d-\d\d)(?:-safety-\d{6})?\.json$/.exec(name)?.[1] ?? name;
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
    const text = readFileSync(path, 'utf8');
    const snapshot = parseRecord(text);
    return snapshot ? changed(text, snapshot, (key, value) => this.codec.decode(key, value)) : text;
  }

  /** A day's snapshot that holds keys which the next one lacks, such as a damaged diary's, is their last copy. */
  private keepWhatIsMissing(path: string, next: JsonRecord): void {
    if (!existsSync(path)) return;
    const previous = parseRecord(readFileSync(path, 'utf8')) ?? {};
    const isMissing = (key: string): boolean => !key.startsWith('_') && !Object.hasOwn(next, key);
    if (Object.keys(previous).some(isMissing)) moveFileSync(path, this.safetyPath());
  }

  private safetyPath(): string {
    const time = fileStamp(this.now()).slice(-6);
    return join(this.dir, `backup-${localDateStr(this.now())}-safety-${time}.json`);
  }

  /** What was just written stays, even when the clock was set back and it counts as the oldest. */
  private prune(kind: RegExp, written: string): void {
    const paths = names(this.dir)
      .filter((name) => kind.test(name))
      .map((name) => join(this.dir, name));
    for (const path of paths.slice(0, -KEPT)) if (path !== written) removeFileSync(path);
  }
}

/** The JSON files of the folder by name, so daily snapshots stand oldest first. */
function names(dir: string): string[] {
  try {
    return readdirSync(dir)
      .filter((name) => name.endsWith('.json') && !isMacCompanion(name))
      .sort();
  } catch {
    return [];
  }
}

function parseRecord(text: string): JsonRecord | null {
  try {
    const value: unknown = JSON.parse(text);
    return isRecord(value) ? value : null;
  } catch {
    return null;
  }
}

/** The snapshot with the values that `change` gives; the text as it came when none of them differs. */
function changed(text: string, snapshot: JsonRecord, change: (key: string, value: unknown) => unknown): string {
  const entries = Object.entries(snapshot).map(([key, value]) => [key, change(key, value)] as const);
  return entries.every(([key, value]) => value === snapshot[key]) ? text : JSON.stringify(Object.fromEntries(entries));
}

function sizeText(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`;
  return bytes < 1024 ** 2 ? `${(bytes / 1024).toFixed(1)} KB` : `${(bytes / 1024 ** 2).toFixed(1)} MB`;
}

/*
 * Keeps copies of files as they were before a change, in a folder for each day with subfolders for
 * tasks; a manifest beside the copies records where each came from. Nothing is held in memory:
 * each call reads the folders and manifests again. Listing joins the manifest with what lies on
 * disk, and its date, task and file name are what a restore needs to find a copy. A restore first
 * backs up the present file through the same function that is used before a change. Cleaning up
 * removes whole days, first by age and then by total size.
 */
import { createHash } from 'node:crypto';
import { copyFileSync, existsSync, lstatSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { basename, dirname, isAbsolute, join } from 'node:path';
import { addDays, isDay, localDateStr } from '../../../base/data/shared/dates';
import { errorMessage, recordOf, recordsOf } from '../../../base/data/shared/objects';
import { cutText } from '../../../base/data/shared/text';
import { replaceFileSync } from '../../../base/files/main/atomic';
import { readBusyFile } from '../../../base/files/main/busy';
import { requireEpoch } from '../../../base/files/main/epoch';
import { entriesOf, walk } from '../../../base/files/main/folder-entries';
import { readJsonFile } from '../../../base/files/main/json-file';
import { isPathInside, isSafeFileName, normPath } from '../../../base/files/main/paths';
import { resolveRealPath } from '../../../base/files/main/real-path';
import { writeUserFile } from '../../../base/files/main/user-file';
import type { FileBackup, Ok } from '../../../shell/bridge/shared/types';
import type { AgentConfig } from '../../../shell/store/shared/records';

/** It holds the daily snapshots of the application's data, too: only folders named after a day are ours. */
const BACKUP_DIR_NAME = 'backups';
/**
 * Shares a folder with the copies, so listing and restoring leave it out. A copy's name ends in a
 * hash or a version number and can't be the same.
 */
const MANIFEST = '_manifest.json';
const MAX_BACKUP_BYTES = 2 * 1024 * 1024;
/** Of a file's own name, in that of its copy: systems count up to three bytes for a character, and take 255. */
const MAX_NAME = 60;
/**
 * Typed as unknown so that `includes` takes whatever the settings hold; a 5, for example, leads to
 * the default.
 */
const ALLOWED_RETENTION_DAYS: readonly unknown[] = [1, 3, 7];
const DEFAULT_RETENTION_DAYS = 7;
const DEFAULT_MAX_TOTAL_BYTES = 512 * 1024 * 1024;
/**
 * A letter or digit must come first and no separator is allowed, so an id such as `..` can't lead
 * out of the day's folder.
 */
const TASK_DIR_RE = /^[A-Za-z0-9][A-Za-z0-9_.-]{0,63}$/;

/**
 * One for each copy, added at the end, so the last one for a path is its newest. The fields come
 * back from JSON unchecked, hence the `String()` and `|| 0` where they are used.
 */
interface BackupEntry {
  file: string;
  /**
   * Kept as the caller gave it; it is normalized only to compare.
   */
  originalPath: string;
  size: number; // bytes of the file when it was copied
  time: number; // ms
  contentHash: string; // SHA-1
}

type BackupOutcome =
  | { backedUp: true; backupPath: string; date: string; task: string | null; file: string }
  | {
      backedUp: false;
      /** `unchanged`: the newest copy holds the same. */
      reason: 'no-userdata' | 'new-file' | 'too-large' | 'unchanged' | 'copy-failed';
      size?: number;
      error?: string;
    };

interface BackupOptions {
  userDataPath: string | null | undefined;
  /** Whose change it is; a folder of its own for each. */
  taskId?: string | null;
  now?: Date;
}

export const getBackupsRoot = (userDataPath: string): string => join(userDataPath, BACKUP_DIR_NAME);

/**
 * An id that doesn't fit is no error: null stands for the day's own folder, when writing as well
 * as when restoring.
 */
const taskFolder = (taskId: unknown): string | null =>
  typeof taskId === 'string' && TASK_DIR_RE.test(taskId) ? taskId : null;

const sha1 = (content: string | Uint8Array): string => createHash('sha1').update(content).digest('hex');

/** Throws while the list can't be read: an empty one must not take its place. */
function readManifest(folder: string): BackupEntry[] {
  const content = readJsonFile(join(folder, MANIFEST));
  if (content.state === 'unreadable') throw new Error(`备份清单暂时读不出来：${content.reason}`);
  return content.state === 'there' ? recordsOf<BackupEntry>(recordOf(content.value).entries) : [];
}

/** Copies a file as it is before somebody changes it. May throw; whoever is about to change it goes on all the same. */
export function backupFileBeforeModify(
  fullPath: string,
  { userDataPath, taskId, now = new Date() }: BackupOptions,
): BackupOutcome {
  if (!userDataPath) return { backedUp: false, reason: 'no-userdata' };
  // An empty path, a missing file and a folder all end as `new-file`; other errors of `statSync`
  // are thrown.
  const stats = fullPath ? statSync(fullPath, { throwIfNoEntry: false }) : undefined;
  if (!stats?.isFile()) return { backedUp: false, reason: 'new-file' };
  if (stats.size > MAX_BACKUP_BYTES) return { backedUp: false, reason: 'too-large', size: stats.size };
  requireEpoch();
  const contentHash = sha1(readBusyFile(fullPath));
  const date = localDateStr(now);
  const task = taskFolder(taskId);
  const folder = join(getBackupsRoot(userDataPath), date, task ?? '');
  mkdirSync(folder, { recursive: true });

  // Read before the copy is made, so a manifest that can't be read stops the call without leaving
  // a copy that has no entry.
  const entries = readManifest(folder);
  const path = normPath(fullPath);
  // Only this day and task are searched. The same content is therefore copied again on the next
  // day or for another task.
  const newest = entries.findLast(({ originalPath }) => normPath(String(originalPath)) === path);
  if (newest?.contentHash === contentHash) return { backedUp: false, reason: 'unchanged' };

  const name = cutText(basename(fullPath), MAX_NAME, '');
  // The hash of the path keeps files of the same name from different folders apart.
  const file = freeName(folder, `${name}.${sha1(path).slice(0, 6)}`, entries);
  const backupPath = join(folder, file);
  try {
    copyFileSync(fullPath, backupPath);
  } catch (error) {
    // The manifest hasn't been touched yet, so no entry names a copy that failed.
    return { backedUp: false, reason: 'copy-failed', error: errorMessage(error) };
  }
  entries.push({ file, originalPath: fullPath, size: stats.size, time: now.getTime(), contentHash });
  try {
    // The copy is already there, so a failure here is only logged. Without its entry the copy is
    // still listed, but with no path to go back to.
    const manifest = join(folder, MANIFEST);
    replaceFileSync(manifest, JSON.stringify({ entries }, null, 2));
  } catch (error) {
    console.warn('[FileBackup] 清单写入失败:', errorMessage(error));
  }
  return { backedUp: true, backupPath, date, task, file };
}

function freeName(folder: string, name: string, entries: readonly BackupEntry[]): string {
  // Both are needed: an entry can outlast its copy, and a copy can lack an entry. Reusing either
  // name would tie a copy to the wrong record.
  const isTaken = (file: string): boolean =>
    entries.some((entry) => entry.file === file) || existsSync(join(folder, file));
  let free = name;
  // If `a` and `a-2` are taken, the result is `a-3`.
  for (let version = 2; isTaken(free); version++) free = `${name}-${version}`;
  return free;
}

/** The folders of days, oldest first. */
function dayFolders(root: string): string[] {
  const names = existsSync(root) ? readdirSync(root) : [];
  // Checks the shape only, so 2026-13-45 passes too. Padded with zeros, the names sort by date as
  // plain text.
  return names.filter((name) => /^\d{4}-\d{2}-\d{2}$/.test(name)).sort();
}

/** All copies that are there, newest first. */
export function listBackups(userDataPath: string): FileBackup[] {
  const root = getBackupsRoot(userDataPath);
  const items = dayFolders(root).flatMap((date) => {
    const folder = join(root, date);
    // The same rule as for writing, so folders that can't belong to a task are left out.
    const tasks = entriesOf(folder).filter((entry) => entry.isDirectory() && taskFolder(entry.name));
    return [
      ...backupsIn(folder, date, null),
      ...tasks.flatMap(({ name }) => backupsIn(join(folder, name), date, name)),
    ];
  });
  return items.sort((a, b) => b.time - a.time);
}

/**
 * Starts from the files on disk and strikes out each one that the manifest names; what remains has
 * no record. Entries whose copy is gone stay in the list with `hasFile: false`.
 */
function backupsIn(folder: string, date: string, task: string | null): FileBackup[] {
  const stored = new Set(
    entriesOf(folder)
      .filter((entry) => entry.isFile() && entry.name !== MANIFEST)
      .map(({ name }) => name),
  );
  // One manifest that can't be read makes the whole listing throw. Names are checked because they
  // are joined to the folder's path below.
  const named = readManifest(folder)
    .filter(({ file }) => isSafeFileName(file))
    .map(({ file, originalPath, size, time }): FileBackup => {
      const stats = statSync(join(folder, file), { throwIfNoEntry: false });
      stored.delete(file);
      // The size on disk goes before the recorded one, which serves only when the copy is gone.
      const known = { originalPath: originalPath || null, size: stats?.size ?? (size || 0), time: time || 0 };
      return { date, task, file, ...known, hasFile: stats !== undefined };
    });
  const others = [...stored].map((file): FileBackup => {
    // With no record, the time of the copy's last change has to do.
    const { size, mtimeMs } = statSync(join(folder, file));
    return { date, task, file, originalPath: null, size, time: Math.round(mtimeMs), hasFile: true };
  });
  return [...named, ...others];
}

type Restored = Ok<{ originalPath: string }>;

/** Puts a copy back over its file, which is copied before, or goes to the trash: without either nothing is overwritten. */
export async function restoreBackup(
  userDataPath: string,
  backup: { date?: unknown; task?: unknown; file?: unknown },
  {
    validateTarget,
    now,
    trash = () => Promise.reject(new Error('没有回收站')),
  }: { validateTarget?: (originalPath: string) => boolean; now?: Date; trash?: (path: string) => Promise<void> } = {},
): Promise<Restored> {
  const refuse = (error: string): Restored => ({ ok: false, error });
  if (!userDataPath) return refuse('缺少数据目录');
  const { date, file, task } = backup;
  // Date, file and task become parts of a path, so they are checked before the disk is touched.
  if (!isDay(date)) return refuse('备份日期非法');
  if (!isSafeFileName(file) || file === MANIFEST) return refuse('备份文件名非法');
  const folder = join(getBackupsRoot(userDataPath), date, taskFolder(task) ?? '');
  const stored = join(folder, file);
  if (!existsSync(stored)) return refuse('备份文件不存在（可能已过期清理）');
  const originalPath = readManifest(folder).find((entry) => entry.file === file)?.originalPath;
  if (!originalPath) return refuse('该备份没有来源路径记录，无法自动恢复');
  if (validateTarget && !validateTarget(originalPath)) return refuse('恢复目标路径未通过安全校验');
  // Where a link stands in the file's place, what it names is replaced.
  const path = resolveRealPath(originalPath) ?? originalPath;
  try {
    // Read before the present file is touched: if the copy can't be read, nothing has been moved
    // away yet.
    const content = readFileSync(stored);
    // Taken now because the trash may remove the file. If there is none, the copy's own mode is
    // used.
    const { mode } = statSync(path, { throwIfNoEntry: false }) ?? statSync(stored);
    // No task is passed on, so this copy goes into the day's own folder. Only when it can't be
    // made is the trash tried, and if that fails too, the error ends the restore before the write.
    if (!isKept(path, { userDataPath, now }))
      await trash(path).catch((error) => {
        throw new Error(`现在的文件留不了副本，也放不进回收站（${errorMessage(error)}），所以没有覆盖它`);
      });
    // The folder may have been deleted since the copy was made.
    await mkdir(dirname(path), { recursive: true });
    // The mask drops the bits for the file type: 0o100755 becomes 0o755.
    await writeUserFile(path, content, mode & 0o777);
    return { ok: true, originalPath };
  } catch (error) {
    return refuse(errorMessage(error));
  }
}

/** Whether nothing of the present file would be lost. */
function isKept(path: string, options: BackupOptions): boolean {
  try {
    const outcome = backupFileBeforeModify(path, options);
    // With `new-file` there is nothing to lose. `too-large` and `copy-failed` give false, which
    // sends the file to the trash.
    return outcome.backedUp || outcome.reason === 'unchanged' || outcome.reason === 'new-file';
  } catch (error) {
    console.warn('[FileBackup] 恢复前备份失败:', errorMessage(error));
    return false;
  }
}

/** Where a copy may go back to: into folders that the user has chosen, or the application's own. */
export function isRestoreTarget(path: string, userDataPath: string, isTrusted: (path: string) => boolean): boolean {
  // A relative path would depend on the current folder, so it is refused.
  const real = isAbsolute(path) ? resolveRealPath(path) : null;
  // Resolved as well, since a real path can only be compared with another real path.
  const root = resolveRealPath(userDataPath) ?? userDataPath;
  // Comes before the question of trust, so even a trusted folder that contains the backups doesn't
  // open them.
  if (real === null || isPathInside(real, getBackupsRoot(root))) return false;
  return isTrusted(real) || isPathInside(real, root);
}

/**
 * Removes days that are over, unless the date may be wrong, then the oldest ones until all together are small enough; today
 * always stays.
 */
export function cleanupExpiredBackups(
  userDataPath: string,
  { fileBackupRetention, fileBackupMaxTotalBytes }: AgentConfig = {},
  now = new Date(),
  isDateSure = true,
): { removedDirs: string[] } {
  const root = getBackupsRoot(userDataPath);
  const days = ALLOWED_RETENTION_DAYS.includes(fileBackupRetention) ? fileBackupRetention! : DEFAULT_RETENTION_DAYS;
  // Today counts as one of the days: with 3 days on 10 March the result is 8 March, and that
  // folder stays.
  const oldest = localDateStr(addDays(now, 1 - days));
  // An unsure date turns off removal by age only; the limit on size still applies.
  const isOver = (date: string): boolean => isDateSure && isMonthDay(date) && rolledOver(date) < oldest;
  const expired = dayFolders(root).filter(isOver);
  // The filter does the removing, so a folder that couldn't be removed is missing from the result
  // and is tried again on the next call.
  const removedDirs = expired.filter((date) => removeFolder(join(root, date)));
  if (removedDirs.length > 0) console.info('[FileBackup] 已清理过期备份:', removedDirs.join(', '));
  // Runs last, so it adds up only what is left. What it removes isn't part of `removedDirs`.
  enforceTotalBytesCap(root, fileBackupMaxTotalBytes, localDateStr(now));
  return { removedDirs };
}

/**
 * `Date` would turn month 13 into January of the next year, so such names are kept from being read
 * as dates.
 */
const isMonthDay = (date: string): boolean => {
  const [, month, day] = date.split('-').map(Number) as [number, number, number];
  return month >= 1 && month <= 12 && day >= 1 && day <= 31;
};

/** The 31st of a short month counts as the day after its end. */
function rolledOver(date: string): string {
  const [year, month, day] = date.split('-').map(Number) as [number, number, number];
  // 2026-04-31 becomes 2026-05-01, and 2026-02-30 becomes 2026-03-02.
  return localDateStr(new Date(year, month - 1, day));
}

function enforceTotalBytesCap(root: string, maxTotalBytes: unknown, today: string): void {
  // Zero, negative numbers, NaN and other types give the default.
  const cap = typeof maxTotalBytes === 'number' && maxTotalBytes > 0 ? maxTotalBytes : DEFAULT_MAX_TOTAL_BYTES;
  // Today is left out of the sum as well as of the removal, so its size never costs an older day
  // its place.
  const sizes = dayFolders(root)
    .filter((date) => date !== today)
    .map((date) => ({ date, bytes: bytesBelow(join(root, date)) }));
  let total = sizes.reduce((sum, { bytes }) => sum + bytes, 0);
  const removed: string[] = [];
  for (const { date, bytes } of sizes) {
    // With a limit of 2000 and two days of 1300 bytes, 2600 is too much; the older one goes, 1300
    // is left and the loop ends.
    if (total <= cap) break;
    // Its bytes stay in the total, so the next day is tried instead.
    if (!removeFolder(join(root, date))) continue;
    removed.push(date);
    total -= bytes;
  }
  if (removed.length > 0)
    console.info(`[FileBackup] 备份总量超过 ${Math.round(cap / 1024 / 1024)}MB，已清理:`, removed.join(', '));
}

function bytesBelow(folder: string): number {
  let bytes = 0;
  // Counts manifests and the folders of tasks too. A file that vanishes after it was listed counts
  // as 0.
  for (const { path, entry } of walk(folder))
    if (entry.isFile()) bytes += lstatSync(path, { throwIfNoEntry: false })?.size ?? 0;
  return bytes;
}

function removeFolder(path: string): boolean {
  try {
    // With `force`, a folder that is already gone counts as removed.
    rmSync(path, { recursive: true, force: true, maxRetries: 3 });
    return true;
  } catch (error) {
    console.warn('[FileBackup] 清理失败:', errorMessage(error));
    return false;
  }
}

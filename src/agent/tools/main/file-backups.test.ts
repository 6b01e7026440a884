/*
 * Runs the backup functions against real files: every test starts from a fresh temporary root with
 * an empty data folder and a path for a notes file that isn't there yet. Most tests save versions
 * through `write`, which changes the file first and backs it up afterwards, so a copy holds the
 * text just written. They then look at the folders on disk or at the returned list, pass listed
 * entries on to a restore, and compare texts. Dates are passed in wherever the names of day
 * folders are checked.
 */
import {
  chmodSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  realpathSync,
  renameSync,
  rmdirSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import {
  backupFileBeforeModify,
  cleanupExpiredBackups,
  isRestoreTarget,
  listBackups,
  restoreBackup,
} from './file-backups';

/**
 * Set anew before each test, so that a copy left by one can't turn the outcome of another into
 * `unchanged`.
 */
let root: string;
let userData: string;
let notes: string;
/**
 * Months count from zero, so `day(5)` is 5 March 2026 at 10:00 local time and belongs to the
 * folder 2026-03-05.
 */
const day = (date: number): Date => new Date(2026, 2, date, 10);

beforeEach(() => {
  // The temporary folder may itself lie behind a link. `isRestoreTarget` hands on resolved paths,
  // which the link test compares with paths built from this root.
  root = realpathSync(mkdtempSync(join(tmpdir(), 'lorwen-backups-')));
  userData = join(root, 'data');
  notes = join(root, 'notes.txt');
  mkdirSync(userData);
});

const write = (text: string, taskId = 'session_1', now = day(5)) => {
  writeFileSync(notes, text);
  return backupFileBeforeModify(notes, { userDataPath: userData, taskId, now });
};
const filesOf = (...path: string[]): string[] => readdirSync(join(userData, 'backups', ...path)).sort();

test('each version is kept once, in the folder of its day and task', () => {
  // The notes file doesn't exist yet, so there is nothing to copy.
  expect(backupFileBeforeModify(notes, { userDataPath: userData })).toMatchObject({ reason: 'new-file' });
  // Only the newest entry counts: the second A equals it and is skipped, the last A follows a B
  // and is copied again.
  expect(['A', 'A', 'B', 'A'].map((text) => write(text).backedUp)).toEqual([true, false, true, true]);
  const names = filesOf('2026-03-05', 'session_1');
  expect(names[0]).toBe('_manifest.json');
  // The six digits come from the path, not from the text, so all three versions share them and
  // differ in their suffix.
  expect(names.slice(1).map((name) => name.replace(/[0-9a-f]{6}/, 'hash'))).toEqual([
    'notes.txt.hash',
    'notes.txt.hash-2',
    'notes.txt.hash-3',
  ]);
  // None of these ids may name a folder, so the copy goes into the folder of the day. The first
  // call makes it, the next two find it unchanged: with the manifest and `session_1` that gives
  // three names.
  for (const id of ['../x', '.x', 'x'.repeat(65)]) write('A', id);
  expect(filesOf('2026-03-05')).toHaveLength(3);
  // One byte more than the limit.
  writeFileSync(notes, Buffer.alloc(2 * 1024 * 1024 + 1));
  expect(backupFileBeforeModify(notes, { userDataPath: userData })).toMatchObject({ reason: 'too-large' });
});

test('a copy goes back over its file, or to where it was, and the present state is kept', async () => {
  write('old');
  const { date, task, file } = listBackups(userData)[0]!;
  const restore = () => restoreBackup(userData, { date, task, file }, { now: day(6) });
  writeFileSync(notes, 'new');
  // Set after the copy was made, so the bits found later must come from the file that was
  // replaced.
  chmodSync(notes, 0o755);
  expect(await restore()).toEqual({ ok: true, originalPath: notes });
  expect(readFileSync(notes, 'utf8')).toBe('old');
  expect(statSync(notes).mode & 0o111).toBeGreaterThan(0);
  // The restore passes no task, so the copy of "new" lies in the day's own folder, and it comes
  // first because it is newer.
  expect(listBackups(userData)).toMatchObject([{ date: '2026-03-06', task: null }, { file }]);
  // With no present file there is nothing to keep, and the restore may write at once.
  rmSync(notes);
  expect((await restore()).ok).toBe(true);
  expect(existsSync(notes)).toBe(true);

  // Each case spoils one field of a backup that is otherwise good, so the message tells which
  // check refused it.
  const refused = (backup: object, isTrusted = true) =>
    restoreBackup(userData, { date, task, file, ...backup }, { validateTarget: () => isTrusted });
  const all = [
    refused({ date: 'x' }),
    refused({ file: '../notes.txt' }),
    refused({ file: '_manifest.json' }),
    refused({ file: 'gone.txt' }),
    refused({}, false),
  ];
  expect(await Promise.all(all)).toMatchObject(
    [
      '备份日期非法',
      '备份文件名非法',
      '备份文件名非法',
      '备份文件不存在（可能已过期清理）',
      '恢复目标路径未通过安全校验',
    ].map((error) => ({ ok: false, error })),
  );
});

test('a file that is too large for a copy goes to the trash before it is replaced, or stays', async () => {
  write('old');
  const [item] = listBackups(userData);
  // 12 characters times 200,000 make 2,400,000 bytes, more than the 2,097,152 that a copy may
  // have.
  const chapter = 'new chapter '.repeat(200_000);
  writeFileSync(notes, chapter);
  expect(await restoreBackup(userData, item!)).toMatchObject({
    ok: false,
    error: expect.stringContaining('没有覆盖它'),
  });
  expect(readFileSync(notes, 'utf8')).toBe(chapter);
  // A rename plays the part of the trash, so that the replaced text can be read afterwards.
  const trash = async (path: string): Promise<void> => renameSync(path, join(root, 'trashed'));
  expect(await restoreBackup(userData, item!, { trash })).toMatchObject({ ok: true });
  expect([notes, join(root, 'trashed')].map((path) => readFileSync(path, 'utf8'))).toEqual(['old', chapter]);
});

test('a list that can’t be read just now is not replaced', () => {
  const manifest = join(userData, 'backups/2026-03-05/session_1/_manifest.json');
  write('old');
  renameSync(manifest, `${manifest}.away`);
  // A folder in the manifest's place makes reading fail, which must not be taken for a manifest
  // that is absent.
  mkdirSync(manifest);
  expect(() => write('new')).toThrow('暂时读不出来');
  rmdirSync(manifest);
  renameSync(`${manifest}.away`, manifest);
  // Exactly one item: the failed call stopped before it copied anything.
  expect(listBackups(userData)).toMatchObject([{ originalPath: notes }]);
});

test('a damaged list of a folder leaves its copies, without a way back', async () => {
  write('old');
  writeFileSync(join(userData, 'backups/2026-03-05/session_1/_manifest.json'), '{');
  const [item] = listBackups(userData);
  // The copy is found by looking into the folder, which doesn't tell where it came from.
  expect(item).toMatchObject({ originalPath: null, hasFile: true });
  expect(await restoreBackup(userData, item!)).toEqual({ ok: false, error: '该备份没有来源路径记录，无法自动恢复' });
});

test('a link leads nowhere that the user has not trusted', () => {
  const workspace = join(root, 'work');
  for (const folder of ['work', 'other', 'data/backups']) mkdirSync(join(root, folder), { recursive: true });
  // By its name `work/out/a` lies in the trusted folder, but it resolves to `other/a`.
  symlinkSync(join(root, 'other'), join(workspace, 'out'));
  const isTrusted = (path: string): boolean => path.startsWith(workspace);
  const may = (path: string): boolean => isRestoreTarget(join(root, path), userData, isTrusted);
  expect(['work/a', 'data/LORWEN.md', 'work/out/a', 'data/backups/a', 'other/a'].map(may)).toEqual([
    true,
    true,
    false,
    false,
    false,
  ]);
});

test('days that are over go, then the oldest while all are too large; today and other files stay', () => {
  // The empty task puts each copy directly into its day. Day 10 has 2000 bytes of text, the others
  // 1000 each, plus their manifests.
  for (const date of [1, 7, 8, 9, 10]) write(`${date}`.repeat(1000), '', day(date));
  writeFileSync(join(userData, 'backups/backup-2026-01-01.json'), '{}');
  // A year later all days would be over, but the date is said to be unsure.
  expect(cleanupExpiredBackups(userData, {}, new Date(2027, 2, 10), false).removedDirs).toEqual([]);
  // Three days up to the 10th are the 8th, 9th and 10th.
  expect(cleanupExpiredBackups(userData, { fileBackupRetention: 3 }, day(10)).removedDirs).toEqual([
    '2026-03-01',
    '2026-03-07',
  ]);
  // Today isn't counted. The 8th and 9th exceed 2000 bytes together with their manifests; without
  // the 8th the rest fits.
  cleanupExpiredBackups(userData, { fileBackupMaxTotalBytes: 2000 }, day(10));
  expect(filesOf()).toEqual(['2026-03-09', '2026-03-10', 'backup-2026-01-01.json']);
});

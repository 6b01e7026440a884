/*
 * Tries out trashing on Linux with real files, and the check for a trash on other systems with
 * made-up paths. The first test deletes into a temporary folder, then reads back the files and the
 * note beside them. The second hands the check its platform and folder lookup, so it runs
 * anywhere.
 */
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { NoTrashError, requireTrash } from '../trash';
import { trashOnLinux } from './trash';

test.runIf(process.platform === 'linux')('the file manager finds what was deleted, and where it was', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'lorwen-trash-'));
  // Lies on the same device as the files below, so they go here and not to a trash at the disk's
  // top.
  const env = { XDG_DATA_HOME: join(folder, 'share') };
  const now = new Date('2026-03-01T08:05:09');
  const path = join(folder, '笔 记#1.md');
  // The second round finds the name taken and has to get ".2".
  for (const text of ['first', 'second']) {
    writeFileSync(path, text);
    await trashOnLinux(path, now, env);
  }
  const kept = join(folder, 'kept');
  mkdirSync(kept);
  symlinkSync(kept, join(folder, 'link'));
  await trashOnLinux(join(folder, 'link'), now, env);

  const trash = join(env.XDG_DATA_HOME, 'Trash');
  expect(readdirSync(join(trash, 'files')).sort()).toEqual(['link', '笔 记#1.md', '笔 记#1.md.2']);
  expect(readFileSync(join(trash, 'files/笔 记#1.md.2'), 'utf8')).toBe('second');
  // `encodeURI` would leave the # as it is; the note needs %23.
  const place = `${encodeURI(folder)}/%E7%AC%94%20%E8%AE%B0%231.md`;
  expect(readFileSync(join(trash, 'info/笔 记#1.md.trashinfo'), 'utf8')).toBe(
    `[Trash Info]\nPath=${place}\nDeletionDate=2026-03-01T08:05:09\n`,
  );
  // Only the link moved, not the folder behind it.
  expect(existsSync(kept)).toBe(true);
  await rm(folder, { recursive: true });
});

test.each([
  ['C:\\Users\\a.md', 'win32', 'C:\\$Recycle.Bin', true],
  ['\\\\nas\\share\\a.md', 'win32', '', false],
  ['/Volumes/Stick/a.md', 'darwin', '/Volumes/Stick/.Trashes', true],
  ['/Volumes/Server/a.md', 'darwin', '', false],
  ['/Users/li/a.md', 'darwin', '', true],
] as const)('%s has a trash: %#', (path, platform, there, expected) => {
  const look = () => requireTrash(path, platform, (folder) => folder === there);
  if (expected) look();
  else expect(look).toThrow(NoTrashError);
});

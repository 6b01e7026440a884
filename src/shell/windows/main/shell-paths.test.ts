/*
 * Checks the two judgements about paths on real files, folders and links in temporary folders:
 * whether a page may have a path opened at all, and whether opening it could start a program.
 * Expected refusals are filtered and compared with an empty list, so a failure names the paths
 * that were misjudged.
 */
import { mkdirSync, mkdtempSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { isAllowedShellPath, runsWhenOpened } from './shell-paths';

test('pages open what exists outside the system folders, also behind links', () => {
  const folder = mkdtempSync(join(tmpdir(), 'lorwen-paths-'));
  const file = join(folder, '笔记.txt');
  writeFileSync(file, '');
  // Windows lets ordinary users create a junction, unlike other links; elsewhere the type is
  // ignored.
  symlinkSync('/etc', join(folder, 'settings'), 'junction');
  expect([file, folder].every(isAllowedShellPath)).toBe(true);
  const refused = [
    '',
    7,
    'notes.txt',
    '/',
    join(folder, 'gone'),
    '/usr/bin',
    '/etc/hosts',
    join(folder, 'settings/hosts'),
  ];
  // `file` begins with a slash on POSIX systems, so one more gives it the two that mark another
  // machine, although the file exists.
  expect([...refused, `//server/share`, '\\\\server\\share', `/${file}`].filter(isAllowedShellPath)).toEqual([]);
});

test('a folder of the system is one in any letter case', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'lorwen-system-'));
  // The module reads the environment while it loads. The variable must therefore be set first and
  // the module imported afresh; the copy imported above would not know this folder.
  vi.stubEnv('ProgramData', folder.toUpperCase());
  vi.resetModules();
  const { isAllowedShellPath } = await import('./shell-paths');
  expect(isAllowedShellPath(folder)).toBe(false);
  vi.unstubAllEnvs();
});

// Windows knows neither the right to run a file nor, for most users, links to files.
test.skipIf(process.platform === 'win32')('only what the system shows opens; the rest may run', () => {
  const folder = mkdtempSync(join(tmpdir(), 'lorwen-programs-'));
  // Without execute bits by default, because a name without an ending is judged by its mode:
  // "Makefile" is shown, "run" with 0o755 runs.
  const make = (name: string, mode = 0o644): string => {
    writeFileSync(join(folder, name), '', { mode });
    return join(folder, name);
  };
  for (const name of ['Game.app', 'Report.workflow/Contents', 'v1.2'])
    mkdirSync(join(folder, name), { recursive: true });
  // The link's target counts, not its harmless ending.
  symlinkSync(make('setup.EXE'), join(folder, 'photo.png'));
  const shown = ['notes.MD', '表 1.xlsx', 'song.flac', 'all.tar.gz', 'Makefile'].map((name) => make(name));
  // A known ending outweighs the execute bits of "table.csv", and a dot in a folder's name means
  // nothing by itself.
  expect([...shown, folder, join(folder, 'v1.2'), make('table.csv', 0o755)].filter(runsWhenOpened)).toEqual([]);
  const runs = [
    'a.sh',
    'b.desktop',
    'c.appref-ms',
    'd.chm',
    'e.settingcontent-ms',
    'f.scf',
    'g.docm',
    'h.js',
    'i.unknown',
    'j.txt.',
  ];
  const folders = ['photo.png', 'Game.app', 'Report.workflow'].map((name) => join(folder, name));
  const programs = [...runs.map((name) => make(name)), make('run', 0o755), ...folders];
  expect(programs.filter((path) => !runsWhenOpened(path))).toEqual([]);
});

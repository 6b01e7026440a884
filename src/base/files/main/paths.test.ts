/*
 * Pins down the rules for names, `file:` addresses and written paths, mostly as tables of input
 * and expected answer. Platform, home folder and variables are passed in where the functions take
 * them, so those cases don't depend on the machine.
 */
import { expect, test } from 'vitest';
import {
  checkNewName,
  isPathInside,
  isSafeFileName,
  isSameFileAddress,
  isValidStoreKey,
  meantPath,
  pathOfAddress,
} from './paths';

test.each([
  [isValidStoreKey, ['aiConfig', 'pet-placard-today-shown', 'com0', 'com10', 'console', 'k'.repeat(128)], true],
  [isValidStoreKey, ['', 'a.b', 'a/b', '日记', 'CON', 'nul', 'Com1', 'LPT9', 'k'.repeat(129), 5], false],
  [isSafeFileName, ['notes.json', 'con.backup.json', 'console.json', '日记.txt', 'n'.repeat(255)], true],
  [isSafeFileName, ['', '.', '..', 'a/b', 'a\\b', 'a\0b', 'CON.json', 'nul', 'n'.repeat(256), null], false],
])('%o of %j is %s', (rule, names, expected) => {
  // Collects the names that got the wrong answer, so that a failure lists them.
  expect(names.filter((name) => rule(name) !== expected)).toEqual([]);
});

test('new files get no names that Windows hides, or can’t open again', () => {
  // "aux .md" is refused because the part before the first dot is trimmed before it is compared
  // with the device names.
  const refused = ['会议 10:30.md', '为什么?', 'a*', 'a"b', 'x|y', 'a\nb', 'end.', 'end ', 'nul', 'Con.txt', 'aux .md'];
  const fine = ['会议 10：30.md', '.gitignore', '.', '..', 'console.log', 'a.b.c', "it's (1).txt"];
  const isRefused = (name: string, platform: NodeJS.Platform): boolean => {
    try {
      checkNewName(name, platform);
      return false;
    } catch {
      return true;
    }
  };
  // `filter` keeps the order, so equality shows both that each bad name is refused and that no
  // fine one is.
  expect([...refused, ...fine].filter((name) => isRefused(name, 'win32'))).toEqual(refused);
  expect(refused.filter((name) => isRefused(name, 'darwin'))).toEqual([]);
});

test('the letter of a drive makes no other file, a query does', () => {
  const page = 'file:///c:/Users/%E6%9D%8E/index.html';
  expect(isSameFileAddress(page, `${page.replace('c:', 'C:')}#memo`)).toBe(true);
  expect(isSameFileAddress(page, `${page}?x`)).toBe(false);
});

test('the address of a file is read as the system does', () => {
  expect(pathOfAddress('file:///C:/Users/%E6%9D%8E/.npmrc', true)).toBe('C:\\Users\\李\\.npmrc');
  expect(pathOfAddress('file:///home/%E6%9D%8E/.npmrc', false)).toBe('/home/李/.npmrc');
  // A lone "%" is no valid escape, so `fileURLToPath` throws and the fallback puts one "/" for
  // "file:" and its slashes.
  expect(['file:///%', 'C:\\a', 'https://a.example'].map((text) => pathOfAddress(text, true))).toEqual([
    '/%',
    'C:\\a',
    'https://a.example',
  ]);
});

// Paths are resolved before comparing: "/data/a/../../etc" becomes "/etc". "/dataX" fails because
// the base is compared with a separator after it, which "/" already has.
test.each([
  ['/data/a/b.json', '/data', true],
  ['/data', '/data', true],
  ['/data/a/../../etc', '/data', false],
  ['/dataX', '/data', false],
  ['/anything', '/', true],
  ['', '/data', false],
  [undefined, '/data', false],
])('%s lies inside %s: %s', (target, base, expected) => {
  expect(isPathInside(target, base)).toBe(expected);
});

test.skipIf(process.platform === 'win32').each([
  ['~/Desktop/总结.md', '/home/li/Desktop/总结.md'],
  ['~', '/home/li'],
  ['$HOME/a.md', '/home/li/a.md'],
  // biome-ignore lint/suspicious/noTemplateCurlyInString: as a shell reads it
  ['${HOME}/a.md', '/home/li/a.md'],
  ['%USERPROFILE%/a.md', '/home/li/a.md'],
  ['$TMPDIR/a.md', '/tmp/x/a.md'],
  ['$PWD/a.md', '/w/a.md'],
  ['/etc/hosts', '/etc/hosts'],
  ['src/../b', '/w/b'],
  ['./~/a', '/w/~/a'],
  ['~$报告.docx', '/w/~$报告.docx'],
  ['$userId/edit.tsx', '/w/$userId/edit.tsx'],
  ['app/[id]/page.tsx', '/w/app/[id]/page.tsx'],
])('%s means %s', (written, meant) => {
  // `userId` is set, but "7" is no absolute path, so "$userId" stays a folder's name. "~$" stays
  // too, as "~" counts only before a slash or the end.
  expect(meantPath('/w', written, '/home/li', { TMPDIR: '/tmp/x', userId: '7' })).toBe(meant);
});

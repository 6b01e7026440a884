/*
 * Checks how kindOf and statsAt sort what lies at a path, mostly on real entries in temporary
 * folders. Passing a platform name applies that system's naming rules on any machine. Where a
 * fault is hard to cause for real, a throwing function takes the place of the look at the disk.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { kindOf, statsAt } from './entry-kind';

test('pipes, devices and what leads to them are neither files nor folders', () => {
  const folder = mkdtempSync(join(tmpdir(), 'lorwen-kind-'));
  const at = (name: string): string => join(folder, name);
  writeFileSync(at('nul'), '');
  expect([folder, at('nul'), at('missing')].map((path) => kindOf(path, 'linux'))).toEqual(['folder', 'file', null]);
  // "nul" exists here as an ordinary file, yet by Windows rules the name alone decides, even with
  // an ending, a space or a colon after it.
  for (const name of ['nul', 'Aux.txt', 'com1 .log', 'CON:']) expect(kindOf(at(name), 'win32')).toBe('other');
  expect(kindOf(at('console.log'), 'win32')).toBeNull();
  if (process.platform === 'win32') return;
  execFileSync('mkfifo', [at('pipe')]);
  symlinkSync(at('pipe'), at('link'));
  expect(['/dev/zero', at('pipe'), at('link')].map((path) => kindOf(path))).toEqual(['other', 'other', 'other']);
});

test('a text that no file can be called names nothing, a long path may be a real one; other faults are told', () => {
  const folder = mkdtempSync(join(tmpdir(), 'lorwen-kind-'));
  for (const text of ['字'.repeat(300), 'a\0b', `a/${'b/'.repeat(40_000)}`]) {
    expect(kindOf(join(folder, text))).toBeNull();
    expect(statsAt(join(folder, text))).toBeNull();
  }
  // Over 400 characters in all, but each part has only 50, so length alone must not rule a path
  // out.
  const deep = join(folder, ...Array(8).fill('a'.repeat(50)));
  mkdirSync(deep, { recursive: true });
  expect(kindOf(deep)).toBe('folder');
  for (const code of ['EACCES', 'EBUSY', 'EIO']) {
    const fail = (): never => {
      throw Object.assign(new Error(code), { code });
    };
    expect(() => statsAt(folder, fail as never)).toThrow(code);
  }
  // Each code means an impossible name only on its own platform; elsewhere it must be thrown on.
  for (const [code, platform] of [
    ['EINVAL', 'win32'],
    ['EILSEQ', 'darwin'],
  ]) {
    const look = (): never => {
      throw Object.assign(new Error(code), { code });
    };
    if (process.platform === platform) expect(statsAt(folder, look as never)).toBeNull();
    else expect(() => statsAt(folder, look as never)).toThrow(code);
  }
});

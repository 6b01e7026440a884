/*
 * Checks which commands are refused by the name of their program, which texts count as
 * credentials, and how long a cached verdict holds. The cache runs on a clock moved by hand, and
 * `has` deletes what is too old, so the order of those steps matters.
 */
import { expect, test } from 'vitest';
import { containsCredential } from '../../../shell/log/shared/credentials';
import { CommandDecisionCache } from './command-decision-cache';
import { checkCommandHardSafety, extractProgram } from './command-safety';

test.each([
  ['format c:', 'format'],
  ['FORMAT.COM /q d:', 'format'],
  ['C:\\Windows\\System32\\diskpart.exe /s x', 'diskpart'],
  ['sudo mkfs.ext4 /dev/sdb1', 'mkfs.ext4'],
  ['sudo -u root -n mkfs /dev/sdb1', 'mkfs'],
  ['env -i A=1 nice -n 10 shred x', 'shred'],
  ['A=1 B=2 shred x', 'shred'],
  ['"/opt/my tools/wipefs" x', 'wipefs'],
  ['NUL.exe', 'nul'],
])('%s is refused as %s', (command, program) => {
  expect(checkCommandHardSafety(command)).toMatchObject({ ok: false, program });
});

test('other programs pass, whatever they are told', () => {
  // "mkfsx" lacks the dot of "mkfs.", and ".exe" keeps its name because an ending is cut only when
  // something stands before it.
  const harmless = ['echo format', 'mkfsx', '.exe', '', 'npm run format', 'nice -n 10 ls', 'A=1 B=2 C=3 D=4 shred x'];
  expect(harmless.filter((command) => !checkCommandHardSafety(command).ok)).toEqual([]);
  expect(extractProgram(`"a b"'c' d`)).toBe('a bc');
});

test('credentials are known by their form', () => {
  const key = 'a1b2c3d4e5f6a1b2c3d4e5f6';
  const kinds = [`curl -H "x: sk-${key}"`, `git clone https://u:p@x --token=ghp_${key}`, `x Bearer ${key}`].map(
    containsCredential,
  );
  expect(kinds).toEqual(['OpenAI/兼容 API Key (sk-)', 'GitHub Token (ghp_/gho_)', 'Bearer 凭据']);
  expect([`cat risk-${key}`, 'sk-short', 'bearer of news', null].map(containsCredential)).toEqual([
    null,
    null,
    null,
    null,
  ]);
});

test('a verdict lasts for a minute; the earliest entry makes room', () => {
  let now = 0;
  const cache = new CommandDecisionCache<string | null>({ now: () => now, maxEntries: 2 });
  cache.set('a', null);
  // An age equal to the limit still counts; one millisecond more and `has` removes the entry,
  // hence the size of 0.
  now = 60_000;
  expect([cache.has('a'), cache.getVerdict('a')]).toEqual([true, null]);
  now++;
  expect([cache.has('a'), cache.size]).toEqual([false, 0]);
  // Setting "a" again evicts nothing and leaves it first in the map, so "c" pushes out "a", not
  // "b".
  for (const command of ['a', 'b', 'a', 'c']) cache.set(command, 'deny');
  expect(['a', 'b', 'c'].filter((command) => cache.has(command))).toEqual(['b', 'c']);
});

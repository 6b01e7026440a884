/*
 * Takes JsonFile through its states on real files in one temporary folder: missing, there,
 * damaged, unreadable. The steps build on each other, since each finds on the disk what the one
 * before left.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmdirSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { JsonFile } from './json-file';

const folder = mkdtempSync(join(tmpdir(), 'lorwen-json-'));
/**
 * Begins a list when given undefined, so the count of ones tells how many updates built on kept
 * content.
 */
const add = (value: unknown) => [...((value as number[] | undefined) ?? []), 1];

test('a missing file is empty, a damaged one is set aside, and one that cannot be read is not replaced', () => {
  const path = join(folder, 'facts.json');
  const onDamaged = vi.fn();
  const file = new JsonFile(path, { onDamaged });
  file.update(add);
  file.update(add);
  expect(file.read()).toEqual([1, 1]);

  writeFileSync(path, '\uFEFF[2]');
  expect(file.read()).toEqual([2]);

  writeFileSync(path, '[2, ');
  file.update(add);
  expect(file.read()).toEqual([1]);
  const [[aside]] = onDamaged.mock.calls as [[string]];
  expect(readFileSync(aside, 'utf8')).toBe('[2, ');
  expect(readdirSync(folder)).toEqual(['facts.json', basename(aside)]);

  // A folder in its place is the nearest thing to a disk that fails for everyone, root included.
  const blocked = new JsonFile(join(folder, 'blocked.json'), { onDamaged });
  mkdirSync(blocked.path);
  expect(() => blocked.update(add)).toThrow();
  rmdirSync(blocked.path);
  // The folder is gone, but the failed reading still blocks writing until `read` finds the path
  // missing and clears it.
  expect(() => blocked.write([])).toThrow('暂时无法读取');
  expect(blocked.read()).toBeUndefined();
  blocked.write([]);
  expect(onDamaged).toHaveBeenCalledTimes(1);
});

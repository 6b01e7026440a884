import { mkdirSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { removeUnfinished, replaceFileSync } from './atomic';

const steps = vi.hoisted((): string[] => []);
vi.mock('node:fs', async (load) => {
  const fs = await load<typeof import('node:fs')>();
  return {
    ...fs,
    fsyncSync(file: number) {
      steps.push(`${fs.fstatSync(file).size} bytes safe`);
      fs.fsyncSync(file);
    },
    renameSync(from: string, to: string) {
      steps.push('in place');
      fs.renameSync(from, to);
    },
  };
});

test('a power cut finds the old file until the new one is whole on the disk', () => {
  const path = join(mkdtempSync(join(tmpdir(), 'lorwen-atomic-')), 'diaries.json');
  replaceFileSync(path, 'diary');
  expect(steps).toEqual(['5 bytes safe', 'in place']);
  expect(readFileSync(path, 'utf8')).toBe('diary');
});

test('a failed write keeps no space, and what was cut off goes', () => {
  const folder = mkdtempSync(join(tmpdir(), 'lorwen-atomic-'));
  mkdirSync(join(folder, 'diaries.json'));
  expect(() => replaceFileSync(join(folder, 'diaries.json'), 'diary')).toThrow();
  expect(readdirSync(folder)).toEqual(['diaries.json']);
  for (const name of ['backup.json.tmp-1772668800000', 'notes.tmp-1']) writeFileSync(join(folder, name), '');
  removeUnfinished(folder);
  removeUnfinished(join(folder, 'missing'));
  expect(readdirSync(folder)).toEqual(['diaries.json', 'notes.tmp-1']);
});

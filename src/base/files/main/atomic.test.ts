import { chmodSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { replaceFileSync } from './atomic';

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

test('a file keeps its rights', () => {
  const path = join(mkdtempSync(join(tmpdir(), 'lorwen-atomic-')), 'notes.md');
  replaceFileSync(path, 'old');
  chmodSync(path, 0o662);
  // Windows knows fewer.
  const { mode } = statSync(path);
  replaceFileSync(path, 'new');
  expect(statSync(path).mode).toBe(mode);
});

test('a failed write keeps no space', () => {
  const folder = mkdtempSync(join(tmpdir(), 'lorwen-atomic-'));
  mkdirSync(join(folder, 'diaries.json'));
  expect(() => replaceFileSync(join(folder, 'diaries.json'), 'diary')).toThrow();
  expect(readdirSync(folder)).toEqual(['diaries.json']);
});

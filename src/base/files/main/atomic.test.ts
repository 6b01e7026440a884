import { mkdtempSync, readFileSync } from 'node:fs';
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

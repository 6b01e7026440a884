import { execFileSync } from 'node:child_process';
import { mkdtempSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { kindOf } from './entry-kind';

test('pipes, devices and what leads to them are neither files nor folders', () => {
  const folder = mkdtempSync(join(tmpdir(), 'lorwen-kind-'));
  const at = (name: string): string => join(folder, name);
  writeFileSync(at('nul'), '');
  expect([folder, at('nul'), at('missing')].map((path) => kindOf(path, 'linux'))).toEqual(['folder', 'file', null]);
  for (const name of ['nul', 'Aux.txt', 'com1 .log', 'CON:']) expect(kindOf(at(name), 'win32')).toBe('other');
  expect(kindOf(at('console.log'), 'win32')).toBeNull();
  if (process.platform === 'win32') return;
  execFileSync('mkfifo', [at('pipe')]);
  symlinkSync(at('pipe'), at('link'));
  expect(['/dev/zero', at('pipe'), at('link')].map((path) => kindOf(path))).toEqual(['other', 'other', 'other']);
});

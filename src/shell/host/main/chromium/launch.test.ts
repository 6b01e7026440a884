import { spawn } from 'node:child_process';
import { mkdtempSync, rmSync, symlinkSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { hasOwner } from './launch';

test.runIf(process.platform === 'linux')('a left-over lock counts only while its browser runs', () => {
  const profile = mkdtempSync(join(tmpdir(), 'lorwen-profile-'));
  const lock = join(profile, 'SingletonLock');
  const browser = spawn(process.execPath, ['-e', 'setTimeout(() => {}, 9000)', profile]);
  symlinkSync(`desk-${process.pid}`, lock);
  expect(hasOwner(profile)).toBe(false);
  rmSync(lock);
  symlinkSync(`desk-${browser.pid}`, lock);
  expect(hasOwner(profile)).toBe(true);
  browser.kill();
});

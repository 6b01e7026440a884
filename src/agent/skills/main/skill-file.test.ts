/*
 * Counts the calls of `readBusyFile` to show that scanning twice reads an unchanged file once.
 */
import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import * as busy from '../../../base/files/main/busy';
import { scanSkillsDirectory } from './skill-file';

afterEach(() => void vi.useRealTimers());

test('a skill is read again only when its file has changed', () => {
  const dir = mkdtempSync(join(tmpdir(), 'lorwen-skills-'));
  const read = vi.spyOn(busy, 'readBusyFile');
  const descriptions = () => scanSkillsDirectory(dir, 'workspace').map(({ description }) => description);
  writeFileSync(join(dir, 'a.md'), '写周报');
  // Long enough after the change for the disk to tell the next one by its time.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 60_000 });
  // Elements are evaluated in order, so the count is taken after both scans.
  expect([descriptions(), descriptions(), read.mock.calls.length]).toEqual([['写周报'], ['写周报'], 1]);
  // Both texts have 9 bytes in UTF-8: the size stays, and the file's times must reveal the change.
  writeFileSync(join(dir, 'a.md'), '写日报');
  expect(descriptions()).toEqual(['写日报']);
});

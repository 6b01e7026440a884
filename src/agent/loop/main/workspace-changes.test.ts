/*
 * Checks that `watchFolder` leaves a folder alone after a listing that timed out, and looks again
 * once the waiting time is over.
 */
import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import * as jobs from '../../../base/process/main/jobs';
import { watchFolder } from './workspace-changes';

vi.mock(import('../../../base/process/main/jobs'), { spy: true });

test('a workspace that once took too long to list is watched again after a while', async () => {
  const workDir = mkdtempSync(join(tmpdir(), 'lorwen-'));
  const whatChanges = async (name: string) => {
    const end = await watchFolder(workDir);
    writeFileSync(join(workDir, name), name);
    return end();
  };
  // Only this one listing fails; the spy lets later ones run for real. The second round still
  // gives null, because the folder is remembered as too slow.
  vi.mocked(jobs.runJob).mockRejectedValueOnce(new jobs.JobEnded('timeout'));
  expect(await whatChanges('a.txt')).toBe(null);
  expect(await whatChanges('b.txt')).toBe(null);
  const now = performance.now();
  // Eleven minutes later, just past the ten of `RETRY_MS`.
  vi.spyOn(performance, 'now').mockImplementation(() => now + 11 * 60_000);
  expect(await whatChanges('c.txt')).toMatchObject({ added: [join(workDir, 'c.txt')] });
});

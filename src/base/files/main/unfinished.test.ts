/*
 * Plays a start, a kill and a second start within one process: half files are left in the
 * application's own folder and in a foreign one, then cleared.
 */
import { mkdtempSync, readdirSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { keepUnfinishedIn, newAside, withAside } from './unfinished';

test('what a killed application was writing goes at its next start, wherever it lies', async () => {
  const [userData, workspace] = ['data', 'work'].map((name) => mkdtempSync(join(tmpdir(), `lorwen-${name}-`))) as [
    string,
    string,
  ];
  const unfinished = join(userData, 'unfinished');
  keepUnfinishedIn(unfinished);
  writeFileSync(newAside(join(userData, 'tasks.json')), 'half');
  writeFileSync(newAside(join(workspace, 'report.md')), 'half');
  expect([readdirSync(userData), readdirSync(unfinished).length, readdirSync(workspace).length]).toEqual([
    ['unfinished'],
    2,
    1,
  ]);
  keepUnfinishedIn(unfinished);
  await withAside(join(workspace, 'notes.md'), async (aside) => {
    writeFileSync(aside, 'whole');
    // The old note and its half file go without anybody waiting for them, hence the poll. The pair
    // that remains is the note and the aside of this running write.
    await expect.poll(() => [readdirSync(unfinished).length, readdirSync(workspace).length]).toEqual([1, 1]);
  });
  expect([readdirSync(unfinished), readdirSync(workspace)]).toEqual([[], []]);
});

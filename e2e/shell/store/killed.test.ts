import { mkdirSync, mkdtempSync, readdirSync, readFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { keepUnfinishedIn } from '../../../src/base/files/main/unfinished';
import { bundle, startChild } from '../../harness/child';
import { openStore } from '../../harness/store';

/** What the next start finds in a user folder: the number that was saved last under each key. */
function numbersFoundIn(folder: string): Map<string, number> {
  const dir = join(folder, 'data');
  keepUnfinishedIn(join(folder, 'unfinished'));
  for (const name of readdirSync(dir)) if (name.endsWith('.json')) JSON.parse(readFileSync(join(dir, name), 'utf8'));
  const store = openStore(folder);
  const found = store.keys().map((key) => [key, Number((store.read(key) as { id: string }[])[0]?.id ?? 0)] as const);
  expect(store.loadAll().corruptKeys).toEqual([]);
  expect(readdirSync(dir).filter((name) => !name.endsWith('.json'))).toEqual([]);
  return new Map(found);
}

/** Lets a script save into one folder, kills it after a random number of answers, and compares; again and again. */
async function killAgainAndAgain(script: string, rounds: number): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'lorwen-killed-'));
  mkdirSync(join(folder, 'data'));
  const answered = new Map<string, number>();
  for (let round = 0; round < rounds; round++) {
    let left = 1 + Math.floor(Math.random() * 60);
    const child = startChild(script, [folder, String(Math.max(0, ...answered.values()))], (line) => {
      const [key = '', number] = line.split(' ');
      answered.set(key, Number(number));
      if (--left === 0) setTimeout(() => child.process.kill('SIGKILL'), Math.random() * 20);
    });
    await child.ended;
    expect(left).toBeLessThanOrEqual(0);
    const found = numbersFoundIn(folder);
    for (const [key, number] of answered)
      expect(found.get(key), `${key} in round ${round}`).toBeGreaterThanOrEqual(number);
  }
  // The killed application's browser may still write its last files.
  await rm(folder, { recursive: true, force: true, maxRetries: 20 });
}

test('killed at any moment under a stream of saves, the data files lose nothing that was answered', async () => {
  const script = await bundle('e2e/killed/store.ts');
  await Promise.all(Array.from({ length: 4 }, () => killAgainAndAgain(script, 25)));
});

test('nor does the whole application', async () => {
  await killAgainAndAgain(await bundle('e2e/killed/app.ts'), 3);
});

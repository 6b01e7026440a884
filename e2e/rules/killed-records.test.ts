/*
 * Runs small programs that write to the store or the ledger, kills them at random moments, and
 * opens the same folder again to see what survived. The programs report through lines of output,
 * and a countdown of those lines decides when the kill comes. What was reported before it must be
 * found afterwards. The folder is kept between the rounds of a test, so each round also starts
 * from whatever the kill before it left behind.
 */
import { createHash } from 'node:crypto';
import { mkdtempSync, readFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { collectAssetRefs } from '../../src/desk/work-mode/shared/graph';
import { bundle, startChild } from '../harness/child';
import { useRealClock } from '../harness/clock';
import { openLedger } from '../harness/ledger';
import { openStore } from '../harness/store';
import { numbered } from '../killed/numbered';

// The killed programs go by it.
useRealClock();

test('a canvas keeps what was drawn and written on it, and every picture that its cards name', async () => {
  const script = await bundle('e2e/killed/canvas.ts');
  const folder = mkdtempSync(join(tmpdir(), 'lorwen-killed-'));
  for (let round = 0; round < 3; round++) {
    let answered: Record<string, number> = {};
    // Between 30 and 229 answers come before the kill, which follows up to 20 ms later, so that it
    // can also fall into the middle of a write.
    let left = 30 + Math.floor(Math.random() * 200);
    const child = startChild(script, [folder], (line) => {
      answered = JSON.parse(line);
      // The child goes on answering until it dies, so the count may drop below zero; comparing
      // with exactly 0 sets the timer just once.
      if (--left === 0) setTimeout(() => child.process.kill('SIGKILL'), Math.random() * 20);
    });
    await child.ended;
    // A child that ended by itself too early leaves a positive count, and the round would have
    // tested no kill.
    expect(left).toBeLessThanOrEqual(0);
    const cards = openStore(folder)
      .read('workModeProjects')!
      .flatMap(({ nodes }) => nodes);
    for (const [id, size] of Object.entries(answered)) {
      const { title = '', content = '' } = cards.find((card) => card.id === id) ?? {};
      // A title that begins with 新 counts as no text. The size is a lower limit, because something
      // written after the last answer may have been saved as well.
      expect(title.replace(/^新.*/, '').length + content.length, `round ${round}`).toBeGreaterThanOrEqual(size);
    }
    for (const name of collectAssetRefs(cards)) {
      const bytes = readFileSync(join(folder, 'workmode-assets', name));
      // A picture is named after the hash of its own bytes, so a file cut short by the kill no
      // longer fits its name, and a lost one already fails at the reading.
      expect(`${createHash('sha256').update(bytes).digest('hex')}.png`).toBe(name);
    }
  }
  // The killed application's browser may still write its last files.
  await rm(folder, { recursive: true, force: true, maxRetries: 20 });
});

test('a record that is being deleted is in its list or in the recycle bin', async () => {
  const script = await bundle('e2e/killed/deletions.ts');
  const folder = mkdtempSync(join(tmpdir(), 'lorwen-killed-'));
  const ids = Array.from({ length: 400 }, (_, number) => String(number));
  // Each of the 400 tasks is given a text of 10,000 characters. Writing so long a list takes time,
  // which gives the kill a chance to hit it.
  openStore(folder).write('tasks', ids.map((id) => numbered(Number(id), '很长'.repeat(5000))) as never);
  for (let round = 0; round < 15; round++) {
    let left = 1 + Math.floor(Math.random() * 10);
    const child = startChild(script, [folder], () => {
      if (--left === 0) setTimeout(() => child.process.kill('SIGKILL'), Math.random() * 10);
    });
    await child.ended;
    const store = openStore(folder);
    // Ids are gathered from both places into a set: a record found in both counts once, which is
    // allowed, while one found in neither makes the set smaller than 400.
    const found = new Set(
      [...store.read('tasks')!, ...store.read('trash')!.map(({ item }) => item as { id: string })].map(({ id }) => id),
    );
    expect(found.size, `round ${round}`).toBe(ids.length);
  }
  await rm(folder, { recursive: true });
});

test('the audit ledger keeps every entry that was written, and takes no kill for tampering', async () => {
  const script = await bundle('e2e/killed/ledger.ts');
  const folder = mkdtempSync(join(tmpdir(), 'lorwen-killed-'));
  // Declared outside the loop on purpose: the ledger grows over all the rounds, and the last
  // number reported stays the lower limit for the next one.
  let written = 0;
  for (let round = 0; round < 40; round++) {
    let left = 1 + Math.floor(Math.random() * 40);
    const child = startChild(script, [folder], (line) => {
      written = Number(line);
      if (--left === 0) setTimeout(() => child.process.kill('SIGKILL'), Math.random() * 10);
    });
    await child.ended;
    const ledger = openLedger(folder);
    expect([(await ledger.init()).tampered, (await ledger.verify()).ok], `round ${round}`).toEqual([null, true]);
    expect((await ledger.getStats()).totalEntries).toBeGreaterThanOrEqual(written);
  }
  await rm(folder, { recursive: true });
});

test('each scheduled job comes to one end, and says how often it was interrupted', async () => {
  const script = await bundle('e2e/killed/jobs.ts');
  const folder = mkdtempSync(join(tmpdir(), 'lorwen-killed-'));
  const ids = Array.from({ length: 60 }, (_, number) => `cj_${number}`);
  // All 60 jobs fall due at this moment, so every start of the child finds the remaining ones
  // waiting.
  const nextRunAt = Date.now();
  const plan = {
    type: 'at',
    spec: String(nextRunAt),
    enabled: true,
    // Notices all come at once.
    executor: 'agent_run',
    payload: { prompt: 't' },
  } as const;
  const times = { createdAt: nextRunAt, nextRunAt, lastRunAt: null, runningSince: null };
  openStore(folder).write(
    'cronJobs',
    ids.map((id) => ({ id, name: id, ...plan, ...times })),
  );
  let begun = 0;
  // Runs until no job is left instead of a set number of rounds. A job that never came to its end
  // would keep this going until the test's time is up.
  while (openStore(folder).read('cronJobs')!.length > 0) {
    let left = 1 + Math.floor(Math.random() * 8);
    const child = startChild(script, [folder], () => {
      begun++;
      if (--left === 0) setTimeout(() => child.process.kill('SIGKILL'), Math.random() * 10);
    });
    await child.ended;
  }
  const runs = openStore(folder).read('cronRuns')!;
  const ended = runs.filter(({ status }) => status === 'success').map(({ jobId }) => jobId);
  // Sorted lists must be equal, so a job that succeeded twice fails this as surely as one that
  // never did.
  expect(ended.sort()).toEqual([...ids].sort());
  // One may also have ended without being told, between the mark of its run and its beginning.
  expect(runs.length).toBeGreaterThanOrEqual(begun);
  await rm(folder, { recursive: true });
});

import { mkdtempSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { bundle, startChild } from '../../e2e/harness/child';

// Node reads a machine's own certificates before it runs anything, for tens of milliseconds that are neither program's.
delete process.env.NODE_EXTRA_CA_CERTS;

/** Starts the application on a user folder, and for comparison a program that only opens an empty page. */
export async function launches(userData: string) {
  const profile = mkdtempSync(join(tmpdir(), 'lorwen-bench-'));
  const application = await bundle('bench/children/app.ts');
  const emptyPage = await bundle('bench/children/empty-page.ts');

  return {
    /** Milliseconds from the start of the process to `store-ready`. */
    untilReady: async () => (await runUntil('ready', application, userData)).time,
    /** Bytes that the main process holds when the start is long over. */
    memoryAtRest: async () => (await runUntil('memory', application, userData)).value,
    /** Milliseconds from the start of the process to the empty page. */
    untilEmptyPage: async () => (await runUntil('open', emptyPage, profile)).time,
    /** Milliseconds of these that the browser takes. */
    browserAlone: async () => (await runUntil('open', emptyPage, profile)).value,
    async remove() {
      for (const folder of [profile, userData]) await rm(folder, { recursive: true, force: true, maxRetries: 20 });
    },
  };
}

/** Waits for a line of the program that begins with `word`, then ends it; gives the time and the rest of the line. */
async function runUntil(word: string, script: string, folder: string): Promise<{ time: number; value: number }> {
  const start = performance.now();
  const found = { time: 0, value: 0 };
  const child = startChild(script, [folder], (line) => {
    if (!line.startsWith(word) || found.time) return;
    Object.assign(found, { time: performance.now() - start, value: Number(line.slice(word.length)) });
    child.process.kill('SIGTERM');
  });
  await child.ended;
  return found;
}

import { spawnSync } from 'node:child_process';
import { mkdtempSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { bundle, startChild } from '../../e2e/harness/child';
import { findBrowser } from '../../src/shell/host/main/chromium/browser';
import { launchBrowser } from '../../src/shell/host/main/chromium/launch';

const emptyPage = pathToFileURL(join(import.meta.dirname, '../../dist/pages/blank.html')).href;
const program = findBrowser()!;

/** Starts the application on a user folder, and for comparison the same browser with an empty page. */
export async function launches(userData: string) {
  const profile = mkdtempSync(join(tmpdir(), 'lorwen-bench-'));
  const script = await bundle('bench/children/app.ts');

  /** Waits for a line of the application that begins with `word`, then ends it; gives the time and the rest of the line. */
  async function runUntil(word: string): Promise<{ time: number; value: number }> {
    const start = performance.now();
    const found = { time: 0, value: 0 };
    const child = startChild(script, [userData], (line) => {
      if (!line.startsWith(word) || found.time) return;
      Object.assign(found, { time: performance.now() - start, value: Number(line.slice(word.length)) });
      child.process.kill('SIGTERM');
    });
    await child.ended;
    return found;
  }

  return {
    /** Milliseconds from the start of the process to `store-ready`. */
    untilReady: async () => (await runUntil('ready')).time,
    /** Bytes that the main process holds when the start is long over. */
    memoryAtRest: async () => (await runUntil('memory')).value,
    emptyPage: () => openEmptyPage(profile),
    /** Milliseconds that Node takes for an empty program: the fastest of some. */
    emptyNode: () => Math.min(...Array.from({ length: 10 }, runNothing)),
    async remove() {
      for (const folder of [profile, userData]) await rm(folder, { recursive: true, force: true, maxRetries: 20 });
    },
  };
}

function runNothing(): number {
  const start = performance.now();
  spawnSync(process.execPath, ['--eval', '']);
  return performance.now() - start;
}

async function openEmptyPage(profile: string): Promise<number> {
  const start = performance.now();
  const options = { program, profile, headless: true, args: [] };
  const browser = await launchBrowser(options, { address: emptyPage, width: 1200, height: 800 });
  await new Promise<void>((opened) => {
    browser.pipe.browser.on('Target.attachedToTarget', async ({ sessionId, targetInfo }) => {
      if (targetInfo.type !== 'page') return;
      const expression =
        "new Promise((done) => document.readyState === 'complete' ? done() : addEventListener('load', done))";
      await browser.pipe.session(sessionId).send('Runtime.evaluate', { expression, awaitPromise: true });
      opened();
    });
    void browser.pipe.browser.send('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: false,
      flatten: true,
    });
  });
  const time = performance.now() - start;
  await browser.close();
  return time;
}

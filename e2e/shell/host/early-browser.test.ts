/*
 * Counts how often the browser is started, and with which proxy setting, over four runs on one
 * data folder. A small shell script stands in front of the real browser and writes its arguments
 * to a file, one line for each start. The runs build on each other: what `startEarly` does in one
 * depends on what the run before left in the folder.
 */
import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { findBrowser } from '../../../src/shell/host/main/chromium/browser';
import { startEarly } from '../../../src/shell/host/main/chromium/early-start';
import { createChromiumHost } from '../../../src/shell/host/main/chromium/host';
import { deferred } from '../../../testing/deferred';

// The script in front of the browser needs `/bin/sh`, which Windows lacks.
test.runIf(process.platform !== 'win32')(
  'from the second start on, the browser starts before its window is asked for, and anew when the proxy has changed',
  async () => {
    const userData = mkdtempSync(join(tmpdir(), 'lorwen-early-'));
    const program = join(userData, 'browser');
    const starts = join(userData, 'starts');
    writeFileSync(program, `#!/bin/sh\necho "$@" >> '${starts}'\nexec '${findBrowser()}' "$@"\n`, { mode: 0o755 });
    const dist = join(import.meta.dirname, '../../../dist');
    const common = {
      version: '1',
      userData,
      program,
      headless: true,
      resourcesDir: dist,
      pagesDir: join(dist, 'pages'),
    };

    /** Starts and quits; gives for each start of the browser whether it got around all proxies. */
    async function run(mode: 'system' | 'direct', hasWindow = true): Promise<boolean[]> {
      // Emptied for each run, so that the lines count this run's starts alone.
      writeFileSync(starts, '');
      const { promise: exit, resolve: exited } = deferred<unknown>();
      // The early start comes before `setProxy`, so it can go only by what an earlier run has left
      // behind.
      const host = createChromiumHost({ ...common, onExit: exited }, await startEarly(common));
      await host.session.setProxy({ mode });
      // Without a window nobody asks for a browser, and a line in the file then proves an early
      // start.
      if (hasWindow) {
        const window = host.createWindow({ name: 'main', title: '', width: 900, height: 600, background: '#ffffff' });
        const loaded = new Promise<void>((done) => window.on('finish-load', done));
        window.loadPage('failure.html');
        await loaded;
      }
      host.app.quit();
      // The folder is used again by the next run, so this browser has to be gone first.
      await exit;
      const lines = readFileSync(starts, 'utf8').trim().split('\n').filter(Boolean);
      return lines.map((line) => line.includes('--no-proxy-server'));
    }

    expect(await run('system')).toEqual([false]);
    expect(await run('system')).toEqual([false]);
    // The early browser still follows `system`, so a second one is started with the flag: `[false,
    // true]`. The last run then starts early with `direct` at once, which gives the single `true`.
    expect(await run('direct')).toEqual([false, true]);
    expect(await run('direct', false)).toEqual([true]);
    await rm(userData, { recursive: true, force: true, maxRetries: 20 });
  },
);

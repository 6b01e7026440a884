// The least that a start can be: the same browser, opened by a program that shows an empty page and does nothing else.
// Prints "open" when the page is there, with the milliseconds that the browser took.
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { findBrowser } from '../../src/shell/host/main/chromium/browser';
import { launchBrowser } from '../../src/shell/host/main/chromium/launch';

const LOADED = "new Promise((done) => document.readyState === 'complete' ? done() : addEventListener('load', done))";

const [profile = ''] = process.argv.slice(2);
const address = pathToFileURL(join(import.meta.dirname, '../../dist/pages/blank.html')).href;
const start = performance.now();
const browser = await launchBrowser(
  { program: findBrowser()!, profile, headless: true, args: [] },
  { address, width: 1200, height: 800 },
);
process.on('SIGTERM', () => void browser.close());
browser.pipe.browser.on('Target.attachedToTarget', async ({ sessionId, targetInfo }) => {
  if (targetInfo.type !== 'page') return;
  await browser.pipe.session(sessionId).send('Runtime.evaluate', { expression: LOADED, awaitPromise: true });
  console.log(`open ${performance.now() - start}`);
});
await browser.pipe.browser.send('Target.setAutoAttach', {
  autoAttach: true,
  waitForDebuggerOnStart: false,
  flatten: true,
});

// The application as its users start it, without a display, on the user folder given. Prints "ready" on `store-ready`,
// and what its main process holds in memory 10 s later, when the start is long over.
import { join } from 'node:path';
import { startLorwen } from '../../src/entry/main/lorwen';
import { findBrowser } from '../../src/shell/host/main/chromium/browser';
import { createChromiumHost } from '../../src/shell/host/main/chromium/host';
import { startProcessLog } from '../../src/shell/log/main/process-log';

const REST_MS = 10_000;

const [userData = ''] = process.argv.slice(2);
const dist = join(import.meta.dirname, '../../dist');
const host = createChromiumHost({
  version: '0.0.0-bench',
  userData,
  resourcesDir: dist,
  pagesDir: join(dist, 'pages'),
  program: findBrowser()!,
  headless: true,
  onExit: () => process.exit(0),
  async prepare(page) {
    page.on('Runtime.consoleAPICalled', ({ args }) => args[0]?.value === 'ready' && onReady());
    const source = "document.addEventListener('store-ready', () => console.log('ready'))";
    void page.send('Page.addScriptToEvaluateOnNewDocument', { source });
  },
});
function onReady(): void {
  console.log('ready');
  setTimeout(() => console.log(`memory ${process.memoryUsage.rss()}`), REST_MS);
}

process.on('SIGTERM', () => host.app.quit());
await startLorwen(host, startProcessLog(userData));

// The application as its users start it, without a display, on the user folder given. Prints "ready" on `store-ready`,
// and what its main process holds in memory 10 s later, when the start is long over.
import { join } from 'node:path';
import { startOnChromium } from '../../src/entry/main/on-chromium';
import { findBrowser } from '../../src/shell/host/main/chromium/browser';

const REST_MS = 10_000;

const [userData = ''] = process.argv.slice(2);
const dist = join(import.meta.dirname, '../../dist');
function onReady(): void {
  console.log('ready');
  setTimeout(() => console.log(`memory ${process.memoryUsage.rss()}`), REST_MS);
}

await startOnChromium({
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

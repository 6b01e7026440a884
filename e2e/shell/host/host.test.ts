/*
 * Drives the Chromium host with real pages written on the spot. `writePage` turns a function into
 * a page's script, `open` shows that page in a new window, and the script's reports come back
 * through the bridge into the mock `reports`, from which `heardFrom` picks those of one window.
 * One host serves all tests, and windows stay open from one to the next. `newest` holds the
 * browser's session for the page opened last, so commands sent through it must come before another
 * window is opened.
 */
import { copyFileSync, mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { PageBridge } from '../../../src/shell/bridge/shared/page-bridge';
import { findBrowser } from '../../../src/shell/host/main/chromium/browser';
import { createChromiumHost } from '../../../src/shell/host/main/chromium/host';
import type { BrowserSession } from '../../../src/shell/host/main/chromium/pipe';
import type { ChromiumWindow } from '../../../src/shell/host/main/chromium/window';
import type { Host, HostWindow } from '../../../src/shell/host/main/host';

/**
 * Blank, `&`, `%`, `~`, `#` and Chinese characters are in the path of everything here, so an
 * address put together without encoding fails at once.
 */
const folder = mkdtempSync(join(tmpdir(), '李 雷 & 100%~#-'));
const pagesDir = join(folder, 'pages');
const drawing = '<svg xmlns="http://www.w3.org/2000/svg" width="4" height="4"/>';
const reports = vi.fn();
let host: Host;
let exited: Promise<void>;
/** The page that was opened last. */
let newest: BrowserSession;

/** A page whose script tells the main process what it finds. */
function writePage(name: string, script: (report: (found: unknown) => void, addresses: string[]) => unknown): void {
  // The order counts: the pictures test expects shown, refused, shown, refused for these four.
  const addresses = ['wmasset://cat', 'wmasset://dog', ...['music/shared.svg', 'secret.svg'].map(addressOf)];
  // This function and `script` are put into the page as source text. They can use what the page
  // has and their own parameters, but no variable of this module.
  const report = (found: unknown) =>
    void (window as unknown as { lorwen: PageBridge }).lorwen.ipc.invoke('agent-log', {
      level: 'info',
      message: String(found),
    });
  writeFileSync(join(pagesDir, `${name}.js`), `(${script})(${report}, ${JSON.stringify(addresses)})`);
  writeFileSync(join(pagesDir, `${name}.html`), `<!doctype html><body><script src="${name}.js"></script>`);
}
const addressOf = (name: string): string => pathToFileURL(join(folder, name)).href;

function open(page: string): HostWindow {
  // All windows bear the same name, so a window can be told from another only by the object
  // itself.
  const window = host.createWindow({ name: 'main', title: page, width: 900, height: 600, background: '#ffffff' });
  window.loadPage(`${page}.html`);
  return window;
}
const heardFrom = (window: HostWindow) =>
  reports.mock.calls.filter(([from]) => from === window).map(([, text]) => text);

/** The installed browser, whose first start only puts an update in place, as Chrome's does on Windows. */
function updatedBrowser(): string {
  const browser = findBrowser()!;
  if (process.platform === 'win32') return browser;
  // On its first start the script finds no `browser.new` beside it, creates that and ends without
  // a browser. From the second start on it gives way to the real one, so the host has to try
  // again.
  const program = join(folder, 'browser');
  const script = `#!/bin/sh\n[ -e "$0.new" ] || exec touch "$0.new"\nexec '${browser}' "$@"\n`;
  writeFileSync(program, script, { mode: 0o755 });
  return program;
}

beforeAll(() => {
  mkdirSync(pagesDir);
  for (const name of ['chromium-preload.js', 'blank.html', 'icon.png'])
    copyFileSync(join(import.meta.dirname, '../../../dist/pages', name), join(pagesDir, name));
  mkdirSync(join(folder, 'music'));
  for (const name of ['music/shared.svg', 'secret.svg']) writeFileSync(join(folder, name), drawing);
  // The host is created inside the promise so that `onExit` can fulfil it; the last hook waits for
  // that.
  exited = new Promise<void>((done) => {
    const program = updatedBrowser();
    const common = { version: '1', userData: folder, resourcesDir: folder, pagesDir, program, headless: true };
    // Runs for each new page and keeps its session, by which tests can send commands that the host
    // doesn't offer.
    const prepare = async (page: BrowserSession): Promise<void> => {
      newest = page;
    };
    host = createChromiumHost({ ...common, onExit: () => done(), prepare });
  });
  // Whatever the channel, the first argument is taken for a log entry, which is the shape that
  // `report` sends.
  host.session.onMessage({
    send: () => {},
    invoke: (window, _channel, [entry]) => reports(window, (entry as { message: string }).message),
  });
  // Only this folder is opened to pages: `music/shared.svg` may be shown, `secret.svg` one level
  // above may not.
  host.session.playFrom(join(folder, 'music'));
  host.session.handleScheme('wmasset', (address) =>
    address === 'wmasset://cat'
      ? { status: 200, type: 'image/svg+xml', body: new TextEncoder().encode(drawing) }
      : { status: 404 },
  );
});

afterAll(async () => {
  host.app.quit();
  // The browser keeps its data in this folder, so it has to be gone before the folder is removed.
  await exited;
  await rm(folder, { recursive: true, force: true, maxRetries: 20 });
});

test('pages get our own pictures and the files they may have, and never leave their address', async () => {
  const openExternal = vi.spyOn(host.system, 'openExternal').mockReturnValue();
  writePage('pictures', async (report, addresses) => {
    // One picture after the other, so that the reports come in the order of the addresses.
    for (const address of addresses) {
      const picture = new Image();
      const shown = new Promise((done) => {
        picture.onload = () => done('shown');
        picture.onerror = () => done('refused');
      });
      picture.src = address;
      report(await shown);
    }
    const link = document.createElement('a');
    link.href = 'https://example.org/link';
    document.body.append(link);
    link.click();
    window.open('https://example.org/window');
    location.href = 'https://example.org/page';
    // Time enough for the page to leave if it could. That the timer runs, and reports `file:`,
    // shows that it is still there.
    setTimeout(() => report(location.protocol), 300);
  });
  const shown = open('pictures');
  await expect.poll(() => heardFrom(shown)).toEqual(['shown', 'refused', 'shown', 'refused', 'file:']);
  // Link and new window are handed to the system, but the page's attempt to move itself is not:
  // two calls, not three.
  expect(openExternal.mock.calls).toEqual([['https://example.org/link'], ['https://example.org/window']]);
});

test('each window hears its own events, and closing one leaves the others', async () => {
  writePage('events', (report) => {
    const { ipc } = (window as unknown as { lorwen: PageBridge }).lorwen;
    ipc.on('sync-event', ({ key }) => report(key));
    // Said only once the listener is in place, so an event sent after `ready` can't be lost.
    report('ready');
  });
  const [first, second] = [open('events'), open('events')];
  await expect.poll(() => [heardFrom(first!), heardFrom(second!)]).toEqual([['ready'], ['ready']]);
  second!.send('sync-event', [{ key: 'tasks' }]);
  await expect.poll(() => heardFrom(second!)).toEqual(['ready', 'tasks']);
  // Asked after the second window has heard its event, as before that silence would mean nothing.
  expect(heardFrom(first!)).toEqual(['ready']);

  // Earlier tests leave windows open, so the count is compared with the one before and not with a
  // fixed number.
  const before = host.windows().length;
  const closed = new Promise<void>((done) => second!.on('closed', done));
  await (second as ChromiumWindow).close();
  await closed;
  expect([host.windows().length, second!.isDestroyed(), first!.isDestroyed()]).toEqual([before - 1, true, false]);
});

test('a page may show notices; one that would rather stay is closed, and a crashed one is told', async () => {
  writePage('busy', (report) => {
    // Asks the browser to hold the page back when it is to be closed.
    window.addEventListener('beforeunload', (event) => event.preventDefault());
    report(Notification.permission);
  });
  const busy = open('busy') as ChromiumWindow;
  await expect.poll(() => heardFrom(busy)).toEqual(['granted']);
  // Browsers ask only where somebody has done something.
  await newest.send('Runtime.evaluate', { expression: '1', userGesture: true });
  // `newest` is still this window's page, so the gesture went to the right one. With it the
  // browser would really ask, and closing has to get past that.
  await busy.close();
  await expect.poll(() => busy.isDestroyed()).toBe(true);

  const crashed = open('busy');
  await expect.poll(() => heardFrom(crashed)).toEqual(['granted']);
  const gone = new Promise<string>((done) => crashed.on('gone', () => done('gone')));
  // A page whose script runs already may still count as on its way, and the browser then refuses to crash it.
  const crash = () => newest.send('Page.crash').then(() => gone, String);
  // A refused crash becomes the text of its error, which isn't `gone`, and the poll tries again.
  // The race is there because a page that did crash may leave the command without an answer.
  await expect.poll(() => Promise.race([gone, crash()])).toBe('gone');
  crashed.reload();
  // The same window reports a second time, so it is the page that was renewed and not the window.
  await expect.poll(() => heardFrom(crashed)).toEqual(['granted', 'granted']);
});

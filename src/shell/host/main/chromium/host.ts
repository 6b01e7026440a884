import { mkdirSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { type BrowserContext, chromium, type Download, type Page } from 'playwright-core';
import { Listeners } from '../../../../base/data/shared/listeners';
import { errorMessage } from '../../../../base/data/shared/objects';
import { CALL, type CallAnswer, type PageCall } from '../../shared/chromium-wire';
import type { Host, PageMessageHandler, Preventable, WindowOptions } from '../host';
import { openDialog, saveDialog } from './dialogs';
import { downloadsFolder, keepDownload } from './downloads';
import { holdInstanceLock } from './instance-lock';
import { BLANK_PAGE, PageNetwork } from './requests';
import { openWithSystem, revealWithSystem } from './system';
import { ChromiumWindow } from './window';

export interface ChromiumHostOptions {
  version: string;
  userData: string;
  resourcesDir: string;
  pagesDir: string;
  browser: string;
  /** Without a display. */
  headless?: boolean;
  /** Where pages save files; the user's own folder for downloads. */
  downloads?: string;
  /** Called before any page of ours loads; lets a test set the pages' clock. */
  prepare?: (context: BrowserContext) => Promise<void>;
  /** The application has quit and its browser is gone. */
  onExit?: () => void;
}

export interface ChromiumHost extends Host {
  windows(): ChromiumWindow[];
  /** Ends the browser and gives the instance lock free. */
  exit(): Promise<void>;
}

export function createChromiumHost(options: ChromiumHostOptions): ChromiumHost {
  const windows = new Set<ChromiumWindow>();
  const network = new PageNetwork(options.pagesDir);
  const quitting = new Listeners<[Preventable]>();
  const events = {
    'second-instance': new Listeners<[]>(),
    activate: new Listeners<[]>(),
    'window-all-closed': new Listeners<[]>(),
  };
  let messages: PageMessageHandler | null = null;
  let releaseLock = (): void => {};
  let browser: Promise<BrowserContext> | null = null;
  let firstPageTaken = false;

  async function startBrowser(first: WindowOptions): Promise<BrowserContext> {
    const profile = join(options.userData, 'browser-profile');
    mkdirSync(profile, { recursive: true });
    const { width, height } = first;
    const context = await chromium.launchPersistentContext(profile, {
      executablePath: options.browser,
      headless: options.headless ?? false,
      chromiumSandbox: process.getuid?.() !== 0,
      viewport: options.headless ? { width, height } : null,
      ignoreDefaultArgs: ['--enable-automation'],
      // Signals are the application's: it still has data to write.
      handleSIGINT: false,
      handleSIGTERM: false,
      handleSIGHUP: false,
      args: [
        `--app=${pathToFileURL(join(options.pagesDir, BLANK_PAGE)).href}`,
        `--window-size=${width},${height}`,
        '--autoplay-policy=no-user-gesture-required',
        ...network.browserArguments(),
      ],
    });
    context.on('page', (page) => page.on('download', save));
    for (const page of context.pages()) page.on('download', save);
    context.on('close', () => {
      browser = null;
      firstPageTaken = false;
    });
    await context.exposeBinding(CALL, ({ page, frame }, text: string) => answer(page, frame, text));
    await context.addInitScript({ path: join(options.pagesDir, 'chromium-preload.js') });
    await options.prepare?.(context);
    return context;
  }

  function save(download: Download): void {
    keepDownload(download, options.downloads ?? downloadsFolder()).catch((error) =>
      console.error('[host] 文件保存失败:', errorMessage(error)),
    );
  }

  async function answer(page: Page, frame: unknown, text: string): Promise<string> {
    const reply = (answer: CallAnswer): string => JSON.stringify(answer);
    const window = [...windows].find((candidate) => candidate.isOwnFrame(page, frame));
    if (!window || !messages) return reply({ error: 'Unknown sender' });
    const call = JSON.parse(text) as PageCall;
    try {
      if (call.kind === 'invoke') return reply({ value: await messages.invoke(window, call.channel, call.args) });
      if (call.kind === 'send') messages.send(window, call.channel, call.args);
      else host.system.openExternal(call.address);
      return reply({});
    } catch (error) {
      return reply({ error: errorMessage(error) });
    }
  }

  /** The browser starts with one window of its own, which becomes our first. */
  async function openPage(context: BrowserContext): Promise<Page> {
    const page = context.pages()[0]!;
    if (!firstPageTaken) {
      firstPageTaken = true;
      return page;
    }
    const opened = context.waitForEvent('page');
    const cdp = await context.newCDPSession(page);
    await cdp.send('Target.createTarget', { url: 'about:blank', newWindow: true });
    await cdp.detach();
    return opened;
  }

  const host: ChromiumHost = {
    can: { tray: false, transparentWindows: false, changeProxyWhileRunning: false, autostart: false },
    app: {
      isPackaged: false,
      version: options.version,
      resourcesDir: options.resourcesDir,
      pagesDir: options.pagesDir,
      path: (name) => ({ userData: options.userData, home: homedir(), temp: tmpdir(), exe: process.execPath })[name],
      async requestSingleInstanceLock() {
        const release = await holdInstanceLock(options.userData, () => events['second-instance'].emit());
        if (release) releaseLock = release;
        return release !== null;
      },
      whenReady: async () => {},
      on: (event, listener) => events[event].add(listener),
      onBeforeQuit: (listener) => quitting.add(listener),
      quit() {
        let prevented = false;
        quitting.emit({
          preventDefault: () => {
            prevented = true;
          },
        });
        if (!prevented) void host.exit();
      },
      loginItem: { get: () => false, set: () => {} },
      dock: null,
    },
    session: {
      onMessage(handler) {
        messages = handler;
      },
      async setProxy(proxy) {
        network.proxy = proxy;
      },
      onProxyLogin(login) {
        network.proxyLogin = login;
      },
      // Pages come from `file:` addresses, whose answers have no headers.
      setContentPolicy: () => {},
      handleScheme(scheme, content) {
        network.schemes.set(scheme, content);
      },
      onFileRequest(allow) {
        network.allowFile = allow;
      },
    },
    dialog: { open: openDialog, save: saveDialog },
    system: {
      openPath: openWithSystem,
      reveal: (path) => void revealWithSystem(path),
      openExternal(address) {
        if (/^https?:\/\//i.test(address)) void openWithSystem(address);
      },
      cursor: () => null,
      workAreas: () => [],
    },
    cipher: {
      available: () => false,
      encrypt: () => fail('No protected storage'),
      decrypt: () => fail('No protected storage'),
    },
    createWindow(window) {
      browser ??= startBrowser(window);
      const attached = browser.then(async (context) => {
        const page = await openPage(context);
        const cdp = await context.newCDPSession(page);
        await network.guard(cdp, (address) => created.isOwnAddress(address));
        return { page, cdp };
      });
      attached.catch((error) => console.error('[host] 窗口无法打开:', errorMessage(error)));
      const created = new ChromiumWindow(attached, options.pagesDir);
      windows.add(created);
      created.on('closed', () => {
        windows.delete(created);
        if (windows.size === 0) events['window-all-closed'].emit();
      });
      return created;
    },
    windows: () => [...windows],
    focusedWindow: () => [...windows].find((window) => window.isFocused()) ?? null,
    createTray: () => null,
    async exit() {
      releaseLock();
      await browser?.then((context) => context.close()).catch(() => {});
      options.onExit?.();
    },
  };
  return host;
}

function fail(message: string): never {
  throw new Error(message);
}

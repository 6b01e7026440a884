/*
 * Provides the application's host on top of an installed Chromium browser that is driven from
 * outside. `createChromiumHost` ties together the windows, the browser, the network rules and the
 * events: a window opens its page through `openPage`, the page's calls arrive in `hear`, and
 * answers go back to the script context that asked. `quit` asks its listeners first, then `exit`
 * closes everything in a fixed order. An early start can bring along the instance lock and a
 * browser that is already starting.
 */
import { homedir, tmpdir } from 'node:os';
import { setTimeout as pause } from 'node:timers/promises';
import { pathToFileURL } from 'node:url';
import { Listeners } from '../../../../base/data/shared/listeners';
import { errorMessage } from '../../../../base/data/shared/objects';
import type { UpdateSettings } from '../../../updates/main/settings';
import type { PageCall } from '../../shared/chromium-wire';
import { PieceJoiner } from '../../shared/pieces';
import type { Host, PageMessageHandler, Preventable, WindowOptions } from '../host';
import { holdInstanceLock } from '../instance-lock';
import { desktopFolder } from './desktop-folder';
import { openDialog, saveDialog } from './dialogs';
import { type BrowserOptions, type EarlyStart, PROFILE } from './early-start';
import { PageBrowser } from './page-browser';
import { PageNetwork } from './requests';
import { openWithSystem, revealWithSystem } from './system';
import { resolveSystemProxy } from './system-proxy';
import { trashWithSystem } from './trash';
import { type BrowserPage, ChromiumWindow } from './window';

export interface ChromiumHostOptions extends BrowserOptions {
  version: string;
  resourcesDir: string;
  updates?: UpdateSettings;
  /** The application has quit and its browser is gone. `failure`: why no window ever came. */
  onExit?: (failure?: unknown) => void;
}

interface ChromiumHost extends Host {
  closeBrowser(): Promise<void>;
}

/** A page that hangs can't save anything any more. */
const CLOSE_LIMIT_MS = 2000;

export function createChromiumHost(options: ChromiumHostOptions, early?: EarlyStart): ChromiumHost {
  const windows = new Set<ChromiumWindow>();
  const network = new PageNetwork(options.pagesDir);
  // The callback may name `host` before its declaration because it reads it only when called; a
  // call before `host` exists would throw.
  const browser = new PageBrowser(options, (address) => host.system.openExternal(address), early?.browser);
  const quitting = new Listeners<[Preventable]>();
  const events = {
    'second-instance': new Listeners<[]>(),
    activate: new Listeners<[]>(),
    'window-all-closed': new Listeners<[]>(),
    'will-quit': new Listeners<[]>(),
    // Nobody tells of these; whatever looks at the clock finds out by itself.
    resume: new Listeners<[]>(),
    'session-end': new Listeners<[]>(),
  };
  let messages: PageMessageHandler | null = null;
  // Stays undefined without an early start, and `requestSingleInstanceLock` then takes the lock.
  // An early null is wrapped in a promise, so it still counts as an answer and the lock isn't
  // tried again.
  let lock = early && Promise.resolve(early.lock);
  let exiting = false;
  let failure: unknown;
  // During the exit the event is held back, and false tells the caller that this instance won't
  // come forward.
  const onSecondStart = (): boolean => {
    if (!exiting) events['second-instance'].emit();
    return !exiting;
  };
  if (early) early.onSecondStart = onSecondStart;

  // Calls of the first three kinds get no answer. The others carry an `id`, and an exception goes
  // back under it as a message, so that the page isn't left waiting.
  async function hear(window: ChromiumWindow, call: PageCall, context: number): Promise<void> {
    if (call.kind === 'window-state') window.setState(call);
    else if (call.kind === 'open-external') host.system.openExternal(call.address);
    else if (call.kind === 'send') messages?.send(window, call.channel, call.args);
    else {
      const { id } = call;
      try {
        const value = await (call.kind === 'file-path'
          ? window.filePath(id, context)
          : messages?.invoke(window, call.channel, call.args));
        await window.answer({ kind: 'answer', id, value }, context);
      } catch (error) {
        await window.answer({ kind: 'answer', id, error: errorMessage(error) }, context);
      }
    }
  }

  async function openPage(window: ChromiumWindow, options: WindowOptions): Promise<BrowserPage> {
    const page = await browser.openPage(options, network.proxy).catch((error) => {
      // Kept for `onExit`. A page that opens later clears it, and errors during the exit don't
      // count, since closing the browser can cause them.
      if (!exiting) failure = error;
      throw error;
    });
    failure = undefined;
    let joiner = new PieceJoiner();
    page.session.on('Runtime.executionContextsCleared', () => {
      // A reload can cut a message off halfway; its pieces must not be joined with those of the
      // next page.
      joiner = new PieceJoiner();
    });
    page.session.on('Runtime.bindingCalled', ({ payload, executionContextId }) => {
      // The binding can be called from other contexts than the window's own, and those calls are
      // dropped. null also means that there is no message to handle yet.
      const message = window.isOwnContext(executionContextId) ? joiner.take(payload) : null;
      if (message !== null) void hear(window, JSON.parse(message) as PageCall, executionContextId);
    });
    network.guard(page.session, (address) => window.isOwnAddress(address));
    return page;
  }

  async function exit(): Promise<void> {
    if (exiting) return;
    exiting = true;
    // The windows close side by side, and `allSettled` keeps one that fails from stopping the
    // exit.
    const closed = Promise.allSettled([...windows].map((window) => window.close()));
    await Promise.race([closed, pause(CLOSE_LIMIT_MS, null, { ref: false })]);
    await browser.close();
    events['will-quit'].emit();
    // Released only after the browser was closed, so that the next instance doesn't start one on a
    // profile still in use.
    (await lock)?.();
    options.onExit?.(failure);
  }

  const host: ChromiumHost = {
    can: { tray: false, transparentWindows: false, changeProxyWhileRunning: false, autostart: false },
    app: {
      isPackaged: false,
      updates: options.updates ?? null,
      version: options.version,
      resourcesDir: options.resourcesDir,
      pagesDir: options.pagesDir,
      browserFiles: [PROFILE],
      path: (name) => ({ userData: options.userData, home: homedir(), temp: tmpdir(), exe: process.execPath })[name],
      async requestSingleInstanceLock() {
        lock ??= holdInstanceLock(options.userData, onSecondStart);
        return (await lock) !== null;
      },
      whenReady: async () => {},
      on: (event, listener) => events[event].add(listener),
      onBeforeQuit: (listener) => quitting.add(listener),
      quit() {
        let prevented = false;
        // The flag is read as soon as `emit` returns: a listener has to call `preventDefault`
        // before its first await, or the exit goes ahead.
        quitting.emit({
          preventDefault: () => {
            prevented = true;
          },
        });
        if (!prevented) void exit();
      },
      loginItem: { get: () => false, set: () => {} },
      dock: null,
    },
    session: {
      onMessage(handler) {
        messages = handler;
      },
      prepareValue(value, json) {
        // Reaches only the main windows that exist at this moment.
        for (const window of windows) if (window.name === 'main') window.prepare(value, json);
      },
      onDownload(listener) {
        browser.downloads.add(listener);
      },
      async clearStorage() {
        browser.forgetsStorage = true;
      },
      async setProxy(proxy) {
        // `openPage` hands this to the browser, so a page opened earlier was given the former
        // value.
        network.proxy = proxy;
      },
      resolveProxy: resolveSystemProxy,
      onProxyLogin(login) {
        network.proxyLogin = login;
      },
      // Pages come from `file:` addresses, whose answers have no headers.
      setContentPolicy: () => {},
      handleScheme(scheme, content) {
        network.schemes.set(scheme, content);
      },
      playFrom(folder) {
        network.musicFolder = folder;
        return `${pathToFileURL(folder).href}/`;
      },
    },
    dialog: { open: openDialog, save: saveDialog },
    system: {
      openPath: openWithSystem,
      reveal: (path) => void revealWithSystem(path),
      desktopFolder,
      trash: trashWithSystem,
      openExternal(address) {
        if (/^https?:\/\//i.test(address)) void openWithSystem(address);
      },
      cursor: () => null,
      displays: () => [],
    },
    cipher: {
      // Callers have to ask this first, since the other two throw.
      available: () => false,
      encrypt: () => fail('No protected storage'),
      decrypt: () => fail('No protected storage'),
    },
    createWindow(windowOptions) {
      const window = new ChromiumWindow((window) => openPage(window, windowOptions), options.pagesDir, windowOptions);
      // The browser gives a later window the size of the last one.
      if (windows.size > 0) window.setSize(windowOptions.width, windowOptions.height);
      if (windowOptions.x === undefined) window.center();
      else window.setPosition(windowOptions.x, windowOptions.y ?? 0);
      // Added after the size check above, which therefore counts only the earlier windows.
      windows.add(window);
      window.on('closed', () => {
        windows.delete(window);
        if (windows.size === 0) events['window-all-closed'].emit();
      });
      return window;
    },
    windows: () => [...windows],
    focusedWindow: () => [...windows].find((window) => window.isFocused()) ?? null,
    createTray: () => null,
    closeBrowser: () => browser.close(),
  };
  return host;
}

function fail(message: string): never {
  throw new Error(message);
}

import { mkdirSync } from 'node:fs';
import {
  app,
  BrowserWindow,
  dialog,
  Menu,
  powerMonitor,
  protocol,
  safeStorage,
  screen,
  shell,
  type WebFrameMain,
} from 'electron';
import { attempt } from '../../../../base/data/shared/attempt';
import { Listeners } from '../../../../base/data/shared/listeners';
import type { UpdateSettings } from '../../../updates/main/settings';
import type { Host } from '../host';
import { holdInstanceLock } from '../instance-lock';
import { requireTrash } from '../trash';
import { BROWSER_FILES } from './browser-files';
import { macMenuBar } from './menu';
import { MUSIC_SCHEME } from './music';
import { electronSession, guardFiles } from './session';
import { createTray } from './tray';
import { type ElectronWindow, openElectronWindow, openOutside } from './window';

interface ElectronHostOptions {
  userData: string;
  /** The name under which Windows knows the application: its shortcut in the start menu has the same. */
  appId: string;
  /** The folder of the main module; icons and music lie there, too, until the application is packaged. */
  moduleDir: string;
  pagesDir: string;
  updates: UpdateSettings | null;
  /** Schemes of our own; they have to be declared before the shell is ready. */
  schemes: string[];
}

/** The installed application. Created once, at load. */
export function createElectronHost(options: ElectronHostOptions): Host {
  const { userData, moduleDir, pagesDir, updates, schemes } = options;
  // The shell takes no folder that isn't there. Where it can't be made, the start says why.
  attempt('数据文件夹', () => {
    mkdirSync(userData, { recursive: true });
    app.setPath('userData', userData);
  });
  // Without it Windows shows notices under another name, or none.
  if (process.platform === 'win32') app.setAppUserModelId(options.appId);
  protocol.registerSchemesAsPrivileged(
    [...schemes, MUSIC_SCHEME].map((scheme) => ({
      scheme,
      privileges: { standard: true, secure: true, supportFetchAPI: false, stream: true },
    })),
  );
  // New versions must not run with old cached scripts; animations make the transparent window flash on Windows,
  // and GPU crashes on Windows 11 gave black flashes at start.
  app.commandLine.appendSwitch('disable-http-cache');
  app.commandLine.appendSwitch('v8-cache-options', 'none');
  app.commandLine.appendSwitch('wm-window-animations-disabled');
  // Date fields in the page's language, whatever the system's is.
  app.commandLine.appendSwitch('enable-features', 'LangAttributeAwareFormControlUI');
  app.disableHardwareAcceleration();

  let quitting = false;
  app.on('before-quit', () => {
    quitting = true;
  });
  const secondStart = new Listeners<[]>();
  const sessionEnd = new Listeners<[]>();
  // Of the end of the session macOS and Linux tell the application, Windows its windows.
  powerMonitor.on('shutdown', () => sessionEnd.emit());
  const windows = new Set<ElectronWindow>();
  const ownWindow = (frame: WebFrameMain | null): ElectronWindow | undefined =>
    [...windows].find(
      (window) =>
        !window.isDestroyed() && frame === window.browserWindow.webContents.mainFrame && window.isOwnAddress(frame.url),
    );
  return {
    can: {
      tray: true,
      transparentWindows: true,
      changeProxyWhileRunning: true,
      autostart: app.isPackaged,
    },
    app: {
      isPackaged: app.isPackaged,
      updates: app.isPackaged ? updates : null,
      version: app.getVersion(),
      resourcesDir: app.isPackaged ? process.resourcesPath : moduleDir,
      pagesDir,
      browserFiles: BROWSER_FILES,
      path: (name) => (name === 'userData' ? userData : app.getPath(name)),
      async requestSingleInstanceLock() {
        const lock = await holdInstanceLock(userData, () => {
          if (!quitting) secondStart.emit();
          return !quitting;
        });
        return lock !== null;
      },
      async whenReady() {
        await app.whenReady();
        // Elsewhere a menu would only add a bar and shortcuts.
        Menu.setApplicationMenu(process.platform === 'darwin' ? macMenuBar() : null);
        guardFiles(pagesDir);
      },
      on(event, listener) {
        if (event === 'second-instance') return secondStart.add(listener);
        if (event === 'session-end') return sessionEnd.add(listener);
        if (event === 'resume') {
          powerMonitor.on('resume', listener);
          return () => powerMonitor.off('resume', listener);
        }
        app.on(event as 'activate', listener);
        return () => app.off(event as 'activate', listener);
      },
      onBeforeQuit(listener) {
        app.on('before-quit', listener);
        return () => app.off('before-quit', listener);
      },
      quit: () => app.quit(),
      loginItem: {
        get() {
          const { openAtLogin, executableWillLaunchAtLogin } = app.getLoginItemSettings();
          // The user may have switched it off in the task manager.
          return process.platform === 'win32' ? executableWillLaunchAtLogin : openAtLogin;
        },
        set: (openAtLogin) => app.setLoginItemSettings({ openAtLogin }),
      },
      dock: app.dock ? { show: () => void app.dock?.show(), hide: () => app.dock?.hide() } : null,
    },
    session: electronSession(ownWindow),
    dialog: {
      async open({ properties, title, filters }) {
        const options = { properties: properties as ['openFile'], title, filters };
        const parent = BrowserWindow.getFocusedWindow();
        const answer = await (parent ? dialog.showOpenDialog(parent, options) : dialog.showOpenDialog(options));
        return answer.filePaths[0] ?? null;
      },
      async save(options) {
        const parent = BrowserWindow.getFocusedWindow();
        const answer = await (parent ? dialog.showSaveDialog(parent, options) : dialog.showSaveDialog(options));
        return answer.filePath || null;
      },
    },
    system: {
      openPath: (path) => shell.openPath(path),
      reveal: (path) => shell.showItemInFolder(path),
      desktopFolder: async () => app.getPath('desktop'),
      async trash(path) {
        requireTrash(path);
        await shell.trashItem(path);
      },
      openExternal: openOutside,
      cursor: () => screen.getCursorScreenPoint(),
      displays() {
        const primary = screen.getPrimaryDisplay().id;
        return screen
          .getAllDisplays()
          .map(({ id, bounds, workArea, scaleFactor }) => ({ bounds, workArea, scaleFactor, primary: id === primary }));
      },
    },
    cipher: {
      // Without a keyring, Linux encrypts under a password that everyone knows.
      available: () =>
        safeStorage.isEncryptionAvailable() &&
        (process.platform !== 'linux' || safeStorage.getSelectedStorageBackend() !== 'basic_text'),
      encrypt: (text) => safeStorage.encryptString(text),
      decrypt: (bytes) => safeStorage.decryptString(Buffer.from(bytes)),
    },
    createWindow(options) {
      const window = openElectronWindow(options, pagesDir, () => quitting);
      windows.add(window);
      window.on('closed', () => windows.delete(window));
      window.browserWindow.on('session-end', () => sessionEnd.emit());
      return window;
    },
    windows: () => [...windows],
    focusedWindow() {
      const focused = BrowserWindow.getFocusedWindow();
      return [...windows].find((window) => window.browserWindow === focused) ?? null;
    },
    createTray,
  };
}

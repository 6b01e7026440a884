import { fileURLToPath } from 'node:url';
import {
  app,
  BrowserWindow,
  dialog,
  ipcMain,
  Menu,
  type NativeImage,
  nativeImage,
  net,
  powerMonitor,
  protocol,
  safeStorage,
  screen,
  session,
  shell,
  Tray,
  type WebFrameMain,
} from 'electron';
import { errorMessage } from '../../../../base/data/shared/objects';
import { isPathInside } from '../../../../base/files/main/paths';
import type { UpdateSettings } from '../../../updates/main/settings';
import type { Host } from '../host';
import { requireTrash } from '../trash';
import { INVOKE_CHANNEL, SEND_CHANNEL } from './channels';
import { buildMenu } from './menu';
import { type ElectronWindow, openElectronWindow } from './window';

interface ElectronHostOptions {
  /** The folder of the main module; icons and music lie there, too, until the application is packaged. */
  moduleDir: string;
  pagesDir: string;
  updates: UpdateSettings | null;
  /** Schemes of our own; they have to be declared before the shell is ready. */
  schemes: string[];
}

/** The installed application. Created once, at load. */
export function createElectronHost({ moduleDir, pagesDir, updates, schemes }: ElectronHostOptions): Host {
  protocol.registerSchemesAsPrivileged(
    schemes.map((scheme) => ({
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
  const windows = new Set<ElectronWindow>();
  /** The icon of a tray that nothing refers to vanishes after a while. */
  const trays = new Set<Tray>();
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
      path: (name) => app.getPath(name),
      requestSingleInstanceLock: async () => app.requestSingleInstanceLock(),
      async whenReady() {
        await app.whenReady();
        const roles = ['appMenu', 'fileMenu', 'editMenu', 'windowMenu'] as const;
        // macOS takes copying and pasting, closing and minimising from the menu; elsewhere a menu would only add a bar and shortcuts.
        const macMenu = Menu.buildFromTemplate(roles.map((role) => ({ role })));
        Menu.setApplicationMenu(process.platform === 'darwin' ? macMenu : null);
      },
      on(event, listener) {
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
        get: () => app.getLoginItemSettings().openAtLogin,
        set: (openAtLogin) => app.setLoginItemSettings({ openAtLogin }),
      },
      dock: app.dock ? { show: () => void app.dock?.show(), hide: () => app.dock?.hide() } : null,
    },
    session: {
      onMessage(handler) {
        ipcMain.on(SEND_CHANNEL, ({ senderFrame }, channel: string, args: unknown[]) => {
          const window = ownWindow(senderFrame);
          if (window) handler.send(window, channel, args);
        });
        ipcMain.handle(INVOKE_CHANNEL, async ({ senderFrame }, channel: string, args: unknown[]) => {
          const window = ownWindow(senderFrame);
          if (!window) return { error: 'Unknown sender' };
          try {
            return { value: await handler.invoke(window, channel, args) };
          } catch (error) {
            return { error: errorMessage(error) };
          }
        });
      },
      prepareValue: () => {}, // Objects travel as they are.
      setProxy: ({ mode, rules }) => session.defaultSession.setProxy({ mode, proxyRules: rules }),
      resolveProxy: (address) => session.defaultSession.resolveProxy(address),
      onProxyLogin(answer) {
        app.on('login', (event, _contents, _request, { isProxy, host, port }, callback) => {
          const login = isProxy ? answer({ host, port }) : null;
          if (!login) return;
          event.preventDefault();
          callback(login.username, login.password);
        });
      },
      setContentPolicy(policy) {
        session.defaultSession.webRequest.onHeadersReceived(({ responseHeaders = {} }, callback) => {
          const others = Object.entries(responseHeaders).filter(([name]) => !/^content-security-policy$/i.test(name));
          callback({ responseHeaders: { ...Object.fromEntries(others), 'Content-Security-Policy': [policy] } });
        });
      },
      handleScheme(scheme, answer) {
        protocol.handle(scheme, async (request) => {
          const { status, type, body } = await answer(request.url);
          return new Response(body ? Uint8Array.from(body) : null, {
            status,
            headers: type ? { 'Content-Type': type } : {},
          });
        });
      },
      onFileRequest(allow) {
        protocol.handle('file', (request) => {
          const path = fileURLToPath(request.url.split(/[?#]/)[0]!);
          if (!isPathInside(path, pagesDir) && !allow(path)) return new Response(null, { status: 403 });
          return net.fetch(request, { bypassCustomProtocolHandlers: true });
        });
      },
    },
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
      async trash(path) {
        requireTrash(path);
        await shell.trashItem(path);
      },
      openExternal(address) {
        if (/^https?:\/\//i.test(address)) void shell.openExternal(address);
      },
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
      return window;
    },
    windows: () => [...windows],
    focusedWindow() {
      const focused = BrowserWindow.getFocusedWindow();
      return [...windows].find((window) => window.browserWindow === focused) ?? null;
    },
    createTray({ icon, tooltip, menu: items, onDoubleClick }) {
      const drawn = nativeImage.createFromPath(icon);
      const image = drawn.isEmpty() ? greySquare() : drawn;
      if (process.platform === 'darwin') image.setTemplateImage(true);
      const tray = new Tray(image);
      trays.add(tray);
      tray.setToolTip(tooltip);
      tray.on('right-click', () => tray.popUpContextMenu(buildMenu(items())));
      if (process.platform === 'darwin') tray.on('click', () => tray.popUpContextMenu(buildMenu(items())));
      tray.on('double-click', onDoubleClick);
      return {
        destroy() {
          trays.delete(tray);
          tray.destroy();
        },
      };
    },
  };
}

/** Keeps the tray within reach when its icon cannot be loaded. */
function greySquare(): NativeImage {
  const SIDE = 32;
  return nativeImage.createFromBitmap(Buffer.alloc(SIDE * SIDE * 4, 0x88), { width: SIDE, height: SIDE });
}

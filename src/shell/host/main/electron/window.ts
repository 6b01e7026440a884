import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { BrowserWindow, dialog, shell } from 'electron';
import { isSameFileAddress } from '../../../../base/files/main/paths';
import { INTERRUPTS } from '../../shared/interrupts';
import { type HostWindow, PDF_OPTIONS, type WindowOptions } from '../host';
import { EVENT_CHANNEL } from './channels';
import { buildMenu, textMenu } from './menu';
import { sizeTextByKeys } from './text-size';

export interface ElectronWindow extends HostWindow {
  readonly browserWindow: BrowserWindow;
  isOwnAddress(address: string): boolean;
}

/** In the system's browser. Addresses of other programs lead nowhere. */
export function openOutside(address: string): void {
  if (/^https?:\/\//i.test(address)) void shell.openExternal(address);
}

export function openElectronWindow(
  options: WindowOptions,
  pagesDir: string,
  isQuitting: () => boolean,
): ElectronWindow {
  const { name, transparent = false, ...rest } = options;
  const window = new BrowserWindow({
    ...rest,
    show: false,
    center: options.x === undefined,
    backgroundColor: transparent ? '#00000000' : options.background,
    transparent,
    frame: !transparent,
    hasShadow: !transparent,
    resizable: !transparent,
    skipTaskbar: transparent,
    roundedCorners: !transparent,
    webPreferences: {
      preload: join(pagesDir, 'electron-preload.cjs'),
      contextIsolation: true,
      nodeIntegration: false,
      sandbox: true,
      webSecurity: true,
      backgroundThrottling: false,
    },
  });

  let address = '';
  let refreshKeysLocked = false;
  const isOwnAddress = (other: string): boolean => isSameFileAddress(other, address);
  const page = window.webContents;
  page.on('will-navigate', (event, target) => {
    if (isOwnAddress(target)) return;
    event.preventDefault();
    openOutside(target);
  });
  // The shell itself would stay without a word.
  page.on('will-prevent-unload', (event) => {
    if (isQuitting() || mayLeave(window)) event.preventDefault();
  });
  page.setWindowOpenHandler(({ url }) => {
    openOutside(url);
    return { action: 'deny' };
  });
  // The shell itself has no menu for fields and selected text.
  page.on('context-menu', (_event, params) => {
    const { frame, x, y, menuSourceType: sourceType } = params;
    textMenu(params)?.popup({ window, frame: frame ?? undefined, x, y, sourceType });
  });
  page.on('before-input-event', (_event, { key, control, meta }) => {
    const refresh = key === 'F5' || (key.toLowerCase() === 'r' && (control || meta));
    // Only the menu reloads. The page itself still hears these keys: they mean something else on some pages.
    page.setIgnoreMenuShortcuts(refreshKeysLocked && refresh);
  });

  if (name === 'main') sizeTextByKeys(page);

  // Pages that are never throttled count as visible also while their window is hidden.
  const tellSeen = (): void => {
    if (window.isDestroyed()) return;
    page.send(EVENT_CHANNEL, 'window-seen', [window.isVisible() && !window.isMinimized()]);
  };
  // After whoever shows the window once its page is there.
  page.on('did-finish-load', () => setImmediate(tellSeen));
  for (const event of ['show', 'hide', 'minimize', 'restore']) window.on(event as 'show', tellSeen);

  return {
    name,
    browserWindow: window,
    isOwnAddress,
    loadPage(file) {
      address = pathToFileURL(join(pagesDir, file)).href;
      void window.loadURL(address);
    },
    reload: () => page.reload(),
    show: () => window.show(),
    hide() {
      if (process.platform !== 'darwin' || !window.isFullScreen()) return window.hide();
      // Hidden in full screen, it would leave its black screen behind.
      window.once('leave-full-screen', () => window.hide());
      window.setFullScreen(false);
    },
    focus: () => window.focus(),
    restore: () => window.restore(),
    center: () => window.center(),
    setSize(width, height) {
      // Else it would count as maximised, and could be neither moved nor drawn larger.
      if (window.isMaximized()) window.unmaximize();
      window.setSize(width, height);
    },
    setPosition(x, y) {
      // On scaled screens a transparent window would grow a little with each move.
      if (transparent) window.setBounds({ x, y, width: options.width, height: options.height });
      else window.setPosition(x, y);
    },
    position() {
      const [x = 0, y = 0] = window.getPosition();
      return { x, y };
    },
    setAlwaysOnTop: (on) => window.setAlwaysOnTop(on),
    setOpacity: (opacity) => window.setOpacity(opacity),
    setIgnoreMouse(on, followsPointer = false) {
      window.setIgnoreMouseEvents(false);
      // Without hardware acceleration, Windows takes the clicks on what is see-through, too.
      if (on && (!followsPointer || process.platform === 'win32'))
        window.setIgnoreMouseEvents(true, { forward: followsPointer });
    },
    setRefreshKeysLocked(locked) {
      refreshKeysLocked = locked;
    },
    popupMenu: (items, x, y) => buildMenu(items).popup({ window, x: Math.round(x), y: Math.round(y) }),
    openDevTools: () => page.openDevTools({ mode: 'detach' }),
    isVisible: () => !window.isDestroyed() && window.isVisible(),
    isMinimized: () => window.isMinimized(),
    isFocused: () => window.isFocused(),
    isFullScreen: () => window.isFullScreen(),
    isDestroyed: () => window.isDestroyed(),
    printToPdf: async () => (await page.printToPDF(PDF_OPTIONS)).toString('base64'),
    send(channel, args) {
      if (!window.isDestroyed()) page.send(EVENT_CHANNEL, channel, args);
    },
    onClose(listener) {
      window.on('close', listener);
      return () => window.off('close', listener);
    },
    on(event, listener) {
      switch (event) {
        case 'start-loading': {
          // Frames inside the page load, too.
          const hear = ({ isMainFrame, isSameDocument }: { isMainFrame: boolean; isSameDocument: boolean }): void => {
            if (isMainFrame && !isSameDocument) listener();
          };
          page.on('did-start-navigation', hear);
          return () => page.off('did-start-navigation', hear);
        }
        case 'finish-load':
          page.on('did-finish-load', listener);
          return () => page.off('did-finish-load', listener);
        case 'gone':
          page.on('render-process-gone', listener);
          return () => page.off('render-process-gone', listener);
        default:
          // The remaining names are the shell's own.
          window.on(event as 'closed', listener);
          return () => window.off(event as 'closed', listener);
      }
    },
  };
}

/** A page asks not to be left while something runs in it. */
function mayLeave(window: BrowserWindow): boolean {
  const message = `${INTERRUPTS}确定离开吗？`;
  return dialog.showMessageBoxSync(window, { type: 'question', message, buttons: ['离开', '留下'], cancelId: 1 }) === 0;
}

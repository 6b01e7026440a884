import { join } from 'node:path';
import type { HostWindow } from '../../host/main/host';
import type { MainContext } from '../../start/main/context';
import { reviveWhenGone } from './revive';

const WINDOW_BG = '#FFFEF9';
const THEME_WINDOW_BG = new Map<unknown, string>([['journal', '#FAF4E8']]);

/** The policy of all pages, which carry it in their head as well: not every host sees the answers to `file:` requests. */
export const CONTENT_POLICY =
  "default-src 'self'; script-src 'self'; style-src 'self' 'unsafe-inline'; img-src 'self' data: wmasset:; font-src 'self'; media-src 'self' lorwen-music:; connect-src 'self' https:; object-src 'none'; base-uri 'self'; form-action 'self'";

/** The colour that shows until the page is drawn. */
export function readThemeWindowBg({ store }: Pick<MainContext, 'store'>): string {
  try {
    return THEME_WINDOW_BG.get(store.read('appTheme')) ?? WINDOW_BG;
  } catch {
    return WINDOW_BG;
  }
}

/** Creates the window that holds every module. */
export function createWindow(context: MainContext): void {
  const { host, life } = context;
  host.session.setContentPolicy(CONTENT_POLICY);
  const window = host.createWindow({
    name: 'main',
    title: 'Lorwen',
    width: 1200,
    height: 800,
    minWidth: 900,
    minHeight: 492, // 1080 lines at 200 %, without the taskbar
    background: readThemeWindowBg(context),
    icon: join(host.app.resourcesDir, 'assets/icon.png'),
  });
  life.mainWindow = window;

  // Later it loads again where it is, hidden or not.
  const stop = window.on('finish-load', () => {
    stop();
    window.show();
  });
  reviveWhenGone(window);
  window.onClose((request) => {
    if (life.quitting || !host.can.tray) return;
    request.preventDefault();
    window.hide();
  });
  window.on('closed', () => {
    if (!host.can.tray) host.app.quit();
  });
  window.setRefreshKeysLocked(life.tasks.any);
  if (host.app.dock) showDockIconWith(window, host.app.dock);
  window.loadPage('index.html');
  if (!host.app.isPackaged) window.openDevTools();
}

/** macOS: the dock shows the application while its window is there. */
function showDockIconWith(window: HostWindow, dock: { show(): void; hide(): void }): void {
  // Hiding and showing again within this time, as when leaving full screen, would make the icon jump.
  const HIDE_DELAY_MS = 600;
  let timer: NodeJS.Timeout | undefined;
  window.on('show', () => {
    clearTimeout(timer);
    dock.show();
  });
  window.on('hide', () => {
    clearTimeout(timer);
    timer = setTimeout(() => {
      if (!window.isDestroyed() && !window.isVisible() && !window.isFullScreen()) dock.hide();
    }, HIDE_DELAY_MS);
  });
  window.on('closed', () => {
    clearTimeout(timer);
    dock.hide();
  });
}

export function showMainWindow({ life: { mainWindow } }: MainContext): void {
  if (!mainWindow || mainWindow.isDestroyed()) return;
  if (!mainWindow.isVisible()) mainWindow.show();
  if (mainWindow.isMinimized()) mainWindow.restore();
  mainWindow.focus();
}

/** Brings the window forward although another application has the focus, even where the system refuses it. */
export function comeForward(context: MainContext): void {
  showMainWindow(context);
  const window = context.life.mainWindow;
  if (!window || window.isDestroyed() || window.isFocused()) return;
  window.setAlwaysOnTop(true);
  const stop = window.on('focus', () => {
    window.setAlwaysOnTop(false);
    stop();
  });
}

/** What becomes of the main window while the application runs. */
export function registerMainWindow(context: MainContext): void {
  const { host, bridge, life } = context;
  host.app.on('second-instance', () => comeForward(context));
  host.app.on('activate', () => {
    if (!life.mainWindow || life.mainWindow.isDestroyed()) createWindow(context);
    else showMainWindow(context);
  });
  host.app.on('window-all-closed', () => {
    if (host.app.dock && host.can.tray) host.app.dock.hide();
    else host.app.quit();
  });
  life.tasks.changed.add(() => life.mainWindow?.setRefreshKeysLocked(life.tasks.any));
  bridge.listen('show-main-window', () => comeForward(context));
  bridge.handle('resize-window', (width, height) => {
    life.mainWindow?.setSize(width, height);
    life.mainWindow?.center();
  });
  bridge.handleFrom('print-pdf', (asker) => asker.printToPdf());
}

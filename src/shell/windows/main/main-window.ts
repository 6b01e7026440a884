import type { MainContext } from '../../start/main/context';

/** Creates the window that holds every module. */
export function createMainWindow({ host, life }: MainContext): void {
  const window = host.createWindow({
    title: 'Lorwen',
    width: 1200,
    height: 800,
    minWidth: 900,
    minHeight: 600,
    background: '#FFFEF9',
  });
  life.mainWindow = window;
  window.on('finish-load', () => window.show());
  window.onClose((request) => {
    if (life.quitting || !host.can.tray) return;
    request.preventDefault();
    window.hide();
  });
  window.on('closed', () => {
    if (!host.can.tray) host.app.quit();
  });
  window.loadPage('index.html');
}

/** Brings the window forward when the application is started again. */
export function showMainWindow({ life: { mainWindow } }: MainContext): void {
  if (!mainWindow || mainWindow.isDestroyed()) return;
  if (!mainWindow.isVisible()) mainWindow.show();
  if (mainWindow.isMinimized()) mainWindow.restore();
  mainWindow.focus();
}

/*
 * Gives the host a tray icon whose double click and menu act on the main window and the
 * application. The menu is handed over as a function, so its labels and the added entries are
 * worked out at each call from the state of that moment.
 */
import { join } from 'node:path';
import type { HostWindow, MenuItem } from '../../host/main/host';
import type { MainContext } from '../../start/main/context';
import { showMainWindow } from './main-window';

/** The icon that keeps the application at hand while its window is hidden. */
export function createTray(context: MainContext): void {
  const { host, userData, bridge, life } = context;
  // Looked up at each use, since the main window may have been replaced by a new one after it was
  // destroyed.
  const window = (): HostWindow | null => (life.mainWindow?.isDestroyed() ? null : life.mainWindow);
  // For Windows a minimised one is visible, too.
  const isSeen = (): boolean => window()?.isVisible() === true && !window()!.isMinimized();
  // A minimised window counts as unseen, so it is restored here instead of being hidden.
  const toggleWindow = (): void => {
    if (isSeen()) window()?.hide();
    else showMainWindow(context);
  };
  const menu = (): MenuItem[] => [
    { label: isSeen() ? '隐藏窗口' : '显示窗口', click: toggleWindow },
    ...life.trayEntries.map((entry) => entry()),
    { separator: true },
    {
      label: '刷新页面',
      click: () => {
        window()?.reload();
        showMainWindow(context);
      },
    },
    {
      label: '打开设置',
      // The message reaches the page even while its window is hidden; showing comes after.
      click: () => {
        bridge.send(window(), 'open-settings');
        showMainWindow(context);
      },
    },
    { separator: true },
    {
      label: '检查更新',
      click: () => {
        life.checkForUpdates();
        showMainWindow(context);
      },
    },
    { label: '打开数据目录', click: () => void host.system.openPath(userData) },
    { separator: true },
    { label: '退出应用', click: () => host.app.quit() },
  ];
  // macOS tints a black silhouette for its menu bar.
  const icon = host.app.dock ? 'tray-icon-template.png' : 'tray-icon.png';
  host.createTray({
    icon: join(host.app.resourcesDir, 'assets', icon),
    tooltip: 'Lorwen',
    menu,
    onDoubleClick: toggleWindow,
  });
}

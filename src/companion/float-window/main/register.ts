/*
 * Connects the companion's window with the tray, the store, the main window and the messages of
 * the pages. The `FloatWindow` object exists from the start, but its window opens only after the
 * main window has loaded once. Page messages change either the window or the stored settings, and
 * changes of the settings reach the window and its page through the store's updates.
 */
import type { FloatRoute } from '../../../shell/bridge/shared/types';
import type { MainContext } from '../../../shell/start/main/context';
import { comeForward } from '../../../shell/windows/main/main-window';
import { FloatWindow } from './float-window';
import { floatMenu } from './menu';

/** Where the companion may lead. */
const ROUTES: Readonly<Record<FloatRoute, true>> = {
  welcome: true,
  ai: true,
  agent: true,
  calendar: true,
  memo: true,
  finance: true,
  study: true,
  stickynotes: true,
  workmode: true,
  challenge: true,
  exercise: true,
  pet: true,
  settings: true,
};

/**
 * The companion on the desktop. Where windows can't be see-through there is none, and the pages offer nothing of it;
 * `LORWEN_FLOAT=1` opens it in an ordinary window.
 */
export function registerFloatWindow(context: MainContext): void {
  const { host, life, store } = context;
  if (!host.can.transparentWindows && process.env.LORWEN_FLOAT !== '1') return;
  const float = new FloatWindow(context);
  registerChannels(context, float);
  // A function rather than a fixed entry, so that label and check mark reflect `isShown` at the
  // time of asking.
  life.trayEntries.push(() => ({
    label: '显示浮标',
    checked: float.isShown,
    click: () => float.setShown(!float.isShown),
  }));
  // `setOnTop` in the menu only writes to the store; the window itself follows from here.
  store.updates.add(({ values }) => {
    if (values.some(({ key }) => key === 'floatSettings')) float.followSettings();
  });
  // Two pages that load at once slow each other.
  const stop = life.mainWindow?.on('finish-load', () => {
    // Stops listening first: each later load of the main window would otherwise open one more
    // companion.
    stop?.();
    float.open();
  });
  // Does nothing during the first load, as there is no window yet.
  life.mainWindow?.on('start-loading', () => float.reload());
}

function registerChannels(context: MainContext, float: FloatWindow): void {
  const { bridge, life } = context;
  const { settings } = float;
  const open = (route: FloatRoute): void => {
    if (!life.mainWindow || life.mainWindow.isDestroyed()) return;
    comeForward(context);
    bridge.send(life.mainWindow, 'float-navigate', route);
  };
  bridge.handle('float-move', (request) => float.handleMove(request));
  bridge.handle('float-get-settings', () => settings.behavior);
  // Answers with the settings as read back, so after a failed write the page sees the stored ones
  // and not its wish.
  bridge.handle('float-set-settings', (patch) => {
    settings.changeBehavior(patch);
    return settings.behavior;
  });
  bridge.listen('float-jump', (target) => {
    // A page can send anything. Asking for own keys also refuses inherited names such as
    // 'toString', which `in` would let through.
    if (Object.hasOwn(ROUTES, String(target?.route))) open(target.route);
  });
  bridge.listen('float-pointed-at', (on) => float.setPointedAt(on === true));
  bridge.listen('pet-behavior-event', (event) => bridge.broadcast('pet-behavior-event', event));
  bridge.listen('float-show-menu', () => {
    const menu = floatMenu(settings.behavior, settings.isOnTop, {
      open,
      interact: (action) => bridge.broadcast('float-interact', action),
      setOnTop: (alwaysOnTop) => settings.change({ alwaysOnTop }),
      resetPlace: () => float.resetPlace(),
      change: (patch) => settings.changeBehavior(patch),
    });
    float.popupMenu(menu);
  });
}

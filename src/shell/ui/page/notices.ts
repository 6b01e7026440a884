import { DAY_MS } from '../../../base/data/shared/dates';
import { bridge } from '../../bridge/page/bridge';
import { Store } from '../../store/page/store';
import { MAX_TOASTS } from './motion/toasts';
import { showToast } from './toast';

const TOAST_MS = 5000;
/** For one that leads on. */
const TOAST_WITH_WAY_MS = 15_000;
const ICON = 'icon.png';

/**
 * A notice of the system, where the user wants one and may have one; else a toast. Nothing is lost. `open` leads to what
 * it is about. `stays`: until the user has answered it.
 */
export async function showNotice(title: string, body = '', open?: () => unknown, stays = false): Promise<void> {
  const name = title || 'Lorwen';
  const isShown = (await isForSystem()) && notify(name, body, open, stays);
  if (isShown) return;
  await whenSeen();
  const text = body ? `${name}：${body}` : name;
  if (open) showToast(text, 'info', TOAST_WITH_WAY_MS, { label: '查看', act: open });
  else if (stays) showToast(text, 'info', DAY_MS, { label: '知道了', act() {} });
  else showToast(text, TOAST_MS);
}

let waiting = 0;

/** A toast in a hidden window would be over before anybody looks. Those that have waited come one after the other. */
function whenSeen(): Promise<void> {
  if (!document.hidden) return Promise.resolve();
  const place = waiting++;
  return new Promise((seen) => {
    const look = (): void => {
      if (document.hidden) return;
      document.removeEventListener('visibilitychange', look);
      waiting = 0;
      setTimeout(seen, (place * TOAST_MS) / MAX_TOASTS);
    };
    document.addEventListener('visibilitychange', look);
  });
}

async function isForSystem(): Promise<boolean> {
  const policy = Store.load('notificationPolicy');
  if (policy === 'never' || (policy !== 'always' && document.hasFocus())) return false;
  if (typeof Notification === 'undefined') return false;
  if (Notification.permission !== 'default') return Notification.permission === 'granted';
  return (await Notification.requestPermission().catch(() => 'denied')) === 'granted';
}

/** One with the same title takes the place of the earlier one, and is heard again. */
function notify(title: string, body: string, open: (() => unknown) | undefined, stays: boolean): boolean {
  try {
    const options = { body, icon: ICON, silent: false, tag: title, renotify: true, requireInteraction: stays };
    const notice = new Notification(title, options);
    notice.onclick = () => {
      bridge?.ipc.send('show-main-window');
      void open?.();
    };
    return true;
  } catch (error) {
    console.warn('[Agent] 桌面通知失败，退回应用内提示:', error);
    return false;
  }
}

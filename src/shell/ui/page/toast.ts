import { inWords } from '../../../base/data/shared/in-words';
import { publish } from '../../modules/page/modules';
import type { ToastType } from './api';
import { Motion } from './motion/motion';
import type { ToastAction } from './motion/toasts';

/** A short notice. A number in the second place is a duration, and makes it an info notice. Durations in ms. */
export function showToast(
  message: string,
  type: ToastType | number = 'success',
  duration?: number,
  action?: ToastAction,
): void {
  const kind = typeof type === 'number' ? 'info' : type || 'success';
  const wanted = typeof duration === 'number' && duration > 0 ? duration : type;
  const stay = typeof wanted === 'number' && wanted > 0 ? wanted / 1000 : undefined;
  Motion.toast(kind, inWords(message), stay, action);
}

publish('showToast', showToast);

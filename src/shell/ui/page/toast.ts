import { inWords } from '../../../base/data/shared/in-words';
import { publish } from '../../modules/page/modules';
import type { ToastType } from './api';
import { Motion } from './motion/motion';

/** A short notice. A number in the second place is a duration, and makes it an info notice. Durations in ms. */
export function showToast(message: string, type: ToastType | number = 'success', duration?: number): void {
  const kind = typeof type === 'number' ? 'info' : type || 'success';
  const wanted = typeof duration === 'number' && duration > 0 ? duration : type;
  Motion.toast(kind, inWords(message), typeof wanted === 'number' && wanted > 0 ? wanted / 1000 : undefined);
}

publish('showToast', showToast);

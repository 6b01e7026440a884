import { el } from '../../../base/dom/page/elements';
import { publish } from '../../start/page/modules';
import type { ToastType } from './api';

const STAY_MS = 2400;

/** A short notice. A number in the second place is a duration, and makes it an info notice. */
export function showToast(message: string, type: ToastType | number = 'success', duration?: number): void {
  const kind = typeof type === 'number' ? 'info' : type;
  const wanted = duration && duration > 0 ? duration : typeof type === 'number' ? type : STAY_MS;
  const toast = el('div', { class: `toast ${kind}` }, message);
  document.getElementById('toast-container')?.append(toast);
  setTimeout(() => toast.remove(), wanted);
}

publish('showToast', showToast);

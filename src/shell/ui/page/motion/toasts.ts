import { gsap } from 'gsap';
import { byId, el } from '../../../../base/dom/page/elements';
import type { ToastType } from '../api';
import { textButton } from '../text-button';
import { E_IN, reducedMotion } from './core';

const STACK_ID = 'lw-motion-toasts';
export const MAX_TOASTS = 3;
const STAY = 2.4;
const PLAIN_STAY_MS = 2000;

function remove(toast: HTMLElement): void {
  toast._motionTl?.kill();
  toast._motionTl = undefined;
  toast.remove();
}

/** What can be done about a notice, as long as it stands there. */
export interface ToastAction {
  label: string;
  act: () => unknown;
}

const actionButton = ({ label, act }: ToastAction, notice: () => HTMLElement): HTMLElement =>
  textButton(label, () => {
    remove(notice());
    void act();
  });

/** Shows a notice for `stay` seconds, at most three at a time; a fourth takes the oldest one's place. */
export function toast(type: ToastType = 'info', message = '', stay = STAY, action?: ToastAction): void {
  const stack = byId(STACK_ID) ?? el('div', { id: STACK_ID, role: 'status' });
  if (!stack.isConnected) document.body.append(stack);
  while (stack.children.length >= MAX_TOASTS) remove(stack.firstElementChild as HTMLElement);

  const bar = el('div', { class: 'toast-bar' });
  const notice: HTMLElement = el('div', { class: `toast ${type}` }, el('span', {}, message), bar);
  if (action) bar.before(actionButton(action, () => notice));
  stack.append(notice);
  if (reducedMotion.now) {
    bar.remove();
    setTimeout(() => remove(notice), stay * 1000);
    return;
  }
  notice._motionTl = gsap
    .timeline({ onComplete: () => remove(notice) })
    .from(notice, { y: -28, scale: 0.95, autoAlpha: 0, duration: 0.32, ease: 'back.out(1.8)' })
    .to(bar, { scaleX: 0, duration: stay, ease: 'none' })
    .to(notice, { y: -18, autoAlpha: 0, duration: 0.25, ease: E_IN });
  // Animations stand still in a hidden window.
  setTimeout(() => remove(notice), stay * 1000 + 1000);
}

/** The notice of a page without animations. */
export function plainToast(
  type: ToastType = 'info',
  message = '',
  stay = PLAIN_STAY_MS / 1000,
  action?: ToastAction,
): void {
  const notice: HTMLElement = el('div', { class: `toast ${type}` }, message);
  if (action) notice.append(actionButton(action, () => notice));
  byId('toast-container')?.append(notice);
  setTimeout(() => notice.remove(), stay * 1000);
}

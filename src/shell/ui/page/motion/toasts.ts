import { gsap } from 'gsap';
import { byId, el } from '../../../../base/dom/page/elements';
import type { ToastType } from '../api';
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

/** Shows a notice for `stay` seconds, at most three at a time; a fourth takes the oldest one's place. */
export function toast(type: ToastType = 'info', message = '', stay = STAY): void {
  const stack = byId(STACK_ID) ?? el('div', { id: STACK_ID, role: 'status' });
  if (!stack.isConnected) document.body.append(stack);
  while (stack.children.length >= MAX_TOASTS) remove(stack.firstElementChild as HTMLElement);

  const bar = el('div', { class: 'toast-bar' });
  const notice = el('div', { class: `toast ${type}` }, el('span', {}, message), bar);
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
export function plainToast(type: ToastType = 'info', message = '', stay = PLAIN_STAY_MS / 1000): void {
  const notice = el('div', { class: `toast ${type}` }, message);
  byId('toast-container')?.append(notice);
  setTimeout(() => notice.remove(), stay * 1000);
}

import { gsap } from 'gsap';
import type { Dispose } from '../../../../base/data/shared/disposers';
import { byId, el } from '../../../../base/dom/page/elements';
import type { ToastType } from '../api';
import { textButton } from '../text-button';
import { E_IN, reducedMotion } from './core';

export const MAX_TOASTS = 3;
const STAY = 2.4; // seconds, as all here
/** For slow readers: to notice it, and for each character. */
const NOTICE_TIME = 1.2;
const CHARACTER_TIME = 0.12;
const LOOK_EVERY_MS = 300;
const LONG_STAY = 600;

/** Null outside of the window. Notices let presses through to what lies below, and so don't hear the pointer themselves. */
let pointer: { x: number; y: number } | null = null;
document.addEventListener('pointermove', ({ clientX: x, clientY: y }) => {
  pointer = { x, y };
});
document.documentElement.addEventListener('pointerleave', () => {
  pointer = null;
});

function isPointedAt(notice: HTMLElement): boolean {
  const { left, right, top, bottom } = notice.getBoundingClientRect();
  return !!pointer && pointer.x >= left && pointer.x <= right && pointer.y >= top && pointer.y <= bottom;
}

const stack = el('div', { id: 'lw-motion-toasts', role: 'status', 'aria-atomic': 'false' });

function stackInPage(): HTMLElement {
  if (!stack.isConnected) document.body.append(stack);
  return stack;
}
// Before the first notice: who hears the page is told what changes in a place, not that there is a new one.
stackInPage();

const readingTime = (text: string): number => NOTICE_TIME + CHARACTER_TIME * text.length;

/** Once it could be read, and nobody is at it any more. */
function leaveWhenRead(notice: HTMLElement, seconds: number, leave: () => void): void {
  const look = (): void => {
    if (isPointedAt(notice) || notice.contains(notice.ownerDocument.activeElement)) setTimeout(look, LOOK_EVERY_MS);
    else leave();
  };
  setTimeout(look, seconds * 1000);
}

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

const endOf = (notice: Element): number => Number((notice as HTMLElement).dataset.end);

/**
 * Shows a notice for `stay` seconds, a long one until it can have been read, at most three at a time; a fourth takes the
 * place of the one that would go first. Gives what takes it away earlier.
 */
export function toast(type: ToastType = 'info', message = '', stay = STAY, action?: ToastAction): Dispose {
  const notices = stackInPage();
  while (notices.children.length >= MAX_TOASTS)
    remove([...notices.children].sort((a, b) => endOf(a) - endOf(b))[0] as HTMLElement);

  const seconds = Math.max(stay, readingTime(message));
  const bar = el('div', { class: 'toast-bar' });
  const notice: HTMLElement = el('div', { class: `toast ${type}` }, el('span', {}, message), bar);
  if (action) bar.before(actionButton(action, () => notice));
  notice.dataset.end = String(Date.now() + seconds * 1000);
  notices.append(notice);
  const leave = (): void => remove(notice);
  if (reducedMotion.now) {
    bar.remove();
    leaveWhenRead(notice, seconds, leave);
    return leave;
  }
  const arrival = gsap
    .timeline()
    .from(notice, { y: -28, scale: 0.95, autoAlpha: 0, duration: 0.32, ease: 'back.out(1.8)' });
  // Of one that waits for the user nobody would see the bar move, and each frame would be drawn for it.
  if (seconds < LONG_STAY) arrival.to(bar, { scaleX: 0, duration: seconds, ease: 'none' });
  notice._motionTl = arrival;
  leaveWhenRead(notice, seconds + 0.32, () => {
    notice._motionTl = gsap.to(notice, { y: -18, autoAlpha: 0, duration: 0.25, ease: E_IN });
    // Animations stand still in a hidden window.
    setTimeout(leave, 250);
  });
  return leave;
}

/** The notice of a page without animations. */
export function plainToast(type: ToastType = 'info', message = '', stay = STAY, action?: ToastAction): Dispose {
  const notice: HTMLElement = el('div', { class: `toast ${type}` }, message);
  if (action) notice.append(actionButton(action, () => notice));
  byId('toast-container')?.append(notice);
  const leave = (): void => notice.remove();
  leaveWhenRead(notice, Math.max(stay, readingTime(message)), leave);
  return leave;
}

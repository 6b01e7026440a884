import { gsap } from 'gsap';
import { clear, E_IN, E_OUT, E_OUT3, reducedMotion, stopInside } from './core';

/** Two frames in which a large page is painted, still unseen, before it moves. */
const PAINT_LEAD = 0.032;
const HELD = ['position', 'top', 'left', 'width', 'height', 'margin', 'maxWidth', 'pointerEvents'];
const MOVED = ['opacity', 'visibility', 'transition'];

interface PageSwitchOptions {
  /** Runs once for every switch, also for one that a newer request cuts short. */
  onDone?: () => void;
  enterBodyClass?: string;
  leaveBodyClass?: string;
  /** The new page has its place but can't be seen yet: the moment to restore a scroll position. */
  onShown?: (next: HTMLElement) => void;
  /** Changes what stands around the pages. The leaving one already holds its place and doesn't jump. */
  rearrange?: () => void;
}

interface Request extends PageSwitchOptions {
  prev?: HTMLElement | null;
  next: HTMLElement;
  dir: number;
}

let busy = false;
let timeline: gsap.core.Timeline | null = null;
let pending: Request | null = null;

export const isBusy = (): boolean => busy;

/** Home stands for itself, every other page in the grid. */
const home = (): HTMLElement | null =>
  (document.querySelector('.modules-grid')?.previousElementSibling as HTMLElement | null | undefined) ?? null;
/** It fills the window and scrolls inside. */
const isFullHeight = (page: HTMLElement): boolean => page.classList.contains('full-height');
const isShown = (page: HTMLElement): boolean => page.style.display !== 'none';

function show(page: HTMLElement): void {
  const isHome = page === home();
  page.style.display = isFullHeight(page) ? 'flex' : 'block';
  document.querySelector('.modules-grid')?.classList.toggle('show', !isHome);
}

function hide(page: HTMLElement): void {
  page.style.display = 'none';
}

function guarded(name: string, step: () => void): void {
  try {
    step();
  } catch (error) {
    console.error(`[Motion] pageTo ${name} error:`, error);
  }
}

function bodyClass(name: string | undefined, on: boolean): void {
  if (name) document.body.classList.toggle(name, on);
}

function place({ next, rearrange, enterBodyClass, onShown }: Request): void {
  rearrange?.();
  bodyClass(enterBodyClass, true);
  const welcome = home();
  if (welcome) hide(welcome);
  show(next);
  guarded('onShown', () => onShown?.(next));
}

function leave({ prev, leaveBodyClass, onDone }: Request): void {
  if (prev) hide(prev);
  bodyClass(leaveBodyClass, false);
  guarded('onDone', () => onDone?.());
}

/** The switch without any movement. */
export function switchAtOnce(request: Request): void {
  place(request);
  leave(request);
}

/**
 * Goes from one page to another; `dir` says from where the new one comes: 1 right, -1 left, 0 in place. A request during
 * a running switch ends that one in its final state and starts from there.
 */
export function pageTo(
  prev: HTMLElement | null | undefined,
  next: HTMLElement | null | undefined,
  dir = 0,
  options: PageSwitchOptions | (() => void) = {},
): void {
  const settings = typeof options === 'function' ? { onDone: options } : options;
  console.info('[Motion] pageTo', prev?.id, '->', next?.id, 'dir=', dir, 'reduce=', reducedMotion.now);
  if (!next || next === prev) {
    settings.rearrange?.();
    settings.onDone?.();
    return;
  }
  const request = { ...settings, prev, next, dir };
  if (busy) {
    pending = request;
    timeline?.kill();
  } else start(request);
}

function start(request: Request): void {
  const { prev, next } = request;
  if (prev) stopInside(prev);
  stopInside(next);
  busy = true;
  if (reducedMotion.now) {
    place(request);
    finish(request);
    return;
  }
  const leaving = prev && isShown(prev) ? prev : null;
  if (leaving) holdInPlace(leaving);
  request.rearrange?.();
  bodyClass(request.enterBodyClass, true);
  const move = gsap.timeline({ onComplete: () => finish(request), onInterrupt: () => finish(request) });
  if (next === home()) toHome(move, request, leaving);
  else toModule(move, request, leaving);
  // A request that came while the new page was being laid out has waited until now.
  timeline = move;
  if (pending) move.kill();
}

/** The leaving page stays where it was seen, whatever changes around it, and answers no more clicks. */
function holdInPlace(page: HTMLElement): void {
  const { top, left, width, height } = page.getBoundingClientRect();
  const place = { position: 'fixed', top, left, width, height, margin: 0, maxWidth: 'none' };
  gsap.set(page, { ...place, pointerEvents: 'none', transition: 'none' });
}

function toModule(move: gsap.core.Timeline, { next, dir, onShown }: Request, leaving: HTMLElement | null): void {
  const lead = isFullHeight(next) ? PAINT_LEAD : 0;
  const fromHome = leaving === home();
  show(next);
  if (!leaving && home()) hide(home()!);
  gsap.set(next, { x: 38 * dir, opacity: 0, transition: 'none' });
  guarded('onShown', () => onShown?.(next));
  if (leaving) {
    const exit = { x: (fromHome ? -20 : -34) * dir, autoAlpha: 0, duration: 0.2, ease: E_IN };
    move.to(leaving, exit, fromHome ? 0 : lead);
  }
  move.to(next, { x: 0, opacity: 1, duration: 0.3, ease: E_OUT3 }, lead + (leaving && !fromHome ? 0.06 : 0));
}

function toHome(move: gsap.core.Timeline, { next, dir, onShown }: Request, leaving: HTMLElement | null): void {
  const appear = (): void => {
    show(next);
    guarded('onShown', () => onShown?.(next));
  };
  gsap.set(next, { y: 10, opacity: 0, transition: 'none' });
  if (leaving) {
    hide(next);
    move.to(leaving, { x: -20 * dir, autoAlpha: 0, duration: 0.2, ease: E_IN }).call(appear);
  } else appear();
  move.to(next, { y: 0, opacity: 1, duration: leaving ? 0.26 : 0.3, ease: E_OUT });
}

function finish(request: Request): void {
  busy = false;
  timeline = null;
  clear([request.prev], ...HELD, ...MOVED);
  clear([request.next], ...MOVED);
  leave(request);
  const newest = pending;
  pending = null;
  if (newest) pageTo(newest.prev, newest.next, newest.dir, newest);
}

import type { Dispose } from '../../../base/data/shared/disposers';
import { publish } from '../../modules/page/modules';

const GAP = 8;
/** Narrower than this, what stands beside something can't be read well. */
const LEAST_BESIDE = 280;

interface Popup {
  element: HTMLElement;
  opener?: HTMLElement | null;
  close: () => void;
}

/** The newest last. */
let open: readonly Popup[] = [];

/**
 * Menus, cards and pickers that float over the page call this as they open: Escape closes the newest; a press or a wheel
 * turn closes those that it goes past, but not from a layer above them. `opener`, a button that also closes the popup,
 * counts as inside. Gives what the owner calls when it closes the popup itself.
 */
export function watchPopup(element: HTMLElement, close: () => void, opener?: HTMLElement | null): Dispose {
  const popup = { element, opener, close };
  open = [...open, popup];
  return () => {
    open = open.filter((other) => other !== popup);
  };
}

export const topPopup = (): Popup | undefined => open.at(-1);

export const levelOf = (target: EventTarget): number =>
  (target instanceof Element && Number(getComputedStyle(target).zIndex)) || 0;

export function closePopupsOutside(path: EventTarget[]): void {
  for (const { element, opener, close } of open.toReversed()) {
    if (path.includes(element) || (opener && path.includes(opener))) return;
    if (!path.some((target) => levelOf(target) > levelOf(element))) close();
  }
}

/** Where something opens: at the pointer, or at the element that a key has pressed. */
export function placeOf(at: Event | Element): { x: number; top: number; bottom: number } {
  if (at instanceof MouseEvent && (at.detail > 0 || at.clientX > 0 || at.clientY > 0))
    return { x: at.clientX, top: at.clientY, bottom: at.clientY };
  const { left, top, bottom } = (at instanceof Element ? at : (at.target as Element)).getBoundingClientRect();
  return { x: left, top, bottom };
}

/** Places a popup at an event or an element, and inside the window; showing it is the caller's. */
export function popupAt(popup: HTMLElement, at: Event | Element): void {
  const { style } = popup;
  const { display } = style;
  Object.assign(style, { position: 'fixed', margin: '0', transform: 'none', bottom: 'auto', right: 'auto' });
  Object.assign(style, { display: 'block', visibility: 'hidden' });
  const width = popup.offsetWidth || 320;
  const height = popup.offsetHeight || 400;

  const { x, top: upper, bottom: lower } = placeOf(at);
  const left = Math.max(GAP, Math.min(x, innerWidth - width - GAP));
  const below = innerHeight - lower - GAP;
  const above = upper - GAP;
  const wanted = height <= below || below >= above ? lower + GAP : upper - height - GAP;
  const top = wanted + height > innerHeight ? innerHeight - height - GAP : Math.max(GAP, wanted);
  Object.assign(style, { left: `${left}px`, top: `${top}px`, display, visibility: 'visible' });
}

/** Places a popup beside an element, which stays in view; where a narrow window has no room there, over or under `pressed`. */
export function popupBeside(popup: HTMLElement, element: Element, pressed: Element): void {
  const { style } = popup;
  const edge = element.closest('.main-content')?.getBoundingClientRect().top ?? 0;
  const { left, right, top } = element.getBoundingClientRect();
  style.maxWidth = '';
  const width = popup.offsetWidth;
  const [before, behind] = [left - 2 * GAP, innerWidth - right - 2 * GAP];
  const isBehind = behind >= Math.min(width, before);
  const free = isBehind ? behind : before;
  const isBeside = free >= Math.min(width, LEAST_BESIDE);
  if (isBeside) style.maxWidth = `${free}px`;
  const { top: upper, bottom: lower } = pressed.getBoundingClientRect();
  const room = isBeside ? innerHeight - edge : Math.max(upper - edge, innerHeight - lower);
  style.maxHeight = `${room - 2 * GAP}px`;
  popupAt(popup, pressed);
  if (!isBeside) return;
  style.left = `${isBehind ? right + GAP : left - GAP - popup.offsetWidth}px`;
  style.top = `${Math.max(edge + GAP, Math.min(top, innerHeight - popup.offsetHeight - GAP))}px`;
}

publish('popupAt', popupAt);

import type { Dispose } from '../../../base/data/shared/disposers';
import { publish } from '../../modules/page/modules';

const GAP = 8;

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

/** Places a popup at the pointer and inside the window; showing it is the caller's. */
export function popupAt(popup: HTMLElement, event: MouseEvent): void {
  const { style } = popup;
  const { display } = style;
  Object.assign(style, { position: 'fixed', margin: '0', transform: 'none', bottom: 'auto', right: 'auto' });
  Object.assign(style, { display: 'block', visibility: 'hidden' });
  const width = popup.offsetWidth || 320;
  const height = popup.offsetHeight || 400;

  const left = Math.max(GAP, Math.min(event.clientX, innerWidth - width - GAP));
  const below = innerHeight - event.clientY - GAP;
  const above = event.clientY - GAP;
  const wanted = height <= below || below >= above ? event.clientY + GAP : event.clientY - height - GAP;
  const top = wanted + height > innerHeight ? innerHeight - height - GAP : Math.max(GAP, wanted);
  Object.assign(style, { left: `${left}px`, top: `${top}px`, display, visibility: 'visible' });
}

publish('popupAt', popupAt);

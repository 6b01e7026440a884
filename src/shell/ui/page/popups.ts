import { publish } from '../../modules/page/modules';

const GAP = 8;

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

import { byId } from '../../../base/dom/page/elements';

let placed = false;

/** Puts the marker over the page's entry in the top bar, or hides it while a tool is shown. */
export function syncNavPill(animate: boolean): void {
  const pill = byId('navbar-pill');
  if (!pill) return;
  const item = document.querySelector<HTMLElement>('.nav-item.active');
  pill.classList.toggle('show', item !== null);
  if (!item) return;
  pill.classList.toggle('still', !animate || !placed);
  const { left, top, width, height } = item.getBoundingClientRect();
  const list = pill.parentElement!.getBoundingClientRect();
  const place = { left: left - list.left, top: top - list.top, width, height };
  for (const [side, value] of Object.entries(place)) pill.style.setProperty(side, `${value}px`);
  placed = true;
}

/** Its measures change with the window and the fonts. */
export function initNavPill(): void {
  const follow = (): void => {
    if (placed) syncNavPill(false);
  };
  window.addEventListener('load', follow);
  window.addEventListener('resize', follow);
  document.fonts?.addEventListener('loadingdone', follow);
}

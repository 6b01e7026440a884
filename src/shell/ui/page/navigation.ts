/*
 * Connects the entries of the top bar, the drawer and the collapsed menu with the router. Entries
 * of missing pages are hidden first, because the drawer and the menu then gather just those that
 * are left. Both open through the same popdown, whose state is the panel's `show` class. The bar
 * is measured again when the window or the fonts change, and gives way to the menu when its pages
 * don't fit.
 */
import type { Dispose } from '../../../base/data/shared/disposers';
import { byId, el, setCurrent } from '../../../base/dom/page/elements';
import { moveFocusByArrows } from '../../../base/dom/page/focus';
import { syncNavPill } from './nav-pill';
import { factOf, pageExists, parseHash, type Route } from './pages';
import { watchPopup } from './popups';
import { Router } from './router';

function open(module: string | undefined): void {
  Router.navigateTo(module as Route, factOf(module as Route, 'firstPart'));
}

/** A panel under a button: opens and closes with it, and closes when the user goes elsewhere. Gives its closer. */
function popdown(button: HTMLElement, panel: HTMLElement): () => void {
  let forget: Dispose | undefined;
  const set = (isOpen: boolean): void => {
    // The earlier watch ends before another begins, so no two of them follow the same panel.
    forget?.();
    forget = isOpen ? watchPopup(panel, close, button) : undefined;
    panel.classList.toggle('show', isOpen);
    button.classList.toggle('open', isOpen);
    button.setAttribute('aria-expanded', String(isOpen));
  };
  const isOpen = (): boolean => panel.classList.contains('show');
  const close = (): void => {
    // While the panel is still shown: focus inside it goes back to the button instead of being
    // lost with the panel.
    if (panel.contains(document.activeElement)) button.focus();
    set(false);
  };
  button.addEventListener('click', (event) => {
    set(!isOpen());
    // A press of Enter or Space clicks, too, but without a pointer: the keyboard goes on inside the panel.
    if (isOpen() && event.detail === 0) panel.querySelector<HTMLElement>('button:not([hidden])')?.focus();
  });
  panel.addEventListener('focusout', ({ relatedTarget }) => {
    // Focus that goes nowhere leaves the panel open. The button is excepted, since its own click
    // closes the panel; closed already, it would open again.
    if (relatedTarget && relatedTarget !== button && !panel.contains(relatedTarget as Node)) set(false);
  });
  window.addEventListener('hashchange', close);
  moveFocusByArrows(panel);
  return close;
}

function initDrawer(): void {
  const drawer = byId('nav-drawer');
  const button = byId('navbar-hamburger');
  if (!drawer || !button) return;
  const close = popdown(button, drawer);
  const entries = [...drawer.children].filter((entry): entry is HTMLElement => !(entry as HTMLElement).hidden);
  // Numbered without the hidden entries, so that the style sheet gets an index without gaps.
  for (const [index, entry] of entries.entries()) entry.style.setProperty('--index', String(index));
  drawer.addEventListener('click', (event) => {
    // Choosing the page that is already shown may not change the hash, so the drawer doesn't wait
    // for that.
    if ((event.target as Element).closest('[data-module]')) close();
  });
}

/** The pages of the bar as entries of a menu. */
function menuEntries(pages: readonly HTMLElement[], close: () => void): HTMLElement[] {
  return pages.map((page) => {
    const entry = el('button', { class: 'menu-item', type: 'button', role: 'menuitem' });
    // Copies, because the originals must stay in the bar for when it has room again.
    entry.append(...[...page.childNodes].map((node) => node.cloneNode(true)));
    entry.addEventListener('click', () => {
      open(page.dataset.module);
      close();
    });
    return entry;
  });
}

/** When the four pages don't fit into the bar, a menu takes their place. */
function initCollapse(): void {
  const bar = document.querySelector<HTMLElement>('.top-navbar');
  const list = bar?.querySelector<HTMLElement>('.nav-list');
  const toggle = byId('navbar-nav-toggle');
  const menu = byId('navbar-nav-menu');
  const text = byId('navbar-nav-toggle-text');
  if (!bar || !list || !toggle || !menu || !text) return;

  const close = popdown(toggle, menu);
  const pages = [...list.querySelectorAll<HTMLElement>('.nav-item:not([hidden])')];
  const entries = menuEntries(pages, close);
  menu.replaceChildren(...entries);
  // Bound after the click of `popdown`, so it runs second, still before the menu is painted.
  toggle.addEventListener('click', () => {
    menu.style.left = `${toggle.getBoundingClientRect().left}px`;
  });

  const showCurrent = (): void => {
    // -1 on a page that isn't in the bar: no entry is marked then, and the button shows its
    // general name.
    const current = pages.findIndex((page) => page.dataset.module === parseHash().module);
    for (const [index, entry] of entries.entries()) setCurrent(entry, index === current);
    text.textContent = pages[current]?.textContent?.trim() ?? '导航';
  };
  const measure = (): void => {
    const wasCollapsed = bar.classList.contains('nav-collapsed');
    // The list must be measured as it is when laid out in full; the class goes back on below if it
    // is still needed.
    if (wasCollapsed) bar.classList.remove('nav-collapsed');
    // One pixel is allowed for rounding: 401 in 400 still fits, 402 doesn't.
    const overflows = pages.length > 0 && list.scrollWidth > list.clientWidth + 1;
    bar.classList.toggle('nav-collapsed', overflows);
    // A menu that is open stays so while the window is resized, unless bar and menu change places.
    if (overflows === wasCollapsed) return;
    close();
    syncNavPill(false);
  };
  let frame = 0;
  const measureSoon = (): void => {
    // Many resize events within one frame lead to one measurement.
    cancelAnimationFrame(frame);
    frame = requestAnimationFrame(measure);
  };
  window.addEventListener('resize', measureSoon);
  window.addEventListener('hashchange', showCurrent);
  document.fonts?.addEventListener('loadingdone', measureSoon);
  showCurrent();
  measureSoon();
}

/** Binds every entry that leads to a page. What belongs to a page that is missing is not shown. */
export function initNavigation(): void {
  for (const part of document.querySelectorAll<HTMLElement>('[data-of-page]'))
    part.hidden = !pageExists(part.dataset.ofPage as Route);
  for (const entry of document.querySelectorAll<HTMLElement>('.nav-item, .nav-drawer-item')) {
    entry.hidden = !pageExists(entry.dataset.module as Route);
    entry.addEventListener('click', () => open(entry.dataset.module));
  }
  initDrawer();
  initCollapse();
}

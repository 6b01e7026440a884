/*
 * The hash of the address decides which page is shown. Nothing here switches a page directly:
 * `navigateTo` and `redirect` only change the hash, and the `hashchange` event then runs
 * `showRoute`, which finds the section, marks the navigation and hands over to `switchTo`. `shown`
 * remembers the last page, so that a switch knows what it leaves and in which direction it moves.
 * `initRouter` has to run before any change of the address has an effect.
 */
import { byId, setCurrent } from '../../../base/dom/page/elements';
import { publish } from '../../modules/page/modules';
import { Motion } from './motion/motion';
import { initNavPill, syncNavPill } from './nav-pill';
import { focusPage } from './page-focus';
import {
  enterPage,
  factOf,
  pageExists,
  panelOf,
  parseHash,
  ROUTES,
  type Route,
  sectionOf,
  tellPage,
  whenAnswering,
} from './pages';

const AI_NOTE = 'AI生成可能有误\n注意核实';

let shown: { module: Route; section: HTMLElement } | null = null;
/**
 * The text that stood in the sidebar note at first, kept because `arrangeFrame` overwrites it.
 */
let slogan = '';

const address = (module: Route, subModule?: string): string => (subModule ? `#${module}/${subModule}` : `#${module}`);

/** In the place of an address that leads nowhere itself: going back would end there again and again. */
export function redirect(module: Route, subModule?: string): void {
  location.replace(address(module, subModule));
}

export const Router = {
  /** Only sets the address; the page follows after the current event. */
  navigateTo(module: Route, subModule?: string): void {
    // Setting the hash that is there already fires no `hashchange`, so a call for the current
    // address does nothing.
    location.hash = address(module, subModule);
  },
  parseHash,
  getCurrentRoute: parseHash,
};

function showRoute(): void {
  const route = parseHash();
  const section = sectionOf(route.module);
  if (!section) {
    // The new address brings another `hashchange`, which shows the page; so this call ends here.
    const first = ROUTES.find(pageExists);
    if (first) redirect(first, factOf(first, 'firstPart'));
    return;
  }
  for (const entry of document.querySelectorAll<HTMLElement>('.nav-item, .nav-drawer-item'))
    setCurrent(entry, entry.dataset.module === route.module);
  syncNavPill(true);
  switchTo(route.module, section);
  enterPage(route);
  const content = document.querySelector('.main-content');
  if (content && content.scrollTop !== 0) content.scrollTop = 0;
}

function switchTo(module: Route, section: HTMLElement): void {
  const from = shown;
  // Set before the motion starts: a switch that comes while it still runs then leaves from this
  // page.
  shown = { module, section };
  // Another part of the same page is no other page: it isn't told to leave, and the focus stays
  // where it is.
  const isOther = from !== null && from.module !== module;
  if (isOther) tellPage(from.module, ({ leave }) => leave?.());
  const scroll = (): void => tellPage(module, (part) => part.scroll?.());
  // From index 2 to index 5 the direction is 1, back again it is -1. It is 0 within a page and for
  // the first one.
  Motion.pageTo(from?.section, section, from ? Math.sign(ROUTES.indexOf(module) - ROUTES.indexOf(from.module)) : 0, {
    rearrange: () => arrangeFrame(module, section),
    enterBodyClass: bodyClass(module),
    leaveBodyClass: isOther ? bodyClass(from.module) : undefined,
    onShown: scroll,
    onDone: () => {
      scroll();
      tellPage(module, ({ arrive }) => arrive?.());
      // By the time this runs the user may have gone on, and a page that was left mustn't take the
      // focus.
      if (isOther) whenAnswering(() => shown?.section === section && focusPage(section));
    },
  });
}

const bodyClass = (module: Route): string => `${module}-module-active`;

/** A page without a panel of its own has the room beside it, too. */
function arrangeFrame(module: Route, section: HTMLElement): void {
  const panel = panelOf(module);
  for (const other of document.querySelectorAll('.sub-panel')) other.classList.toggle('active', other === panel);
  document.body.classList.toggle('no-sub-sidebar', !panel);
  document.body.classList.toggle('full-page', section.classList.contains('full-height'));
  const note = byId('sub-sidebar-quote');
  if (!note) return;
  // Only the first text that isn't empty is kept. Read on each call, it would be `AI_NOTE` after a
  // page whose text is by a model.
  slogan ||= note.textContent ?? '';
  const isByModel = factOf(module, 'isByModel') === true;
  note.textContent = isByModel ? AI_NOTE : slogan;
  note.classList.toggle('is-disclaimer', isByModel);
}

export function initRouter(): void {
  initNavPill();
  window.addEventListener('hashchange', showRoute);
  // With the first picture: a page is laid out to be shown, and the start doesn't wait for that.
  requestAnimationFrame(() => {
    // An address that was there from the start fires no event, so it is shown by hand. Without
    // one, the redirect fires it.
    if (location.hash) showRoute();
    else redirect('welcome');
  });
}

publish('Router', Router);
publish('initRouter', initRouter);
publish('syncNavPill', syncNavPill);

import { MINUTE_MS } from '../../../base/data/shared/dates';
import { byId } from '../../../base/dom/page/elements';
import { bring, hasCome } from '../../modules/page/later';
import { publish } from '../../modules/page/modules';
import { runStep } from '../../modules/page/steps';

/** The pages' addresses, in the order that gives a switch between two of them its direction. */
export const ROUTES = [
  'welcome',
  'ai',
  'agent',
  'pet',
  'calendar',
  'memo',
  'finance',
  'study',
  'knowledge',
  'stickynotes',
  'challenge',
  'workmode',
  'exercise',
  'settings',
] as const;
export type Route = (typeof ROUTES)[number];

/**
 * What a feature tells the frame about its page. Several can make one page: another feature that shows something there,
 * or a later script, registers what it adds under the same route.
 */
interface PagePart {
  route: Route;
  /** Id of the element that shows the page. It is offered once this is known and there. */
  section?: string;
  /** Where its entries in the bar and the drawer lead, when that isn't the bare route. */
  firstPart?: string;
  /** Name of a part that comes later (`registerLater`): entering the page brings it, and until then no click is lost. */
  later?: string;
  /** A model writes here: the sidebar says that it may be wrong. */
  isByModel?: boolean;
  /** Once, when the data are there, before the first page shows; at once when that has been. */
  start?: () => unknown;
  /** At each visit, and when the address changes within the page: "#memo/task/weekly" gives "task" and "weekly". */
  enter?: (part?: string, detail?: string) => void;
  /** The page has its place but can't be seen yet, and again once it has come in: the moment to scroll. */
  scroll?: () => void;
  /** Once it has come in: what is heavy to draw waits until then. */
  arrive?: () => void;
  leave?: () => void;
  /** Ctrl+N. False: there is nothing to make here, and the search opens instead. */
  newRecord?: (part?: string) => unknown;
  /** Ctrl+F. False: there is nothing to search here, and the search through everything opens instead. */
  search?: () => unknown;
  /** Ctrl+D, with the element that has the focus. */
  deleteFocused?: (focused: Element) => void;
  /** Ctrl+Z, with Shift `redo`. False: nothing done, the recycle bin's turn. */
  undo?: (redo: boolean) => boolean;
  /** Escape, while nothing lies open over the page. False: nothing closed, the next part's turn. */
  escape?: () => boolean;
}

interface CurrentRoute {
  module: Route;
  subModule?: string;
  thirdModule?: string;
}

export function parseHash(): CurrentRoute {
  const [module, subModule, thirdModule] = location.hash.slice(1).split('/');
  if (!module || module === 'welcome') return { module: 'welcome' };
  return { module: module as Route, subModule: subModule || undefined, thirdModule: thirdModule || undefined };
}

/** Whether somebody can look at it now. */
export const isPageSeen = (route: Route): boolean =>
  document.visibilityState === 'visible' && parseHash().module === route;

/** For what is told as "刚刚" or "3分钟前": it is drawn anew as long as somebody looks at the page. */
export function keepFresh(route: Route, draw: () => unknown): void {
  const look = (): unknown => isPageSeen(route) && draw();
  setInterval(look, MINUTE_MS);
  document.addEventListener('visibilitychange', look);
}

const parts: PagePart[] = [];
let started = false;
/** Settles when the shown page can answer. */
let answering = Promise.resolve();

function tell(part: PagePart, hook: (part: PagePart) => unknown): void {
  void runStep(`页面 ${part.route}`, () => hook(part));
}

/** Calls a hook of everything that makes up the page. */
export function tellPage(route: Route, hook: (part: PagePart) => unknown): void {
  for (const part of parts) if (part.route === route) tell(part, hook);
}

/** Asks the parts of the shown page, the newest first, until one has done it. */
export function askPage(ask: (part: PagePart) => boolean | undefined): boolean {
  const { module } = parseHash();
  return parts.findLast((part) => part.route === module && ask(part)) !== undefined;
}

export function registerPage(part: PagePart): void {
  parts.push(part);
  if (!started) return;
  tell(part, ({ start }) => start?.());
  whenAnswering(() => joinShown(part));
}

/** A part that comes while its page is shown does what it has missed. */
function joinShown(part: PagePart): void {
  const { module, subModule, thirdModule } = parseHash();
  if (module !== part.route) return;
  tell(part, ({ enter }) => enter?.(subModule, thirdModule));
  tell(part, ({ scroll }) => scroll?.());
  tell(part, ({ arrive }) => arrive?.());
}

/** Runs `act` once the page that was entered last can answer. */
export function whenAnswering(act: () => unknown): void {
  void answering.then(act);
}

/** In the order in which they registered. */
export function startPages(): void {
  started = true;
  for (const part of parts) tell(part, ({ start }) => start?.());
}

/** Nothing of the page can be pressed before it can answer. */
async function bringLater(module: Route): Promise<void> {
  const awaited = parts.filter(({ route, later }) => route === module && later && !hasCome(later));
  if (awaited.length === 0) return;
  const places = [sectionOf(module), panelOf(module)];
  for (const place of places) place?.toggleAttribute('inert', true);
  for (const { later } of awaited) await bring(later!);
  for (const place of places) place?.toggleAttribute('inert', false);
}

export function enterPage({ module, subModule, thirdModule }: CurrentRoute): void {
  answering = bringLater(module);
  tellPage(module, ({ enter }) => enter?.(subModule, thirdModule));
}

/** Draws the shown page anew, as at a visit. */
export function refreshPage(): void {
  const route = parseHash();
  enterPage(route);
  tellPage(route.module, ({ arrive }) => arrive?.());
}

/** What the first that knows says about a page. */
export function factOf<Name extends keyof PagePart>(route: Route, name: Name): PagePart[Name] | undefined {
  return parts.find((part) => part.route === route && part[name] !== undefined)?.[name];
}

export function sectionOf(route: Route): HTMLElement | null {
  return byId(factOf(route, 'section') ?? '');
}

/** What the page has beside it. */
export function panelOf(route: Route): HTMLElement | null {
  return document.querySelector(`.sub-panel[data-sub-panel="${route}"]`);
}

/** A page whose feature is missing is never offered. */
export const pageExists = (route: Route): boolean => sectionOf(route) !== null;

publish('registerPage', registerPage);

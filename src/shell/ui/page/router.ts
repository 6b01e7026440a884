import { byId } from '../../../base/dom/page/elements';
import { modules, publish } from '../../modules/page/modules';
import type { Route } from './api';
import { Motion } from './motion/motion';
import { initNavPill, syncNavPill } from './nav-pill';
import { FIRST_PART, MEMO_TABS, pageExists, ROUTES } from './routes';

const WITHOUT_SIDEBAR = new Set<Route>(['memo', 'finance', 'study', 'knowledge', 'exercise', 'calendar', 'pet']);
/** These fill the window exactly and scroll inside. */
const FULL_PAGES = new Set<Route>(['ai', 'agent', 'workmode', 'pet']);
const BODY_CLASSES: Partial<Record<Route, string>> = {
  ai: 'ai-module-active',
  workmode: 'workmode-module-active',
  exercise: 'exercise-module-active',
  pet: 'pet-module-active',
};
const AI_NOTE = 'AI生成可能有误\n注意核实';
const AGENT_HOOK_MS = 300;
const SKIP_MS = 100;

const names = Object.keys(ROUTES) as Route[];
let shown: { module: Route; section: HTMLElement } | null = null;
/** A period tab that has drawn its list itself spares the router from drawing it again. */
let skipTaskList = false;
let slogan = '';

export interface CurrentRoute {
  module: Route;
  subModule?: string;
  thirdModule?: string;
}

export function parseHash(): CurrentRoute {
  const [module, subModule, thirdModule] = location.hash.slice(1).split('/');
  if (!module || module === 'welcome') return { module: 'welcome' };
  return { module: module as Route, subModule: subModule || undefined, thirdModule: thirdModule || undefined };
}

const address = (module: Route, subModule?: string): string => (subModule ? `#${module}/${subModule}` : `#${module}`);

/** In the place of an address that leads nowhere itself: going back would end there again and again. */
function redirect(module: Route, subModule?: string): void {
  location.replace(address(module, subModule));
}

export const Router = {
  /** Only sets the address; the page follows after the current event. */
  navigateTo(module: Route, subModule?: string): void {
    if (module === 'memo' && subModule?.startsWith('task/')) {
      skipTaskList = true;
      setTimeout(() => {
        skipTaskList = false;
      }, SKIP_MS);
    }
    location.hash = address(module, subModule);
  },
  parseHash,
  getCurrentRoute: parseHash,
};

function activate(selector: string, isActive: (element: HTMLElement) => boolean): void {
  for (const element of document.querySelectorAll<HTMLElement>(selector))
    element.classList.toggle('active', isActive(element));
}

function showRoute(): void {
  const { module, subModule, thirdModule } = parseHash();
  if (!names.includes(module) || !pageExists(module)) {
    const first = names.find(pageExists);
    if (first) redirect(first, FIRST_PART[first]);
    return;
  }
  activate('.nav-item, .nav-drawer-item', (item) => item.dataset.module === module);
  syncNavPill(true);
  switchTo(module);
  enter(module, subModule, thirdModule);
  const content = document.querySelector('.main-content');
  if (content && content.scrollTop !== 0) content.scrollTop = 0;
}

function switchTo(module: Route): void {
  const section = byId(ROUTES[module])!;
  const from = shown;
  shown = { module, section };
  Motion.pageTo(from?.section, section, from ? Math.sign(names.indexOf(module) - names.indexOf(from.module)) : 0, {
    rearrange: () => arrangeFrame(module),
    enterBodyClass: BODY_CLASSES[module],
    leaveBodyClass: from && from.module !== module ? BODY_CLASSES[from.module] : undefined,
    onShown: () => scrollToNewest(module),
    onDone: () => arrived(module),
  });
}

function arrangeFrame(module: Route): void {
  activate('.sub-panel', (panel) => panel.dataset.subPanel === module);
  document.body.classList.toggle('no-sub-sidebar', WITHOUT_SIDEBAR.has(module));
  document.body.classList.toggle('full-page', FULL_PAGES.has(module));
  const note = byId('sub-sidebar-quote');
  if (!note) return;
  slogan ||= note.textContent ?? '';
  const isAi = module === 'ai' || module === 'agent';
  note.textContent = isAi ? AI_NOTE : slogan;
  note.classList.toggle('is-disclaimer', isAi);
}

/** Far messages are laid out with estimated heights; the pages' own functions repeat until the end is reached. */
function scrollToNewest(module: Route): void {
  if (module === 'ai') modules.aiScrollToBottom?.();
  if (module === 'agent') modules.agentScrollToBottom?.();
}

/** What is heavy to draw waits until the page has come in. */
function arrived(module: Route): void {
  scrollToNewest(module);
  if (module === 'welcome') modules.updateWelcomeData?.();
  if (module === 'pet') requestAnimationFrame(() => modules.LorwenPet?.openPage());
}

/** What a page does whenever it is entered or its part changes. */
function enter(module: Route, subModule?: string, thirdModule?: string): void {
  if (module === 'agent') setTimeout(() => modules.onEnterAgentPage?.(), AGENT_HOOK_MS);
  if (module === 'exercise') setTimeout(() => modules.initExerciseModule?.());
  if (module === 'memo' && subModule) showMemoTab(subModule, thirdModule ?? 'daily');
  if (module === 'finance') showFinanceView(subModule);
  // Deadlines and daily shares count from today.
  if (module === 'study') modules.renderGoalList?.();
  if (module === 'stickynotes') modules.initStickyNotesModule?.();
  if (module === 'workmode') modules.initWorkModeModule?.();
  if (module === 'knowledge') modules.bootKnowledge?.();
  if (module === 'challenge') modules.ChallengeModule?.onRouteChange({ module, subModule });
  if (module === 'settings') modules.showSettingsPage?.((subModule ?? 'general') as 'general');
}

function showMemoTab(tab: string, period: string): void {
  if (!MEMO_TABS.includes(tab)) {
    redirect('memo', 'diary');
    return;
  }
  activate('.tab-btn', (button) => button.dataset.tab === tab);
  for (const name of MEMO_TABS) {
    const content = byId(`${name}-content`);
    if (content) content.style.display = name === tab ? 'block' : 'none';
  }
  if (tab === 'task') {
    activate('.task-tab', (button) => button.dataset.period === period);
    if (!skipTaskList) modules.renderTaskList?.(period as 'daily');
  }
  if (tab === 'petdiary') modules.renderPetDiaryList?.();
  if (tab === 'reflection') modules.renderReflectionList?.();
  if (tab === 'media') modules.renderMediaCollection?.();
  skipTaskList = false;
}

/**
 * The charts are drawn by a change of the view: the bare address would show an empty page.
 * The chat names a daily view, which there is not.
 */
function showFinanceView(view: string | undefined): void {
  if (view !== 'monthly' && view !== 'yearly') {
    redirect('finance', 'monthly');
    return;
  }
  activate('.account-tab', (button) => button.dataset.view === view);
  modules.updateFinanceView?.(view);
}

export function initRouter(): void {
  initNavPill();
  window.addEventListener('hashchange', showRoute);
  // With the first picture: a page is laid out to be shown, and the start doesn't wait for that.
  requestAnimationFrame(() => {
    if (location.hash) showRoute();
    else redirect('welcome');
  });
}

publish('Router', Router);
publish('initRouter', initRouter);
publish('syncNavPill', syncNavPill);

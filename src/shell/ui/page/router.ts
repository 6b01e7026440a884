import { byId } from '../../../base/dom/page/elements';
import { modules, publish } from '../../start/page/modules';
import type { Route } from './api';
import { pageExists, ROUTES } from './routes';

const WITHOUT_SIDEBAR = new Set<Route>(['memo', 'finance', 'study', 'knowledge', 'exercise', 'calendar', 'pet']);
const names = Object.keys(ROUTES) as Route[];
let shown: HTMLElement | null = null;

export interface CurrentRoute {
  module: Route;
  subModule?: string;
  thirdModule?: string;
}

export function parseHash(): CurrentRoute {
  const [module, subModule, thirdModule] = location.hash.slice(1).split('/');
  return {
    module: (module || 'welcome') as Route,
    subModule: subModule || undefined,
    thirdModule: thirdModule || undefined,
  };
}

export const Router = {
  /** Only sets the address; the page follows after the current event. */
  navigateTo(module: Route, subModule?: string): void {
    location.hash = subModule ? `${module}/${subModule}` : module;
  },
};

function showRoute(): void {
  const { module, subModule, thirdModule } = parseHash();
  if (!names.includes(module) || !pageExists(module)) {
    const first = names.find(pageExists);
    if (first) Router.navigateTo(first);
    return;
  }
  for (const item of document.querySelectorAll<HTMLElement>('.nav-item'))
    item.classList.toggle('active', item.dataset.module === module);
  for (const panel of document.querySelectorAll<HTMLElement>('.sub-panel'))
    panel.classList.toggle('active', panel.dataset.subPanel === module);
  document.body.classList.toggle('no-sub-sidebar', WITHOUT_SIDEBAR.has(module));
  const section = byId(ROUTES[module])!;
  if (shown) shown.style.display = 'none';
  section.style.display = 'block';
  document.querySelector('.modules-grid')?.classList.toggle('show', module !== 'welcome');
  shown = section;
  enter(module, subModule, thirdModule);
}

function enter(module: Route, subModule?: string, thirdModule?: string): void {
  if (module === 'welcome') modules.updateWelcomeData?.();
  if (module === 'pet') requestAnimationFrame(() => modules.LorwenPet?.openPage());
  if (module === 'exercise') setTimeout(() => modules.initExerciseModule?.());
  if (module === 'memo' && subModule === 'task') modules.renderTaskList?.((thirdModule ?? 'daily') as 'daily');
  if (module === 'finance' && !subModule) Router.navigateTo('finance', 'monthly');
  else if (module === 'finance') modules.updateFinanceView?.(subModule as 'monthly');
  if (module === 'stickynotes') modules.initStickyNotesModule?.();
  if (module === 'challenge') modules.ChallengeModule?.onRouteChange({ module, subModule });
  if (module === 'settings') modules.showSettingsPage?.((subModule ?? 'general') as 'general');
}

export function initRouter(): void {
  window.addEventListener('hashchange', showRoute);
  showRoute();
}

publish('Router', Router);
publish('initRouter', initRouter);

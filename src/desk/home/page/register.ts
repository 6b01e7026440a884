/*
 * Brings the home page into the shell. registerHome runs first: it publishes scrolling, leaves the
 * help dialog to be imported later and registers the welcome route with its start and enter steps.
 * The start step binds the controls, publishes the data update and then begins to follow data and
 * learning. What has to wait for the companion, the streak check and the due days, comes from a
 * timer at the end.
 */
import { onClick } from '../../../base/dom/page/elements';
import { scrollToCenter } from '../../../base/dom/page/scroll';
import { registerLater } from '../../../shell/modules/page/later';
import { modules, publish } from '../../../shell/modules/page/modules';
import { registerPage } from '../../../shell/ui/page/pages';
import { bindGrowthFootprint } from './growth-footprint';
import { followData, showHome, updateWelcomeData } from './home';
import { checkLearningStreak, followLearning } from './learning-rewards';
import { bindOverdueBanner } from './overdue-banner';
import { followDueDays } from './placards';
import { bindProfileEditors } from './profile-editors';
import { bindPrompts } from './prompts';
import { bindTodayOverview } from './today-overview';
import { initTopBar } from './top-bar';

/** By then the pet has started, and so has the companion on the desktop. */
const COMPANION_READY_MS = 2500;

export function registerHome(): void {
  publish('scrollToCenterSmooth', scrollToCenter);
  registerLater({
    name: '帮助',
    load: () => import('./help/help-dialog').then(({ registerHelp }) => registerHelp()),
    opens: ['openHelp'],
  });
  onClick('help-open-btn', () => modules.openHelp?.());
  registerPage({ route: 'welcome', section: 'welcome-section', start: initWelcomePage, enter: showHome });
}

function initWelcomePage(): void {
  bindOverdueBanner();
  bindTodayOverview();
  bindGrowthFootprint();
  bindPrompts();
  bindProfileEditors();
  initTopBar();
  // One function under two names, so callers of either get the same update.
  publish('updateWelcomeData', updateWelcomeData);
  publish('updateWelcomePage', updateWelcomeData);
  followData();
  followLearning();
  setTimeout(followCompanion, COMPANION_READY_MS);
}

function followCompanion(): void {
  checkLearningStreak();
  followDueDays();
}

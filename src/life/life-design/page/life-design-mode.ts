/*
 * Ties life design and the weekly report to the chat page: one call publishes their functions
 * under the names that other modules look up, and sets the clicks of the banner's exit and the
 * entry menu.
 */
import { onClick } from '../../../base/dom/page/elements';
import { publish } from '../../../shell/modules/page/modules';
import { openArchive } from './blueprint-archive';
import { enterLifeDesign, exitLifeDesign, handleLifeDesignInput, ldSidebarClick, ldStartNewRound } from './design-mode';
import { entryMenu } from './entry-menu';
import { generateWeeklyReport } from './weekly-report';

const MENU = {
  'ld-menu-archive': openArchive,
  'ld-menu-restart': ldStartNewRound,
  'ld-menu-continue': enterLifeDesign,
};

/** What the chat page offers besides the daily chat: life design and the weekly report. */
export function registerLifeDesignMode(): void {
  publish('generateWeeklyReport', generateWeeklyReport);
  publish('handleLifeDesignInput', handleLifeDesignInput);
  publish('LifeDesign', {
    enter: enterLifeDesign,
    exit: exitLifeDesign,
    onSidebarClick: ldSidebarClick,
    startNewRound: ldStartNewRound,
  });
  onClick('ld-banner-exit', () => exitLifeDesign(true));
  for (const [id, act] of Object.entries(MENU))
    onClick(id, () => {
      // Closes the menu before the choice runs, so that it isn't left open over what comes next;
      // nothing waits for the outcome.
      entryMenu.close();
      void act();
    });
}

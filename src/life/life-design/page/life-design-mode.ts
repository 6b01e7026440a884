import { onClick } from '../../../base/dom/page/elements';
import { publish } from '../../../shell/modules/page/modules';
import { onNightOver } from '../../../shell/ui/page/new-day';
import { openArchive } from './blueprint-archive';
import { enterLifeDesign, exitLifeDesign, handleLifeDesignInput, ldSidebarClick, ldStartNewRound } from './design-mode';
import { entryMenu } from './entry-menu';
import {
  endDailyReflection,
  endOldReflection,
  handleReflectionAnswer,
  leaveDailyReflection,
  startDailyReflection,
} from './reflection-guide';
import { generateWeeklyReport } from './weekly-report';

const MENU = {
  'ld-menu-archive': openArchive,
  'ld-menu-restart': ldStartNewRound,
  'ld-menu-continue': enterLifeDesign,
};

/** What the chat page offers besides the daily chat: life design, the day's three questions, the weekly report. */
export function registerLifeDesignMode(): void {
  publish('startDailyReflection', startDailyReflection);
  publish('handleReflectionAnswer', handleReflectionAnswer);
  publish('endDailyReflection', endDailyReflection);
  publish('generateWeeklyReport', generateWeeklyReport);
  publish('handleLifeDesignInput', handleLifeDesignInput);
  publish('LifeDesign', {
    enter: enterLifeDesign,
    exit: exitLifeDesign,
    onSidebarClick: ldSidebarClick,
    startNewRound: ldStartNewRound,
  });
  endOldReflection();
  onNightOver(endOldReflection);
  onClick('reflection-exit', leaveDailyReflection);
  onClick('ld-banner-exit', () => exitLifeDesign(true));
  for (const [id, act] of Object.entries(MENU))
    onClick(id, () => {
      entryMenu.close();
      void act();
    });
}

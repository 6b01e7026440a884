import { publish } from '../../../shell/modules/page/modules';
import { registerWayBack } from '../../../shell/recycle/page/trash';
import { Store } from '../../../shell/store/page/store';
import { registerPage } from '../../../shell/ui/page/pages';
import { REFLECTION_CATEGORIES, REFLECTION_QUESTION_BANK } from '../shared/daily-questions';
import { beadState, COUNT_MIN, focusStats, restMinutes } from '../shared/focus-stats';
import { buildSummaryPrompt, pickLatestFiveReflections } from '../shared/portrait';
import { bindCompletionCard } from './completion-card';
import { bindFocusScape } from './focus-scape';
import { bindPomodoroPanel, renderBars } from './pomodoro-panel';
import { goOn, isUnderway, pause, start, stop } from './pomodoro-timer';
import { bindReflectionDialog, openReflectionModal } from './reflection-dialog';
import * as reflections from './reflection-records';
import { bindReflectionTab, renderReflectionList, renderReflectionSummary } from './reflection-tab';

export const PomodoroTimer = {
  start,
  pause,
  stop,
  isUnderway,
  stats: focusStats,
  beadState,
  renderBars,
  restMinutes,
  COUNT_MIN,
};

export const ReflectionModule = {
  ...reflections,
  REFLECTION_CATEGORIES,
  REFLECTION_QUESTION_BANK,
  buildSummaryPrompt,
  pickLatestFiveReflections,
  openReflectionModal,
  renderReflectionList,
  renderReflectionSummary,
};

export function registerFocus(): void {
  publish('PomodoroTimer', PomodoroTimer);
  bindPomodoroPanel();
  bindCompletionCard();
  document.addEventListener('store-ready', bindFocusScape, { once: true });
  document.addEventListener('store-ready', goOn, { once: true });

  publish('ReflectionModule', ReflectionModule);
  registerWayBack('reflectionPoint', reflections.restoredPoint);
  registerPage({ route: 'memo', enter: (tab) => tab === 'reflection' && renderReflectionList() });
  bindReflectionTab();
  bindReflectionDialog();
  Store.on('dailyReflections', renderReflectionList);
  Store.on('dailyReflectionSummaries', renderReflectionSummary);
}

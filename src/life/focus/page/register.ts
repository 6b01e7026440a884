/*
 * Publishes the timer's functions for other modules, binds the focus panels, and picks up an
 * unfinished round once the store is ready.
 */
import { publish } from '../../../shell/modules/page/modules';
import { beadState, COUNT_MIN, focusStats, restMinutes } from '../shared/focus-stats';
import { bindCompletionCard } from './completion-card';
import { bindFocusScape } from './focus-scape';
import { bindPomodoroPanel, renderBars } from './pomodoro-panel';
import { goOn, isUnderway, pause, start, stop } from './pomodoro-timer';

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

export function registerFocus(): void {
  publish('PomodoroTimer', PomodoroTimer);
  bindPomodoroPanel();
  bindCompletionCard();
  document.addEventListener('store-ready', bindFocusScape, { once: true });
  // Must wait for the store: a round that ended meanwhile is recorded at once, on top of the
  // stored history.
  document.addEventListener('store-ready', goOn, { once: true });
}

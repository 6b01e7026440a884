import { publish } from '../../../shell/start/page/modules';
import { beadState, COUNT_MIN, focusStats, restMinutes } from '../shared/focus-stats';
import { bindCompletionCard } from './completion-card';
import { bindPomodoroPanel, renderBars } from './pomodoro-panel';
import { pause, start, stop } from './pomodoro-timer';

export function registerFocus(): void {
  publish('PomodoroTimer', { start, pause, stop, stats: focusStats, beadState, renderBars, restMinutes, COUNT_MIN });
  bindPomodoroPanel();
  bindCompletionCard();
}

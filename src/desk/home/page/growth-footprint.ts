/*
 * Shows today's counts on the home page and starts a focus round from there. Each rendering reads
 * the stored records afresh and has `footprintOf` reduce them to the day's figures, so no state is
 * kept between calls.
 */
import { byId, onClick, setText } from '../../../base/dom/page/elements';
import { beadState } from '../../../life/focus/shared/focus-stats';
import { withCleared } from '../../../life/memo/shared/tasks';
import { modules } from '../../../shell/modules/page/modules';
import { Store } from '../../../shell/store/page/store';
import { showToast } from '../../../shell/ui/page/toast';
import { footprintOf, type GrowthRecords } from '../shared/footprint';
import { rollTo } from './roll-to';

const FOCUS_MINUTES = 25;

/**
 * The fallbacks give a new user empty records, an object for the check-ins and lists for the rest.
 * The trash is read too, for `withCleared` to combine with the tasks.
 */
export const growthRecords = (): GrowthRecords => ({
  rounds: Store.load('pomodoroHistory', []),
  tasks: withCleared(Store.load('tasks', []), Store.load('trash', [])),
  cards: Store.load('knowledgeCards', []),
  diaries: Store.load('diaries', []),
  transactions: Store.load('transactions', []),
  checkIns: Store.load('checkInData', {}),
  growth: Store.load('lifeSimEvents', []),
});

export function renderGrowthFootprint(): void {
  const today = footprintOf(growthRecords(), Date.now());
  rollTo('gf-pomo-num', today.rounds);
  rollTo('gf-task-num', today.tasks);
  rollTo('gf-card-num', today.cards);
  rollTo('gf-feynman-num', today.score, '—');
  setText('gf-line', today.line);
  // With `lit` at 3, the beads 0, 1 and 2 light up. The others are switched off explicitly, so a
  // lower count also shows correctly.
  const { lit } = beadState(today.rounds);
  for (const [index, bead] of [...(byId('gf-beads')?.children ?? [])].entries())
    bead.classList.toggle('lit', index < lit);
}

/** Starts a round. One that is underway shows its panel instead: a new one would end it. */
function focus(): void {
  const timer = modules.PomodoroTimer;
  // Asked before `start`, which would end a running round. Without a published timer the click
  // does nothing.
  if (timer?.isUnderway()) byId('navbar-pomodoro-btn')?.click();
  else if (timer) {
    timer.start(FOCUS_MINUTES);
    showToast(`${FOCUS_MINUTES} 分钟专注开始，加油`);
  }
}

export function bindGrowthFootprint(): void {
  onClick('gf-pomo', focus);
}

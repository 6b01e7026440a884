import { randomText } from '../../../base/data/shared/ids';
import { Listeners } from '../../../base/data/shared/listeners';
import { parseJson, recordOf } from '../../../base/data/shared/objects';
import { followUp, modules } from '../../../shell/modules/page/modules';
import { keep } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import { inKeyOrder } from '../../../shell/store/shared/order';
import type { Ms, PomodoroRound } from '../../../shell/store/shared/records';
import { showNotice } from '../../../shell/ui/page/notices';
import { playTones } from '../../../shell/ui/page/sound/sfx';
import { focusStats, focusUpTo, type PomodoroStats } from '../shared/focus-stats';

const KEPT_ROUNDS = 200;
/** What is older counts without the list, before the cut here or on the phone takes it. */
const COUNTED_BY_LIST = 100;
const DEFAULT_MINUTES = 25;
const SECOND = 1000;
const BELL = [
  [660, 0, 0.8, 0.18],
  [880, 0.15, 0.8, 0.18],
] as const;

/** Of this computer: what is under way when the page ends goes on with the next one. */
const KEPT = 'pomodoroRound';

/** The one timer of the window. */
const round = {
  running: false,
  /** Whole seconds left; 0 when no time is left. */
  remaining: 0,
  /** Minutes of the current or last round; 0 before the first. */
  duration: 0,
  selectedMinutes: DEFAULT_MINUTES,
  endTime: 0,
};
let tick: ReturnType<typeof setInterval> | undefined;

export const timer: Readonly<typeof round> = round;

/** After every change that shows. */
export const onTimerChange = new Listeners<[]>();
/** Whenever a round ends, also to make room for the next. */
export const onRoundEnd = new Listeners<[]>();
/** After a round was finished and recorded. */
export const onRoundFinished = new Listeners<[minutes: number]>();

/** Ends a running round. Without minutes the chosen length counts. */
export function start(minutes?: number): void {
  stop(false);
  const length = minutes && minutes > 0 ? minutes : round.selectedMinutes;
  Object.assign(round, { selectedMinutes: length, duration: length, remaining: length * 60 });
  run(length);
}

export function resume(): void {
  if (!round.running && round.remaining > 0) run(Math.ceil(round.remaining / 60));
}

function run(minutes: number): void {
  round.running = true;
  round.endTime = Date.now() + round.remaining * SECOND;
  tick = setInterval(followClock, SECOND);
  remember();
  onTimerChange.emit();
  playFocusScape('begin');
  followUp(() => modules.PetBus?.emit('focus_start', { minutes }));
}

/** The wall clock decides: late and throttled ticks, or a sleeping computer, never stretch a round. */
function followClock(): void {
  round.remaining = Math.max(0, Math.ceil((round.endTime - Date.now()) / SECOND));
  if (round.remaining === 0) stop(true);
  else onTimerChange.emit();
}

const remember = (): void => localStorage.setItem(KEPT, JSON.stringify(round));

/** Goes on with what the last page has left. A round that has ended since is told now, and counts for its own time. */
export function goOn(): void {
  const left = recordOf(parseJson(localStorage.getItem(KEPT) ?? '')) as Partial<typeof round>;
  if (!left.endTime || !left.duration || !left.remaining || round.running) return;
  const remaining = left.running ? Math.ceil((left.endTime - Date.now()) / SECOND) : left.remaining;
  Object.assign(round, left, { running: false, remaining: Math.max(0, remaining) });
  if (remaining <= 0) stop(true, left.endTime);
  else if (left.running) resume();
  else onTimerChange.emit();
}

function halt(): void {
  clearInterval(tick);
  round.running = false;
  playFocusScape('end');
}

const announceEnd = (completed: boolean): void => followUp(() => modules.PetBus?.emit('focus_end', { completed }));

export function pause(): void {
  if (!round.running) return;
  halt();
  remember();
  onTimerChange.emit();
  announceEnd(false);
}

/** Ends the round. A finished one is recorded and celebrated. */
export function stop(finished: boolean, endedAt = Date.now()): void {
  halt();
  localStorage.removeItem(KEPT);
  onRoundEnd.emit();
  announceEnd(finished);
  if (finished) finish(round.duration || DEFAULT_MINUTES, endedAt);
  onTimerChange.emit();
}

function finish(minutes: number, endedAt: Ms): void {
  ringBell();
  // In front, a card tells it.
  if (!document.hasFocus()) void showNotice('这一轮专注结束了', `${minutes} 分钟，辛苦啦，歇一会儿吧`);
  round.remaining = 0;
  followUp(() => recordRound(minutes, endedAt));
}

/** Rings whatever the switch of the sound effects says: the user waits for it. */
function ringBell(): void {
  try {
    playTones(BELL);
  } catch (error) {
    console.warn('[Pomodoro] 播放提示音失败:', error);
  }
}

export const focusSoFar = (): PomodoroStats =>
  focusStats(Store.load('pomodoroHistory', []), Date.now(), Store.load('focusBefore'));

function recordRound(minutes: number, endedAt: Ms): void {
  const finished: PomodoroRound = { id: `${endedAt}-${randomText(5)}`, minutes, endedAt };
  // Rounds that came from the phone stand last in the list, whenever they ended.
  const history = inKeyOrder('pomodoroHistory', [finished, ...Store.load('pomodoroHistory', [])]);
  const focusBefore = focusUpTo(history.slice(COUNTED_BY_LIST), Store.load('focusBefore'));
  void keep({ pomodoroHistory: history.slice(0, KEPT_ROUNDS), ...(focusBefore && { focusBefore }) }, () => {
    onRoundFinished.emit(minutes);
    modules.PetBus?.emit('pomodoro_done', { minutes });
  });
}

/** Makes the timer ready for a full round of the chosen length. */
export function makeReady(minutes = round.selectedMinutes): void {
  round.selectedMinutes = minutes;
  round.remaining = minutes * 60;
  onTimerChange.emit();
}

export function choose(minutes: number): void {
  if (round.running) return;
  // A paused one is given up by that.
  localStorage.removeItem(KEPT);
  round.duration = minutes;
  makeReady(minutes);
}

export function reset(): void {
  stop(false);
  makeReady();
}

export const isPaused = (): boolean =>
  !round.running && round.remaining > 0 && round.remaining < round.selectedMinutes * 60;

/** Running or paused. */
export const isUnderway = (): boolean => round.running || isPaused();

function playFocusScape(op: 'begin' | 'end'): void {
  followUp(() => modules.BgmModule?.focusScape(op, Store.load('learningRewardSettings')?.focusScape ?? ''));
}

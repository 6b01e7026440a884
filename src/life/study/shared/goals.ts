import { daysBetween, isDay, localDateStr, tsToLocalDate } from '../../../base/data/shared/dates';
import { longestRun, presentRun } from '../../../base/data/shared/days-in-a-row';
import { percentOf, roundTo } from '../../../base/data/shared/numbers';
import { type Reading, readQuantity } from '../../../base/data/shared/quantities';
import { escapeRegex } from '../../../base/data/shared/text';
import { plainSigns } from '../../../base/data/shared/written-numbers';
import type { Day, GoalProgressEntry, StudyGoal } from '../../../shell/store/shared/records';

export const GOAL_CATEGORIES = ['编程', '语言', '运动', '阅读', '音乐', '其他'];

/** Models invent some. */
export const categoryOf = ({ category }: Pick<StudyGoal, 'category'>): string =>
  GOAL_CATEGORIES.includes(category) ? category : '其他';

type Progress = Pick<StudyGoal, 'completed' | 'total'>;

/** Imported and synced goals may lack their numbers. */
export const withNumbers = (goal: StudyGoal): StudyGoal =>
  Number.isFinite(goal.completed) && Number.isFinite(goal.total)
    ? goal
    : { ...goal, completed: Number(goal.completed) || 0, total: Number(goal.total) || 0 };

/** From 0 to 1, also of a goal as it is stored. */
export const progressOf = ({ completed, total }: Progress): number =>
  total > 0 ? Math.min(1, (completed || 0) / total) : 0;

/** In whole percent. */
export const percentDone = (goal: Progress): number => percentOf(progressOf(goal));

export const isFinished = (goal: Progress): boolean => progressOf(goal) >= 1;

/** The amount done that a typed answer means: "第130页", "130/300", "50%", or "+20" for what has come to it. */
export function amountMeant(typed: string, { completed, total, unit }: StudyGoal): Reading {
  const ofTotal = new RegExp(`\\s*/\\s*${total}\\s*(?:${escapeRegex(unit)})?$`, 'i');
  const [, sign, text = ''] = /^第?([+-]?)(.*)$/.exec(plainSigns(typed).replace(ofTotal, '')) ?? [];
  const isShare = text.endsWith('%') && unit !== '%';
  const { value, problem } = readQuantity(text, isShare ? { unit: '%' } : { unit });
  if (problem !== undefined) return { problem };
  const amount = isShare ? roundTo((value / 100) * total, 1) : value;
  const reached = sign ? roundTo(completed + Number(`${sign}${amount}`), 10) : amount;
  return reached > total ? { problem: `一共只有 ${total} ${unit}，再看一眼？` } : { value: Math.max(0, reached) };
}

/** The same text has more of one than of the other. */
const PARTS_OF_A_TEXT: ReadonlySet<string> = new Set(['页', '章', '节', '回', '篇', '课', '讲', '集', '单元', '部分']);

/**
 * A goal that is now counted in another unit: of 3 万字 it has 1.2 where it had 12000 of 30000 字, and of chapters the share
 * that it had of pages. Otherwise the unit was corrected, and what was done stays.
 */
export function recounted(goal: StudyGoal, { unit, total }: Pick<StudyGoal, 'unit' | 'total'>): StudyGoal {
  if (unit === goal.unit || total === goal.total || goal.total <= 0) return goal;
  const share = [unit, goal.unit].every((name) => PARTS_OF_A_TEXT.has(name)) ? total / goal.total : 1;
  const factor = readQuantity(`1${goal.unit}`, { unit }).value || share;
  if (factor === 1) return goal;
  const count = (amount: number): number => roundTo(amount * factor, 10);
  return {
    ...goal,
    completed: count(goal.completed),
    reached: goal.reached && count(goal.reached),
    total: count(goal.total),
    dailyTarget: count(goal.dailyTarget || 0),
    weeklyTarget: count(goal.weeklyTarget || 0),
    progressLog: (goal.progressLog ?? []).map(({ from, to, at }) => ({ from: count(from), to: count(to), at })),
  };
}

/** Negative once the deadline is over; null without one. */
export function daysLeft(goal: StudyGoal, today: Day): number | null {
  return isDay(goal.deadline) ? daysBetween(today, goal.deadline) : null;
}

const isOn =
  (day: Day) =>
  ({ at }: GoalProgressEntry): boolean =>
    tsToLocalDate(at) === day;

/** The log with a change of progress: one entry for each day, from where the day began. Nothing goes from it. */
export function loggedProgress(
  log: readonly GoalProgressEntry[],
  { from, to, at }: GoalProgressEntry,
): GoalProgressEntry[] {
  const isToday = isOn(tsToLocalDate(at));
  const began = log.findLast(isToday)?.from ?? from;
  return [{ from: began, to, at }, ...log.filter((entry) => !isToday(entry))];
}

/** Where the progress stood when the day began. */
export const morningOf = ({ completed, progressLog }: StudyGoal, today: Day): number =>
  Math.min(completed, progressLog?.findLast(isOn(today))?.from ?? completed);

type GoalQuota =
  { mode: 'none' } | { mode: 'slow'; days: number } | { mode: 'pill' | 'degrade'; quota: number; days: number };

/**
 * What is still to do today of an even share, today and the deadline day counted.
 * "degrade": too little time or too little left for such a share. "slow": one in so many days will do.
 */
export function goalQuotaInfo(goal: StudyGoal, today: Day): GoalQuota {
  const left = daysLeft(goal, today);
  if (left === null || left < 0 || isFinished(goal)) return { mode: 'none' };
  const morning = morningOf(goal, today);
  const remaining = goal.total - morning;
  const days = left + 1;
  const share = Math.ceil(remaining / days);
  const quota = roundTo(morning + share - goal.completed, 10);
  const isShared = days >= 3 && 2 * share < remaining;
  if (isShared && days >= 2 * remaining) return { mode: 'slow', days: Math.floor(days / remaining) };
  if (quota <= 0) return { mode: 'none' };
  return { mode: isShared ? 'pill' : 'degrade', quota, days };
}

/** Whether the deadline presses: one a day, or less, is no hurry. */
export function isHurried(quota: GoalQuota): boolean {
  return quota.mode === 'degrade' && (quota.days < 3 || quota.quota > 1);
}

/** Days in a row with a change of progress. A run counts as current until a whole day was missed. */
export function calcStreak(log: readonly GoalProgressEntry[], now: Date): { current: number; best: number } {
  const days = new Set(log.map((entry) => tsToLocalDate(entry.at)));
  return { current: presentRun(localDateStr(now), days), best: longestRun(days) };
}

/** "createdAt", "completed" or "title", then "-asc" or "-desc". */
type GoalSort = string;

export function sortGoals(goals: readonly StudyGoal[], sort: GoalSort): StudyGoal[] {
  const [key, direction] = sort.split('-');
  const compare = (a: StudyGoal, b: StudyGoal): number => {
    if (key === 'title') return a.title.toLowerCase().localeCompare(b.title.toLowerCase(), 'zh-CN');
    return key === 'completed' ? progressOf(a) - progressOf(b) : a.createdAt - b.createdAt;
  };
  return [...goals].sort((a, b) => (direction === 'asc' ? compare(a, b) : compare(b, a)));
}

/** The days with changes, oldest first, and by how much each ended higher or lower than it began. */
export function progressDays(log: readonly GoalProgressEntry[]): { day: Day; change: number }[] {
  const days = new Map<Day, { from: number; to: number }>();
  for (const { from, to, at } of log) {
    const day = tsToLocalDate(at);
    days.set(day, { from, to: days.get(day)?.to ?? to });
  }
  return [...days].reverse().map(([day, { from, to }]) => ({ day, change: roundTo(to - from, 2) }));
}

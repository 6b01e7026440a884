import { addDays, daysBetween, localDateStr, parseDay, tsToLocalDate } from '../../../base/data/shared/dates';
import type { Day, DiaryRecord, LearningStreakState, TaskRecord } from '../../../shell/store/shared/records';
import { isPetDiary } from '../../memo/shared/diaries';

/** Coins on top of the base reward, looked up from the top. */
const MILESTONES = [
  { days: 30, bonus: 80 },
  { days: 14, bonus: 40 },
  { days: 7, bonus: 20 },
  { days: 3, bonus: 10 },
];

/** So many days the last one may lie ahead when the date has gone back, or the time zone; further ahead no clock was right. */
const MOST_AHEAD = 7;
/** After more days without any, the clock may be wrong: the streak from before goes on once it is right again. */
const LEAP = 30;

function prevDateStr(day: Day): Day | null {
  const date = parseDay(day);
  return date && localDateStr(addDays(date, -1));
}

/** Nobody checks in by hand: a day counts when a task was finished or a diary of the user is dated on it. */
function hasActivityToday(tasks: TaskRecord[], diaries: DiaryRecord[], today: Day): boolean {
  const finishedToday = ({ completed, completedAt }: TaskRecord): boolean =>
    completed && Number.isFinite(completedAt) && completedAt! > 0 && tsToLocalDate(completedAt!) === today;
  return tasks.some(finishedToday) || diaries.some((diary) => diary.date === today && !isPetDiary(diary));
}

/** An idle day breaks nothing by itself: the break shows on the next learning day. */
function advance(
  stored: LearningStreakState | null | undefined,
  activeToday: boolean,
  today: Day,
): { changed: boolean; state: LearningStreakState; rewardDays: number } {
  const wasAhead = daysBetween(today, stored?.lastActiveDate || '') > MOST_AHEAD;
  const known = wasAhead ? { ...stored, ...stored?.beforeLeap } : stored;
  const state = {
    current: known?.current || 0,
    best: known?.best || 0,
    lastActiveDate: known?.lastActiveDate || '',
    lastRewardDate: known?.lastRewardDate || '',
  };
  const daysAhead = daysBetween(today, state.lastActiveDate);
  const isCounted = daysAhead >= 0 && daysAhead <= MOST_AHEAD;
  if (!activeToday || isCounted) return { changed: false, state, rewardDays: 0 };
  const current = daysAhead === -1 || daysAhead > MOST_AHEAD ? state.current + 1 : 1;
  const { best, ...beforeLeap } = state;
  return {
    changed: true,
    state: {
      current,
      best: Math.max(best, current),
      lastActiveDate: today,
      lastRewardDate: today,
      ...(daysAhead < -LEAP && { beforeLeap }),
    },
    rewardDays: state.lastRewardDate === today ? 0 : current,
  };
}

export const LearningStreak = {
  dateStr: (date: Date): Day => localDateStr(date),
  prevDateStr,
  hasActivityToday,
  milestoneBonus: (days: number): number => MILESTONES.find((step) => days >= step.days)?.bonus ?? 0,
  advance,
  MILESTONES,
};

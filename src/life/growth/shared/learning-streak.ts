import { addDays, daysBetween, eveningDay, localDateStr, parseDay } from '../../../base/data/shared/dates';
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

type Streak = Required<Pick<LearningStreakState, 'current' | 'lastActiveDate'>>;

const NONE: Streak = { current: 0, lastActiveDate: '' };

const withToday = ({ current }: Streak, today: Day): Streak => ({ current: current + 1, lastActiveDate: today });

/** The streak with today in it; null: it has ended, or began later. */
function goOn(streak: Streak, today: Day): Streak | null {
  const ahead = daysBetween(today, streak.lastActiveDate);
  if (ahead === -1) return withToday(streak, today);
  return ahead >= 0 && ahead < streak.current ? streak : null;
}

function prevDateStr(day: Day): Day | null {
  const date = parseDay(day);
  return date && localDateStr(addDays(date, -1));
}

/** Nobody checks in by hand: a day counts when a task was finished on it, up to the end of its night, or a diary of the user is dated on it. */
function hasActivityToday(tasks: TaskRecord[], diaries: DiaryRecord[], today: Day): boolean {
  const finishedToday = ({ completed, completedAt }: TaskRecord): boolean =>
    completed && Number.isFinite(completedAt) && completedAt! > 0 && eveningDay(new Date(completedAt!)) === today;
  return tasks.some(finishedToday) || diaries.some((diary) => diary.date === today && !isPetDiary(diary));
}

/**
 * An idle day breaks nothing by itself: the break shows on the next learning day. A wrong clock breaks a streak, too, so the
 * one from before is kept and goes on once the date is right again.
 */
function advance(
  stored: LearningStreakState | null | undefined,
  activeToday: boolean,
  today: Day,
): { changed: boolean; state: LearningStreakState; rewardDays: number } {
  const { current = 0, best = 0, lastActiveDate = '', lastRewardDate = '', former } = stored ?? {};
  const present = { current, lastActiveDate };
  const ahead = daysBetween(today, lastActiveDate);
  const [ours, theirs] = [goOn(present, today), former ? goOn(former, today) : null];
  const known = theirs && theirs.current > (ours?.current ?? 0) ? theirs : ours;
  const streak = known ?? (ahead >= 0 && ahead <= MOST_AHEAD ? present : withToday(ahead > 0 ? present : NONE, today));
  if (!activeToday || streak === present) {
    const state = { ...present, best, lastRewardDate, ...(former && { former }) };
    return { changed: false, state, rewardDays: 0 };
  }
  const other = streak === ours ? former : present;
  return {
    changed: true,
    state: {
      ...streak,
      best: Math.max(best, streak.current),
      lastRewardDate: today,
      ...(other && { former: other }),
    },
    rewardDays: daysBetween(today, lastRewardDate) >= 0 ? 0 : streak.current,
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

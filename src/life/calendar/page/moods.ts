import { eveningDay, localDateStr } from '../../../base/data/shared/dates';
import { modules } from '../../../shell/modules/page/modules';
import { type Changes, keep } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import type { Day, MoodKey } from '../../../shell/store/shared/records';
import { checkinStreak, graceState } from '../shared/check-ins';
import { MOODS, moodIcon, moodName, moodOfDay, normalizeMood, withMood } from '../shared/moods';

const consecutiveDays = (): number => checkinStreak(Store.load('checkInData', {}), localDateStr());

const forDate = (date: Day): MoodKey | null => moodOfDay(Store.load('moodRecords') ?? [], date);

const withMoodOf = (date: Day, key: MoodKey): Changes => ({
  moodRecords: withMood(Store.load('moodRecords') ?? [], date, key, Date.now()),
  ...(date >= eveningDay() && { currentMood: key }),
});

function withCheckIn(date: Day): Changes {
  const checkIns = Store.load('checkInData');
  return { checkInData: { ...checkIns, [date]: checkIns?.[date] || true } };
}

/** Mood and check-in of a day are rewarded once, whichever comes first. Gives the streak that follows. */
function keepDay(date: Day, changes: Changes): number {
  void keep(changes, () => modules.LifeSim?.addEvent('mood', `mood-${date}`, { mood: forDate(date), date }));
  return consecutiveDays();
}

export const CalendarMood = {
  defs: MOODS,
  icon: moodIcon,
  name: moodName,
  normalize: normalizeMood,
  forDate,
  /** The day's mood, which also checks it in. */
  save: (date: Day, key: MoodKey): number => keepDay(date, { ...withMoodOf(date, key), ...withCheckIn(date) }),
  /** The mood alone: that of an earlier day doesn't make up for a missed check-in. */
  saveMood: (date: Day, key: MoodKey): number => keepDay(date, withMoodOf(date, key)),
  checkIn: (date: Day): number => keepDay(date, withCheckIn(date)),
  consecutiveDays,
  graceState,
};

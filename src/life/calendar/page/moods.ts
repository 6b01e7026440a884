import { modules } from '../../../shell/modules/page/modules';
import { keep } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import type { Day, MoodKey } from '../../../shell/store/shared/records';
import { checkinStreak, graceState } from '../shared/check-ins';
import { MOODS, moodIcon, moodName, moodOfDay, normalizeMood, withMood } from '../shared/moods';

const consecutiveDays = (): number => checkinStreak(Store.load('checkInData', {}), new Date());

/** The day's mood, which also checks it in. Gives the streak that follows. */
function save(date: Day, key: MoodKey): number {
  const moodRecords = withMood(Store.load('moodRecords') ?? [], date, key, Date.now());
  const checkInData = { ...Store.load('checkInData', {}), [date]: true as const };
  void keep({ moodRecords, checkInData }, () => modules.LifeSim?.addEvent('mood', `mood-${date}`, { mood: key, date }));
  return consecutiveDays();
}

export const CalendarMood = {
  defs: MOODS,
  icon: moodIcon,
  name: moodName,
  normalize: normalizeMood,
  forDate: (date: Day): MoodKey | null => moodOfDay(Store.load('moodRecords') ?? [], date),
  save,
  consecutiveDays,
  graceState,
};

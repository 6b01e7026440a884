/*
 * Gathers what the calendar shows of some days from the tools that other modules publish, and
 * tells whether a day is the stored user's birthday.
 */
import { yearOf } from '../../../base/data/shared/days';
import { modules } from '../../../shell/modules/page/modules';
import { storedUser } from '../../../shell/settings/page/profile';
import type { Day } from '../../../shell/store/shared/records';
import { birthdayIn } from '../shared/birthday';
import { type DayRecords, recordsOfDays } from '../shared/day-records';

/** What the user's tools hold; one that is missing holds nothing. */
export const recordsOf = (days: readonly Day[]): Map<Day, DayRecords> =>
  recordsOfDays(days, {
    tasks: modules.getTasks?.() ?? [],
    diaries: modules.getDiaries?.() ?? [],
    transactions: modules.getTransactions?.() ?? [],
    goals: modules.getGoals?.() ?? [],
  });

/**
 * A birthday that is missing or impossible gives "", which equals no day. One on 29 February gives
 * a date that a common year lacks, so no day of that year matches.
 */
export const isBirthday = (day: Day): boolean => birthdayIn(yearOf(day), storedUser().birthday) === day;

import { eveningDay } from '../../../base/data/shared/dates';
import type { ChallengeInstance } from '../../../shell/store/shared/records';
import type { ChallengeDefinition } from '../shared/challenge-definitions';
import { getDayIndex, offsetDate } from '../shared/challenge-progress';
import { getDailyState, isDayAllCompleted } from './challenge-store';

/** A missed day looks like one still to come. */
type DayState = 'done' | 'today' | '';

/** The first `count` days of an instance. */
export function dayStates(instance: ChallengeInstance, count: number): DayState[] {
  const current = getDayIndex(instance, eveningDay());
  return Array.from({ length: count }, (_, place) => {
    if (place + 1 >= current) return place + 1 === current ? 'today' : '';
    return isDayAllCompleted(instance.id, offsetDate(instance.startDate, place)) ? 'done' : '';
  });
}

/** As the legend calls them. */
export const DAY_STATES: Readonly<Record<DayState, string>> = { done: '已完成', today: '今天', '': '待打卡' };

export interface Today {
  /** Number of the day, from 1. */
  day: number;
  /** Items that are done today. */
  done: Set<string>;
}

export function todayOf(instance: ChallengeInstance, { items }: ChallengeDefinition): Today {
  const state = getDailyState(instance.id, eveningDay()) ?? {};
  const done = items.filter(({ id }) => state[id]).map(({ id }) => id);
  return { day: getDayIndex(instance, eveningDay()), done: new Set(done) };
}

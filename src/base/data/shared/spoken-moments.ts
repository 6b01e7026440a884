import { type SpokenTime, timeIn } from './clock-times';
import { type Calendar, type SpokenDays, spokenDays } from './spoken-days';

interface SpokenMoment {
  days: SpokenDays[];
  clock: SpokenTime | null;
  /** What is neither the first of the days nor the time. */
  rest: string;
}

const without = (text: string, { index, length }: Pick<SpokenDays, 'index' | 'length'>): string =>
  text.slice(0, index) + ' '.repeat(length) + text.slice(index + length);

/** The days and the time that a text speaks of. "明晚8点" is tomorrow, and 20:00. */
export function spokenMoment(text: string, calendar: Calendar): SpokenMoment {
  const days = spokenDays(text, calendar);
  const [first] = days;
  const end = first ? first.index + first.length : 0;
  const partOfDay = /[早晨晚夜]$/.test(text.slice(0, end)) ? 1 : 0;
  const undated = first ? without(text, { index: first.index, length: first.length - partOfDay }) : text;
  const clock = timeIn(undated);
  const untimed = clock?.time ? without(undated, clock) : undated;
  const rest = partOfDay ? without(untimed, { index: end - 1, length: 1 }) : untimed;
  return { days, clock, rest };
}

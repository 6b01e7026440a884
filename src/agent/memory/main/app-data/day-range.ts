import { isDay, localDateStr, localDayAndTime } from '../../../../base/data/shared/dates';
import { isRecord, type JsonRecord, recordOf } from '../../../../base/data/shared/objects';

/** When a record without a `date` was made, changed or done, or is due: a day, an ISO text or ms. */
const MOMENT = /(?:^(?:at|date|day|deadline|ts|timestamp)|At|_at|Date|Day)$/;
/** 2001; smaller numbers count something else. */
const FIRST_MOMENT = 1e12;
const DAY_OR_MONTH = /^\d{4}-\d{2}(?:-\d{2})?$/;

/** Whether a day, or a month, lies between two days, both included; "" is no limit. */
type InRange = (day: string) => boolean;

/** Throws for what is neither a day nor "", and for days in the wrong order: either would leave out what is meant. */
export function checkDays(from: string, to: string): void {
  for (const day of [from, to]) if (day && !isDay(day)) throw new Error(`日期要写成 YYYY-MM-DD：${day}`);
  if (to && from > to) throw new Error(`开始的日期 ${from} 在结束的日期 ${to} 后面，写反了`);
}

/**
 * What of a value belongs to these days, whether they are fields, names or stand further in; null for all of it. Records of
 * other days go; of those that stay `isShort` leaves only the entries of these days.
 */
export function dayRange(from: string, to: string): ((value: unknown, isShort?: boolean) => unknown) | null {
  checkDays(from, to);
  if (!from && !to) return null;
  const isWanted: InRange = (day) => day >= from.slice(0, day.length) && (!to || day <= to.slice(0, day.length));
  return (value, isShort = false) => within(value, isWanted, isShort);
}

function within(value: unknown, isWanted: InRange, isShort: boolean): unknown {
  if (Array.isArray(value)) {
    const days = value.map((record) => daysOf(recordOf(record)));
    const isDated = days.some((found) => found.length > 0);
    const kept = isDated ? value.filter((_, place) => days[place]!.some(isWanted)) : value;
    return isShort ? kept.map((record) => within(record, isWanted, true)) : kept;
  }
  if (!isRecord(value)) return value;
  const members = Object.entries(value).filter(([name]) => !DAY_OR_MONTH.test(name) || isWanted(name));
  return Object.fromEntries(
    members.map(([name, member]) => [name, DAY_OR_MONTH.test(name) ? member : within(member, isWanted, isShort)]),
  );
}

/** Also those of the entries that it holds, such as the progress of a goal. */
function daysOf(record: JsonRecord): string[] {
  if (isDay(record.date)) return [record.date];
  return Object.entries(record).flatMap(([name, member]) => {
    if (Array.isArray(member)) return member.flatMap((entry) => daysOf(recordOf(entry)));
    const day = MOMENT.test(name) && dayOf(member);
    return isDay(day) ? day : [];
  });
}

/** Moments as people read them, not as numbers. */
export function withTimes(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(withTimes);
  if (!isRecord(value)) return value;
  const told = ([name, member]: [string, unknown]): [string, unknown] => {
    const isMoment = typeof member === 'number' && member >= FIRST_MOMENT && MOMENT.test(name);
    return [name, isMoment ? localDayAndTime(new Date(member)) : withTimes(member)];
  };
  return Object.fromEntries(Object.entries(value).map(told));
}

function dayOf(moment: unknown): unknown {
  return isDay(moment) || !moment ? moment : localDateStr(new Date(moment as string | number));
}

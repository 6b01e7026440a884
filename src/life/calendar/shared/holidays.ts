import { DAY_MS } from '../../../base/data/shared/dates';
import { isRecord, recordOf } from '../../../base/data/shared/objects';
import type { Day, HolidayCache, HolidaySet } from '../../../shell/store/shared/records';
import { shiftDay } from './days';

/** How long a stored year is used, in ms since the last of any year was stored. */
const CACHE_TTL = 7 * DAY_MS;
const WORKDAY = '班';

type YearTable = { holidays: Readonly<Record<string, string>>; workdays: string };

/** First and last day of each holiday. */
const TABLES: Readonly<Record<number, YearTable>> = {
  2025: {
    holidays: {
      元旦: '01-01',
      春节: '01-28 02-04',
      清明节: '04-04 04-06',
      劳动节: '05-01 05-05',
      端午节: '05-31 06-02',
      国庆中秋: '10-01 10-08',
    },
    workdays: '01-26 02-08 04-27 09-28 10-11',
  },
  2026: {
    holidays: {
      元旦: '01-01 01-03',
      春节: '02-15 02-23',
      清明节: '04-04 04-06',
      劳动节: '05-01 05-05',
      端午节: '06-19 06-21',
      中秋节: '09-25 09-27',
      国庆节: '10-01 10-07',
    },
    workdays: '01-04 02-14 02-28 05-09 09-20 10-10',
  },
  // Made before the official notice: until then only the festivals themselves are certain.
  2027: {
    holidays: {
      元旦: '01-01',
      春节: '02-05 02-12',
      清明节: '04-04 04-06',
      劳动节: '05-01 05-05',
      端午节: '06-09',
      中秋节: '09-15',
      国庆节: '10-01 10-07',
    },
    workdays: '02-13 02-28 04-25 09-26 10-10',
  },
};

function getLocalHolidays(year: number): Record<Day, string> {
  const holidays: Record<Day, string> = {};
  for (const [name, range] of Object.entries(TABLES[year]?.holidays ?? {})) {
    const [first, last = first] = range.split(' ').map((day) => `${year}-${day}`) as [Day, Day?];
    for (let day = first; day <= last; day = shiftDay(day, 1)) holidays[day] = name;
  }
  return holidays;
}

function getLocalWorkdays(year: number): Record<Day, string> {
  const days = TABLES[year]?.workdays.split(' ') ?? [];
  return Object.fromEntries(days.map((day) => [`${year}-${day}`, WORKDAY]));
}

/** What is known of a year without the network. */
export const getHolidays = (year: number): HolidaySet => ({
  holidays: getLocalHolidays(year),
  workdays: getLocalWorkdays(year),
});

/** Of a year that was stored within the last seven days. */
export function freshHolidays(cache: HolidayCache | undefined, year: number, now: number): HolidaySet | null {
  const stored = cache?.years?.[year];
  return isRecord(stored) && now - (cache?.syncedAt ?? 0) <= CACHE_TTL ? stored : null;
}

/** Reads a year of the holiday service. Throws what it says when it refuses; null for a year that it doesn't know yet. */
export function readHolidays(year: number, answer: unknown): HolidaySet | null {
  const { code, msg, holiday, data } = recordOf(answer);
  if (code !== 0) throw new Error(typeof msg === 'string' && msg ? msg : 'API error');
  const set: HolidaySet = { holidays: {}, workdays: {} };
  for (const [key, value] of Object.entries(recordOf(holiday ?? data))) {
    const { holiday: isHoliday, name, wage } = recordOf(value);
    if (!/^\d\d-\d\d$/.test(key)) continue;
    if (isHoliday === true) set.holidays[`${year}-${key}`] = typeof name === 'string' && name ? name : '节假日';
    else if (isHoliday === false && Number(wage) > 1) set.workdays[`${year}-${key}`] = WORKDAY;
  }
  return Object.keys(set.holidays).length + Object.keys(set.workdays).length > 0 ? set : null;
}

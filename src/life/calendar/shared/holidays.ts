import { DAY_MS } from '../../../base/data/shared/dates';
import { shiftDay } from '../../../base/data/shared/days';
import { recordOf } from '../../../base/data/shared/objects';
import type { Day, HolidayCache, HolidaySet } from '../../../shell/store/shared/records';

/** How long a stored year is used, in ms since the last of any year was stored. */
const CACHE_TTL = 7 * DAY_MS;
const WORKDAY = '班';

type YearTable = { holidays: Readonly<Record<string, string>>; workdays: string };

/** By the official notices: first and last day of each holiday. */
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
  2027: {
    holidays: {
      元旦: '01-01 01-03',
      春节: '02-05 02-13',
      清明节: '04-03 04-05',
      劳动节: '05-01 05-05',
      端午节: '06-09',
      中秋节: '09-15',
      国庆节: '10-01 10-07',
    },
    workdays: '01-31 02-14 05-08 09-26 10-09',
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

/**
 * A stored year lies over the built-in one, day by day: phones and earlier versions stored no make-up days, and the
 * service may know a part of a year only.
 */
export function holidaysOfYear(cache: HolidayCache | undefined, year: number): HolidaySet {
  const stored = recordOf(cache?.years?.[year]);
  const holidays = recordOf(stored.holidays) as HolidaySet['holidays'];
  const workdays = recordOf(stored.workdays) as HolidaySet['workdays'];
  const unsaid = (days: Record<Day, string>): Record<Day, string> =>
    Object.fromEntries(Object.entries(days).filter(([day]) => !(day in holidays || day in workdays)));
  const builtIn = getHolidays(year);
  return {
    holidays: { ...unsaid(builtIn.holidays), ...holidays },
    workdays: { ...unsaid(builtIn.workdays), ...workdays },
  };
}

/**
 * Whether a year needn't be asked for: stored whole within the last seven days. Each year has make-up days, and phones
 * store none.
 */
export function isHolidayCacheFresh(cache: HolidayCache | undefined, year: number, now: number): boolean {
  const { workdays, syncedAt = cache?.syncedAt } = recordOf(cache?.years?.[year]);
  return Object.keys(recordOf(workdays)).length > 0 && Math.abs(now - (Number(syncedAt) || 0)) <= CACHE_TTL;
}

/** Reads a year of the holiday service. Throws what it says when it refuses; null for a year that it doesn't know yet. */
export function readHolidays(year: number, answer: unknown): HolidaySet | null {
  const { code, msg, holiday, data } = recordOf(answer);
  if (code !== 0) throw new Error(typeof msg === 'string' && msg ? msg : 'API error');
  const set: HolidaySet = { holidays: {}, workdays: {} };
  for (const [key, value] of Object.entries(recordOf(holiday ?? data))) {
    const { holiday: isHoliday, name } = recordOf(value);
    if (!/^\d\d-\d\d$/.test(key)) continue;
    if (isHoliday === true) set.holidays[`${year}-${key}`] = typeof name === 'string' && name ? name : '节假日';
    // Make-up days are the only working days that the service names.
    else if (isHoliday === false) set.workdays[`${year}-${key}`] = WORKDAY;
  }
  return Object.keys(set.holidays).length + Object.keys(set.workdays).length > 0 ? set : null;
}

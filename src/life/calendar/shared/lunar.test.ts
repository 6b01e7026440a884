/*
 * Checks the lunar conversion in two ways: a walk through the month lengths must meet solarToLunar
 * day by day, and fixed dates tie the result to known labels and day pillars. Some tests set the
 * process time zone first, since code that counted local midnights would go wrong in zones that
 * skip one.
 */
import { afterEach, expect, test } from 'vitest';
import { daysOfMonth, partsOf, weekOf } from '../../../base/data/shared/days';
import {
  formatLunarDay,
  getDayGanZhi,
  getLunarLeapDays,
  getLunarLeapMonth,
  getLunarMonthDays,
  type LunarDate,
  solarToLunar,
} from './lunar';

const zone = process.env.TZ;
afterEach(() => {
  process.env.TZ = zone;
});

/** All lunar dates from 1900-01-31 to 2101-01-28, one after the other. */
function* lunarDates(): Generator<LunarDate> {
  for (let year = 1900; year <= 2100; year++) {
    for (let month = 1; month <= 12; month++) {
      for (let day = 1; day <= getLunarMonthDays(year, month); day++) yield { year, month, day, leap: false };
      // A leap month comes after the ordinary month of its number: 2025 yields month 6 with leap
      // false, then month 6 again with leap true.
      if (getLunarLeapMonth(year) !== month) continue;
      for (let day = 1; day <= getLunarLeapDays(year); day++) yield { year, month, day, leap: true };
    }
  }
}

test.each(['Asia/Shanghai', 'America/New_York', 'America/Santiago', 'Pacific/Apia'])(
  'every day of 201 years has its lunar date in %s',
  (name) => {
    process.env.TZ = name;
    const expected = lunarDates();
    // Holds the first day that differs, so that a failure names it; the remaining days are then
    // skipped.
    let wrong = '';
    for (let year = 1900; year <= 2101; year++)
      for (let month = 1; month <= 12; month++)
        for (const day of daysOfMonth(`${year}-${String(month).padStart(2, '0')}`)) {
          // Days outside the table have no partner in the generator. Skipping them before next()
          // keeps both sequences in step.
          if (day < '1900-01-31' || day > '2101-01-28' || wrong) continue;
          const lunar = solarToLunar(...partsOf(day));
          // The strings match only while both sides write their keys in the same order: year,
          // month, day, leap.
          if (JSON.stringify(lunar) !== JSON.stringify(expected.next().value)) wrong = day;
        }
    expect(wrong).toBe('');
    // The generator must be used up as well, or surplus days at the end of the table would go
    // unnoticed.
    expect(expected.next().done).toBe(true);
  },
);

test.each([
  ['1899-12-31', '癸酉'],
  ['1900-01-01', '甲戌'],
  ['1949-10-01', '甲子'],
  ['2000-01-01', '戊午'],
  ['2026-02-17', '壬戌'],
])('%s is a %s day', (day, pillar) => {
  // 1899-12-31 is day -1, which needs the modulo that never goes negative: stem 9 is 癸, branch (10
  // - 1) is 9, 酉.
  const { gan, zhi } = getDayGanZhi(...partsOf(day));
  expect(gan + zhi).toBe(pillar);
});

test.each<[string, string, Partial<LunarDate>]>([
  ['1900-01-01', '春节', { year: 1900, month: 1 }],
  ['2023-03-22', '初一', { month: 2, leap: true }],
  ['2025-07-24', '三十', { month: 6, leap: false }],
  ['2025-07-25', '初一', { month: 6, leap: true }],
  ['2025-08-22', '廿九', { month: 6, leap: true }],
  ['2025-08-23', '初一', { month: 7, leap: false }],
  ['2026-02-16', '廿九', { year: 2025, month: 12 }],
  ['2026-02-17', '春节', { year: 2026 }],
  ['2026-02-26', '初十', {}],
  ['2026-02-27', '十一', {}],
  ['2026-03-08', '二十', {}],
  ['2026-09-25', '中秋', {}],
  ['2027-02-06', '春节', { year: 2027 }],
  ['2028-06-27', '端午', { month: 5, leap: true }],
  ['2033-12-22', '初一', { month: 11, leap: true }],
  ['2101-01-28', '廿九', { year: 2100, month: 12 }],
  ['2150-01-01', '廿九', { year: 2100, month: 12 }],
])('%s is labelled %s', (day, label, date) => {
  // The first and last rows lie outside the table and get its nearest day. 2028-06-27 is in a leap
  // month and still gets its festival, as the label looks at month and day alone.
  const lunar = solarToLunar(...partsOf(day));
  expect(formatLunarDay(lunar)).toBe(label);
  expect(lunar).toMatchObject(date);
});

test('a week keeps the day that its time zone has left out', () => {
  // Samoa had no 30 December 2011 on its local calendar.
  process.env.TZ = 'Pacific/Apia';
  expect(weekOf('2011-12-31').slice(-2)).toEqual(['2011-12-30', '2011-12-31']);
});

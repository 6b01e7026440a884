/*
 * Checks the date helpers against a fixed local moment, a list of good and bad day texts, and day
 * arithmetic across month, year and clock changes. The first table's results are computed while it
 * is built, so its test only compares them.
 */
import { expect, test, vi } from 'vitest';
import * as dates from './dates';

/**
 * Built from local parts, with month 0 for January, so the expected texts hold in whatever zone
 * the tests run.
 */
const morning = new Date(2026, 0, 4, 7, 5, 9);

test.each([
  // Seven in the morning here is still yesterday in UTC.
  [dates.localDateStr(morning), '2026-01-04'],
  [dates.tsToLocalDate(morning.getTime()), '2026-01-04'],
  [dates.localTimeStr(morning), '07:05'],
  [dates.localStamp(morning), '2026-01-04 07:05:09'],
  [dates.fileStamp(morning), '20260104-070509'],
  [dates.weekdayOf(morning), '周日'],
  [dates.weekdayOf(new Date(2026, 0, 10)), '周六'],
  [dates.monthDay(new Date(2026, 11, 31)), '12月31日'],
])('%s', (written, expected) => {
  expect(written).toBe(expected);
});

test.each([
  ['2024-02-29', true],
  ['2026-12-31', true],
  ['2026-02-29', false],
  ['2026-13-01', false],
  ['2026-00-10', false],
  ['2026-1-4', false],
  ['2026-01-04T00:00', false],
  [20260104, false],
  [null, false],
])('%s is a day: %s', (text, expected) => {
  expect(dates.isDay(text)).toBe(expected);
  // A time without "Z" is read as local, so a real day must parse to local midnight; a refused one
  // gives null, whose optional call yields undefined.
  expect(dates.parseDay(text)?.getTime()).toBe(expected ? new Date(`${text}T00:00`).getTime() : undefined);
});

test.each([
  ['2026-02-28', 1, '2026-03-01'],
  ['2026-01-01', -1, '2025-12-31'],
  ['2024-02-28', 366, '2025-02-28'],
  // China's clocks were put forward on 4 May 1986: that day had 23 hours.
  ['1986-05-03', 2, '1986-05-05'],
])('%s and %s days are %s', (from, count, to) => {
  vi.stubEnv('TZ', 'Asia/Shanghai');
  expect(dates.localDateStr(dates.addDays(dates.parseDay(from)!, count))).toBe(to);
  expect(dates.daysBetween(from, to)).toBe(count);
});

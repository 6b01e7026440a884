import { afterEach, expect, test } from 'vitest';
import { cronError, nextCronTime, parseCron } from './cron-rules';

const zone = process.env.TZ;
afterEach(() => {
  process.env.TZ = zone;
});

const next = (expression: string, from: string) => nextCronTime(parseCron(expression), new Date(from));

test.each([
  ['0 9 * * *', '2026-03-05T08:59:59', '2026-03-05T09:00'],
  ['0 9 * * *', '2026-03-05T09:00:00', '2026-03-06T09:00'],
  ['* * * * *', '2026-12-31T23:59:30', '2027-01-01T00:00'],
  ['*/15,7 * * * *', '2026-03-05T09:01', '2026-03-05T09:07'],
  [' 0  0 29 2 * ', '2096-03-01T00:00', null], // 2100 is no leap year
  ['0 0 29 2 *', '2026-03-01T00:00', '2028-02-29T00:00'],
  ['0 0 31 2 *', '2026-03-01T00:00', null],
  ['0 9 13 * 5', '2026-03-14T00:00', '2026-11-13T09:00'], // both days must match
  ['30 8 * * 1-5', '2026-03-06T08:30', '2026-03-09T08:30'],
  ['30 8 * jan-Mar,12 FRI-sun', '2026-03-08T12:00', '2026-03-13T08:30'],
  ['0 22-2/2 * * *', '2026-03-05T22:00', '2026-03-06T00:00'],
  ['5/20 * * * *', '2026-03-05T09:30', '2026-03-05T09:45'],
  ['*/90 */5x * * *', '2026-03-05T20:30', '2026-03-06T00:00'], // only stored ones are like this
])('%s after %s comes at %s', (expression, from, expected) => {
  expect(next(expression, from)).toEqual(expected && new Date(expected));
});

test.each([
  ['daily, in the hour that comes twice', '30 1 * * *', '2026-11-01T04:00Z', ['11-01T05:30', '11-02T06:30']],
  ['daily, in the hour that is skipped', '30 2 * * *', '2026-03-07T08:00Z', ['03-09T06:30', '03-10T06:30']],
  ['hourly, in both', '30 * * * *', '2026-11-01T05:00Z', ['11-01T05:30', '11-01T06:30', '11-01T07:30']],
])('summer time in New York: %s', (_, expression, from, expected) => {
  process.env.TZ = 'America/New_York';
  let time = new Date(from);
  for (const each of expected) {
    time = nextCronTime(parseCron(expression), time)!;
    expect(time.toISOString()).toContain(each);
  }
});

test.each([
  ['*/0 * * * *', '步长非法：*/0'],
  ['*/90 * * * *', '步长非法：*/90（期望 1-60）'],
  ['0 */5x * * *', '步长非法：*/5x（期望 1-24）'],
  ['1-5-7 * * * *', '不支持的表达式：1-5-7'],
  ['0 9 * * monday', '不支持的表达式：monday'],
  ['0 9 * * 5-7', '数值越界：5-7（期望 0-6）'],
  ['0 0 30 2 *', '没有这样的日期：0 0 30 2 *'],
  ['0 0 31 2,4,6 *', '没有这样的日期：0 0 31 2,4,6 *'],
  ['0 0 31 2,3 *', ''],
  ['60 * * * *', '数值越界：60（期望 0-59）'],
  ['* * * * 7', '数值越界：7（期望 0-6）'],
  ['0 9 * *', 'cron 表达式必须是 5 段，当前 4 段：0 9 * *'],
  [', * * * *', '字段为空集：,'],
  [5, 'cron 表达式必须是字符串'],
  ['1,,2 05 */10 * *', ''],
])('%s: %s', (expression, error) => {
  expect(cronError(expression)).toBe(error);
});

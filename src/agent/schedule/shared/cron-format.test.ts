/*
 * Checks that schedules survive the way into a stored plan and back, and that their descriptions
 * fit. The first table goes both ways, the second reads plans that compileSchedule wouldn't write
 * in that form, and the last lists what is refused, with the exact message.
 */
import { expect, test } from 'vitest';
import type { CronJob } from '../../../shell/store/shared/records';
import { compileSchedule, describeJob, type FriendlySchedule, parseSpecToSchedule } from './cron-format';

/**
 * Months count from 0, so 2 is March. Built in local time, as compileSchedule reads its date and
 * time, so the row holds in any time zone.
 */
const moment = String(new Date(2024, 2, 8, 9, 5).getTime());

// Rows must be in the form that reading gives back. 90 minutes stay minutes, but a row with '60'
// and unit '1' would return as '1' and unit '60' and fail.
test.each<[FriendlySchedule, CronJob['type'], string, string]>([
  [{ mode: 'daily', time: '08:30' }, 'cron', '30 8 * * *', '每天 08:30'],
  [{ mode: 'weekly', time: '10:00', weekdays: ['0'] }, 'cron', '0 10 * * 0', '每周日 10:00'],
  [{ mode: 'weekly', time: '09:05', weekdays: ['1', '3', '5'] }, 'cron', '5 9 * * 1,3,5', '每周一、三、五 09:05'],
  [{ mode: 'monthly', time: '08:00', monthDays: ['1', '15'] }, 'cron', '0 8 1,15 * *', '每月 1、15 日 08:00'],
  [{ mode: 'yearly', time: '00:00', month: '2', day: '29' }, 'cron', '0 0 29 2 *', '每年 2 月 29 日 00:00'],
  [{ mode: 'interval', intervalNum: '2', intervalUnit: '60' }, 'every', '120', '每 2 小时'],
  [{ mode: 'interval', intervalNum: '90', intervalUnit: '1' }, 'every', '90', '每 90 分钟'],
  [{ mode: 'interval', intervalNum: '720', intervalUnit: '60' }, 'every', '43200', '每 720 小时'],
  [{ mode: 'once', date: '2024-03-08', time: '09:05' }, 'at', moment, '单次 2024年3月8日 09:05'],
  [{ mode: 'raw', rawSpec: '0 9,18 * * *' }, 'cron', '0 9,18 * * *', 'cron 0 9,18 * * *'],
  [{ mode: 'raw', rawSpec: '0 9 1 3,9 *' }, 'cron', '0 9 1 3,9 *', '每年 3、9 月 1 日 09:00'],
])('%o is stored and comes back', (schedule, type, spec, text) => {
  expect(compileSchedule(schedule)).toEqual({ ok: true, type, spec });
  expect(parseSpecToSchedule({ type, spec })).toEqual(schedule);
  expect(describeJob({ type, spec })).toBe(text);
});

test.each<[CronJob['type'], string, FriendlySchedule, string]>([
  ['cron', '*/15 * * * *', { mode: 'interval', intervalNum: '15', intervalUnit: '1' }, 'cron */15 * * * *'],
  ['cron', '0 */3 * * *', { mode: 'interval', intervalNum: '3', intervalUnit: '60' }, '每 3 小时'],
  [
    'cron',
    '30 8 * * mon-fri',
    { mode: 'weekly', time: '08:30', weekdays: ['1', '2', '3', '4', '5'] },
    '每周一、二、三、四、五 08:30',
  ],
  ['cron', '0 9 1 * 1', { mode: 'raw', rawSpec: '0 9 1 * 1' }, 'cron 0 9 1 * 1'],
  ['cron', '0 9', { mode: 'raw', rawSpec: '0 9' }, 'cron 0 9'],
  ['at', '0', { mode: 'raw', rawSpec: '' }, '单次 1970年1月1日 08:00'],
  ['every', 'x', { mode: 'raw', rawSpec: '' }, '按间隔触发'],
])('%s %s from elsewhere', (type, spec, schedule, text) => {
  expect([parseSpecToSchedule({ type, spec }), describeJob({ type, spec })]).toEqual([schedule, text]);
});

test('an expression may hold the signs of a Chinese input method', () => {
  // NFKC turns the full-width commas and the "５" into plain ones before the form is checked.
  expect(compileSchedule({ mode: 'raw', rawSpec: '30 9 * * 1，3，５' })).toMatchObject({ spec: '30 9 * * 1,3,5' });
});

// The limits are tried from just outside: 744 hours are 44640 minutes, while the 43200 of the
// first table pass. "0 9 31 4 *" has the right form and fails for its date.
test.each<[FriendlySchedule, string]>([
  [{ mode: 'daily', time: '24:00' }, '请选择有效的时间'],
  [{ mode: 'weekly', time: '09:00', weekdays: [] }, '请至少选择一个星期'],
  [{ mode: 'monthly', time: '09:00' }, '请至少选择一个日期'],
  [{ mode: 'yearly', time: '09:00', month: '13', day: '1' }, '请选择有效月份'],
  [{ mode: 'yearly', time: '09:00', month: '4', day: '31' }, '该月份没有这个日期'],
  [{ mode: 'interval', intervalNum: '0' }, '间隔数值必须是正整数'],
  [{ mode: 'interval', intervalNum: '744', intervalUnit: '60' }, '间隔不能超过 30 天'],
  [{ mode: 'once', time: '09:00' }, '请填写日期和时间'],
  [{ mode: 'raw', rawSpec: '0 9 31 4 *' }, 'cron 表达式非法：没有这样的日期：0 9 31 4 *'],
  [
    { mode: 'raw', rawSpec: '每天九点' },
    'cron 表达式格式无效（应为空格分隔的 5 段：分 时 日 月 周，支持数字、*、逗号、/）',
  ],
])('%o is refused: %s', (schedule, error) => {
  expect(compileSchedule(schedule)).toEqual({ ok: false, error });
});

/*
 * Checks which tasks come due between two moments. One fixed list is run through windows that
 * cover a single minute, a night's sleep and a change of day.
 */
import { expect, test } from 'vitest';
import type { TaskRecord } from '../../../shell/store/shared/records';
import { tasksComeDue } from './due-tasks';

/**
 * Without a zone the text is read as local time, which is also what the tested code compares.
 */
const at = (day: number, time: string): number => Date.parse(`2026-12-${day}T${time}`);
const task = (text: string, time: string | null, dueDate = '2026-12-10') =>
  ({ text, time, dueDate, completed: false }) as TaskRecord;
const TASKS: TaskRecord[] = [
  task('报名', '20:00'),
  task('交房租', null),
  task('早起', '07:00'),
  task('明天的', '07:00', '2026-12-11'),
  { ...task('做完的', '20:00'), completed: true },
  { ...task('吃药', '21:00', '2026-12-01'), repeat: { type: 'daily', interval: 1 } },
  { ...task('倒垃圾', '21:00', '2026-12-03'), repeat: { type: 'weekly', interval: 1 } },
  { ...task('背单词', null), dueDate: null, repeat: { type: 'daily', interval: 1 }, createdAt: at(11, '08:00:00') },
  { ...task('过期的', '21:00', '2026-12-03') },
];

// The window leaves out the minute of `since` and includes that of `now`: 20:00 is told from 19:59
// to 20:00, but not again from 20:00 to 20:01. After a change of day it starts at midnight, so
// yesterday's missed tasks aren't told. The weekly round of the 3rd falls on the 10th and not on
// the 11th.
test.each([
  ['a minute before', at(10, '19:58:10'), at(10, '19:59:59'), []],
  ['its minute', at(10, '19:59:59'), at(10, '20:00:00'), ['报名']],
  ['the minute after', at(10, '20:00:00'), at(10, '20:01:00'), []],
  ['a round, though earlier ones are open', at(10, '20:59:00'), at(10, '21:00:00'), ['吃药', '倒垃圾']],
  ['the next evening', at(11, '20:59:00'), at(11, '21:00:00'), ['吃药']],
  ['what repeats and has no day of its own', at(11, '08:59:00'), at(11, '09:00:00'), ['背单词']],
  ['nine in the morning', at(10, '08:59:00'), at(10, '09:00:00'), ['交房租']],
  ['waking from a night’s sleep', at(9, '23:00:00'), at(10, '10:00:00'), ['早起', '交房租']],
  ['waking on the next day', at(10, '12:00:00'), at(11, '06:00:00'), []],
])('%s', (_name, since, now, texts) => {
  expect(tasksComeDue(TASKS, since, now).map(({ text }) => text)).toEqual(texts);
});

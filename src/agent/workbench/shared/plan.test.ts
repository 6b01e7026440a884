/*
 * Checks the progress line, how a plan is read from a call's arguments, and which items are taken
 * over into the user's list.
 */
import { expect, test } from 'vitest';
import type { TaskRecord } from '../../../shell/store/shared/records';
import { planOf, planProgress } from './plan';
import { planTransfer } from './plan-to-memo';

const item = (status: string) => ({ content: status, status });

test('the head of a plan counts', () => {
  // An unknown status counts towards the total only.
  expect(planProgress([item('completed'), item('in_progress'), item('odd')])).toBe('1/3 · 1 项进行中');
  expect(planProgress([item('completed')])).toBe('全部完成 1/1');
});

test('what holds no items is no plan', () => {
  expect(planOf('todo_write', { todos: ['写测试', '提交'] })).toBeNull();
  expect(planOf('todo_write', '{"todos":[{"content":"写测试","status":"pending"}]}')).toHaveLength(1);
});

test('an item is written once, and the user’s own task of that text is another one', () => {
  const tasks = [
    { text: '甲', source: 'agent-plan' },
    { text: '乙', source: null },
  ] as TaskRecord[];
  // "甲" matches once trimmed; the first "乙" is added because the existing one has another source,
  // the second is already in `add`.
  expect(planTransfer(tasks, [' 甲 ', '乙', '乙', '', null])).toEqual({ add: ['乙'], skip: ['甲', '乙'] });
});

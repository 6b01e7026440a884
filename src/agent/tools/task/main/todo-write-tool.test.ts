/*
 * Checks what the plan tool answers: the counts, the trimmed items and the warning for an accepted
 * list, and the reason for a refused one. `item` builds a valid entry that each case changes in
 * one place.
 */
import { expect, test } from 'vitest';
import { toolContext } from '../../../../../testing/agent-run';
import { TodoWriteTool } from './todo-write-tool';

const item = (status: string, more: object = {}) => ({
  content: ' 读日志 ',
  activeForm: '正在读日志',
  status,
  ...more,
});
const write = (todos: unknown[]) => new TodoWriteTool().call({ todos }, toolContext());

test('a plan is counted; two steps at once are worth a word', async () => {
  // The extra `id` must be gone from the answer, and the blanks around `content` too. One of three
  // is completed, hence 1/3; the two in progress bring the warning but no failure.
  const { message, data } = await write([item('completed', { id: 1 }), item('in_progress'), item('in_progress')]);
  expect(message).toMatch(/^任务计划已更新：1\/3 项完成（注意：当前有 2 项任务同时/);
  expect(data).toMatchObject({ total: 3, completed: 1, inProgress: 2, warning: expect.stringContaining('2 项') });
  expect((data as { todos: object[] }).todos[0]).toEqual({ ...item('completed'), content: '读日志' });
});

test.each<[unknown[], string]>([
  [[], '不能为空'],
  [Array(51).fill(item('pending')), '51 项，上限 50 项'],
  [[item('pending'), null], 'todos 第 2 项必须是对象'],
  [[item('pending', { content: ' ' })], 'todos 第 1 项缺少 content'],
  [[item('pending', { activeForm: 1 })], 'todos 第 1 项缺少 activeForm'],
  [[item('done')], 'status 必须是 [pending, in_progress, completed] 之一，收到 "done"'],
])('a list that the card could not show is refused', async (todos, words) => {
  expect(await write(todos)).toMatchObject({ success: false, error: expect.stringContaining(words) });
});

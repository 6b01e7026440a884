/*
 * Tests what the four cards of the day say, mostly at the edges where one comment gives way to the
 * next. The helpers make records with only the fields that a card reads, and TODAY is passed in,
 * so the real clock plays no part.
 */
import { expect, test } from 'vitest';
import type { DiaryRecord, TaskRecord, TransactionRecord } from '../../../shell/store/shared/records';
import { diaryCard, financeCard, studyCard, tasksCard } from './overview';

const TODAY = '2026-03-02';
const task = (dueDate: string | null, completed = false) => ({ dueDate, completed }) as TaskRecord;
const diary = (id: string, date = TODAY) => ({ id, date }) as DiaryRecord;
const bill = (type: 'income' | 'expense', amount: number, date = TODAY) =>
  ({ type, amount, date }) as TransactionRecord;

// The completed one is late as well but counts nowhere. Three open tasks are the most that still
// get the light comment; the fourth tips it.
test('tasks: all open ones count, and only those with a day behind them are overdue', () => {
  const late = '2026-03-01';
  expect(tasksCard([task(late), task(late), task(late), task(late, true)], TODAY)).toEqual({
    value: 3,
    hint: '已过期 3 项',
    comment: '任务不多，轻松搞定 💪',
  });
  expect(tasksCard(Array(4).fill(task(null)), TODAY)).toEqual({
    value: 4,
    hint: '',
    comment: '任务有点多，记得合理安排时间哦',
  });
});

// The call has a time and comes first, though it stands last in the list. The dots tell that more
// is due than the one named.
test('tasks: what is due today is told before what is overdue, the earliest first', () => {
  const rent = { ...task(TODAY), text: '交房租' };
  const call = { ...task(TODAY), text: '打电话', time: '09:00' };
  expect(tasksCard([rent], TODAY).hint).toBe('今日截止 1 项：交房租');
  expect(tasksCard([task('2026-03-01'), rent, call], TODAY)).toMatchObject({
    hint: '今日截止 2 项：打电话…',
    comment: '另有 1 项已过期，一件一件来',
  });
});

// Praise needs a task done today and nothing open but later days. An open task without a date, due
// today or overdue prevents it.
test('tasks: a day is praised for what was done on it', () => {
  const done = (day: number) => ({ ...task(null, true), completedAt: new Date(2026, 2, day, 9).getTime() });
  expect(tasksCard([done(1)], TODAY).comment).toBe('今天清闲啦，好好享受吧 ✨');
  const tomorrow = task('2026-03-03');
  expect(tasksCard([done(1), done(2), tomorrow], TODAY).comment).toBe('今天的任务都做完了，好好歇一歇吧 ✨');
  for (const open of [task(null), task(TODAY), task('2026-03-01')])
    expect(tasksCard([done(2), tomorrow, open], TODAY).comment).toBe('任务不多，轻松搞定 💪');
});

// One is the pet's, known by its id, and the other is from yesterday, so none is left for today.
test("diaries: the pet's never count", () => {
  expect(diaryCard([diary('petdiary_1'), diary('diary_1', '2026-03-01')], TODAY)).toMatchObject({
    value: 0,
    hint: '还没有今日日记',
  });
});

// 50 and 200 still belong to the milder comment, and a cent more tips it. Yesterday's 9 isn't in
// today's amount; it only adds to the month, which stays under 250 in all cases.
test.each([
  [[], 0, '暂无记账', '花了什么，随手记一笔就好'],
  [[bill('expense', 30), bill('income', 100)], 30, '收入 ¥100.00', '有收入进账，日子越过越好 🎉'],
  [[bill('expense', 50), bill('expense', 9, '2026-03-01')], 50, '收入 ¥0.00', '今天花费不多，继续保持'],
  [[bill('expense', 200)], 200, '收入 ¥0.00', '合理消费，生活需要仪式感'],
  [[bill('expense', 200.01)], 200.01, '收入 ¥0.00', '今天花费有点多，记得做好预算哦'],
])('money: %j', (bills, value, hint, comment) => {
  expect(financeCard(bills, { '2026-03': 250 }, TODAY)).toEqual({ value, hint, comment });
});

// 240 and 30 make 270, which is 20 over the budget of 250, and that silences the income of 100.
test('money: a broken budget is told before an income', () => {
  const bills = [bill('expense', 240, '2026-03-01'), bill('expense', 30), bill('income', 100)];
  expect(financeCard(bills, { '2026-03': 250 }, TODAY).comment).toBe('这个月超支了 ¥20.00，后面省着点花');
  // Spending exactly the budget of 270 doesn't break it, and February's 10 has no say in March.
  for (const budgets of [undefined, { '2026-03': 270, '2026-02': 10 }])
    expect(financeCard(bills, budgets, TODAY).comment).toBe('有收入进账，日子越过越好 🎉');
});

// 0 and 5 of 10 average to 25%. 999 of 1000 rounds to 100% and is still in progress; a goal with a
// total of 0 counts as 0% and as unfinished.
test.each([
  [[], 0, '还没有学习目标', '还没有学习目标，要不要定一个小目标？'],
  [
    [
      [0, 10],
      [5, 10],
    ],
    2,
    '平均完成度 25%',
    '刚起步，每一步都是进步 💪',
  ],
  [[[10, 10]], 0, '全部达成 🎉', '全部达成！你真的很棒 🎉'],
  [[[999, 1000]], 1, '平均完成度 100%', '继续加油，你会越来越棒 ✨'],
  [[[3, 0]], 1, '平均完成度 0%', '刚起步，每一步都是进步 💪'],
] as [number[][], number, string, string][])('goals: %j', (pairs, value, hint, comment) => {
  const goals = pairs.map(([completed, total]) => ({ completed: completed!, total: total! }));
  expect(studyCard(goals)).toEqual({ value, hint, comment });
});

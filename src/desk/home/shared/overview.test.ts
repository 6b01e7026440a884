import { expect, test } from 'vitest';
import type { DiaryRecord, TaskRecord, TransactionRecord } from '../../../shell/store/shared/records';
import { begunGoals, diaryCard, financeCard, studyCard, tasksCard } from './overview';

const TODAY = '2026-03-02';
const task = (dueDate: string | null, completed = false) => ({ dueDate, completed }) as TaskRecord;
const diary = (id: string, date = TODAY) => ({ id, date }) as DiaryRecord;
const bill = (type: 'income' | 'expense', amount: number, date = TODAY) =>
  ({ type, amount, date }) as TransactionRecord;

test('tasks: all open ones count, and only those with a day behind them are overdue', () => {
  const late = '2026-03-01';
  expect(tasksCard([task(late), task(late), task(late), task(late, true)], TODAY)).toEqual({
    value: 3,
    hint: '已过期 3 项',
    comment: '任务不多，轻松搞定 💪',
  });
  expect(tasksCard([task(TODAY), task(null), task(null), task(null)], TODAY)).toEqual({
    value: 4,
    hint: '',
    comment: '任务有点多，记得合理安排时间哦',
  });
});

test("diaries: the pet's never count", () => {
  expect(diaryCard([diary('petdiary_1'), diary('diary_1', '2026-03-01')], TODAY)).toMatchObject({
    value: 0,
    hint: '还没有今日日记',
  });
});

test.each([
  [[], 0, '暂无记账', '今天理性消费，为你点赞 👍'],
  [[bill('expense', 30), bill('income', 100)], 30, '收入 ¥100.00', '有收入进账，日子越过越好 🎉'],
  [[bill('expense', 50), bill('expense', 9, '2026-03-01')], 50, '收入 ¥0.00', '今天花费不多，继续保持'],
  [[bill('expense', 200)], 200, '收入 ¥0.00', '合理消费，生活需要仪式感'],
  [[bill('expense', 200.01)], 200.01, '收入 ¥0.00', '今天花费有点多，记得做好预算哦'],
])('money: %j', (bills, value, hint, comment) => {
  expect(financeCard(bills, TODAY)).toEqual({ value, hint, comment });
});

test.each([
  [[], 0, '还没有学习目标', '还没有学习目标，要不要定一个小目标？', 0],
  [
    [
      [0, 10],
      [5, 10],
    ],
    2,
    '平均完成度 25%',
    '刚起步，每一步都是进步 💪',
    1,
  ],
  [[[10, 10]], 0, '全部达成 🎉', '全部达成！你真的很棒 🎉', 1],
  [[[999, 1000]], 1, '平均完成度 100%', '继续加油，你会越来越棒 ✨', 1],
  [[[3, 0]], 1, '平均完成度 0%', '刚起步，每一步都是进步 💪', 0],
] as [number[][], number, string, string, number][])('goals: %j', (pairs, value, hint, comment, begun) => {
  const goals = pairs.map(([completed, total]) => ({ completed: completed!, total: total! }));
  expect(studyCard(goals)).toEqual({ value, hint, comment });
  expect(begunGoals(goals)).toBe(begun);
});

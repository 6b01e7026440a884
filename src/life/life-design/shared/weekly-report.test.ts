import { expect, test } from 'vitest';
import { UserRecords } from '../../../chat/context/shared/user-records';
import type { DataArea } from '../../../shell/store/shared/records';
import { getWeekRange, weeklyReportRequest } from './weekly-report';

const ALL: DataArea[] = ['finance', 'diary', 'tasks', 'stickynotes'];
const monday = new Date(2025, 2, 3).getTime();
const sunday = new Date(2025, 2, 9, 22);
const bill = { type: 'expense', category: '餐饮', amount: 20, date: '2025-03-09' };

const request = (data: Record<string, unknown>, areas = ALL, now = sunday) =>
  weeklyReportRequest(new UserRecords(((key: string) => data[key]) as never, now, areas));

test('a week is told from its Monday to its Sunday', () => {
  expect(getWeekRange(new Date(2025, 2, 10)).start).toEqual(new Date(2025, 2, 10));
  const text = request({
    transactions: [
      bill,
      { ...bill, amount: 5 },
      { ...bill, type: 'income', amount: 100 },
      { ...bill, date: '2025-03-02' },
    ],
    diaries: [
      { id: 'diary_1', date: '2025-02-01', timestamp: monday },
      { id: 'petdiary_1', date: '2025-03-04', timestamp: monday },
    ],
    tasks: [
      { text: '交方案', completed: false, createdAt: monday },
      { text: '买菜', completed: true, createdAt: monday - 1, completedAt: sunday.getTime() },
      { text: '早就做完的', completed: true, createdAt: monday - 2, completedAt: monday - 1 },
      { text: '上周的', completed: false, createdAt: monday - 1 },
    ],
    stickynotes: [{ title: '爬山', createdAt: monday }],
  });
  expect(text?.split('\n\n').slice(1).join('\n')).toBe(`=== 本周数据汇总（3/3 - 3/9）===
【记账】
总收入：¥100.00 | 总支出：¥25.00 | 结余：¥75.00
支出分类：餐饮 ¥25.00，
【备忘录】
日记 1 篇
任务：1 已完成 / 2 待完成
待完成：「交方案」，「上周的」，
【便利贴】
新增 1 张便利贴
- 爬山`);
});

test('tasks alone are no week, and what the model may not read is not there', () => {
  expect(request({ tasks: [{ text: '交方案', completed: false, createdAt: monday }] })).toBeNull();
  expect(request({ transactions: [bill] }, ['tasks'])).toBeNull();
  const notes = { transactions: [bill], stickynotes: [{ title: '爬山', createdAt: monday }] };
  const seen = request(notes, ['stickynotes']);
  expect(seen).not.toMatch(/¥|日记 0 篇|0 已完成/);
  expect(seen).toContain('收支：用户没有让你看');
});

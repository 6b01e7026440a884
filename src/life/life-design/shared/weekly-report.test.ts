/*
 * Checks what goes into the request for a weekly report, and when there is none. Records are
 * served from a plain object by key, through a UserRecords that knows the moment and the areas the
 * model may read. The tests then look at the section titles in the text, or at null for a week
 * without records.
 */
import { expect, test } from 'vitest';
import { UserRecords } from '../../../chat/context/shared/user-records';
import type { DataArea } from '../../../shell/store/shared/records';
import { getWeekRange, weeklyReportRequest } from './weekly-report';

const ALL: DataArea[] = ['finance', 'diary', 'tasks', 'stickynotes'];
/**
 * The week runs from Monday, 3 March 2025, and is looked at on its Sunday evening at 22:00.
 */
const monday = new Date(2025, 2, 3).getTime();
const sunday = new Date(2025, 2, 9, 22);
const bill = { type: 'expense', category: '餐饮', amount: 20, date: '2025-03-09' };
const memory = { content: '外婆出院了', created_at: monday };

const request = (data: Record<string, unknown>, areas = ALL) =>
  weeklyReportRequest(new UserRecords(((key: string) => data[key]) as never, sunday, areas), getWeekRange(sunday));
/**
 * A missing request gives an empty list of titles.
 */
const titles = (text: string | null) => [...(text ?? '').matchAll(/【(.+?)】/g)].map(([, title]) => title);

const COMPARED = '前一周的同样几天，只用来比较';

test('a week is told from its Monday to its Sunday, what matters most first and nothing that is empty', () => {
  // A Monday begins its own week and isn't counted to the one before.
  expect(getWeekRange(new Date(2025, 2, 10)).start).toEqual(new Date(2025, 2, 10));
  // The bill of 2 March lies in the week before and may appear only in the comparison. The old
  // note and memory are one millisecond too early.
  const text = request({
    transactions: [bill, { ...bill, amount: 700, date: '2025-03-02' }],
    diaries: [{ id: 'diary_1', date: '2025-03-04', content: '去看了外婆', timestamp: monday }],
    stickynotes: [
      { title: '爬山', createdAt: monday },
      { title: '旧的', createdAt: monday - 1 },
    ],
    aiMemories: [memory, { content: '上周的事', created_at: monday - 1 }],
  });
  expect(titles(text)).toEqual(['记在心里的事', '日记', '记账', '新写的便利贴', COMPARED]);
  expect(text).toContain('去看了外婆');
  expect(text).not.toMatch(/旧的|上周的事/);
  // Splitting at the title of the comparison shows on which side the 700 is.
  const [week, before] = text!.split(COMPARED);
  expect([week, before]).toEqual([expect.not.stringContaining('700'), expect.stringContaining('支出 ¥700')]);
});

test('any record makes a week, and what the model may not read is not there', () => {
  expect(request({})).toBeNull();
  expect(titles(request({ aiMemories: [memory] }))).toEqual(['记在心里的事']);
  // Both records lie in the week, but only tasks may be read, so nothing is left to tell.
  expect(request({ transactions: [bill], stickynotes: [{ title: '爬山', createdAt: monday }] }, ['tasks'])).toBeNull();
});

test('a weight from before the week makes no week', () => {
  const bodyStats = { heightCm: 170, records: [{ date: '2025-02-20', weight: 60 }] };
  // The exercise area is allowed here, so it is the date of the weight that leaves the week empty,
  // not a missing permission.
  expect(request({ bodyStats }, [...ALL, 'exercise'])).toBeNull();
});

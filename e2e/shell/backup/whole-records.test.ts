/*
 * Carries one full record of each listed kind through an export and an import, and compares what
 * the pages then read with what went in. A first app is started with the records and exports them
 * to a file; a second one, started without them, takes that file in. `Whole` and the `satisfies`
 * at the end of `RECORDS` make the type check ask for optional fields as well, so the comparison
 * also covers fields that a record could do without.
 */
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { StoreKey, StoreValue } from '../../../src/shell/store/shared/keys';
import { startApp } from '../../harness/app';

/** With every field that its type has: one that is new there is asked for here, too. */
type Whole<T> = T extends readonly (infer Element)[]
  ? Whole<Element>[]
  : T extends object
    ? { [Name in keyof T]-?: Whole<T[Name]> }
    : T;

const DAY = '2026-03-03';
/**
 * Without a zone in the string this is eight o'clock local time, so `ISO`, which is in UTC, may
 * bear another day than `DAY`: nine hours ahead of UTC it reads 2026-03-02T23:00:00.000Z.
 */
const TIME = new Date(`${DAY}T08:00:00`).getTime();
const ISO = new Date(TIME).toISOString();
const times = { createdAt: TIME, updatedAt: TIME };

/** One of each kind that a user writes. */
const RECORDS = {
  diaries: [{ id: 'diary_1', date: DAY, content: '晴', timestamp: TIME, updatedAt: TIME, ai: true, pet: true }],
  tasks: [
    {
      ...{ ...times, id: 'task_1', text: '交房租', completed: true, period: 'monthly', dueDate: DAY, time: '08:30' },
      ...{ completedAt: TIME, priority: 'high', repeat: { type: 'monthly', interval: 1, day: 31 } },
      ...{ source: 'agent', series: 'task_0' },
    },
  ],
  stickynotes: [
    { ...times, id: 'sticky_1', title: '电影', content: '小森林', color: 'pink', folderId: 'folder_1', archived: true },
  ],
  stickyFolders: [{ id: 'folder_1', name: '想看', order: 1, createdAt: TIME }],
  mediaCollection: [
    {
      ...{ ...times, id: 'media-1', type: 'book', title: '三体', status: 'done', star: 5, review: '好看' },
      ...{ coverColor: 'sage', doneAt: TIME },
    },
  ],
  transactions: [
    {
      ...{ id: 'txn_1', type: 'expense', category: '餐饮', amount: 9.5, date: DAY, note: '面', timestamp: TIME },
      ...{ updatedAt: TIME, source: 'bill-import', dedupKey: 'a' },
    },
  ],
  customCategories: [{ type: 'expense', name: '养花' }],
  bodyStats: {
    heightCm: 170,
    records: [
      {
        ...{ id: 'bs-1', date: DAY, weight: 60, bodyFat: 22, muscle: 40, waist: 78, note: '早上' },
        ...{ createdAt: ISO, updatedAt: ISO },
      },
    ],
    goals: { startWeight: 62, targetWeight: 58, targetBodyFat: 20, dailyKcal: 1800 },
  },
  studyGoals: [
    {
      ...{ ...times, id: 'goal_1', title: '跑步', total: 10, completed: 2, reached: 1, unit: '公里', category: '运动' },
      ...{ deadline: '2026-04-01', dailyTarget: 1, weeklyTarget: 5, progressLog: [{ from: 0, to: 2, at: TIME }] },
    },
  ],
  knowledgeCards: [
    {
      ...{ ...times, id: 'kcard_1', title: '番茄', points: ['专注'], summary: '工作法', tags: ['效率'] },
      ...{ sourceType: 'article', sourceUrl: 'https://a.example', rawText: '全文', imageDescs: ['钟'] },
      ...{ contentState: 'full', stage: 1, nextReviewAt: TIME, reviewedCount: 2, status: 'active', mastery: 50 },
      ...{ feynmanLog: [{ score: 80, at: TIME }], curiosityHook: '为什么', myLink: '写论文' },
      quizLog: [{ at: TIME, correct: 1.5, total: 2 }],
    },
  ],
  moodRecords: [{ ...times, date: DAY, mood: 'calm' }],
  dailyReflections: [
    {
      ...{ ...times, id: 'reflection_1', date: DAY, reflectionList: [{ type: 'good', text: '早睡' }] },
      qaList: [{ questionId: 'growth_1', category: 'growth', question: '今天怎么样？', answer: '还好' }],
    },
  ],
  pomodoroHistory: [{ id: 'p', minutes: 25, endedAt: TIME }],
} satisfies { [K in StoreKey]?: Whole<StoreValue<K>> };

test('a record of each kind comes back whole from an export, and each of its fields reaches the pages', async () => {
  // The cast only quiets the type of `data`; the shape has been checked by `satisfies` already.
  const first = await startApp({ data: RECORDS as never });
  await first.page.evaluate(() => window.exportData?.());
  await first.told('数据导出成功');
  const folder = join(first.userData, 'downloads');
  // The file need not be there as soon as the message is. Exactly one is asked for, so that index
  // 0 below can mean no other.
  await expect.poll(() => readdirSync(folder)).toHaveLength(1);

  const { page, reload } = await startApp();
  await page.setInputFiles('#import-file-input', join(folder, readdirSync(folder)[0]!));
  // The click is passed as a function, so that `reload` runs it itself; the store is read only
  // after that has come to its end.
  await reload(() => page.click('#confirm-ok'));
  const keys = Object.keys(RECORDS) as (keyof typeof RECORDS)[];
  // `Promise.all` keeps the order of `names`, which is why `found[place]` belongs to `keys[place]`
  // below.
  const found = await page.evaluate((names) => Promise.all(names.map((name) => window.Store!.read(name))), keys);
  expect(Object.fromEntries(keys.map((key, place) => [key, found[place]]))).toEqual(RECORDS);
});

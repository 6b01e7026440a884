/*
 * Makes up years of a user's records and writes them into a fresh temporary folder. One generator
 * steps back from a single moment at a fixed interval and hands each step to a maker, which turns
 * the time and the index into a record. The makers take their variety from remainders of the
 * index, so nothing is random. The folder gets six of the lists through a store opened on it; the
 * knowledge cards stay out of it, and callers who want them ask for them separately.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { openStore } from '../../e2e/harness/store';
import { HOUR_MS, tsToLocalDate } from '../../src/base/data/shared/dates';
import type {
  DiaryRecord,
  GrowthEvent,
  KnowledgeCard,
  StickyNote,
  TaskRecord,
  TransactionRecord,
  TrashEntry,
} from '../../src/shell/store/shared/records';

/**
 * Read once, so that all lists count back from the same moment and a list made twice in one
 * process has the same ids.
 */
const now = Date.now();

/** One record every `hours`, the newest first. */
export function records<T>(count: number, hours: number, make: (ms: number, date: string, index: number) => T): T[] {
  return Array.from({ length: count }, (_, index) => {
    // Index 0 falls on `now`. With 15 hours between them, 5700 diaries reach back 85,485 hours,
    // about 9.75 years.
    const ms = now - index * hours * HOUR_MS;
    return make(ms, tsToLocalDate(ms), index);
  });
}

const diary = (timestamp: number, date: string, index: number): DiaryRecord => {
  // Between 20 and 59 sentences: index 45 gives 20 + 5 = 25.
  const content = `第 ${index} 篇。${'今天也过得很好。'.repeat(20 + (index % 40))}`;
  return { id: `diary_${timestamp}_1`, date, content, timestamp };
};

const diaries = (count: number): DiaryRecord[] => records(count, 15, diary);

const tasks = (count: number): TaskRecord[] =>
  records(count, 1, (createdAt, dueDate, index) => {
    // Odd ones are done, so the newest, index 0, is open and no `completedAt` lies after `now`:
    // index 1 was created an hour before and completed at `now` itself.
    const completed = index % 2 === 1;
    const priority = (['high', 'medium', 'low', null] as const)[index % 4]!;
    const times = { dueDate, time: null, createdAt, completedAt: completed ? createdAt + HOUR_MS : null };
    const text = `任务 ${index}`;
    return { id: `task_${createdAt}_1`, text, completed, period: 'daily', priority, repeat: null, ...times };
  });

const transactions = (count: number): TransactionRecord[] =>
  records(count, 1, (timestamp, date, index) => {
    const category = ['餐饮', '交通', '购物', '娱乐', '其他'][index % 5]!;
    const note = '和同事的午饭';
    return { id: `txn_${timestamp}_1`, type: 'expense', category, amount: 12.5, date, note, timestamp };
  });

/** With as much of their source as a card keeps. */
export const cards = (count: number): KnowledgeCard[] =>
  records(count, 20, (createdAt, _date, index): KnowledgeCard => {
    const text = { title: `第 ${index} 张卡`, points: ['先讲清楚一件事', '再举一个例子'], summary: '讲得出来才算懂' };
    // The raw text is 11 characters, 1091 times: 12,001 characters or 36,003 bytes in UTF-8, so
    // 1000 cards hold some 36 MB.
    const source = {
      sourceType: 'text',
      sourceUrl: '',
      rawText: '人是怎么学会一件事的。'.repeat(1091),
      imageDescs: [],
    };
    const old = { stage: 0, nextReviewAt: 0, reviewedCount: 0, status: 'active' } as const;
    return {
      id: `kcard_${createdAt}_a`,
      ...text,
      ...source,
      ...old,
      tags: ['学习'],
      contentState: 'full',
      curiosityHook: '',
      createdAt,
      updatedAt: createdAt,
      mastery: index % 100,
      feynmanLog: [],
      quizLog: [],
      myLink: '',
    };
  });

const notes = (count: number): StickyNote[] =>
  records(count, 40, (createdAt, _date, index) => {
    const content = '记得带伞，回来的路上买牛奶。'.repeat(1 + (index % 8));
    const color = ['yellow', 'pink', 'blue', 'green'][index % 4]!;
    return {
      id: `sticky_${createdAt}_a`,
      title: `便签 ${index}`,
      content,
      color,
      folderId: null,
      createdAt,
      updatedAt: createdAt,
    };
  });

/**
 * The list is reversed after it is made: the oldest event comes first, while the index still
 * counts from the newest.
 */
const growth = (count: number): GrowthEvent[] =>
  records(count, 4, (ms, _date, index): GrowthEvent => {
    const times = { id: `e-${ms.toString(36)}-1`, timestamp: new Date(ms).toISOString() };
    const metadata = { title: '完成周报撰写' };
    const source = { actionType: 'task-complete', sourceId: `task_${ms}_1` } as const;
    return { ...times, ...source, attribute: index % 2 ? 'wisdom' : 'experience', value: 5, valid: true, metadata };
  }).reverse();

const trash = (count: number): TrashEntry[] =>
  records(count, 0.5, (deletedAt, date, index): TrashEntry => {
    // `content` has to follow the spread to replace the diary's own text.
    const item = { ...diary(deletedAt, date, index), content: '删掉的一篇日记。'.repeat(100) };
    return { id: `trash_${deletedAt}_aaaaaa`, label: date, deletedAt, type: 'diary', item };
  });

/** A user folder after ten years of daily use, encrypted as the application writes it. */
export function tenYearsFolder(): string {
  const userData = mkdtempSync(join(tmpdir(), 'lorwen-ten-years-'));
  const store = openStore(userData);
  const data = {
    diaries: diaries(5700),
    lifeSimEvents: growth(20_000),
    transactions: transactions(10_000),
    tasks: tasks(3000),
    stickynotes: notes(2000),
    trash: trash(1000),
  };
  store.replaceAll(new Map(Object.entries(data)));
  return userData;
}

/*
 * Tests the line of the day and the greeting of a new week against a fixed clock. The helpers
 * build records with just the fields that the functions read, and each case lays a few of them
 * over NOTHING. Dates are made in local time, as days are reckoned locally too.
 */
import { expect, test } from 'vitest';
import type {
  DiaryRecord,
  GrowthEvent,
  KnowledgeCard,
  PomodoroRound,
  TaskRecord,
} from '../../../shell/store/shared/records';
import { footprintOf, freshStartOf, type GrowthRecords } from './footprint';

/** A Monday. */
const at = (day: number, hour = 9, minute = 0, second = 0, ms = 0) => new Date(2026, 2, day, hour, minute, second, ms);
/**
 * Monday, 2 March 2026, nine in the morning: the month index 2 is March.
 */
const NOW = at(2).getTime();
const round = (minutes: number, date: Date) => ({ minutes, endedAt: date.getTime() }) as PomodoroRound;
const task = (date: Date) => ({ completed: true, completedAt: date.getTime() }) as TaskRecord;
const diary = (date: string) => ({ id: `diary_${date}`, date }) as DiaryRecord;
const grown = (date: Date) => ({ timestamp: date.toISOString() }) as GrowthEvent;
const NOTHING: GrowthRecords = {
  rounds: [],
  tasks: [],
  cards: [],
  diaries: [],
  transactions: [],
  checkIns: {},
  growth: [],
};
const card = (createdAt: Date, ...feynmanLog: [score: number, at: Date][]) =>
  ({
    createdAt: createdAt.getTime(),
    feynmanLog: feynmanLog.map(([score, date]) => ({ score, at: date.getTime() })),
  }) as KnowledgeCard;

// The comparison needs a real gain: 50 minutes after 50 stay without it, 60 after 40 add 20.
// Without minutes of focus, a task or a diary is still enough to have begun the day.
test.each([
  ['nothing yet', {}, '今天还没开始，先来 25 分钟？'],
  ['a round that is too short', { rounds: [round(10, at(2, 8))] }, '今天还没开始，先来 25 分钟？'],
  ['a task', { tasks: [task(at(2, 8))] }, '今天的每一步都算数 ✨'],
  ['a diary', { diaries: [diary('2026-03-02')] }, '今天的每一步都算数 ✨'],
  ['no more than yesterday', { rounds: [round(50, at(2, 8)), round(50, at(1))] }, '今天专注 50 分钟'],
  ['more than yesterday', { rounds: [round(60, at(2, 8)), round(40, at(1))] }, '今天专注 60 分钟 · 比昨天多 20 分钟'],
])('the line of the day: %s', (_name, records, line) => {
  expect(footprintOf({ ...NOTHING, ...records }, NOW).line).toBe(line);
});

// Two ways to be late: 20:00 reaches the evening hour, and 02:00 still belongs to the evening of
// the day before.
test.each([at(2, 20), at(2, 2)])('nobody is asked to begin at %s', (late) => {
  expect(footprintOf(NOTHING, late.getTime()).line).toBe('今天就好好歇着吧');
});

test('several explanations of a day count by the best one', () => {
  // Broken entries mustn't spoil the score: null is left out, and a missing score counts as 0.
  // Created in 1970, this card isn't one of today's either.
  const odd = { createdAt: 1, feynmanLog: [null, { at: at(2, 8).getTime() }] } as unknown as KnowledgeCard;
  // The 99 is from yesterday, so the best of today is 85, on a card made yesterday. Only the card
  // with the 62 was created today, hence cards is 1.
  const cards = [odd, card(at(2, 8), [62, at(2, 8)], [99, at(1)]), card(at(1), [85, at(2, 7)])];
  expect(footprintOf({ ...NOTHING, cards }, NOW)).toMatchObject({ cards: 1, score: 85 });
});

test('a new week greets with the numbers of the last, from Monday to the end of Sunday', () => {
  const lastMonday = new Date(2026, 1, 23);
  // Both edges of the week: the last millisecond of Sunday and the first of Monday count, one
  // millisecond before and today's midnight don't. That makes 2.
  const tasks = [
    task(at(1, 23, 59, 59, 999)),
    task(lastMonday),
    task(new Date(lastMonday.getTime() - 1)),
    task(at(2, 0)),
  ];
  // The round of 10 minutes is too short to count, so one is left.
  const records = { ...NOTHING, rounds: [round(25, at(1)), round(10, at(1))], tasks };
  expect(freshStartOf(records, at(2))?.text).toBe('上周：番茄 1 轮 · 任务 2 件 · 知识卡 0 张');
  expect(freshStartOf(records, at(3))).toBeNull();
});

// Without numbers from last week, the title depends on any earlier trace: an old diary, a task's
// createdAt or a growth event. One at midnight today is no longer earlier, so it is still the
// first week.
test.each<[string, Partial<GrowthRecords>, string, string?]>([
  ['nothing at all', {}, '开始记录的第一周'],
  ['a first diary, written today', { diaries: [diary('2026-03-02')] }, '开始记录的第一周'],
  ['a week of diaries', { diaries: [diary('2026-02-23'), diary('2026-03-01')] }, '重新出发', '上周：日记 2 篇'],
  ['six weeks of silence', { diaries: [diary('2026-01-18')] }, '欢迎回来'],
  ['tasks that were never done', { tasks: [{ ...task(at(2)), createdAt: 1, completed: false }] }, '欢迎回来'],
  ['a sticky note', { growth: [grown(at(1, 23))] }, '欢迎回来'],
  ['a first sticky note, written today', { growth: [grown(at(2, 0))] }, '开始记录的第一周'],
])('a new week after %s', (_name, records, title, text = '从一件小事开始，慢慢来') => {
  const greeting = freshStartOf({ ...NOTHING, ...records }, at(2))!;
  expect(greeting.title).toContain(title);
  expect(greeting.text).toBe(text);
});

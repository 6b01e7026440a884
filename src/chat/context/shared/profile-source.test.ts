/*
 * Checks the text from which the daily portrait of the user is written. One data set with a record
 * or more for each section is rendered in full, then again with no area permitted, and small
 * variations cover empty data, notes with logins and broken records. The last test guards the hash
 * that ties a portrait to its origin.
 */
import { expect, test, vi } from 'vitest';
import type { DataArea } from '../../../shell/store/shared/records';
import { sourceHash } from './portrait';
import { dailyProfileSource } from './profile-source';
import { type ReadStore, UserRecords } from './user-records';

const AREAS: DataArea[] = ['diary', 'tasks', 'finance', 'study', 'stickynotes', 'workspace'];
const source = (data: object, areas = AREAS): string | null => {
  const read = ((key: string) => (data as Record<string, unknown>)[key]) as ReadStore;
  // The clock is fixed because the text contains today's date and relative days such as "5天前".
  return dailyProfileSource(new UserRecords(read, new Date('2026-03-07T21:05:00'), areas));
};

/**
 * Holds edge cases on purpose: a pet's diary entry that isn't counted, an expense without a
 * category, a project without a name, and two reflection summaries of which the last is used.
 */
const DATA = {
  userData: { comfortStyle: 'cheer' },
  aiMemories: [{ type: 'dream', content: '想去冰岛', created_at: Date.parse('2026-03-02') }],
  diaries: [
    { id: 'diary_1', date: '2026-03-01', content: '旧的', timestamp: 1 },
    { id: 'petdiary_2', pet: true, date: '2026-03-07', content: '🐾', timestamp: 2 },
    { id: 'aidiary_3', ai: true, date: '2026-03-07', content: '新的', timestamp: 3 },
  ],
  tasks: [
    { text: '交稿', completed: false, dueDate: '2026-03-07', priority: 'high', createdAt: 1 },
    { text: '洗衣服', completed: true, completedAt: Date.parse('2026-03-05'), createdAt: 2 },
  ],
  transactions: [{ type: 'expense', amount: 20, date: '2026-02-01', note: '午饭', timestamp: 1 }],
  studyGoals: [{ title: '吉他', completed: 12, total: 12, unit: '课', createdAt: 1 }],
  stickynotes: [{ title: '', content: '歌单', folderId: null, updatedAt: 1 }],
  workModeProjects: [{ name: '', nodes: [{ title: '', content: '开场' }], createdAt: 1 }],
  checkInData: { '2026-03-07': true },
  moodRecords: [{ date: '2026-03-07', mood: 'calm' }],
  dailyReflectionSummaries: [{ summary: '以前' }, { summary: '越来越稳' }],
};

test('the source tells of everything that may be read', () => {
  expect(source(DATA)).toBe(`今天是 2026-03-07。以下是用于每日更新用户画像的本地记录摘要。

【用户相处偏好】
情绪低落时：用轻松逗趣的方式转移注意力，先让心情好起来

【记忆银行】
[梦想·5天前] 想去冰岛

【日记】
这几个月写了 2 篇日记
今天 3月7日 周六日记（心情平静，Lorwen代记）：新的
3月1日 周日日记：旧的

【任务】
这几个月完成了 1 条：「洗衣服」（3月5日）
这几个月要做的 1 条：「交稿」（3月7日 高优先级）

【记账】
这几个月支出 ¥20（1 笔）：其他 ¥20；没有收入
这几个月的支出：午饭 ¥20（2月1日）
各月支出：2月 1 笔 ¥20

【签到和心情】
这几个月签到 1 天；心情：3月7日平静

【学习】
已完成的目标 1 个：「吉他」

【便利贴】
歌单

【思维链】
1 个项目：「未命名项目」

【每日一省画像摘要】
越来越稳`);
  // With no area permitted, these four sections remain: they don't depend on the area switches.
  expect(source(DATA, [])?.match(/【.+】/g)).toEqual([
    '【用户相处偏好】',
    '【记忆银行】',
    '【签到和心情】',
    '【每日一省画像摘要】',
  ]);
  expect(source({})).toBeNull();
});

test('a note that holds a login says nothing of its user', () => {
  const note = (title: string, content: string): object => ({ title, content, updatedAt: 1 });
  const stickynotes = [note('测试账号', 'demo07 / spring-88'), note('书单', '小王子')];
  // The pattern wants the book list directly under the heading and at the very end, so it fails if
  // the other note slips in.
  expect(source({ stickynotes })).toMatch(/【便利贴】\n书单 小王子$/);
});

test('a broken record costs only its own section', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  // `[^【]+` allows no heading in between, so the project section must be gone while its neighbours
  // stand.
  expect(source({ ...DATA, workModeProjects: [null] })).toMatch(/【便利贴】[^【]+【每日一省画像摘要】/);
  expect(warn).toHaveBeenCalledOnce();
  warn.mockRestore();
});

test('the hash stays that of earlier versions', () => {
  // "abc" runs 97, then 97 × 31 + 98 = 3105, then 3105 × 31 + 99 = 96354. The longest sample
  // overflows 32 bits and turns negative. A different result would no longer match the hashes
  // stored with portraits, whose origin would then count as unknown.
  expect(['abc', '', 'abcdefg'].map(sourceHash)).toEqual(['96354', '0', '-1206291356']);
});

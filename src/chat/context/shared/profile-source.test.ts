import { expect, test, vi } from 'vitest';
import type { DataArea } from '../../../shell/store/shared/records';
import { sourceHash } from './portrait';
import { dailyProfileSource } from './profile-source';
import { type ReadStore, UserRecords } from './user-records';

const AREAS: DataArea[] = ['diary', 'tasks', 'finance', 'study', 'stickynotes', 'workspace'];
const source = (data: object, areas = AREAS): string | null => {
  const read = ((key: string) => (data as Record<string, unknown>)[key]) as ReadStore;
  return dailyProfileSource(new UserRecords(read, new Date('2026-03-07T21:05:00'), areas));
};

const DATA = {
  userData: { comfortStyle: 'cheer' },
  aiMemories: [{ type: 'dream', content: '想去\n冰岛', created_at: 1 }],
  diaries: [
    { id: 'diary_1', date: '2026-03-01', content: '旧的', timestamp: 1 },
    { id: 'petdiary_2', pet: true, date: '2026-03-07', content: '🐾', timestamp: 2 },
    { id: 'aidiary_3', ai: true, date: '2026-03-07', content: '新的', timestamp: 3 },
  ],
  tasks: [
    { text: '交稿', completed: false, dueDate: '2026-03-07', priority: 'high', createdAt: 1 },
    { text: '洗衣服', completed: true, createdAt: 2 },
  ],
  transactions: [{ type: 'expense', amount: 20, date: '2026-02-01', note: '午饭', timestamp: 1 }],
  studyGoals: [{ title: '吉他', completed: 12, total: 12, unit: '课', createdAt: 1 }],
  stickynotes: [{ title: '', content: '歌单', folderId: null, createdAt: 1 }],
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
[dream｜neutral｜重要度3] 想去 冰岛

【日记】
2026-03-07（AI 代记）：新的
2026-03-01：旧的

【任务清单】
总任务 2 条，未完成 1 条，已完成 1 条，逾期 0 条。
今日待办：交稿｜优先级 high
已完成：洗衣服
未完成：交稿｜截止 2026-03-07

【记账】
本月收入 ¥0.00，支出 ¥0.00，结余 ¥0.00。
2026-02-01：支出 ¥20.00 其他｜午饭

【学习目标】
已完成：吉他（12/12课，其他）

【便利贴】
未分类｜无标题：歌单

【思维链/思维导图】
项目「未命名项目」：1 个节点，节点：开场

【心情/签到】
累计签到 1 天，今日已签到
2026-03-07：calm

【每日一省画像摘要】
越来越稳`);
  expect(source(DATA, [])?.match(/【.+】/g)).toEqual([
    '【用户相处偏好】',
    '【记忆银行】',
    '【心情/签到】',
    '【每日一省画像摘要】',
  ]);
  expect(source({})).toBeNull();
});

test('today’s diaries push out the older ones', () => {
  const diary = (n: number, date: string): object => ({ id: `diary_${n}`, date, content: `第${n}篇`, timestamp: n });
  const diaries = [diary(99, '2026-03-06'), ...Array.from({ length: 15 }, (_, n) => diary(n, '2026-03-07'))];
  const text = source({ diaries })!;
  expect(text.match(/^2026-03-07：/gm)).toHaveLength(12);
  expect(text).not.toContain('第99篇');
});

test('a note that holds a login says nothing of its user', () => {
  const note = (title: string, content: string): object => ({ title, content, createdAt: 1 });
  const stickynotes = [note('测试账号', 'demo07 / spring-88'), note('书单', '小王子')];
  expect(source({ stickynotes })).toMatch(/【便利贴】\n未分类｜书单：小王子(?!\n未分类)/);
});

test('a broken record costs only its own section', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  expect(source({ ...DATA, workModeProjects: [{ nodes: [null] }] })).toMatch(/【便利贴】[^【]+【心情\/签到】/);
  expect(warn).toHaveBeenCalledOnce();
  warn.mockRestore();
});

test('the hash stays that of earlier versions', () => {
  expect(['abc', '', 'abcdefg'].map(sourceHash)).toEqual(['96354', '0', '-1206291356']);
});

/*
 * Pins the texts of "/cost" and "/status" against small hand-made counts, first with nothing used
 * yet, then with usage, helpers and both ledgers. The last test covers how a typed command is
 * taken apart and how the help text is laid out. Later fixtures build on `facts` and `stats` by
 * spreading them.
 */
import { expect, test } from 'vitest';
import type { TokenUsageEvent } from '../../../shell/bridge/shared/types';
import { helpText, readCommand } from './commands';
import { statusReport, usageReport } from './reports';
import { createAgentStats } from './task-stats';

const facts = { model: '', window: 128_000, entries: [], maxTurns: 200 };

test('before any task there is nothing to report', () => {
  expect(usageReport(facts)).toBe(`模型: 未配置（上下文窗口 128K）
对话历史: 0 条 (0 个任务)
上次调用: 暂无数据
累计消耗: 暂无数据
上下文用量: 0%（--K / 128K）
自动压缩: 0 次
剩余轮次: 200/200`);
  expect(statusReport({ ...facts, workspace: null })).toContain('Token: 尚无消耗');
});

const usage: TokenUsageEvent = {
  type: 'token_usage',
  model: 'm',
  prompt: 10,
  completion: 2,
  total: 12,
  cumulativePrompt: 100,
  cumulativeCompletion: 20,
  cumulativeTotal: 120,
  cumulativeCached: 40,
  contextWindow: 64_000,
  contextUsed: 6400,
  contextPct: 10,
  compressCount: 1,
};
const stats = { ...createAgentStats(), currentTurn: 12, maxTurns: 40 };
const helped = { ...stats, subAgentTokens: { prompt: 5, completion: 1, total: 6 } };
/**
 * Model "b" has no `priced` flag and counts as priced, so only the 4 tokens of "a" are warned
 * about. The same ledger serves agent and chat.
 */
const ledger = {
  totalCostUSD: 0.5,
  totalTokens: 9,
  byModel: { a: { tokens: 4, costUSD: 0, priced: false as const }, b: { tokens: 5, costUSD: 0.5 } },
  missingUsageEvents: 2,
};

test('tokens of helpers count, and what has no price is named', () => {
  const lines = usageReport({ ...facts, usage, stats: helped, agentCosts: ledger, chatCosts: ledger }).split('\n');
  // The first two lines, model and history, are skipped. 126 is 120 of the task plus 6 of its
  // helpers; 28 turns are left of 40 after 12.
  expect(lines.slice(2)).toEqual([
    '上次调用: ~12 tokens（入 10 + 出 2）',
    '累计消耗: ~126 tokens（入 105 + 出 21）',
    '├ 含子代理: +6',
    '└ 缓存命中: 40（已含在入量，后台单列、按折扣计费）',
    '上下文用量: 10%（6K / 64K）',
    '自动压缩: 1 次',
    '剩余轮次: 28/40',
    '⚠ 费用估算: ~4 tokens 来自未登记单价的模型（按 $0 计；本地模型无需理会）',
    '⚠ Agent 有 2 轮调用供应商未返回用量（真实费用未入账）',
    'Chat 账本: ~9 tokens · ~$0.5000（历史累计）',
    '⚠ Chat 未登记单价: ~4 tokens 按 $0 计（本地模型无需理会）',
    '⚠ Chat 有 2 次调用供应商未返回用量（真实费用未入账）',
  ]);
  expect(usageReport({ ...facts, usage, stats })).toContain('├ 缓存命中');
});

test('commands are read in any letter case', () => {
  // Only the command is put in lower case; its words keep their letters and line breaks.
  expect(readCommand('/Model  GPT-4o\n x')).toEqual({ cmd: '/model', words: 'GPT-4o\n x', below: '' });
  expect(readCommand('/model \n写一份周报')).toEqual({ cmd: '/model', words: '', below: '写一份周报' });
  expect(helpText().split('\n')[1]).toBe('/new      — 新建会话');
  expect(helpText().split('\n')).toHaveLength(17);
});

/*
 * Turns the counts of a task, its history and the cost ledgers into the texts of "/cost" and
 * "/status". Both reports add the tokens of helpers in the same way, so their sums agree. In the
 * cost report, a line that does not apply is `false` and is dropped just before joining. Nothing
 * is stored or changed here.
 */
import type { AgentTaskStats, TokenUsageEvent } from '../../../shell/bridge/shared/types';
import type { AgentHistoryEntry, CostLedger } from '../../../shell/store/shared/records';

export interface UsageFacts {
  /** "": none is set up. */
  model: string;
  /** Tokens that it takes in. */
  window: number;
  entries: readonly AgentHistoryEntry[];
  /** The latest call of the task in focus, and that task's counts; missing before the first one. */
  usage?: TokenUsageEvent;
  stats?: AgentTaskStats;
  /** From the settings. */
  maxTurns: number;
  agentCosts?: CostLedger;
  chatCosts?: CostLedger;
}

const thousands = (tokens: number): number => Math.round(tokens / 1000);

/**
 * The total alone decides: at 0 the text says that there is no data, whatever the two parts are.
 */
function tokensText(prompt: number, completion: number, total: number): string {
  return total > 0 ? `~${total} tokens（入 ${prompt} + 出 ${completion}）` : '暂无数据';
}

/** All that the task and its helpers have used so far. */
function allTokens({ usage, stats }: Pick<UsageFacts, 'usage' | 'stats'>) {
  // Without stats or helpers all three are 0, so the sums below need no further checks.
  const { prompt = 0, completion = 0, total = 0 } = stats?.subAgentTokens ?? {};
  return {
    prompt: (usage?.cumulativePrompt ?? 0) + prompt,
    completion: (usage?.cumulativeCompletion ?? 0) + completion,
    total: (usage?.cumulativeTotal ?? 0) + total,
    ofHelpers: total,
  };
}

/**
 * Only an explicit `priced: false` counts; a model without the flag is taken as priced. With 4
 * tokens flagged and 5 not, the sum is 4. A missing ledger gives 0.
 */
const unpriced = (ledger?: CostLedger): number =>
  Object.values(ledger?.byModel ?? {}).reduce((sum, { tokens, priced }) => sum + (priced === false ? tokens : 0), 0);

/** "/cost" */
export function usageReport(facts: UsageFacts): string {
  const { model, entries, usage, stats } = facts;
  const { prompt, completion, total, ofHelpers } = allTokens(facts);
  // `||`, not `??`: a reported window of 0 falls back to the configured one, too.
  const window = thousands(usage?.contextWindow || facts.window);
  // 0 shows as "--" like a missing count; 6400 shows as "6".
  const used = usage?.contextUsed ? `${thousands(usage.contextUsed)}` : '--';
  const cached = usage?.cumulativeCached ?? 0;
  // The limit of the running task goes before the settings, unless it is 0. The turns left are
  // held at 0 if the task has gone past it.
  const limit = stats?.maxTurns || facts.maxTurns;
  const lines = [
    `模型: ${model || '未配置'}（上下文窗口 ${window}K）`,
    `对话历史: ${entries.length} 条 (${entries.filter(({ type }) => type === 'process').length} 个任务)`,
    `上次调用: ${tokensText(usage?.prompt ?? 0, usage?.completion ?? 0, usage?.total ?? 0)}`,
    `累计消耗: ${tokensText(prompt, completion, total)}`,
    ofHelpers > 0 && `├ 含子代理: +${ofHelpers}`,
    cached > 0 && `${ofHelpers > 0 ? '└' : '├'} 缓存命中: ${cached}（已含在入量，后台单列、按折扣计费）`,
    `上下文用量: ${usage?.contextPct ?? 0}%（${used}K / ${window}K）`,
    `自动压缩: ${usage?.compressCount ?? 0} 次`,
    `剩余轮次: ${Math.max(0, limit - (stats?.currentTurn ?? 0))}/${limit}`,
    ...ledgerLines(facts),
  ];
  return lines.filter(Boolean).join('\n');
}

function ledgerLines({ agentCosts, chatCosts }: UsageFacts): (string | false)[] {
  const [ofAgent, ofChat] = [unpriced(agentCosts), unpriced(chatCosts)];
  // The list has two entries, so both names are set; the `!` below only tell the type checker so.
  const [agentMissing, chatMissing] = [agentCosts, chatCosts].map((ledger) => ledger?.missingUsageEvents ?? 0);
  const chatTokens = chatCosts?.totalTokens ?? 0;
  // Chat gets a line with its total and cost, the agent's ledger only warnings.
  return [
    ofAgent > 0 && `⚠ 费用估算: ~${ofAgent} tokens 来自未登记单价的模型（按 $0 计；本地模型无需理会）`,
    agentMissing! > 0 && `⚠ Agent 有 ${agentMissing} 轮调用供应商未返回用量（真实费用未入账）`,
    chatTokens > 0 && `Chat 账本: ~${chatTokens} tokens · ~$${(chatCosts!.totalCostUSD || 0).toFixed(4)}（历史累计）`,
    ofChat > 0 && `⚠ Chat 未登记单价: ~${ofChat} tokens 按 $0 计（本地模型无需理会）`,
    chatMissing! > 0 && `⚠ Chat 有 ${chatMissing} 次调用供应商未返回用量（真实费用未入账）`,
  ];
}

/** "/status" */
export function statusReport({
  workspace,
  ...facts
}: Pick<UsageFacts, 'model' | 'entries' | 'usage' | 'stats'> & { workspace: string | null }): string {
  const { model, entries, usage } = facts;
  const { prompt, completion } = allTokens(facts);
  return [
    `工作区: ${workspace ?? '未选择'}`,
    `模型: ${model || '未配置'}`,
    `历史: ${entries.length} 条消息`,
    usage ? `Token: 入 ${prompt} / 出 ${completion} (上下文 ${usage.contextPct ?? 0}%)` : 'Token: 尚无消耗',
    `自动压缩: ${usage?.compressCount ?? 0} 次`,
  ].join('\n');
}

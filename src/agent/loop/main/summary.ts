import { cutText, withoutMiddle } from '../../../base/data/shared/text';
import { callUtilityModel, resolveModelConfig, type UtilityCallResult } from '../../../chat/models/main/utility-model';
import { contextWindow } from '../../../chat/models/shared/context-window';
import { SHORT_CONTEXT } from '../../../chat/models/shared/model-error';
import type { AgentApiConfig } from '../../../shell/bridge/shared/types';
import { type ChatMessage, callsOf } from '../../shared/messages';
import { estimateTokens, extractContentText } from '../../shared/token-estimate';

const MAX_SUMMARY_TOKENS = 4000;
/** A long record takes a model minutes. */
const LIMIT_MS = 180_000;
/** The shares of the summarising model's window that the old messages may fill: a service may take less than it promises. */
const SHARES = [0.7, 0.2, 0.05];
/** Characters that are left of results, and of what was said, while a record is too long for that. */
const CUTS = [
  { result: 4000, said: Number.POSITIVE_INFINITY },
  { result: 1000, said: 20_000 },
  { result: 200, said: 1000 },
];

const INSTRUCTION = `下面是一个 Agent 任务前半段的记录，它放不进上下文了。请把它整理成一份备忘，让 Agent 只凭这份备忘就能接着做下去。

写清楚这些，没有的就不写：
- 任务到了哪一步，还剩什么
- 看过、改过、新建过哪些文件（写完整路径），改了什么、为什么
- 从文件和网页里读到了什么：后面用得上的内容，按章节或来源逐条写，一处也不漏
- 查明了什么，回答过用户什么：问题和答案都写上
- 只在对话里出现过、没有存成文件的正文、清单和数字：逐字照抄
- 跑过哪些命令，关键的结果或报错
- 用户提过的要求、做过的决定，以及他说过不要做的事
- 走不通的办法

照实写，不要补充记录里没有的内容。[[SEC:…]] 这样的记号原样保留。记录里已经有一份备忘的话，把它的内容并进来。只输出备忘本身。`;

/** null: there is no summary to be had. */
export async function summarize(
  messages: readonly ChatMessage[],
  apiConfig: AgentApiConfig,
  options: { fetch: typeof fetch; signal: AbortSignal; book(result: UtilityCallResult): void },
): Promise<string | null> {
  const window = contextWindow(resolveModelConfig(apiConfig).model);
  let sent = '';
  for (const share of SHARES) {
    const record = transcript(messages, window * share);
    if (record === sent || options.signal.aborted) break;
    sent = record;
    const result = await callUtilityModel(
      apiConfig,
      [
        { role: 'system', content: INSTRUCTION },
        { role: 'user', content: record },
      ],
      { ...options, maxTokens: MAX_SUMMARY_TOKENS, timeoutMs: LIMIT_MS, purpose: '上下文压缩' },
    );
    options.book(result);
    if (result.ok) return result.text.trim();
    // Who doesn't answer in time won't with less to read.
    if (result.status === null && !result.error.startsWith(SHORT_CONTEXT)) break;
  }
  return null;
}

/** All of it, unless that is too long for the model: then the oldest lose most. */
function transcript(messages: readonly ChatMessage[], maxTokens: number): string {
  const tokensOf = (text: string): number => estimateTokens([{ content: text }]);
  const lines = messages.map((message) => lineOf(message));
  let tokens = lines.reduce((sum, line) => sum + tokensOf(line), 0);
  for (const { result, said } of CUTS)
    for (const [place, message] of messages.entries()) {
      if (tokens <= maxTokens) break;
      const shorter = lineOf(message, result, said);
      tokens += tokensOf(shorter) - tokensOf(lines[place]!);
      lines[place] = shorter;
    }
  const text = lines.filter(Boolean).join('\n\n');
  return tokens <= maxTokens ? text : withoutMiddle(text, Math.floor(maxTokens));
}

function lineOf(message: ChatMessage, longest = Number.POSITIVE_INFINITY, longestSaid = longest): string {
  const text = extractContentText(message.content);
  if (message.role === 'tool') return `【结果】${cutText(text, longest, '……')}`;
  const calls = callsOf(message).map(
    ({ function: { name, arguments: args } }) => `【调用】${name} ${cutText(args, longest, '……')}`,
  );
  const speaker = { user: '【用户】', assistant: '【Agent】', system: '【说明】' }[message.role];
  return [text && speaker + withoutMiddle(text, longestSaid), ...calls].filter(Boolean).join('\n');
}

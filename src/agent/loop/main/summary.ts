import { cutText, withoutMiddle } from '../../../base/data/shared/text';
import { callUtilityModel, resolveModelConfig, type UtilityCallResult } from '../../../chat/models/main/utility-model';
import { contextWindow } from '../../../chat/models/shared/context-window';
import type { AgentApiConfig } from '../../../shell/bridge/shared/types';
import { type ChatMessage, callsOf } from '../shared/messages';
import { estimateTokens, extractContentText } from '../shared/token-estimate';

const MAX_SUMMARY_TOKENS = 2000;
const LONGEST_RESULT = 4000; // characters
const SHORTEST_RESULT = 200;
/** So many times longer may be what somebody has said. */
const SAID = 5;
/** The share of the summarising model's window that the old messages may fill. */
const SHARE = 0.7;

const INSTRUCTION = `下面是一个 Agent 任务前半段的记录，它放不进上下文了。请把它整理成一份备忘，让 Agent 只凭这份备忘就能接着做下去。

写清楚这些，没有的就不写：
- 任务到了哪一步，还剩什么
- 看过、改过、新建过哪些文件（写完整路径），改了什么、为什么
- 跑过哪些命令，关键的结果或报错
- 用户提过的要求、做过的决定，以及他说过不要做的事
- 走不通的办法

照实写，不要补充记录里没有的内容。[[SEC:…]] 这样的记号原样保留。只输出备忘本身。`;

/** null: there is no summary to be had. */
export async function summarize(
  messages: readonly ChatMessage[],
  apiConfig: AgentApiConfig,
  options: { fetch: typeof fetch; signal: AbortSignal; book(result: UtilityCallResult): void },
): Promise<string | null> {
  const limit = contextWindow(resolveModelConfig(apiConfig).model) * SHARE;
  const result = await callUtilityModel(
    apiConfig,
    [
      { role: 'system', content: INSTRUCTION },
      { role: 'user', content: transcript(messages, limit) },
    ],
    { ...options, maxTokens: MAX_SUMMARY_TOKENS, purpose: '上下文压缩' },
  );
  options.book(result);
  return result.ok ? result.text.trim() : null;
}

/** Results, and then what was said, too, are shortened together until all of it fits. */
function transcript(messages: readonly ChatMessage[], maxTokens: number): string {
  let said = Number.POSITIVE_INFINITY;
  for (let longest = LONGEST_RESULT; ; longest /= 2) {
    const text = messages
      .map((message) => lineOf(message, longest, said))
      .filter(Boolean)
      .join('\n\n');
    if (estimateTokens([{ content: text }]) <= maxTokens) return text;
    if (longest <= SHORTEST_RESULT) return withoutMiddle(text, Math.floor(maxTokens));
    said = longest * SAID;
  }
}

function lineOf(message: ChatMessage, longest: number, longestSaid: number): string {
  const text = extractContentText(message.content);
  if (message.role === 'tool') return `【结果】${cutText(text, longest, '……')}`;
  const calls = callsOf(message).map(
    ({ function: { name, arguments: args } }) => `【调用】${name} ${cutText(args, longest, '……')}`,
  );
  const speaker = { user: '【用户】', assistant: '【Agent】', system: '【说明】' }[message.role];
  return [text && speaker + withoutMiddle(text, longestSaid), ...calls].filter(Boolean).join('\n');
}

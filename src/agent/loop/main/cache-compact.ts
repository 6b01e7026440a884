import { createHash } from 'node:crypto';
import { clamp } from '../../../base/data/shared/numbers';
import { isRecord, parseJson } from '../../../base/data/shared/objects';
import { TOOL_META } from '../../security/shared/tool-meta';
import { type ChatMessage, callsOf } from '../../shared/messages';

/** What stands in the place of an old result. */
export const MICROCOMPACT_PLACEHOLDER =
  '[旧工具结果已清理：内容过大已释放上下文，如需原文请用相应工具按已知参数重新获取]';

/** An assistant message with calls and the tool messages behind it; both ends belong to it. */
interface CallGroup {
  start: number;
  end: number;
}

export function toolCallGroups(messages: readonly ChatMessage[]): CallGroup[] {
  const groups: CallGroup[] = [];
  for (let start = 0; start < messages.length; start++) {
    if (callsOf(messages[start]!).length === 0) continue;
    let end = start;
    while (messages[end + 1]?.role === 'tool') end++;
    groups.push({ start, end });
    start = end;
  }
  return groups;
}

/** Moves a cut out of the group that it would part: services refuse calls without their answers. */
export function safeCutBefore(cut: number, groups: readonly CallGroup[]): number {
  return groups.find(({ start, end }) => start < cut && cut <= end)?.start ?? cut;
}

interface Split {
  systemMsg: ChatMessage | null;
  old: ChatMessage[];
  recent: ChatMessage[];
}

/** Keeps the beginning as it is, for the provider's cache, and the newest messages. An empty `old`: nothing to shorten. */
export function splitMessagesForCompress(
  messages: readonly ChatMessage[],
  prefixLength = 2,
  recentLength = 4,
): Split & { prefix: ChatMessage[] } {
  const groups = toolCallGroups(messages);
  const prefixEnd = prefixEndOf(messages, prefixLength, groups);
  const recentStart = Math.max(prefixEnd, recentStartOf(messages, recentLength, groups));
  return {
    systemMsg: messages[0] ?? null,
    prefix: messages.slice(1, prefixEnd),
    old: messages.slice(prefixEnd, recentStart),
    recent: messages.slice(recentStart),
  };
}

/** The same without a beginning to keep: message 0 changes, so no cache reaches beyond it. */
export function splitMessagesForRefresh(messages: readonly ChatMessage[], recentLength = 4): Split {
  const recentStart = recentStartOf(messages, recentLength, toolCallGroups(messages));
  return {
    systemMsg: messages[0] ?? null,
    old: messages.slice(1, recentStart),
    recent: messages.slice(recentStart),
  };
}

const prefixEndOf = (messages: readonly ChatMessage[], length: number, groups: readonly CallGroup[]): number =>
  safeCutBefore(Math.min(1 + Math.max(0, length), messages.length), groups);

const recentStartOf = (messages: readonly ChatMessage[], length: number, groups: readonly CallGroup[]): number =>
  safeCutBefore(clamp(messages.length - Math.max(1, length), Math.min(1, messages.length), messages.length), groups);

interface MicrocompactOptions {
  thresholdTokens: number;
  estimateTokens(messages: readonly ChatMessage[]): number;
  preservePrefixCount?: number;
  keepGroups?: number;
  minSavings?: number; // tokens
}

interface Microcompacted {
  changed: boolean;
  /** The very list given when nothing changed. */
  messages: readonly ChatMessage[];
  tokensSaved: number;
  clearedCount: number;
  reason: 'applied' | 'not_triggered' | 'no_candidates' | 'nothing_to_clear' | 'below_min_savings';
}

/** Takes old tool results out of the list. Costs no model call, and is undone when it saves little. */
export function microcompactMessages(messages: readonly ChatMessage[], options: MicrocompactOptions): Microcompacted {
  const { thresholdTokens, estimateTokens, preservePrefixCount = 2, keepGroups = 5, minSavings = 256 } = options;
  const unchanged = (reason: Microcompacted['reason']): Microcompacted => ({
    changed: false,
    messages,
    tokensSaved: 0,
    clearedCount: 0,
    reason,
  });

  const before = estimateTokens(messages);
  if (thresholdTokens <= 0 || before < thresholdTokens) return unchanged('not_triggered');
  const groups = toolCallGroups(messages);
  const prefixEnd = prefixEndOf(messages, preservePrefixCount, groups);
  const candidates = groups.filter((group) => group.start >= prefixEnd && isClearable(messages, group));
  if (candidates.length === 0) return unchanged('no_candidates');
  const clearing = candidates.slice(0, Math.max(0, candidates.length - Math.max(1, keepGroups)));
  if (clearing.length === 0) return unchanged('nothing_to_clear');

  const cleared = [...messages];
  for (const { start, end } of clearing)
    for (let i = start + 1; i <= end; i++) cleared[i] = { ...messages[i]!, content: MICROCOMPACT_PLACEHOLDER };
  const tokensSaved = Math.max(0, before - estimateTokens(cleared));
  if (tokensSaved < minSavings) return unchanged('below_min_savings');
  const clearedCount = clearing.reduce((sum, { start, end }) => sum + end - start, 0);
  return { changed: true, messages: cleared, tokensSaved, clearedCount, reason: 'applied' };
}

/** Failures stay: the model and the count of failures in a row go by them. */
function isClearable(messages: readonly ChatMessage[], { start, end }: CallGroup): boolean {
  const tools = new Map(callsOf(messages[start]!).map((call) => [call.id, call.function.name]));
  return messages.slice(start + 1, end + 1).every(({ tool_call_id, content }) => {
    if (!TOOL_META.get(tools.get(tool_call_id ?? '') ?? '')?.clearable) return false;
    const result = typeof content === 'string' ? parseJson(content) : null;
    return content !== MICROCOMPACT_PLACEHOLDER && !(isRecord(result) && result.success === false);
  });
}

/** From how many tokens on old results are cleared, so that a summary, which loses more, is often not needed. */
export function buildMicrocompactThreshold(compactThreshold: number): number {
  return Math.max(0, Math.min(Math.floor(compactThreshold * 0.9), compactThreshold - 2000));
}

/** Tells two values apart by 12 characters. */
export function quickHash(value: unknown): string {
  return createHash('sha256').update(String(value)).digest('hex').slice(0, 12);
}

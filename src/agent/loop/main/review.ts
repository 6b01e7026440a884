import { type JsonRecord, mapStrings } from '../../../base/data/shared/objects';
import { withoutMiddle } from '../../../base/data/shared/text';
import { callUtilityModel, type UtilityCallResult } from '../../../chat/models/main/utility-model';
import type { AgentApiConfig } from '../../../shell/bridge/shared/types';
import {
  buildBehaviorReviewMessages,
  MAX_REVIEWED,
  parseBehaviorReview,
  type SaidBefore,
} from '../../security/shared/behavior-review';
import { BEFORE, type ChatMessage } from '../../shared/messages';
import { extractContentText } from '../../shared/token-estimate';

const LIMIT_MS = 20_000;
/** Characters of each, where all of them are too long. */
const MAX_ARGUMENT = 300;
const MAX_BEFORE = 3;
const WARNINGS = { allow: '', suspect: '⚠️ 行为审查：可疑。', deny: '⚠️ 行为审查：危险。' };

/** What another look at a call of high risk has found, for the card; "" for nothing, also when the look failed. */
export async function reviewCall(
  messages: readonly ChatMessage[],
  toolName: string,
  args: JsonRecord,
  apiConfig: AgentApiConfig,
  options: { fetch: typeof fetch; signal: AbortSignal; book(result: UtilityCallResult): void },
): Promise<string> {
  const isShort = JSON.stringify(args).length <= MAX_REVIEWED;
  // What matters can stand at the end of a line.
  const short = isShort ? args : mapStrings(args, (text) => withoutMiddle(text, MAX_ARGUMENT));
  const place = messages.findLastIndex(({ isTask }) => isTask);
  const task = extractContentText(messages[place]?.content);
  const question = buildBehaviorReviewMessages(task, saidBefore(messages.slice(0, place)), toolName, short);
  const result = await callUtilityModel(apiConfig, question, { ...options, timeoutMs: LIMIT_MS, purpose: '行为审查' });
  options.book(result);
  const review = result.ok ? parseBehaviorReview(result.text) : null;
  return review && review.verdict !== 'allow' ? `${WARNINGS[review.verdict]}${review.reason}\n` : '';
}

/** The last messages that user and model have said to each other. */
function saidBefore(messages: readonly ChatMessage[]): SaidBefore[] {
  return messages
    .flatMap(({ role, content }) => {
      const text = role === 'user' || role === 'assistant' ? extractContentText(content).trim() : '';
      return text && !text.startsWith(BEFORE) ? [{ role: role as SaidBefore['role'], text }] : [];
    })
    .slice(-MAX_BEFORE);
}

import { type JsonRecord, mapStrings } from '../../../base/data/shared/objects';
import { cutText } from '../../../base/data/shared/text';
import { callUtilityModel, type UtilityCallResult } from '../../../chat/models/main/utility-model';
import type { AgentApiConfig } from '../../../shell/bridge/shared/types';
import { buildBehaviorReviewMessages, parseBehaviorReview } from '../../security/shared/behavior-review';

const LIMIT_MS = 20_000;
const MAX_ARGUMENT = 300; // characters of each
const WARNINGS = { allow: '', suspect: '⚠️ 行为审查：可疑。', deny: '⚠️ 行为审查：危险。' };

/** What another look at a call of high risk has found, for the card; "" for nothing, also when the look failed. */
export async function reviewCall(
  task: string,
  toolName: string,
  args: JsonRecord,
  apiConfig: AgentApiConfig,
  options: { fetch: typeof fetch; signal: AbortSignal; book(result: UtilityCallResult): void },
): Promise<string> {
  const short = mapStrings(args, (text) => cutText(text, MAX_ARGUMENT, '……'));
  const messages = buildBehaviorReviewMessages(task, toolName, short);
  const result = await callUtilityModel(apiConfig, messages, { ...options, timeoutMs: LIMIT_MS, purpose: '行为审查' });
  options.book(result);
  const review = result.ok ? parseBehaviorReview(result.text) : null;
  return review && review.verdict !== 'allow' ? `${WARNINGS[review.verdict]}${review.reason}\n` : '';
}

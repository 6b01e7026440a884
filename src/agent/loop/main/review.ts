import { type JsonRecord, mapStrings } from '../../../base/data/shared/objects';
import { withoutMiddle } from '../../../base/data/shared/text';
import { callUtilityModel, type UtilityCallResult } from '../../../chat/models/main/utility-model';
import type { AgentApiConfig } from '../../../shell/bridge/shared/types';
import { buildBehaviorReviewMessages, MAX_REVIEWED, parseBehaviorReview } from '../../security/shared/behavior-review';

const LIMIT_MS = 20_000;
/** Characters of each, where all of them are too long. */
const MAX_ARGUMENT = 300;
const WARNINGS = { allow: '', suspect: '⚠️ 行为审查：可疑。', deny: '⚠️ 行为审查：危险。' };

/** What another look at a call of high risk has found, for the card; "" for nothing, also when the look failed. */
export async function reviewCall(
  task: string,
  toolName: string,
  args: JsonRecord,
  apiConfig: AgentApiConfig,
  options: { fetch: typeof fetch; signal: AbortSignal; book(result: UtilityCallResult): void },
): Promise<string> {
  const isShort = JSON.stringify(args).length <= MAX_REVIEWED;
  // What matters can stand at the end of a line.
  const short = isShort ? args : mapStrings(args, (text) => withoutMiddle(text, MAX_ARGUMENT));
  const messages = buildBehaviorReviewMessages(task, toolName, short);
  const result = await callUtilityModel(apiConfig, messages, { ...options, timeoutMs: LIMIT_MS, purpose: '行为审查' });
  options.book(result);
  const review = result.ok ? parseBehaviorReview(result.text) : null;
  return review && review.verdict !== 'allow' ? `${WARNINGS[review.verdict]}${review.reason}\n` : '';
}

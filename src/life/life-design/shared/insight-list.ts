/*
 * Turns a model's answer into a short list of memories to save; an answer without a usable list
 * gives an empty one.
 */
import { isRecord } from '../../../base/data/shared/objects';
import { cutText } from '../../../base/data/shared/text';
import { jsonIn, plainText } from '../../../chat/models/shared/json-reply';

const MAX_INSIGHTS = 6;
const INSIGHT_LENGTH = 80; // characters

export interface SaveMemory {
  type: 'save_memory';
  content: string;
  [field: string]: unknown;
}

/** What the model found worth remembering in a blueprint. */
export function parseInsightActions(answer: string): SaveMemory[] {
  const items = jsonIn(answer, '[]');
  if (!Array.isArray(items)) return [];
  // Blank entries go before the cut to six, so they take no place from real ones.
  return items
    .map((item) => plainText(isRecord(item) ? item.content : item))
    .filter(Boolean)
    .slice(0, MAX_INSIGHTS)
    .map((content) => ({ type: 'save_memory', content: cutText(content, INSIGHT_LENGTH) }));
}

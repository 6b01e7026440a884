/*
 * Reads two kinds of lists out of a model's free-form answer: insights to remember, and the good
 * and bad points of a day. Insights need a JSON list, while reflection points can also be picked
 * from labelled sentences. Both are trimmed to plain text and a maximum length, and entries left
 * empty are dropped.
 */
import { isRecord } from '../../../base/data/shared/objects';
import { cutText } from '../../../base/data/shared/text';
import { jsonIn, objectsIn, plainText, unfenced } from '../../../chat/models/shared/json-reply';
import type { ReflectionPoint } from '../../../shell/store/shared/records';

const MAX_INSIGHTS = 6;
const INSIGHT_LENGTH = 80; // characters
const POINT_LENGTH = 30;

export interface SaveMemory {
  type: 'save_memory';
  content: string;
  [field: string]: unknown;
}

/** What the model found worth remembering in a blueprint. */
export function parseInsightActions(answer: string): SaveMemory[] {
  const items = jsonIn(answer, '[]');
  if (!Array.isArray(items)) return [];
  // Seven entries of which one is blank still give six insights, since blanks are removed before
  // the cut.
  return items
    .map((item) => plainText(isRecord(item) ? item.content : item))
    .filter(Boolean)
    .slice(0, MAX_INSIGHTS)
    .map((content) => ({ type: 'save_memory', content: cutText(content, INSIGHT_LENGTH) }));
}

/**
 * Either colon, full or half width, ends the label: "优点：早睡" gives "早睡".
 */
const GOOD_LINE = /(?:做得好|good|优点|收获)[:：]\s*(.+)/i;
const BAD_LINE = /(?:不足|bad|改进|遗憾)[:：]\s*(.+)/i;

/** What went well on a day and what fell short, as the model sees it; also from an answer in plain sentences. */
export function parseReflectionList(answer: string): ReflectionPoint[] {
  // Only a null or undefined result leads to the sentences; an empty list of objects stays empty.
  const points = objectsIn(answer)?.map(pointOf) ?? unfenced(answer).split('\n').map(plainText).flatMap(pointsInLine);
  return points
    .map(({ type, text }) => ({ type, text: cutText(plainText(text), POINT_LENGTH) }))
    .filter((point): point is ReflectionPoint => point.text !== '' && (point.type === 'good' || point.type === 'bad'));
}

/**
 * The type passes unchecked here; the filter in parseReflectionList drops whatever is neither good
 * nor bad.
 */
const pointOf = ({ type, text }: Record<string, unknown>) => ({ type, text: String(text ?? '') });

function pointsInLine(line: string): { type: string; text: string }[] {
  const found = { good: GOOD_LINE.exec(line)?.[1], bad: BAD_LINE.exec(line)?.[1] };
  return Object.entries(found).flatMap(([type, text]) => (text ? [{ type, text }] : []));
}

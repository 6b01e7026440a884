import { isRecord, type JsonRecord } from '../../../base/data/shared/objects';
import type { ToolResult } from './tool';

/** Of all lists together, as JSON: no model reads more of one result, and no page shows more. */
const MAX_CHARS = 40_000;
/** What a text counts that loses its middle later. */
const CUT_TEXT = 4000;
/** Less says nothing of a list. */
const MIN_SHARE = 500;

/**
 * A result whose lists end where nobody would read on; its message says how much was left out. Single texts stay whole: they
 * lose their middle later, where secrets are known.
 */
export function limitedResult(result: ToolResult, max = MAX_CHARS): ToolResult {
  const leftOut: string[] = [];
  const short = withoutRest(result, max, '', leftOut) as ToolResult;
  if (leftOut.length === 0) return result;
  const note = `（结果太长，没有全部放进来：${leftOut.join('，')}。需要的话缩小范围，或者分几次取）`;
  return { ...short, message: `${result.message ?? ''}${note}` };
}

/**
 * The same for whatever a job gives, before it is sent: a large one takes seconds on its way. With some room for the message,
 * so that nothing is left out twice.
 */
export const limitedAnswer = (answer: unknown): unknown =>
  isRecord(answer) && 'success' in answer ? limitedResult(answer as ToolResult, MAX_CHARS - 2000) : answer;

const isPlain = (value: unknown): boolean => typeof value !== 'object' || value === null;

/** As JSON, and no further than `max`. */
function lengthOf(value: unknown, max: number): number {
  if (typeof value === 'string') return value.length + 2;
  if (isPlain(value)) return 5;
  let length = 2;
  const isList = Array.isArray(value);
  for (const key in value as object) {
    length += (isList ? 1 : key.length + 4) + lengthOf((value as JsonRecord)[key], max - length);
    if (length > max) break;
  }
  return length;
}

function withoutRest(value: unknown, max: number, name: string, leftOut: string[]): unknown {
  if (isPlain(value) || lengthOf(value, max) <= max) return value;
  return Array.isArray(value)
    ? shortList(value, max, name, leftOut)
    : shortRecord(value as JsonRecord, max, name, leftOut);
}

function shortList(list: readonly unknown[], max: number, name: string, leftOut: string[]): unknown[] {
  let left = max;
  const end = list.findIndex((member) => {
    left -= lengthOf(member, left) + 1;
    return left < 0;
  });
  // A first one that is too long alone is better than none.
  const taken = end === 0 ? [withoutRest(list[0], max, name, leftOut)] : list.slice(0, end);
  if (list.length > taken.length) leftOut.push(`${name || '列表'} 还有 ${list.length - taken.length} 项`);
  return taken;
}

/** What is short stays whole, and the long members share the rest. */
function shortRecord(record: JsonRecord, max: number, name: string, leftOut: string[]): JsonRecord {
  const isTop = name === '' || name === 'data';
  const members = Object.entries(record).map(([key, member]) => {
    const isCutLater = isTop && typeof member === 'string';
    return { key, member, length: key.length + 4 + Math.min(lengthOf(member, max), isCutLater ? CUT_TEXT : max) };
  });
  const kept = new Map<string, unknown>();
  let left = max;
  for (const [i, { key, member, length }] of members.toSorted((a, b) => a.length - b.length).entries()) {
    const share = length <= left ? length : left / (members.length - i);
    if (length > left && (isPlain(member) || share < MIN_SHARE)) continue;
    kept.set(key, length <= left ? member : withoutRest(member, share, key, leftOut));
    left -= share;
  }
  if (kept.size < members.length) leftOut.push(`${name || '结果'} 还有 ${members.length - kept.size} 项`);
  return Object.fromEntries(members.flatMap(({ key }) => (kept.has(key) ? [[key, kept.get(key)]] : [])));
}

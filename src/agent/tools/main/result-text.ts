import { isRecord, type JsonRecord } from '../../../base/data/shared/objects';
import { cutText, escapeRegex } from '../../../base/data/shared/text';
import { CUT_MARK } from '../shared/tool-card';

export const MAX_RESULT = 51_200; // characters
const REST_MARK = '……（后面的太长，没有放进来）';
/** Shorter texts are not worth a cut. */
const MIN_CUT = 500;

/** What the model reads of a result: its JSON text. A long one loses the middle of its longest texts. */
export function resultText(result: unknown, max = MAX_RESULT): string {
  let fitting = result;
  let text = JSON.stringify(result);
  while (text.length > max) {
    const place = longestText(fitting);
    if (!place || place.text.length < MIN_CUT) return cutText(text, max, REST_MARK);
    // Quotes and line breaks are longer in JSON than in the text.
    const share = place.text.length / JSON.stringify(place.text).length;
    let kept = place.text.length;
    const whole = fitting;
    while (text.length > max && kept > 0) {
      kept = Math.max(0, Math.floor(kept - (text.length - max) * share) - 50);
      fitting = replaced(whole, place.path, withoutMiddle(place.text, kept));
      text = JSON.stringify(fitting);
    }
  }
  return text;
}

/** Of a text that loses its middle, the share that stays of its beginning. */
export const HEAD_SHARE = 0.75;
const gapMark = (missing: number | string): string =>
  `……（中间还有 ${missing} 字没有放进来，用 grep 或 bash 看需要的部分）……`;
export const gapOf = (missing: number | string): string => `\n${gapMark(missing)}\n`;
const GAP = new RegExp(gapOf('(\\d+)'));
const MARK = new RegExp([gapMark('\\d+'), REST_MARK, escapeRegex(CUT_MARK)].join('|'));
/** How much a text has lost of its middle before. */
export const missingIn = (text: string): number => Number(GAP.exec(text)?.[1] ?? 0);
/** What stands for the middle or the rest in a text that was copied from a result; undefined for others. */
export const markIn = (text: string): string | undefined => MARK.exec(text)?.[0];

function withoutMiddle(text: string, kept: number): string {
  const head = Math.floor(kept * HEAD_SHARE);
  const end = text.length - (kept - head);
  const middle = text.slice(head, end);
  // It may have lost some already.
  const missing = middle.replace(GAP, '').length + missingIn(middle);
  return cutText(text, head) + gapOf(missing) + text.slice(end);
}

interface Place {
  path: string[];
  text: string;
}

function longestText(value: unknown, path: string[] = []): Place | null {
  if (typeof value === 'string') return { path, text: value };
  if (typeof value !== 'object' || value === null) return null;
  let longest: Place | null = null;
  for (const [key, member] of Object.entries(value)) {
    const place = longestText(member, [...path, key]);
    if (place && place.text.length > (longest?.text.length ?? -1)) longest = place;
  }
  return longest;
}

function replaced(value: unknown, [key, ...path]: string[], text: string): unknown {
  if (key === undefined) return text;
  if (Array.isArray(value))
    return value.map((member, i) => (String(i) === key ? replaced(member, path, text) : member));
  return isRecord(value) ? ({ ...value, [key]: replaced(value[key], path, text) } satisfies JsonRecord) : value;
}

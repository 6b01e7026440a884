import { quoteLongNumbers } from '../../../base/data/shared/exact-json';
import { isRecord, type JsonRecord, ownValue, parseJson } from '../../../base/data/shared/objects';
import { trimmed } from '../../../base/data/shared/text';
import { withoutEmphasis } from '../../../shell/ui/shared/emphasis';

const FENCE = /```(?:json)?([\s\S]*?)```/i;
/** A quote that nothing of the JSON follows belongs to the text. */
const textIn = (quote: string): string => {
  const inner = `${quote}(?!\\s*(?:[,:\\]}]|/[/*]|$))`;
  return `${quote}[^${quote}\\\\]*(?:(?:\\\\[\\s\\S]|${inner})[^${quote}\\\\]*)*${quote}`;
};
/** Small models also write the quotes of Python, or Chinese ones. */
const TEXT = `${textIn('"')}|${textIn("'")}|“[^“”]*”`;
const COMMENT = '//[^\\n]*|/\\*[\\s\\S]*?\\*/';
const PARTS = new RegExp(`${TEXT}|${COMMENT}|[[\\]{}]`, 'g');

/** A model's reply without the code fence that it may stand in. */
export const unfenced = (reply: string): string => (FENCE.exec(reply)?.[1] ?? reply).trim();

const escaped = (text: string): string =>
  text
    .slice(1, -1)
    .replace(/\\[\s\S]|["\p{Cc}]/gu, (sign) =>
      /^\\[^'\n]/.test(sign) ? sign : JSON.stringify(sign.slice(-1)).slice(1, -1),
    );

const PLAIN_SIGNS: Readonly<Record<string, string>> = { '：': ':', '，': ',' };
const PLAIN_WORDS: Readonly<Record<string, string>> = { True: 'true', False: 'false', None: 'null' };

/** JSON as a model has written it, as far as it can mean only one thing, as JSON. */
function plainJson(written: string): string {
  const withPlainSigns = written
    .replace(/^\s*```\w*|```\s*$/g, '')
    .replace(new RegExp(`(${TEXT})|${COMMENT}|[：，]`, 'g'), (part, text?: string) =>
      text ? `"${escaped(text)}"` : (PLAIN_SIGNS[part] ?? ''),
    );
  return withPlainSigns.replace(/"[^"\\]*(?:\\.[^"\\]*)*"|,(?=\s*[\]}])|([a-z_]\w*)(\s*:)?/gi, (part, word, colon) => {
    if (part === ',') return '';
    return colon ? `"${word}":` : (ownValue(PLAIN_WORDS, part) ?? part);
  });
}

/**
 * Reads JSON as models write it: in a fence, with comments, real line breaks and quotes in its texts, a comma too many, or
 * other signs. Long numbers are texts. null: not readable.
 */
export function modelJson(json: string): unknown {
  return parseJson(quoteLongNumbers(json)) ?? parseJson(quoteLongNumbers(plainJson(json)));
}

/** Where the first object or list of a text ends; -1: it doesn't. */
export function jsonEnd(text: string): number {
  let depth = 0;
  for (const { 0: part, index } of text.matchAll(PARTS)) {
    if (part.length > 1) continue;
    depth += '[{'.includes(part) ? 1 : -1;
    if (depth <= 0) return index + 1;
  }
  return -1;
}

/** An object that breaks off in one of its lists, with the objects of that list that came whole; null for any other. */
export function withWholeEntries(json: string): unknown {
  const open: string[] = [];
  let whole: { json: string; depth: number } | undefined;
  for (const { 0: part, index } of json.matchAll(PARTS)) {
    if (part.length > 1) continue;
    if ('[{'.includes(part)) open.push(part === '[' ? ']' : '}');
    else open.pop();
    const depth = open.length;
    if (whole && depth < whole.depth) whole = undefined;
    if (part === '}' && open.at(-1) === ']')
      whole = { json: json.slice(0, index + 1) + open.toReversed().join(''), depth };
  }
  return whole ? modelJson(whole.json) : null;
}

/** One of its texts, for a place that shows no Markdown; "" for anything else. */
export const plainText = (value: unknown): string => withoutEmphasis(trimmed(value));

/** The objects that came whole, in a list that may break off. */
export function wholeObjects(reply: string): JsonRecord[] {
  const objects: unknown[] = [];
  let rest = reply.slice(reply.indexOf('[') + 1);
  for (let end = jsonEnd(rest); end > 0; end = jsonEnd(rest)) {
    objects.push(modelJson(rest.slice(rest.indexOf('{'), end)));
    rest = rest.slice(end);
  }
  return objects.filter(isRecord);
}

/** The object or list in a model's reply, whatever stands around it; null when it can't be read. */
export function jsonIn(reply: string, [open, close]: '{}' | '[]'): unknown {
  // A fence may also stand inside one of its texts.
  for (const text of [unfenced(reply), reply]) {
    const found = modelJson(text.slice(text.indexOf(open!), text.lastIndexOf(close!) + 1));
    if (found !== null) return found;
  }
  return null;
}

/** The objects of the list in a model's reply; null when it can't be read. Around a single one models forget the brackets. */
export function objectsIn(reply: string): JsonRecord[] | null {
  const list = jsonIn(reply, '[]');
  // A list of texts stands inside that one.
  if (Array.isArray(list) && (list.length === 0 || list.some(isRecord))) return list.filter(isRecord);
  const single = jsonIn(reply, '{}');
  return isRecord(single) ? [single] : null;
}

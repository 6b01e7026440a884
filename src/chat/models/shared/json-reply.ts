import { isRecord, type JsonRecord, parseJson } from '../../../base/data/shared/objects';
import { trimmed } from '../../../base/data/shared/text';
import { withoutEmphasis } from '../../../shell/ui/shared/emphasis';

const FENCE = /```(?:json)?([\s\S]*?)```/i;
/** A quote that nothing of the JSON follows belongs to the text. */
const TEXT = /"(?:[^"\\]|\\[\s\S]|"(?!\s*(?:[,:\]}]|$)))*"/;

/** A model's reply without the code fence that it may stand in. */
export const unfenced = (reply: string): string => (FENCE.exec(reply)?.[1] ?? reply).trim();

const escaped = (text: string): string =>
  text
    .slice(1, -1)
    .replace(/\\[\s\S]|["\p{Cc}]/gu, (sign) => (sign.length > 1 ? sign : JSON.stringify(sign).slice(1, -1)));

const PLAIN_SIGNS: Readonly<Record<string, string>> = { '：': ':', '，': ',' };

/** Small models write all signs in Chinese, or the quotes of Python. */
const withPlainSigns = (json: string): string =>
  json.includes('"')
    ? json
    : json.replace(/“([^“”]*)”|'((?:[^'\\]|\\.)*)'|[：，]/g, (sign, chinese?: string, single?: string) =>
        sign in PLAIN_SIGNS ? PLAIN_SIGNS[sign]! : JSON.stringify(chinese ?? single),
      );

/**
 * Reads JSON as models write it: with real line breaks and quotes in its texts, a comma too many, or other signs. null: not
 * readable.
 */
export function modelJson(json: string): unknown {
  const plain = withPlainSigns(json);
  const repair = (part: string): string => (part === ',' ? '' : `"${escaped(part)}"`);
  return parseJson(plain) ?? parseJson(plain.replace(new RegExp(`${TEXT.source}|,(?=\\s*[\\]}])`, 'g'), repair));
}

/** Where the first object or list of a text ends; -1: it doesn't. */
export function jsonEnd(text: string): number {
  let depth = 0;
  for (const { 0: part, index } of text.matchAll(new RegExp(`${TEXT.source}|[[\\]{}]`, 'g'))) {
    if (part.length > 1) continue;
    depth += '[{'.includes(part) ? 1 : -1;
    if (depth <= 0) return index + 1;
  }
  return -1;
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

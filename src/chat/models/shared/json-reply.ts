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

/** Reads JSON as models write it: with real line breaks and quotes in its texts, or a comma too many. null: not readable. */
export function modelJson(json: string): unknown {
  const repair = (part: string): string => (part === ',' ? '' : `"${escaped(part)}"`);
  return parseJson(json) ?? parseJson(json.replace(new RegExp(`${TEXT.source}|,(?=\\s*[\\]}])`, 'g'), repair));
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

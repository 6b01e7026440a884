import { parseJson } from '../../../base/data/shared/objects';

const FENCE = /```(?:json)?([\s\S]*?)```/i;

/** A model's reply without the code fence that it may stand in. */
export const unfenced = (reply: string): string => (FENCE.exec(reply)?.[1] ?? reply).trim();

/** The object or list in a model's reply, whatever stands around it; null when it can't be read. */
export function jsonIn(reply: string, [open, close]: '{}' | '[]'): unknown {
  // A fence may also stand inside one of its texts.
  for (const text of [unfenced(reply), reply]) {
    const json = text.slice(text.indexOf(open!), text.lastIndexOf(close!) + 1);
    // Models like to leave a comma at the end of a list.
    const found = parseJson(json) ?? parseJson(json.replace(/,(?=\s*[\]}])/g, ''));
    if (found !== null) return found;
  }
  return null;
}

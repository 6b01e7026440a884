import { isRecord, type JsonRecord, recordOf } from '../../../base/data/shared/objects';
import { manualOf, manualTitle } from '../../tools/main/manual';
import type { Tool } from '../../tools/main/tool';

/** Shorter values may be the same by chance, and say something. */
const MIN_REPEATED = 40; // characters as JSON

/** A result as the model gets it. `knows`: whether a text stands in what it has read already. */
export function toldResult(
  result: unknown,
  { tool, args, knows }: { tool: Tool | null; args: JsonRecord | null; knows(text: string): boolean },
): unknown {
  if (!isRecord(result)) return result;
  const told = isRecord(result.data) ? { ...result, data: withoutRepeated(result.data, recordOf(args)) } : result;
  const manual = tool?.brief && !knows(manualTitle(tool.name)) ? manualOf(tool) : '';
  return manual ? { ...told, manual } : told;
}

/** The model knows what it has written itself. */
function withoutRepeated(data: JsonRecord, args: JsonRecord): JsonRecord {
  const given = new Set(Object.values(args).map((value) => JSON.stringify(value)));
  const isNews = ([, value]: [string, unknown]): boolean => {
    const text = JSON.stringify(value) ?? '';
    return text.length < MIN_REPEATED || !given.has(text);
  };
  return Object.fromEntries(Object.entries(data).filter(isNews));
}

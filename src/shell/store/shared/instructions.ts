import { type JsonRecord, recordsOf } from '../../../base/data/shared/objects';
import type { AiCustomPersona } from './records';

/** What the rules that the user taught in conversation say together; undefined for a record without any. */
export function joinedInstructions({ history }: JsonRecord | AiCustomPersona): string | undefined {
  if (!Array.isArray(history)) return undefined;
  return recordsOf<AiCustomPersona['history'][number]>(history)
    .map(({ instruction }) => instruction)
    .join('\n\n');
}

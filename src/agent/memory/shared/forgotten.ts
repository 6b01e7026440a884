import { parseJson, recordOf } from '../../../base/data/shared/objects';
import { asText } from '../../../base/data/shared/text';
import { type ChatMessage, callsOf } from '../../shared/messages';
import { withoutClauses } from './clauses';
import { isAbout } from './tokenize';

/** What a conversation has said, without what the user wanted forgotten in it: else it would be remembered anew. */
export function withoutForgotten(said: string, messages: readonly Partial<ChatMessage>[]): string {
  const forgotten = messages
    .flatMap(callsOf)
    .filter((call) => call.function?.name === 'unpin_memory')
    .map((call) => asText(recordOf(parseJson(call.function.arguments)).content).trim())
    .filter(Boolean);
  if (forgotten.length === 0) return said;
  return withoutClauses(said, (clause) => forgotten.some((subject) => isAbout(clause, subject)));
}

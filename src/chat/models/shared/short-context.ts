import { type JsonRecord, recordOf, recordsOf } from '../../../base/data/shared/objects';
import { asText } from '../../../base/data/shared/text';
import { SHORT_CONTEXT } from './model-error';
import type { ChatUsage } from './usage';

/** Tokens; no model has so few. Who tells less counts only what is new since the last question. */
const LEAST_CONTEXT = 1024;
const HAN = /\p{Script=Han}/u;
const PIECES = /[^\sa-z\d\p{Script=Han}]?[a-z]+|\d{1,3}|\p{Script=Han}+|[^\sa-z\d\p{Script=Han}]+/giu;

/**
 * Whether a model saw only the end of a question: programs such as Ollama cut off what their context doesn't hold, and
 * say nothing. They tell fewer tokens then than were sent in any case.
 */
export function sawOnlyTheEnd({ system, messages, tools }: JsonRecord, usage: ChatUsage | null): boolean {
  const seen = usage?.prompt ?? 0;
  if (seen < LEAST_CONTEXT) return false;
  const texts = recordsOf<JsonRecord>(messages).flatMap(({ content, tool_calls }) => [
    ...(Array.isArray(content) ? recordsOf<JsonRecord>(content).map(({ text }) => text) : [content]),
    ...recordsOf<JsonRecord>(tool_calls).map((call) => recordOf(call.function).arguments),
  ]);
  const told = fewestTokens([system, ...texts].map(asText).join('\n'));
  const offered = tools ? fewestTokens(JSON.stringify(tools)) : 0;
  // Some models get the tools in a shorter form.
  if (seen < told + offered / 2) return true;
  // A context that is full to its last token is a power of two: then a likely count does.
  return Number.isInteger(Math.log2(seen)) && seen < (told + offered) * 1.3;
}

/** No tokenizer needs fewer: it joins no two words but those of Chinese, and to a word only the sign before it. */
function fewestTokens(text: string): number {
  const pieces = text.match(PIECES) ?? [];
  return pieces.reduce((sum, piece) => sum + (HAN.test(piece) ? Math.ceil(piece.length / 2.5) : 1), 0);
}

const told = new Set<string>();

/** What the user is told of it: once for each model, until the application ends, and "" afterwards. */
export function shortContextNotice(model: string): string {
  if (told.has(model)) return '';
  told.add(model);
  return SHORT_CONTEXT;
}

import { type JsonRecord, recordOf, recordsOf } from '../../../base/data/shared/objects';
import { asText } from '../../../base/data/shared/text';
import type { ModelEndpointConfig } from '../../../shell/store/shared/records';
import type { ChatUsage } from './usage';

/** Tokens; no model has so few. Who tells less counts only what is new since the last question. */
const LEAST_CONTEXT = 1024;
const HAN = /\p{Script=Han}/u;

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
  // Some models get the tools in a shorter form. A context that is full to its last token is a power of two.
  return seen < told + offered / 2 || (seen < told + offered && Number.isInteger(Math.log2(seen)));
}

/** No tokenizer needs fewer: words and rows of signs are never joined, and Chinese words have two characters on average. */
function fewestTokens(text: string): number {
  const pieces = text.match(/[a-z]+|\d{1,3}|\p{Script=Han}+|[^\sa-z\d\p{Script=Han}]+/giu) ?? [];
  return pieces.reduce((sum, piece) => sum + (HAN.test(piece) ? Math.ceil(piece.length / 2) : 1), 0);
}

const told = new Set<string>();

/** Once for each model, until the application ends. */
export function isFirstWord({ baseUrl, model }: ModelEndpointConfig): boolean {
  const service = `${baseUrl} ${model}`;
  const isFirst = !told.has(service);
  told.add(service);
  return isFirst;
}

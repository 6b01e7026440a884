import { type JsonRecord, recordOf, recordsOf } from '../../../base/data/shared/objects';
import { asText, cutText } from '../../../base/data/shared/text';
import { plainSchema, typedSchema } from './tool-schemas';
import { inTurns } from './turns';

export type Change = (body: JsonRecord) => JsonRecord;

const MAX_TOOLS = 128;
const MAX_DESCRIPTION = 1024; // characters
/** Stands where a service wants a reply or a text, and there is none. */
export const YES = '好。';

/** A request is nothing without them. */
const NEEDED = new Set(
  'model messages tools stream max_tokens max_completion_tokens system role content tool_calls tool_call_id id type function'.split(
    ' ',
  ),
);

const leftOut = (record: JsonRecord, isLeftOut: (field: string) => boolean): JsonRecord =>
  Object.fromEntries(Object.entries(record).filter(([field]) => NEEDED.has(field) || !isLeftOut(field)));

const callsOf = (message: JsonRecord): JsonRecord[] => recordsOf(message.tool_calls);

/** What the service could do without: fields of the request, of its messages and of the calls in them. */
export function optionalFields(body: JsonRecord): Set<string> {
  const messages = recordsOf<JsonRecord>(body.messages);
  const fields = [body, ...messages, ...messages.flatMap(callsOf)].flatMap(Object.keys);
  return new Set(fields.filter((field) => !NEEDED.has(field)));
}

export const withMessages =
  (change: (messages: readonly JsonRecord[]) => JsonRecord[]): Change =>
  (body) => ({ ...body, messages: change(recordsOf(body.messages)) });

/** Wherever they stand. */
export function without(...fields: string[]): Change {
  const isLeftOut = (field: string): boolean => fields.includes(field);
  const messages = withMessages((list) =>
    list.map((message) => {
      const calls = callsOf(message).map((call) => leftOut(call, isLeftOut));
      return { ...leftOut(message, isLeftOut), ...(calls.length > 0 && { tool_calls: calls }) };
    }),
  );
  return (body) => messages(leftOut(body, isLeftOut));
}

/** For models that can't do without thinking, though the user doesn't want it. */
export const fewThoughts: Change = (body) =>
  recordOf(body.thinking).type === 'disabled' || body.enable_thinking === false
    ? { ...without('thinking', 'enable_thinking')(body), reasoning_effort: 'low' }
    : body;

export const longestReply =
  (tokens: number): Change =>
  (body) => {
    const field = 'max_completion_tokens' in body ? 'max_completion_tokens' : 'max_tokens';
    return { ...body, [field]: Math.min(Number(body[field] ?? tokens), tokens) };
  };

/** Only where the request names one. */
export const shorterReply =
  (tokens: number): Change =>
  (body) =>
    'max_tokens' in body || 'max_completion_tokens' in body ? longestReply(tokens)(body) : body;

export const anyLength: Change = ({ max_tokens: _, max_completion_tokens: _other, ...body }) => body;

/** Without anything that could be left out, but for what belongs to the messages. */
export const plainest: Change = (body) =>
  withMessages((messages) => withText(' ')(strictTurns(messages)))(leftOut(body, () => true));

/** No user speaks right behind a tool's result, nor twice in a row. */
export const strictTurns = (messages: readonly JsonRecord[]): JsonRecord[] =>
  inTurns(messages).flatMap((message, place, all): JsonRecord[] =>
    message.role === 'user' && all[place - 1]?.role === 'tool'
      ? [{ role: 'assistant', content: YES }, message]
      : [message],
  );

/** For messages that say nothing besides their calls. */
export const withText =
  (text: string) =>
  (messages: readonly JsonRecord[]): JsonRecord[] =>
    messages.map((message) => (isBlank(message.content) ? { ...message, content: text } : message));

const isBlank = (content: unknown): boolean => !Array.isArray(content) && asText(content).trim() === '';

/** Some models know only ids of nine letters and digits; a task may come from a service that gives others. */
export function withShortIds(messages: readonly JsonRecord[]): JsonRecord[] {
  const ids = new Map<unknown, string>();
  for (const { id } of messages.flatMap(callsOf))
    ids.set(id, ids.get(id) ?? `call${String(ids.size).padStart(5, '0')}`);
  return messages.map((message) => {
    if (message.role === 'tool') return { ...message, tool_call_id: ids.get(message.tool_call_id) };
    const calls = callsOf(message).map((call) => ({ ...call, id: ids.get(call.id) }));
    return calls.length > 0 ? { ...message, tool_calls: calls } : message;
  });
}

/** Each call with its result behind it, as if the model had waited for one before the next. */
export const oneByOne = (messages: readonly JsonRecord[]): JsonRecord[] =>
  messages.flatMap((message, place) => {
    const calls = callsOf(message);
    if (message.role === 'tool') return [];
    if (calls.length === 0) return [message];
    const results = messages.slice(place + 1, place + 1 + calls.length);
    return calls.flatMap((call) => [
      { ...message, tool_calls: [call] },
      ...results.filter(({ tool_call_id }) => tool_call_id === call.id),
    ]);
  });

/** The thoughts behind each call under the name that most services have for them, empty where none came. */
export const withThoughts = withMessages((messages) =>
  messages.map((message) =>
    callsOf(message).length === 0 || message.reasoning_content
      ? message
      : { ...message, reasoning_content: message.reasoning ?? '' },
  ),
);

export const toolCount = (body: JsonRecord): number => recordsOf(body.tools).length;

const withToolList =
  (change: (tools: readonly JsonRecord[]) => readonly JsonRecord[]): Change =>
  (body) =>
    body.tools ? { ...body, tools: change(recordsOf(body.tools)) } : body;

const isOwn = (tool: JsonRecord): boolean => !asText(recordOf(tool.function).name).startsWith('mcp__');

/** Those of the user's servers are the first to go. */
export const fewerTools = withToolList((tools) =>
  tools.length <= MAX_TOOLS
    ? tools
    : [...tools.filter(isOwn), ...tools.filter((tool) => !isOwn(tool))].slice(0, MAX_TOOLS),
);
export const ownTools = withToolList((tools) => tools.filter(isOwn));

const withEachTool = (change: (called: JsonRecord) => JsonRecord): Change =>
  withToolList((tools) => tools.map((tool) => ({ ...tool, function: change(recordOf(tool.function)) })));

export const shortDescriptions = withEachTool((called) => ({
  ...called,
  description: cutText(asText(called.description), MAX_DESCRIPTION),
}));
export const withTypes = withEachTool((called) => ({
  ...called,
  parameters: typedSchema(recordOf(called.parameters)),
}));

/** Without any for a tool that takes nothing: some services refuse an empty list of arguments. */
export const withPlainSchemas = withEachTool(({ parameters, ...called }) => {
  const plain = plainSchema(recordOf(parameters));
  return Object.keys(recordOf(plain.properties)).length > 0 ? { ...called, parameters: plain } : called;
});

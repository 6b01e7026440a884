import { isRecord, type JsonRecord } from '../../../base/data/shared/objects';
import { inTurns } from '../../../chat/models/shared/turns';
import type { ChatMessage, ToolCall } from '../../shared/messages';
import type { InputSchema } from '../../tools/main/arguments';
import type { ApiTool } from '../../tools/main/tool';
import { quickHash } from './cache-compact';

const MAX_TOOL_NAME = 64; // many services refuse longer ones
const OMITTED = '（前面聊的省略）';
/** Under these names services send what a model thinks, and want it back beside the calls that it led to. */
export const THINKING_FIELDS = ['reasoning_content', 'reasoning', 'reasoning_details'] as const;

/** A tool's name as services take it: a long one keeps its beginning and gets a digest. */
export function wireToolName(name: string): string {
  return name.length <= MAX_TOOL_NAME ? name : `${name.slice(0, MAX_TOOL_NAME - 13)}_${quickHash(name)}`;
}

/** A tool as services take it. They refuse the whole request for one that they don't understand. */
export const wireTool = ({ type, function: tool }: ApiTool): ApiTool => ({
  type,
  function: { ...tool, name: wireToolName(tool.name), parameters: wireSchema(tool.parameters) },
});

function wireSchema(schema: InputSchema): InputSchema {
  const { properties = {}, ...rest } = completed(schema);
  const typed = Object.entries(properties).map(([name, property]) => [
    name,
    isRecord(property) && property.items ? { type: 'array', ...property } : property,
  ]);
  return { type: 'object', ...rest, properties: Object.fromEntries(typed) };
}

/** Servers outside leave null where they mean nothing, and don't always say what a list holds. */
function completed<T>(schema: T): T {
  if (Array.isArray(schema)) return schema.map((member) => completed(member)) as T;
  if (!isRecord(schema)) return schema;
  const members = Object.entries(schema).filter(([, member]) => member !== null);
  const given = Object.fromEntries(members.map(([name, member]) => [name, completed(member)]));
  return (given.type === 'array' ? { items: {}, ...given } : given) as T;
}

/**
 * The list as services take it: only message 0 is `system`, and users and replies take turns. Many refuse anything else.
 * `thinks`: the model does, so that its calls need the thoughts behind them.
 */
export function wireMessages(messages: readonly ChatMessage[], thinks: boolean): JsonRecord[] {
  const sent = inTurns(messages.map((message, place) => wireMessage(message, place === 0, thinks)));
  const first = sent.findIndex(({ role }) => role !== 'system');
  return sent[first]?.role === 'assistant' ? sent.toSpliced(first, 0, { role: 'user', content: OMITTED }) : sent;
}

function wireMessage(message: ChatMessage, isFirst: boolean, thinks: boolean): JsonRecord {
  const { role, content, tool_calls, tool_call_id } = message;
  if (role === 'tool') return { role, tool_call_id, content };
  if (role !== 'assistant' || !tool_calls) return { role: role === 'system' && !isFirst ? 'user' : role, content };
  return { role, content, ...thoughtsIn(message, thinks), tool_calls: tool_calls.map(wireCall) };
}

function thoughtsIn(message: ChatMessage, thinks: boolean): JsonRecord {
  const fields = THINKING_FIELDS.filter((field) => message[field] !== undefined);
  if (thinks && fields.length === 0) return { reasoning_content: '' };
  return Object.fromEntries(fields.map((field) => [field, message[field]]));
}

const wireCall = ({ function: called, ...call }: ToolCall): JsonRecord => ({
  ...call,
  function: { ...called, name: wireToolName(called.name) },
});

import { isRecord, type JsonRecord } from '../../../base/data/shared/objects';
import type { InputSchema } from '../../tools/main/arguments';
import type { ApiTool } from '../../tools/main/tool';
import type { ChatMessage, ToolCall } from '../shared/messages';
import { quickHash } from './cache-compact';

const MAX_TOOL_NAME = 64; // many services refuse longer ones
const OMITTED = '（前面聊的省略）';
/** Under these names services send what a model thinks, and want it back beside the calls that it led to. */
export const THINKING_FIELDS = ['reasoning_content', 'reasoning', 'reasoning_details'] as const;

/** What the service of this run refuses or insists on. */
export interface WireForm {
  /** Fields that it does not want back. */
  readonly dropped: ReadonlySet<string>;
  /** What a message with calls brings: the thoughts that came, an empty `reasoning_content` without any, or always one. */
  readonly thinking: 'asCame' | 'orEmpty' | 'always';
  /** It knows no system role. */
  readonly foldsSystem: boolean;
}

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
 */
export function wireMessages(messages: readonly ChatMessage[], form: WireForm): JsonRecord[] {
  const sent: JsonRecord[] = [];
  messages.forEach((message, place) => {
    const next = wireMessage(message, place === 0, form);
    const last = sent.at(-1);
    if (next.role === 'assistant' && (!last || last.role === 'system')) sent.push({ role: 'user', content: OMITTED });
    if (last && isJoinable(last) && isJoinable(next) && last.role === next.role)
      sent[sent.length - 1] = { ...last, content: joined(last.content, next.content) };
    else sent.push(next);
  });
  return form.foldsSystem ? foldSystem(sent) : sent;
}

const isJoinable = ({ role, tool_calls }: JsonRecord): boolean =>
  role === 'user' || (role === 'assistant' && tool_calls === undefined);

function wireMessage(message: ChatMessage, isFirst: boolean, form: WireForm): JsonRecord {
  const { role, content, tool_calls, tool_call_id } = message;
  if (role === 'tool') return { role, tool_call_id, content };
  if (role !== 'assistant' || !tool_calls) return { role: role === 'system' && !isFirst ? 'user' : role, content };
  const calls = tool_calls.map((call) => wireCall(call, form.dropped));
  return { role, content, ...thinkingOf(message, form), tool_calls: calls };
}

/** Thinking models refuse their own calls without the thoughts behind them. */
function thinkingOf(message: ChatMessage, { dropped, thinking }: WireForm): JsonRecord {
  const fields = THINKING_FIELDS.filter((field) => message[field] !== undefined && !dropped.has(field));
  const thoughts = Object.fromEntries(fields.map((field) => [field, message[field]]));
  const isMissing = thinking === 'always' ? !thoughts.reasoning_content : thinking === 'orEmpty' && fields.length === 0;
  return isMissing ? { ...thoughts, reasoning_content: thoughts.reasoning ?? '' } : thoughts;
}

function wireCall({ id, type, function: called, ...more }: ToolCall, dropped: ReadonlySet<string>): JsonRecord {
  const rest = Object.entries(more).filter(([field]) => !dropped.has(field));
  return { ...Object.fromEntries(rest), id, type, function: { ...called, name: wireToolName(called.name) } };
}

/** Texts are joined by an empty line. With a picture, both are lists of blocks. */
function joined(first: unknown, second: unknown): unknown {
  if (typeof first === 'string' && typeof second === 'string') return [first, second].filter(Boolean).join('\n\n');
  return [first, second].flatMap((content) =>
    Array.isArray(content) ? content.filter(isRecord) : [{ type: 'text', text: content }],
  );
}

function foldSystem([system, ...messages]: JsonRecord[]): JsonRecord[] {
  if (!system) return [];
  const instruction = { role: 'user', content: `[系统指令] ${system.content}` };
  const [first, ...rest] = messages;
  if (first?.role !== 'user') return [instruction, ...messages];
  return [{ ...first, content: joined(instruction.content, first.content) }, ...rest];
}

import type { ModelMessage } from '../../shell/bridge/shared/types';

/** Begins the message that stands for what was left out; the memory looks for it. */
export const COMPACTED = '[上下文已压缩]';

/** Begins the message that tells of the task before; the user has said none of it. */
export const BEFORE = '【上一个任务做过的事】';

/** One call of a tool, as chat completions have it. Services add fields of their own and want them back. */
export interface ToolCall {
  id: string;
  type: 'function';
  function: { name: string /** JSON text of an object. */; arguments: string };
  [more: string]: unknown;
}

/**
 * An entry of a task's message list. Message 0 is the system message; the loop's own later ones are `system`, too.
 * No message is changed once it is in a list.
 */
export interface ChatMessage extends ModelMessage {
  tool_calls?: ToolCall[];
  tool_call_id?: string;
  /** What the user asked this task for, or added when it went on: kept word for word. */
  isTask?: true;
}

export const callsOf = ({ role, tool_calls }: Partial<ChatMessage>): readonly ToolCall[] =>
  role === 'assistant' && Array.isArray(tool_calls) ? tool_calls : [];

/** Remembers what is worked out for a message for as long as the message lives. */
export function remembered<T>(workOut: (message: ChatMessage) => T): (message: ChatMessage) => T {
  const known = new WeakMap<ChatMessage, T>();
  return (message) => {
    let value = known.get(message);
    if (value === undefined) {
      value = workOut(message);
      known.set(message, value);
    }
    return value;
  };
}

/**
 * What the memory hears of a task; the others stay as empty places. Earlier tasks have told what stands before the
 * prompt, and of the loop's own words only summaries count.
 */
export function ownMessages(messages: readonly ChatMessage[]): Partial<ChatMessage>[] {
  const first = messages.findIndex(({ isTask }) => isTask);
  return messages.map((message, place) => {
    const isOwn = message.role === 'system' ? String(message.content).startsWith(COMPACTED) : place >= first;
    return isOwn ? message : {};
  });
}

import { isRecord, type JsonRecord } from '../../../base/data/shared/objects';

/** Users, and replies without calls, are joined with neighbours of the same kind. Many services want them to take turns. */
export function inTurns(messages: readonly JsonRecord[]): JsonRecord[] {
  const sent: JsonRecord[] = [];
  for (const next of messages) {
    const last = sent.at(-1);
    if (last && isJoinable(last) && isJoinable(next) && last.role === next.role)
      sent[sent.length - 1] = { ...last, content: joined(last.content, next.content) };
    else sent.push(next);
  }
  return sent;
}

const isJoinable = ({ role, tool_calls }: JsonRecord): boolean =>
  role === 'user' || (role === 'assistant' && tool_calls === undefined);

/** Texts are joined by an empty line. With a picture, both are lists of blocks. */
function joined(first: unknown, second: unknown): unknown {
  if (typeof first === 'string' && typeof second === 'string') return [first, second].filter(Boolean).join('\n\n');
  return [first, second].flatMap((content) =>
    Array.isArray(content) ? content.filter(isRecord) : [{ type: 'text', text: content }],
  );
}

/** For services without a system role: what it says opens the first message of the user. */
export function foldSystem(messages: readonly JsonRecord[]): JsonRecord[] {
  const [system, ...rest] = messages;
  if (system?.role !== 'system') return [...messages];
  return inTurns([{ role: 'user', content: `[系统指令] ${system.content}` }, ...rest]);
}

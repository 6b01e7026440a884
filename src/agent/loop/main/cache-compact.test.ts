/*
 * Checks where a message list may be cut and which old tool results give way to the placeholder.
 * Small builders make lists whose indices can be counted by hand. The clearing tests go through
 * one helper that sets the threshold to 1 token, so the trigger is out of the way unless a test
 * sets its own.
 */
import { expect, test } from 'vitest';
import type { ChatMessage } from '../../shared/messages';
import { estimateTokens } from '../../shared/token-estimate';
import {
  buildMicrocompactThreshold,
  MICROCOMPACT_PLACEHOLDER,
  microcompactMessages,
  quickHash,
  splitMessagesForCompress,
  splitMessagesForRefresh,
  toolCallGroups,
} from './cache-compact';

const plain = (role: ChatMessage['role'], content = role as string): ChatMessage => ({ role, content });
const system = plain('system');
const user = plain('user');
const reply = plain('assistant');

/** A call of each tool with its result. */
const group = (result: string, ...names: string[]): ChatMessage[] => [
  {
    role: 'assistant',
    content: '',
    tool_calls: names.map((name, i) => ({ id: `c${i}`, type: 'function', function: { name, arguments: '{}' } })),
  },
  ...names.map((_name, i): ChatMessage => ({ role: 'tool', tool_call_id: `c${i}`, content: result })),
];

test('no cut parts calls from their answers', () => {
  const messages = [system, user, ...group('{}', 'grep', 'glob'), user, reply];
  expect(toolCallGroups(messages)).toEqual([{ start: 2, end: 4 }]);
  // Of seven messages the prefix would end before index 3, and the newest four would begin there,
  // too. That parts the group 2 to 4, so both cuts move back to 2 and nothing lies between them.
  const split = splitMessagesForCompress(messages);
  expect([split.prefix, split.old, split.recent]).toEqual([[user], [], messages.slice(2)]);
});

test('the beginning and the end of a list stay', () => {
  const twelve = [system, ...Array.from({ length: 11 }, (_, i) => plain('user', String(i + 1)))];
  const numbers = (list: ChatMessage[]) => list.map((message) => Number(message.content));
  const { prefix, old, recent } = splitMessagesForCompress(twelve);
  expect([prefix, old, recent].map(numbers)).toEqual([
    [1, 2],
    [3, 4, 5, 6, 7],
    [8, 9, 10, 11],
  ]);
  expect(splitMessagesForCompress([system])).toEqual({ systemMsg: system, prefix: [], old: [], recent: [] });
  expect(splitMessagesForCompress([])).toEqual({ systemMsg: null, prefix: [], old: [], recent: [] });
  expect(splitMessagesForRefresh([system, user, reply])).toEqual({ systemMsg: system, old: [], recent: [user, reply] });
  expect(numbers(splitMessagesForRefresh(twelve).old)).toEqual([1, 2, 3, 4, 5, 6, 7]);
});

const long = JSON.stringify({ success: true, data: 'x'.repeat(4000) });
const compact = (messages: ChatMessage[], options = {}) =>
  microcompactMessages(messages, { thresholdTokens: 1, estimateTokens, ...options });
const clearedIn = (messages: readonly ChatMessage[]) =>
  messages.flatMap(({ content }, i) => (content === MICROCOMPACT_PLACEHOLDER ? [i] : []));

test('the oldest results beyond the newest five go, once', () => {
  const six = Array.from({ length: 6 }, () => group(long, 'file_read')).flat();
  const messages = [system, user, reply, ...six];
  // The six groups start at 3, 5 and so on. Six candidates less the five kept leave one, whose
  // result is at index 4.
  const first = compact(messages);
  expect([clearedIn(first.messages), first.clearedCount, first.reason]).toEqual([[4], 1, 'applied']);
  expect(messages[4]!.content).toBe(long);
  // A group that holds the placeholder is no candidate any more; five are left, and all five are
  // kept.
  expect(compact([...first.messages])).toMatchObject({ changed: false, reason: 'nothing_to_clear' });
  expect(compact(messages, { thresholdTokens: 1e6 }).reason).toBe('not_triggered');
  expect(compact(messages, { thresholdTokens: 0 }).reason).toBe('not_triggered');
  const { tokensSaved } = first;
  // Saving exactly the minimum is enough; one token short of it leaves the list unchanged.
  expect(compact(messages, { minSavings: tokensSaved }).changed).toBe(true);
  expect(compact(messages, { minSavings: tokensSaved + 1 })).toMatchObject({ messages, reason: 'below_min_savings' });
});

test.each([
  ['a failure', group(JSON.stringify({ success: false, error: 'x'.repeat(4000) }), 'file_read')],
  ['an answer of the user', group(long, 'file_read', 'ask_user')],
  ['an unknown call', [...group(long, 'file_read'), { role: 'tool' as const, tool_call_id: 'c9', content: long }]],
])('%s stays', (_name, kept) => {
  // The grep group is the one candidate, and keepGroups 1 keeps it. Were the group before it
  // clearable, too, it would be cleared and the reason would be 'applied'.
  expect(compact([system, user, reply, ...kept, ...group(long, 'grep')], { keepGroups: 1 }).reason).toBe(
    'nothing_to_clear',
  );
});

test('results are cleared before a summary is due', () => {
  // Nine tenths count for large limits, a distance of 2000 tokens for small ones; they meet at
  // 20,000. So 15,000 gives 13,000, not 13,500, and 2000 gives 0, which switches clearing off.
  expect([76_800, 20_000, 15_000, 2000].map(buildMicrocompactThreshold)).toEqual([69_120, 18_000, 13_000, 0]);
  expect(quickHash('abc')).toBe('ba7816bf8f01');
});

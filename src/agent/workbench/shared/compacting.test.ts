/*
 * Checks which part of a conversation `oldPartOf` gives up for a summary, and that `historyFor`
 * then tells the summary in its place. `talk` builds the conversations and `told` reads back what
 * a model would get. The filler that makes messages long enough is cut out before comparing.
 */
import { expect, test } from 'vitest';
import type { AgentHistoryEntry, AgentHistoryMessage } from '../../../shell/store/shared/records';
import { oldPartOf } from './compacting';
import { historyFor } from './history';

const LONG = '，还有许多别的事'.repeat(150);

/** One task after the other: its message, its work and its reply. */
const talk = (count: number, length = LONG, since = 0): AgentHistoryEntry[] =>
  Array.from({ length: count }, (_, task): AgentHistoryEntry[] => [
    { role: 'user', content: `要求${task}${length}`, timestamp: since + task * 10 + 1 },
    { type: 'process', timestamp: since + task * 10 + 2, prompt: '', messageId: `msg_${task}`, steps: [] },
    { role: 'assistant', content: `做好了${task}`, timestamp: since + task * 10 + 3 },
  ]).flat();
const own = { type: 'process' as const, timestamp: 999, prompt: '', messageId: 'own', steps: [] };
const told = (entries: AgentHistoryEntry[]) =>
  historyFor(entries, own, [], 1e6).map(({ content }) => content.replace(LONG, ''));

test('a summary stands for whole tasks, the next one for it and what followed; nothing is lost on the page', () => {
  const entries = talk(4);
  // Of 12 entries the last user message at place 7 or before is at 6, so the six entries of tasks
  // 0 and 1 are old.
  const old = oldPartOf(entries)!;
  expect(old.messages.map(({ content }) => content.replace(LONG, ''))).toEqual([
    '要求0',
    '做好了0',
    '要求1',
    '做好了1',
  ]);
  expect(old.counts).toEqual({ messages: 4, tasks: 2, steps: 0 });
  const line = (text: string, until: number): AgentHistoryMessage => ({
    role: 'system',
    content: '[已压缩]',
    timestamp: 100 + until,
    meta: { summary: { text, until } },
  });
  const first = [...entries, line('用户要了两样', old.until)];
  expect(told(first)).toEqual([expect.stringContaining('用户要了两样'), '要求2', '做好了2', '要求3', '做好了3']);
  // Tasks 2 and 3 and the first two new ones make eight messages; the earlier summary is the
  // ninth.
  const second = oldPartOf([...first, ...talk(4, LONG, 1000)])!;
  expect(second.messages).toHaveLength(9);
  expect(second.messages[0]!.content).toContain('用户要了两样');
  expect(second.messages[1]!.content).toContain('要求2');
});

// The short one has 27 entries but too few tokens. The single task has no user message in front of
// the kept entries, so nothing of it is old.
test.each([
  ['short', talk(9, '')],
  ['of one long task', talk(1)],
  ['empty', []],
])('a conversation that is %s stays as it is', (_, entries) => {
  expect(oldPartOf(entries)).toBeNull();
});

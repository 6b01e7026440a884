import { expect, test } from 'vitest';
import type { AgentHistoryEntry } from '../../../shell/store/shared/records';
import { cutBehind, mayHaveChangedFiles, tasksBehind } from './taking-back';

const STEP = { kind: 'section', text: '' } as const;
const user = (content: string, timestamp: number): AgentHistoryEntry => ({ role: 'user', content, timestamp });
const reply = (timestamp: number): AgentHistoryEntry => ({ role: 'assistant', content: '好了', timestamp });
const work = (messageId: string, timestamp: number, prompt = messageId): AgentHistoryEntry => ({
  type: 'process',
  messageId,
  timestamp,
  prompt,
  steps: [STEP],
});

/** Names of what is left: tasks in brackets, with a star where their steps are. */
const names = (entries: readonly AgentHistoryEntry[]) =>
  entries
    .map((entry) => (entry.type === 'process' ? `[${entry.messageId}${entry.steps.length ? '*' : ''}]` : entry.content))
    .join(' ');

test('one after the other: the way back leads to the first task behind the message', () => {
  const talk = [user('a', 1), work('A', 2), reply(3), user('b', 4), work('B', 5), reply(6), user('c', 7), work('C', 8)];
  expect(tasksBehind(talk, 3)).toEqual(['B', 'C']);
  expect(names(cutBehind(talk, 3, false))).toBe('a [A*] 好了 b [B]');
  expect(names(cutBehind(talk, 3, true))).toBe('a [A*] 好了 b []');
  // C has no reply: what it did is needed to go on.
  expect(names(cutBehind(talk, 6, false))).toBe('a [A*] 好了 b [B*] 好了 c [C*]');
  expect(tasksBehind([...talk.slice(0, 3), user('/x', 9)], 3)).toEqual([]);
});

test('side by side: the quicker one has its record in front, the slower one keeps its own behind its message', () => {
  const talk = [user('a', 1), user('b', 3), work('B', 4), reply(9), work('A', 2), reply(10)];
  expect(tasksBehind(talk, 0)).toEqual(['A', 'B']);
  expect(names(cutBehind(talk, 0, false))).toBe('a [A]');
  expect(names(cutBehind(talk, 1, false))).toBe('a [A] b [B]');
});

test('a task that waited began later than its message', () => {
  const talk = [user('a', 1), user('w', 3), work('A', 2), reply(5), work('W', 6, 'w，和图片'), reply(9)];
  expect(names(cutBehind(talk, 1, false))).toBe('a [A] w [W]');
});

test.each([
  ['went on later', [user('a', 1), work('A', 2), user('继续', 3), work('A', 4), reply(5)], 2],
  [
    'began later than the first behind it',
    [user('a', 1), user('b', 3), work('B', 4), reply(5), user('c', 6), work('A', 2)],
    4,
  ],
])('files stay when a task before the message %s', (_, talk, index) => {
  expect(tasksBehind(talk, index)).toBeNull();
});

test.each([
  ['file_read', false],
  ['web_search', false],
  ['file_edit', true],
  ['bash', true],
  ['mcp__drive__upload', true],
])('a task that has called %s may have changed files: %s', (toolName, expected) => {
  const steps = [{ kind: 'tool_start' as const, toolName, args: {} }];
  const entries: AgentHistoryEntry[] = [{ type: 'process', messageId: 'A', timestamp: 1, prompt: '', steps }];
  expect([mayHaveChangedFiles(entries, 'A'), mayHaveChangedFiles(entries, 'B')]).toEqual([expected, false]);
});

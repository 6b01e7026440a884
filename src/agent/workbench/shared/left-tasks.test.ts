/*
 * Pins down when a task counts as over, which stopped tasks can still be gone on with, and what
 * one of them hears when it resumes. Small builders make conversations of messages and task
 * records. Both the order of entries and their timestamps matter: a reply is looked for behind a
 * record, while a new request is recognised by being later than the stop.
 */
import { expect, test } from 'vitest';
import type { AgentHistoryEntry, AgentProcessEntry } from '../../../shell/store/shared/records';
import { isOver, leftRecords, recordOfTask, saidSince } from './left-tasks';

const says = (role: 'user' | 'assistant' | 'system', timestamp: number): AgentHistoryEntry => ({
  type: 'message',
  role,
  content: `${role} ${timestamp}`,
  timestamp,
});
const work = (messageId: string, timestamp: number, more: Partial<AgentProcessEntry> = {}): AgentProcessEntry => ({
  type: 'process',
  prompt: '',
  steps: [],
  messageId,
  timestamp,
  ...more,
});
/**
 * `at` is the moment of the stop, apart from the record's own timestamp. With a stop at 5, a user
 * message at 3 is no new request, so the answer at 6 leaves the task open.
 */
const stopped = (at: number) => ({ left: { at, typed: '写周报', workspace: null } });

test.each<[string, AgentHistoryEntry[], boolean]>([
  ['answered', [says('user', 1), work('a', 2), says('assistant', 3)], true],
  ['stopped', [says('user', 1), work('a', 2, stopped(3)), says('system', 4)], false],
  [
    'stopped, and something else was answered',
    [says('user', 1), work('a', 2, stopped(3)), says('user', 4), work('b', 5), says('assistant', 6)],
    true,
  ],
  [
    'stopped while another one worked on',
    [says('user', 1), work('a', 2, stopped(5)), says('user', 3), work('b', 4), says('assistant', 6)],
    false,
  ],
  [
    'cut off, and something else was answered',
    [says('user', 1), work('a', 2), says('user', 4), work('b', 5), says('assistant', 6)],
    false,
  ],
  [
    'cut off when its user quit, and something else was answered',
    [
      says('user', 1),
      work('a', 2, { left: { ...stopped(3).left, isCutOff: true } }),
      says('user', 4),
      says('assistant', 6),
    ],
    false,
  ],
  ['gone on with and answered', [work('a', 2, stopped(3)), says('user', 4), work('a', 5), says('assistant', 6)], true],
  ['taken back', [says('user', 1), work('a', 2, { ...stopped(3), isOver: true })], true],
])('whether a task is over that was %s', (_, entries, expected) => {
  // Each case holds a record with the id "a", hence the `!`. Where there are two, the later one is
  // judged.
  expect(isOver(entries, recordOfTask(entries, 'a')!)).toBe(expected);
});

test('the newest that was stopped comes first, and hears what was said since', () => {
  const entries = [work('a', 1, stopped(2)), says('user', 3), work('b', 4, stopped(5)), says('system', 6)];
  expect(leftRecords(entries).map(({ messageId }) => messageId)).toEqual(['b', 'a']);
  // The record of "b" and the system line are left out, so the text ends with the user's message.
  expect(saidSince(entries, 'a')).toMatch(/用户：user 3$/);
  expect(saidSince(entries, 'b')).toBe('');
});

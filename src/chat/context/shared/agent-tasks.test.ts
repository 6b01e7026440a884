/*
 * Checks the lines about the Agent's latest tasks: pairing, order, age limit, and what is said of
 * files and undone steps.
 */
import { expect, test } from 'vitest';
import type { AgentHistoryEntry } from '../../../shell/store/shared/records';
import { agentTaskLines } from './agent-tasks';

const at = (time: string): number => Date.parse(`2026-03-${time}:00`);
const said = (role: 'user' | 'assistant', content: string, time: string, meta = {}): AgentHistoryEntry => ({
  ...{ role, content, meta },
  timestamp: at(time),
});

test('the companion knows what the Agent did last: what, when, and which files', () => {
  const filesChanged = { count: 1, added: 9, deleted: 0, files: [{ path: '/桌面/信.md', added: 9, deleted: 0 }] };
  // The process entry between question and answer must not part the two.
  const letter = [
    said('user', '给妈妈写封信\n语气轻松', '03T20:00'),
    { type: 'process', timestamp: 1, prompt: '', messageId: '', steps: [] } as AgentHistoryEntry,
    said('assistant', '写好了', '03T20:15', { filesChanged }),
  ];
  const older = [
    said('user', '整理桌面', '02T09:00'),
    said('assistant', '停了', '02T09:05', { work: { isDone: false, undone: ['删除 a.md（你没有同意）'] } }),
    said('user', '有几个文件', '02T09:10'),
    said('assistant', '三个', '02T09:11', { work: { isDone: false, undone: [] } }),
  ];
  const old = [said('user', '很久以前', '01T09:00'), said('assistant', '好', '01T09:05')];
  const now = new Date(at('08T21:00'));
  // The conversations go in newest first, the lines come out oldest first. The task of 1 March is
  // seven and a half days old and falls out; that of 2 March, six and a half days old, stays.
  expect(agentTaskLines([letter, older, old], now)).toBe(
    [
      '【Agent 最近替用户做的事】',
      '3月2日 09:05「整理桌面」，没有做成：删除 a.md（你没有同意）',
      '3月2日 09:11「有几个文件」',
      '3月3日 20:15「给妈妈写封信 语气轻松」，动过的文件：/桌面/信.md',
    ].join('\n'),
  );
  expect(agentTaskLines([old], now)).toBe('');
});

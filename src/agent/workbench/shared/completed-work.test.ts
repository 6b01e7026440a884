/*
 * Feeds hand-made steps to `completedWork` and compares the text that comes out. `start` and
 * `done` build the two halves of a call: with an id they are paired by it, without one by their
 * order, and the table covers both.
 */
import { expect, test } from 'vitest';
import type { AgentProcessStep } from '../../../shell/store/shared/records';
import { completedWork } from './completed-work';

const start = (toolName: string, args: unknown, toolCallId?: string): AgentProcessStep => ({
  kind: 'tool_start',
  toolName,
  args,
  toolCallId,
});
const done = (toolName: string, data?: unknown, toolCallId?: string, success = true): AgentProcessStep => ({
  kind: 'tool_complete',
  toolName,
  success,
  data,
  toolCallId,
});

// Sections come in the order in which calls end, so b stands before a. Without ids an end takes
// the oldest open start, even when it is a failure: if the failed `one` stayed open, the result of
// `three` would be told under it. The last start has no end and isn't told.
test.each<[string, AgentProcessStep[], string]>([
  [
    'calls side by side keep their own results',
    [
      start('file_read', { file_path: 'a' }, '1'),
      start('file_read', { file_path: 'b' }, '2'),
      done('file_read', 'B', '2'),
      done('file_read', 'A', '1'),
    ],
    '【已读取文件】b\nB\n\n【已读取文件】a\nA',
  ],
  [
    'in old records the order tells, and failures count',
    [
      start('bash', { command: 'one' }),
      done('bash', '', undefined, false),
      start('bash', { command: 'two' }),
      { kind: 'tool_error', toolName: 'bash', error: 'cancelled by user' },
      start('bash', '{"command":"three"}'),
      done('bash'),
      start('bash', { command: 'left open' }),
    ],
    '【已执行命令】three\n（无输出）',
  ],
  [
    'a written file is told with its beginning',
    [start('Write', { path: 'a', content: 'x'.repeat(1500) }), done('Write', {})],
    `【已写入文件】a\n该文件已存在，内容如下：\n${'x'.repeat(1000)}\n...（内容已截断）`,
  ],
  ['other tools go by their name', [start('mcp__a__b', {}), done('mcp__a__b', 'ok')], '【已执行 mcp__a__b】\nok'],
  [
    'what was running when it was stopped',
    [
      { kind: 'tool_start', toolName: 'bash', args: { command: 'npm run dev' }, at: 1000 },
      { kind: 'tool_error', toolName: 'bash', error: 'cancelled by user', stoppedAt: 56_000 },
    ],
    '【停下时正在执行】npm run dev，已 55 秒',
  ],
  ['nothing done', [], ''],
])('%s', (_what, steps, expected) => {
  expect(completedWork(steps)).toBe(expected);
});

test('the latest ten are enough', () => {
  // Twelve calls numbered 0 to 11: the last ten are 2 to 11, still with the oldest first.
  const steps = Array.from({ length: 12 }, (_, i) => [start('mcp', {}), done('mcp', `call ${i}.`)]).flat();
  expect(completedWork(steps).match(/call \d+/g)).toEqual(Array.from({ length: 10 }, (_, i) => `call ${i + 2}`));
});

/*
 * Builds a made-up agent conversation as stored entries: question, work record and answer for each
 * task. The steps and the reply are made once and shared by all tasks, so changing the steps of
 * one record would change them in all.
 */
import type { AgentHistoryEntry, AgentProcessStep } from '../../src/shell/store/shared/records';

const TASKS = 100;
const CALLS = 20; // a task

const PART = `1. 打开 \`src/total.ts\`
2. 把减号改成加号

\`\`\`ts
const total = prices.reduce((sum, price) => sum + price, 0);
\`\`\`

| 测试 | 结果 |
| --- | ---: |
| total | 通过 |

`;
const REPLY = `先说结论：**可以**。\n\n${PART.repeat(3)}`;

const steps = Array.from({ length: CALLS }, (_, at): AgentProcessStep[] => [
  { kind: 'tool_start', toolName: 'file_read', toolCallId: `c${at}`, args: { file_path: `src/part-${at}.ts` } },
  { kind: 'tool_complete', toolName: 'file_read', toolCallId: `c${at}`, success: true, data: 'x'.repeat(100) },
]).flat();

/** A conversation of 300 entries, whose work records hold 2,000 tool calls. */
export function agentHistory(): AgentHistoryEntry[] {
  // Begins about 28 hours ago; with tasks a second apart and entries a millisecond apart, times
  // rise strictly and stay in the past.
  const first = Date.now() - 1e8;
  return Array.from({ length: TASKS }, (_, at): AgentHistoryEntry[] => {
    const timestamp = first + at * 1000;
    const meta = { turns: 3, elapsedMs: 4200 };
    return [
      { type: 'message', role: 'user', content: `第 ${at + 1} 件事`, timestamp },
      { type: 'process', prompt: '', messageId: `msg_${at}`, steps, timestamp: timestamp + 1 },
      { type: 'message', role: 'assistant', content: REPLY, meta, timestamp: timestamp + 2 },
    ];
  }).flat();
}

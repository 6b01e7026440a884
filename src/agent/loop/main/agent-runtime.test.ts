import { afterAll, beforeAll, expect, test } from 'vitest';
import { agentRun } from '../../../../e2e/harness/agent-run';
import { type ModelServer, startModelServer } from '../../../../e2e/servers/chat-model';

let server: ModelServer;
beforeAll(async () => {
  server = await startModelServer();
});
afterAll(() => server.close());

test('a run calls tools until the model answers, and tells all of it in order', async () => {
  server.answer(
    {
      thinking: ['先', '看'],
      calls: [{ name: 'file_read', args: { path: 'a' } }],
      usage: { prompt_tokens: 10, completion_tokens: 5 },
    },
    { text: ['修', '好了'] },
  );
  const { runtime, types, all } = agentRun(server, { tools: { file_read: ({ path }) => `text of ${path}` } });
  const result = await runtime.run('查错');
  expect(result).toMatchObject({ success: true, result: '修好了', turns: 2 });
  expect(types()).toEqual([
    ...['start', 'turn_start', 'api_call', 'reasoning_delta', 'token_usage', 'thinking', 'tool_start', 'tool_complete'],
    ...['turn_start', 'api_call', 'thinking_delta', 'token_usage', 'complete', 'stats'],
  ]);
  expect(all('token_usage').map(({ total, usageMissing }) => [total, usageMissing])).toEqual([
    [15, undefined],
    [0, true],
  ]);
  expect(all('stats')[0]).toMatchObject({ status: 'complete', turns: 2, perfStats: { totalCalls: 1, totalErrors: 0 } });
});

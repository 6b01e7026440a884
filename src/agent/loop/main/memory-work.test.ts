import { join } from 'node:path';
import { setImmediate } from 'node:timers/promises';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { agentContext, agentRun } from '../../../../e2e/harness/agent-run';
import { type ModelServer, startModelServer } from '../../../../e2e/servers/chat-model';
import { type AgentMemory, setMemory } from './memory-work';

let server: ModelServer;
beforeAll(async () => {
  server = await startModelServer();
});
afterAll(() => server.close());
afterEach(() => setMemory(null));

/** Notes what it is asked for; a summary takes until `finish`. */
function memoryThat(finish: (signal: AbortSignal) => Promise<void> = () => setImmediate()) {
  const heard: string[] = [];
  let written = 0;
  const memory: AgentMemory = {
    loadMemoryMd: () => ({ text: '工作区的记忆', count: 2 }),
    assemble: (_folder, { now }) => ({ text: `到 ${now} 为止，有 ${written} 份摘要` }),
    extractTranscript: (messages, start, textOf) => ({
      text: messages.map(({ role, content }, i) => (role && i >= start ? `${role}:${textOf(content)}` : '')).join('|'),
      endIndex: messages.length,
    }),
    async summarizeToDaily({ transcript, signal }) {
      heard.push(transcript.replace(/\|+/g, '|'));
      await finish(signal);
      written++;
      return { ok: true, usage: { prompt: 1, completion: 1, total: 2 }, model: 'small', local: false };
    },
    rollDailyWindow: async ({ referenceDate }) => {
      heard.push(`fold ${referenceDate}`);
      return {};
    },
    runDeepMemoryScan: async () => {
      heard.push('scan');
      return {};
    },
  };
  setMemory(memory);
  return heard;
}

function run(options: Parameters<typeof agentRun>[1] = {}) {
  const app = agentContext();
  return agentRun(server, { app, sessionsDir: join(app.userData, 'agent-sessions'), ...options });
}

test('the memory hears of a task while it runs and at its end, each word once', async () => {
  const heard = memoryThat();
  const look = { calls: [{ name: 'file_read', args: {} }] };
  server.answer(...Array.from({ length: 10 }, () => look), { text: [] }, { text: ['看完了'] });
  const { runtime, types, all } = run({ tools: { file_read: () => 1 } });
  const asked = server.requests.length;
  const history = [{ role: 'user' as const, content: '昨天的事' }];
  expect(await runtime.run('看看', history)).toMatchObject({ result: '看完了' });

  expect(heard).toEqual([
    expect.stringMatching(/^\|user:看看\|assistant:\|tool:.*$/),
    '|assistant:看完了',
    'fold 2026-03-05',
    'scan',
  ]);
  expect(types().slice(-3)).toEqual(['complete', 'token_usage', 'stats']);
  expect(all('stats')[0]).toMatchObject({ memoryLoaded: 2 });
  // The run's own summaries are no news for it.
  const told = server.requests.slice(asked).flatMap(({ body }) => body.messages.map(({ content }) => String(content)));
  expect(told[0]).toMatch(/工作区的记忆.*有 0 份摘要/s);
  expect(told.filter((text) => text.includes('份摘要') && text !== told[0])).toEqual([]);
});

test('a task that is stopped while its memory is written has succeeded', async () => {
  const heard = memoryThat((signal) => new Promise((done) => signal.addEventListener('abort', () => done())));
  server.answer({ text: ['好了'] });
  const { runtime, all } = run();
  const result = runtime.run('做');
  await expect.poll(() => heard.length).toBe(1);
  runtime.stop();
  expect(await result).toMatchObject({ success: true, result: '好了' });
  expect(all('stats').map(({ status }) => status)).toEqual(['complete']);
  expect(heard).toHaveLength(1);
});

test('sub-agents neither read nor feed the memory; a failure of it is none of the task', async () => {
  const heard = memoryThat(() => Promise.reject(new Error('磁盘已满')));
  server.answer({ text: ['好了'] });
  const { runtime } = run();
  expect(await runtime.run('做')).toMatchObject({ success: true });
  expect(heard).toContain('scan');
  const before = heard.length;
  const { runtime: sub } = run({ parent: runtime, sessionsDir: undefined });
  expect(await sub.run('帮忙')).toMatchObject({ success: true });
  expect(heard).toHaveLength(before);
  expect(String(server.requests.at(-1)!.body.messages[0]!.content)).not.toMatch(/工作区的记忆|份摘要/);
});

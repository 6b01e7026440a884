import { afterEach, beforeEach, expect, test } from 'vitest';
import type { StoreKey, StoreValue } from '../src/shell/store/shared/keys';
import { type App, type AppOptions, startApp } from './harness/app';
import { RecordedAgent } from './harness/recorded-agent';
import { PLAN_AND_EDITS } from './recordings/agent';

let agent: RecordedAgent;
let app: App | undefined;

const SESSION = 'session_1';
const DATA: { [K in StoreKey]?: StoreValue<K> } = {
  agentCurrentSession: SESSION,
  agentSessions: {
    [SESSION]: {
      ...{ id: SESSION, name: '会话 1', messageCount: 0, permissions: {} },
      ...{ createdAt: '2026-01-01T00:00:00.000Z', lastActiveAt: new Date().toISOString() },
    },
  },
  agentCurrentWorkspace: '/work/shop',
  aiConfig: { baseUrl: 'http://localhost:9/v1', apiKey: '', model: 'test-model' } as StoreValue<'aiConfig'>,
};

beforeEach(() => {
  agent = new RecordedAgent();
});
afterEach(async () => {
  await app?.remove();
  app = undefined;
});

async function open(options: AppOptions = {}) {
  app = await startApp({ engine: agent.register, ...options, data: { ...DATA, ...options.data } });
  const { page } = app;
  await page.evaluate(() => window.Router!.navigateTo('agent'));
  const box = page.locator('#agent-input');
  await box.waitFor();
  const send = async (text: string): Promise<void> => {
    await box.fill(text);
    await box.press('Enter');
  };
  const started = (count: number) => expect.poll(() => agent.requests.length).toBe(count);
  const button = page.locator('#agent-send-btn');
  const messages = () => page.locator('#agent-messages .ai-message').allTextContents();
  return { page, box, send, started, button, messages, app };
}

test('a task goes out with what was said before, works, and answers', async () => {
  const { send, started, button, messages, box } = await open();
  await send('把总价算对');
  await started(1);
  expect(agent.requests[0]).toMatchObject({
    ...{ prompt: '把总价算对', workDir: '/work/shop', maxTurns: 200, timeout: 4_200_000, sessionId: SESSION },
    history: [{ role: 'user', content: '把总价算对' }],
  });
  await expect.poll(() => button.textContent()).toBe('停止');
  agent.play(PLAN_AND_EDITS);
  await expect.poll(messages).toEqual(['把总价算对', expect.stringContaining('改好了')]);
  agent.end();
  await expect.poll(() => button.textContent()).toBe('发送');
  expect(await box.inputValue()).toBe('');
  await send('再看看运费');
  await started(2);
  expect(agent.requests[1]!.history!.map(({ role }) => role)).toEqual(['user', 'assistant', 'user']);
});

import { afterEach, beforeEach, expect } from 'vitest';
import { type App, type AppOptions, startApp } from './app';
import { DATA, RecordedAgent } from './recorded-agent';

/** A new one for each test of the file. */
export let agent: RecordedAgent;
let app: App | undefined;

beforeEach(() => {
  agent = new RecordedAgent();
});
afterEach(async () => {
  await app?.remove();
  app = undefined;
});

/** What the page calls the tasks that it has asked for. */
export const ids = () => agent.requests.map(({ startMessageId }) => startMessageId);

/** Opens the Agent page, with the recorded agent behind it. */
export async function openAgentPage(options: AppOptions = {}) {
  app = await startApp({ engine: agent.register, ...options, data: { ...DATA, ...options.data } });
  const { page } = app;
  await app.go('agent');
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

/*
 * Checks how a streamed reply is shown and stored, against a local model server shared by the
 * file. Helpers open the chat with that server configured, send a message and read back both the
 * page and the history.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import type { ChatMessage } from '../src/shell/store/shared/records';
import { type App, type AppOptions, startApp } from './harness/app';
import { type ModelServer, startModelServer } from './servers/chat-model';

const KEY = 'sk-this-is-the-secret-key';
let server: ModelServer;

beforeAll(async () => {
  server = await startModelServer();
});
beforeEach(() => {
  // Empties the array in place, so each test starts with no recorded requests although the server
  // lives on.
  server.requests.length = 0;
});
afterAll(() => server.close());

async function openChat(options: AppOptions = {}): Promise<App> {
  const aiConfig = { baseUrl: server.url, apiKey: KEY, model: 'm' };
  // The caller's data is spread last, so a test can add records or replace aiConfig without losing
  // the default by accident.
  const app = await startApp({ ...options, data: { aiConfig, ...options.data } });
  await app.page.evaluate(() => window.Router?.navigateTo('ai'));
  await app.page.waitForFunction(() => !window.Motion?.isBusy);
  return app;
}

async function send(page: Page, text: string): Promise<void> {
  await page.fill('#ai-input', text);
  await page.press('#ai-input', 'Enter');
}

const replyText = (page: Page): Promise<string> => page.locator('.ai-message.assistant').last().innerText();
const history = (app: App): [string, string][] =>
  (app.stored('aiChatHistory') as ChatMessage[]).map(({ role, content }) => [role, content]);

test('a reply streams in and stays', async () => {
  const app = await openChat();
  // The bold markers are split between pieces. The page must show 小林 without asterisks, while the
  // history keeps them as written.
  server.answer({ text: ['你好', '呀，**小', '林**'] });
  await send(app.page, '在吗');
  await expect.poll(() => replyText(app.page)).toBe('你好呀，小林');
  await expect
    .poll(() => history(app))
    .toEqual([
      ['user', '在吗'],
      ['assistant', '你好呀，**小林**'],
    ]);
  expect(app.errors).toEqual([]);
  await app.remove();
});

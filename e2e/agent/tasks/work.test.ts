// The Agent's page with the real engine behind it; only the model is scripted.
import { existsSync, mkdtempSync, readFileSync, realpathSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type Answer, held, type ModelServer, startModelServer } from '../../../testing/servers/chat-model';
import { type App, type AppOptions, startApp } from '../../harness/app';
import { useRealClock } from '../../harness/clock';

// The agent asks by their times whether files have changed since it read them.
useRealClock();

let server: ModelServer;
let app: App | undefined;
let workDir: string;

beforeEach(async () => {
  server = await startModelServer();
  workDir = realpathSync(mkdtempSync(join(tmpdir(), 'lorwen-desk-')));
});
// A test may fail before it has opened an app, hence the question mark. The server is closed after
// the app that talks to it.
afterEach(async () => {
  await app?.remove();
  app = undefined;
  await server.close();
  await rm(workDir, { recursive: true, force: true });
});

/**
 * Starts the app on the scripted server and goes to the agent's page. The options are spread last,
 * so a given "data" replaces the default settings as a whole and isn't merged with them. The
 * replies are read anew at each call, which lets a test poll them.
 */
async function open(options: AppOptions = {}) {
  app = await startApp({
    data: {
      aiConfig: { baseUrl: server.url, apiKey: 'k', model: 'test-model' },
      agentConfig: { autonomyLevel: 'auto' },
      agentCurrentWorkspace: workDir,
    },
    ...options,
  });
  const { page } = app;
  await app.go('agent');
  const box = page.locator('#agent-input');
  await box.waitFor();
  const button = page.locator('#agent-send-btn');
  const replies = () => page.locator('#agent-messages .ai-message.assistant').allTextContents();
  return { page, box, button, replies };
}

const write = (file_path: string, content: string): Answer => ({
  calls: [{ name: 'file_write', args: { file_path, content } }],
});

test('a task writes a file; stopped and closed in the middle it goes on after the next start', async () => {
  // The second answer is held back, so the task is certain to be waiting for the model when the
  // app quits.
  const late = held({ text: ['来晚了'] });
  server.answer(write('one.txt', '一'), late.answer);
  const first = await open();
  await first.box.fill('写两个文件');
  await first.box.press('Enter');
  await expect.poll(() => existsSync(join(workDir, 'one.txt'))).toBe(true);
  // The file alone isn't enough: the second request must have arrived for the task to be in the
  // middle of a step.
  await expect.poll(() => server.requests.length).toBe(2);
  await app!.quit();
  // Given only after the app has quit, so this text can't become the task's reply.
  late.give();

  server.answer(write('two.txt', '二'), { text: ['两个都写好了'] });
  // The same user data with no settings laid over it: the app must find model, folder and
  // unfinished task by itself. Two requests came before this start, so the first one after it is
  // requests[2].
  const { box, replies, button, page } = await open({ userData: app!.userData, data: {} });
  await expect.poll(() => page.locator('.agent-offer').textContent()).toContain('写两个文件');
  await box.fill('继续');
  await box.press('Enter');
  await expect.poll(replies).toContainEqual(expect.stringContaining('两个都写好了'));
  expect(readFileSync(join(workDir, 'two.txt'), 'utf8')).toBe('二');
  // It knows what it has done.
  expect(JSON.stringify(server.requests[2]!.body.messages)).toContain('one.txt');
  // The button reads so again once the task is over.
  await expect.poll(() => button.textContent()).toBe('发送');
  expect(await page.locator('.agent-offer').count()).toBe(0);
});

test('a page that is reloaded in mid-task shows the reply', async () => {
  const reply = held({ text: ['看完了'] });
  server.answer(reply.answer);
  writeFileSync(join(workDir, 'a.txt'), 'a');
  const { box, button, replies, page } = await open();
  await box.fill('看看');
  await box.press('Enter');
  // Makes sure that the task is under way before the page goes.
  await expect.poll(() => server.requests.length).toBe(1);
  // Leaving in mid-task makes the page ask; the listener must stand before the reload, which would
  // otherwise not go through.
  page.once('dialog', (dialog) => void dialog.accept());
  await page.reload();
  await page.locator('#agent-stranded-prompt').waitFor();
  // Released only when the new page shows the running task, so the reply can't have come to the
  // old one. Exactly one reply is expected, not a second copy.
  reply.give();
  await expect.poll(replies).toEqual([expect.stringContaining('看完了')]);
  await expect.poll(() => button.textContent()).toBe('发送');
});

test('a question that was open when the page was reloaded can still be answered', async () => {
  // These settings leave out the autonomy level "auto" of the default ones, so that writing a file
  // raises a question.
  const { box, replies, page } = await open({
    data: {
      aiConfig: { baseUrl: server.url, apiKey: 'k', model: 'test-model' } as never,
      agentCurrentWorkspace: workDir,
    },
  });
  server.answer(write('one.txt', '一'), { text: ['写好了'] });
  await box.fill('写一个文件');
  await box.press('Enter');
  // A locator looks anew each time it is used, so the same one finds the card after the reload as
  // well.
  const card = page.locator('.agent-confirm');
  await card.waitFor();
  page.once('dialog', (dialog) => void dialog.accept());
  await page.reload();
  await page.locator('#agent-stranded-prompt').waitFor();
  // The question comes back once, not beside a copy of itself.
  expect(await card.count()).toBe(1);
  await card.getByText('✓ 执行').click();
  await expect.poll(replies).toEqual([expect.stringContaining('写好了')]);
  expect(readFileSync(join(workDir, 'one.txt'), 'utf8')).toBe('一');
});

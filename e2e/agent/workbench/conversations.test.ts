/*
 * Checks how conversations are opened, named, deleted, archived and restored, how a folder is
 * chosen for them, and what the page says of the model behind them. One app with seeded
 * conversations serves all tests, and they build on each other: the folder chosen in one is what
 * `/workspace` asks about in the next, and the conversation archived at the start is restored in
 * the last. Refusals and failed saves are tested along with successes, each time with a look at
 * what must have stayed.
 */
import { once } from 'node:events';
import { mkdtempSync, realpathSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startModelServer } from '../../../testing/servers/chat-model';
import { listen } from '../../../testing/servers/listen';
import { type App, startApp } from '../../harness/app';
import { RecordedAgent } from '../../harness/recorded-agent';

let app: App;
const agent = new RecordedAgent();
/**
 * Resolved to its real path because the temporary directory can be a symbolic link, and the task's
 * `workDir` is compared with this string exactly.
 */
const folder = realpathSync(mkdtempSync(join(tmpdir(), 'lorwen-desk-')));

/**
 * Gives a record with one entry under its id, ready to be spread into `agentSessions`. Days may be
 * fractions: 0.01 is about 14 minutes ago and 0.02 about 29, so session_1 is the latest. Fields in
 * `more` win over the defaults.
 */
const session = (id: string, name: string, daysAgo: number, more: object = {}) => {
  const lastActiveAt = new Date(Date.now() - daysAgo * 86_400_000).toISOString();
  return { [id]: { id, name, createdAt: lastActiveAt, lastActiveAt, messageCount: 0, permissions: {}, ...more } };
};

beforeAll(async () => {
  // The current conversation named here isn't among the seeded ones, so the page has to fall back
  // on the one used last. The third, nine days old, is there to be archived.
  app = await startApp({
    engine: agent.register,
    data: {
      agentCurrentSession: 'session_gone',
      agentSessions: {
        ...session('session_1', '整理照片', 0.01),
        ...session('session_2', '写周报', 0.02),
        ...session('session_3', '很久以前', 9),
      },
      agentChatHistory_session_1: [{ type: 'message', role: 'user', content: '照片在哪', timestamp: 1 }],
      agentChatHistory_session_2: [{ type: 'message', role: 'user', content: '这周做了什么', timestamp: 1 }],
      aiConfig: { baseUrl: 'http://localhost:9/v1', apiKey: '', model: 'm' },
    },
  });
  await app.go('agent');
  await app.page.locator('#agent-input').waitFor();
});
afterAll(async () => {
  // The app goes before the folder, which is its workspace by the end.
  await app.remove();
  await rm(folder, { recursive: true });
});

const list = () => app.page.locator('#agent-session-list');
const focused = () => app.page.evaluate(() => document.activeElement?.id);
const said = () => app.page.locator('#agent-messages .ai-message').allTextContents();

test('the conversation used last is open; others are a click away, old ones are put away', async () => {
  const { page } = app;
  await expect.poll(said).toEqual(['照片在哪']);
  // Whoever opens the page or a conversation can write at once.
  await page.click('.nav-item >> text=Home');
  await page.click('.nav-item >> text=Agent');
  await expect.poll(focused).toBe('agent-input');
  // What is found out of the model takes the place of the conversation's name.
  await expect.poll(() => page.textContent('#agent-session-status')).not.toBe('检测中...');
  expect(await list().locator('.active').textContent()).toContain('整理照片');
  await expect.poll(() => list().textContent()).toContain('已归档 1 个对话');
  await list().getByText('写周报').click();
  await expect.poll(said).toEqual(['这周做了什么']);
  // Two clicks in quick succession must make one conversation. Three are seeded, so its name is 会话
  // 4.
  await page.dblclick('#agent-toolbar-new-session');
  await expect.poll(said).toEqual([]);
  await expect.poll(focused).toBe('agent-input');
  expect(await page.textContent('#agent-session-status')).toBe('会话 4');

  await page.click('#agent-session-status');
  const rows = page.locator('#session-list-rows');
  await rows.getByText('重命名').first().click();
  // These are 25 characters; the first 20 are kept, which ends the name at 为.
  await page.fill('#session-rename', '一个超过二十个字的名字会被截到二十个字为止不多不少');
  await page.press('#session-rename', 'Enter');
  await expect.poll(() => page.textContent('#agent-session-status')).toBe('一个超过二十个字的名字会被截到二十个字为');
  // The page shows the new name at once, so the stored data is polled separately. It has to be
  // there before the step below makes saving fail.
  await expect.poll(() => JSON.stringify(app.stored('agentSessions'))).toContain('一个超过二十个字');
  // Finds the row by its text, not its place, and waits for the question that names the
  // conversation. `answer` is the selector of the button to click.
  const remove = async (answer: string): Promise<void> => {
    await rows.locator('.list-row', { hasText: '写周报' }).getByText('删除').click();
    await page.getByText('确定要删除会话「写周报」吗').waitFor();
    await page.click(answer);
  };
  // While `agentSessions` can't be saved, deleting ends in an error. The conversation must then
  // still open with its messages, which the next two steps check.
  await app.without('agentSessions', async () => {
    await remove('#confirm-ok');
    await page.waitForSelector('.toast.error');
  });
  await list().getByText('写周报').click();
  await expect.poll(said).toEqual(['这周做了什么']);
  await list().getByText('一个超过二十个字').click();
  await expect.poll(said).toEqual([]);
  await page.click('#agent-session-status');
  // The same question is answered both ways: cancelling keeps the conversation in the list, and
  // confirming takes it out.
  await remove('#confirm-cancel');
  expect(await list().textContent()).toContain('写周报');
  await remove('#confirm-ok');
  await expect.poll(() => list().textContent()).not.toContain('写周报');
});

test('a folder is chosen, and a task gets it; meanwhile neither folder nor conversation changes', async () => {
  const { page } = app;
  // Replaces the folder dialog in the main process, since a native dialog is out of the page's
  // reach.
  app.main.host.dialog.open = async () => folder;
  await page.fill('#agent-input', '看看');
  await page.press('#agent-input', 'Enter');
  await app.told('请先选择工作区');
  // A refused task must not cost the user the text; the same draft is sent further down, once a
  // folder is chosen.
  expect(await page.inputValue('#agent-input')).toBe('看看');
  expect(await page.getAttribute('#agent-input', 'placeholder')).toContain('选好文件夹');
  await page.click('#agent-choose-folder');
  await expect.poll(() => page.textContent('#agent-workspace-path')).toBe(basename(folder));
  expect(await page.isVisible('#agent-choose-folder')).toBe(false);
  expect(await page.getAttribute('#agent-input', 'placeholder')).not.toContain('选好文件夹');
  await page.press('#agent-input', 'Enter');
  // Until the request arrives there is no first entry, and the optional chaining lets the poll go
  // on instead of throwing.
  await expect.poll(() => agent.requests[0]?.workDir).toBe(folder);
  // The task is still running, so changing the conversation and changing the folder are both
  // refused. It is ended below, which leaves the page idle for the next test.
  await list().getByText('整理照片').click();
  await app.told('请等待完成后再切换会话');
  await page.click('#agent-workspace-badge');
  await app.told('请等待完成后再切换工作区');
  agent.end({ result: '好了' });
  await expect.poll(() => page.textContent('#agent-send-btn')).toBe('发送');
});

test('the Enter that sends /workspace leaves the question about the folder to the next one', async () => {
  const { page } = app;
  await list().getByText('整理照片').click();
  await expect.poll(said).toEqual(['照片在哪']);
  // Counts how often the folder dialog opens. Its answer, null, means that no folder was picked.
  let asked = 0;
  app.main.host.dialog.open = async () => {
    asked++;
    return null;
  };
  await page.fill('#agent-input', '/workspace ');
  await page.press('#agent-input', 'Enter');
  await page.locator('#confirm-message', { hasText: '是否切换？' }).waitFor();
  await app.heard();
  // Had the Enter that sent the command also confirmed the question, the dialog would have been
  // opened by now.
  expect(asked).toBe(0);
  // An inert element takes no keys, so the next Enter would be lost if it came before the question
  // is ready.
  await page.waitForSelector('#confirm-modal.show .modal-content:not([inert])');
  await page.keyboard.press('Enter');
  await expect.poll(() => asked).toBe(1);
  await app.told('请选择一个文件夹');
});

test('what may be done unasked ends when another conversation opens', async () => {
  const { page } = app;
  const button = page.locator('#agent-one-click-auth');
  await button.click();
  await page.click('#agent-one-click-confirm');
  await expect.poll(() => button.textContent()).toBe('已一键授权');
  // The permission is checked against both ways out of a conversation: into a new one, and from
  // there into one that existed before.
  await page.click('#agent-toolbar-new-session');
  await expect.poll(() => button.textContent()).toBe('一键授权');
  await list().getByText('整理照片').click();
  await expect.poll(said).toContain('照片在哪');
  expect(await button.textContent()).toBe('一键授权');
});

/** What the page says of a model when it is entered. */
async function status(aiConfig: object) {
  const { page } = app;
  // The setting is saved before the page is left and entered again, because entering is when the
  // model is asked. Going by way of another page makes it a real entry.
  await page.evaluate((config) => {
    window.Store!.save('aiConfig', config as never);
    window.Router!.navigateTo('memo');
    window.Router!.navigateTo('agent');
  }, aiConfig);
  // Hands back the poll without an expectation. Callers therefore await twice: once for the poll,
  // once for the text they expect of it.
  return expect.poll(() => page.textContent('#agent-session-status'));
}
/**
 * This address isn't on the local machine, so the missing key alone makes it 未配置. A local address
 * without a key is asked all the same.
 */
const WITHOUT_KEY = { baseUrl: 'https://models.example/v1', apiKey: '', model: 'm' };

test('what is said of a model stays while the list ages, and when the one before answers late', async () => {
  const { page } = app;
  const slow = createServer();
  // Listens before the page is told of the server, or the request could come unheard. The event
  // carries request and response, and the response is kept open below.
  const asked = once(slow, 'request');
  const endpoint = { baseUrl: `http://127.0.0.1:${await listen(slow)}`, apiKey: '', model: 'm' };
  await (await status(endpoint)).toBe('检测中...');
  const [, answer] = await asked;
  await (await status(WITHOUT_KEY)).toBe('未配置');
  // The first model answers after the setting has changed; that late answer must not replace 未配置.
  answer.end('{}');
  // `once` took the first request only. From here on the server answers at once, so the question
  // asked next can complete.
  slow.on('request', (_request, next) => next.end('{}'));
  // Its answer comes behind the other one.
  await page.evaluate((same) => window.askService!({ about: 'names', endpoint: same }), endpoint);
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  // Read once rather than polled: the steps before it gave a wrong text time to appear, and a poll
  // could pass before it did.
  expect(await page.textContent('#agent-session-status')).toBe('未配置');
});

test('under the Agent’s name stands whether its model answers, also one on this computer without a key', async () => {
  const { page } = app;
  const server = await startModelServer();
  await (await status({ baseUrl: server.url, apiKey: '', model: 'm' })).toBe('在线');
  await server.close();
  await (await status(WITHOUT_KEY)).toBe('未配置');
  // The server is closed but its address is still used, so nothing answers there and the model
  // counts as offline.
  const offline = { baseUrl: server.url, apiKey: '', model: 'm' };
  await (await status(offline)).toBe('离线');

  // The conversation may use another model than the chat.
  const other = await startModelServer();
  await page.evaluate((baseUrl) => {
    const store = window.Store!;
    const id = store.load('agentCurrentSession')!;
    const sessions = store.load('agentSessions')!;
    store.save('aiModelPresets', [
      { id: 'p', name: '家里的', baseUrl, model: 'm', apiKey: 'k', isSeed: false },
    ] as never);
    // Only the open conversation is tied to the preset; the others are carried over unchanged.
    store.save('agentSessions', { ...sessions, [id]: { ...sessions[id]!, modelPresetId: 'p' } });
  }, other.url);
  // The general setting still points at the closed server, so 在线 can only come from the
  // conversation's own preset.
  await (await status(offline)).toBe('在线');
  await other.close();
});

test('what was put away comes back from the settings', async () => {
  const { page } = app;
  await list().getByText('已归档').click();
  const archived = page.locator('#archived-sessions-list');
  // A restoration that can't be saved leaves the conversation in the archive. The second try, with
  // saving back, empties it.
  await app.without('agentSessions', async () => {
    await archived.getByText('恢复').click();
    await expect.poll(() => archived.textContent()).toContain('很久以前');
  });
  await archived.getByText('恢复').click();
  await expect.poll(() => archived.textContent()).toContain('暂无已归档对话');
});

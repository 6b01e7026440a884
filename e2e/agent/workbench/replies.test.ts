/*
 * Seeds an agent page with stored conversations and checks what a user sees of them. The first
 * test writes real files to a temporary folder and names that folder in each reply's metadata, so
 * that links and a picture can be resolved against it. It then replaces the system's opener to
 * record paths. The second compares conversation names before and after a task is sent.
 */
import { mkdirSync, mkdtempSync, realpathSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { AgentHistoryEntry } from '../../../src/shell/store/shared/records';
import { CONVERSATION, DATA } from '../../harness/recorded-agent';
import { agent, openAgentPage } from '../../harness/recorded-page';

const REPLY = `已修改config.json和[说明](docs/%E8%AF%B4%E6%98%8E.md)。🎉

![销售图](out/chart.svg)

| 登录 | ✅ |
|---|---|
| 支付 | ❌ |

=== 任务完成 ===
做了什么：改了端口`;

test('a reply says all it says, and its files open where its task has worked', async () => {
  // The real path is needed because a temporary folder may lie behind a symbolic link, and opened
  // paths are compared letter by letter.
  const folder = realpathSync(mkdtempSync(join(tmpdir(), 'lorwen-replies-')));
  // Same order as the links in REPLY, since the clicks below go by index. The second link is
  // percent-encoded there and has to arrive decoded.
  const files = ['config.json', 'docs/说明.md', 'out/chart.svg'].map((name) => join(folder, name));
  for (const name of ['docs', 'out']) mkdirSync(join(folder, name));
  for (const file of files) writeFileSync(file, '<svg xmlns="http://www.w3.org/2000/svg" width="40" height="20"/>');
  const reply = (content: string, timestamp: number): AgentHistoryEntry => ({
    type: 'message',
    role: 'assistant',
    content,
    timestamp,
    meta: { workspace: folder },
  });
  const history = [reply(REPLY, 1), reply('=== 任务完成 ===\n做了什么：一共 3,210 元', 2)];
  const { page, app } = await openAgentPage({ data: { [CONVERSATION]: history } });
  const opened: string[] = [];
  app.main.host.system.openPath = async (path) => {
    opened.push(path);
    return '';
  };
  const links = page.locator('.agent-file-link');
  // The third link holds nothing but the picture, hence its empty text.
  await expect.poll(() => links.allTextContents()).toEqual(['config.json', '说明', '']);
  for (const [at, file] of files.entries()) {
    await links.nth(at).click();
    await expect.poll(() => opened[at]).toBe(file);
  }
  const picture = () => links.locator('img').evaluate((one: HTMLImageElement) => [one.alt, one.naturalWidth]);
  await expect.poll(picture).toEqual(['销售图', 40]);
  expect(await page.locator('.assistant td, .assistant th').allTextContents()).toEqual(['登录', '✅', '支付', '❌']);
  // Where there is nothing else, the summary is the answer.
  expect(await page.getByText('改了端口').isVisible()).toBe(false);
  const answer = page.getByText('一共 3,210 元');
  expect(await answer.isVisible()).toBe(true);

  // Selected text is copied from the system's menu, which comes unless a page takes it away.
  const opensMenu = async (): Promise<boolean> => {
    // Not awaited before the click: the promise settles through that click, so waiting here would
    // hang.
    const event = page.evaluate(
      () =>
        new Promise<boolean>((done) => {
          // This listener runs first, in the capture phase. The timeout lets the page's own
          // handlers finish before defaultPrevented is read.
          const onceHandled = (event: Event) => setTimeout(() => done(!event.defaultPrevented));
          window.addEventListener('contextmenu', onceHandled, { once: true, capture: true });
        }),
    );
    await answer.click({ button: 'right', position: { x: 8, y: 8 } });
    return event;
  };
  expect(await opensMenu()).toBe(false);
  await answer.evaluate((element) => getSelection()!.selectAllChildren(element));
  expect(await opensMenu()).toBe(true);
});

test('a conversation goes by what was asked first until its user names it', async () => {
  const sessions = (names: string[]) =>
    Object.fromEntries(
      names.map((name, at) => [
        `session_${at + 1}`,
        { ...DATA.agentSessions!.session_1!, id: `session_${at + 1}`, name, isNamed: undefined },
      ]),
    );
  const asked = { type: 'message', role: 'user', content: '> 摘抄\n\n把三张表并成一张', timestamp: 1 } as const;
  const { page, send, started } = await openAgentPage({
    data: {
      agentSessions: sessions(['会话 1', '会话 2', '周报']),
      agentChatHistory_session_2: [asked],
      agentChatHistory_session_3: [asked],
    },
  });
  const names = () => page.locator('.agent-session > .grow').allTextContents();
  // Both 会话 2 and 周报 hold the same question, but only the former is renamed by it, without the
  // quoted line. Order in the list doesn't matter, so both sides are sorted.
  await expect.poll(async () => (await names()).sort()).toEqual(['会话 1', '周报', '把三张表并成一张'].sort());
  await send('整理下载文件夹');
  await started(1);
  await expect.poll(names).toContain('整理下载文件夹');
  agent.end({ result: '好了' });
});

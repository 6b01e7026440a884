/*
 * Turns ticked messages of a stored conversation into pictures and inspects the files that result.
 * One application serves both tests; the system's save dialog is replaced by a function that notes
 * each proposed name and gives prepared answers. A test therefore prepares its answers first, then
 * ticks messages, then presses the button that creates the pictures.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeAll, expect, test } from 'vitest';
import { type App, startApp } from '../../harness/app';
import { CONVERSATION, DATA, RecordedAgent } from '../../harness/recorded-agent';

/**
 * Without a zone this is read as local time, so the day in the proposed file names is the same
 * wherever the test runs.
 */
const time = new Date('2026-03-05T12:00').getTime();
const say = (role: string, content: string, minute: number, more = {}) => ({
  type: 'message',
  role,
  content,
  timestamp: time + minute * 60_000,
  ...more,
});
const REPLY = `整理好了，一共 **三件事**：

* 会议纪要放进了 \`README.md\`
* 旧的草稿移到 \`archive/\`
* 还差一张封面图，要我画吗？👨‍👩‍👧

\`\`\`js
function hello(name) {
    return "你好，" + name; // *原样*
}
\`\`\``;

let app: App;
const agent = new RecordedAgent();
beforeAll(async () => {
  // Five entries, of which the system line gets no tick, so four are counted below. The fourth is
  // found by its displayContent, not its content; the last has 36,000 characters, enough for more
  // than one picture.
  const history = [
    say('user', '帮我把本周的会议纪要整理成一份文档', 1),
    say('system', '> /status', 2),
    say('assistant', REPLY, 3),
    say('user', '带图片描述的全文', 4, { displayContent: '好的，封面用暖色' }),
    say('assistant', '很长的一段。'.repeat(6000), 5),
  ];
  app = await startApp({
    engine: agent.register,
    data: { ...DATA, [CONVERSATION]: history },
  });
  await app.go('agent');
});

/** What the system's dialog proposes, and what the user answers. */
let offered: string[] = [];
/**
 * Answers are used up in order. Null, or no answer left, cancels that dialog.
 */
function chooseFiles(answers: (string | null)[]): void {
  offered = [];
  app.main.host.dialog.save = async ({ defaultPath = '' }) => {
    offered.push(defaultPath);
    const name = answers.shift();
    return name ? join(app.userData, name) : null;
  };
}

async function choose(...texts: string[]): Promise<void> {
  const { page } = app;
  await page.click('#agent-toolbar-trigger');
  await page.getByRole('menuitem', { name: '选择分享' }).click();
  // By keyboard: messages get their real height as they come into view, and a click could miss.
  for (const text of texts) {
    const message = page.locator('#agent-messages > .ai-message', { hasText: text }).first();
    await message.locator('.ai-tick').press('Space');
  }
}

const said = (text: string) => app.page.getByText(text).first().waitFor();

test('ticked messages become a picture; lines of the page can’t be ticked', async () => {
  const { page } = app;
  // Called without texts it just opens the choice, where nothing is ticked and nothing can be
  // created yet.
  await choose();
  expect(await page.isDisabled('#agent-share-create')).toBe(true);
  expect(await page.locator('.ai-tick').count()).toBe(4);
  // What would open a file ticks, too.
  await page.locator('.agent-file-link').first().click();
  await page.getByText('已选 1 条').waitFor();
  await page.keyboard.press('Escape');
  expect(await page.isVisible('#agent-choice-bar')).toBe(false);

  chooseFiles(['one.png']);
  // Ticked in another order than they stand in, the three still make one picture and one proposed
  // name.
  await choose('封面用暖色', '整理好了', '整理成一份文档');
  await page.getByText('已选 3 条').waitFor();
  await page.click('#agent-share-create');
  await said('分享卡片已保存');
  expect(offered).toEqual(['Lorwen分享卡片_2026-03-05.png']);
  const picture = readFileSync(join(app.userData, 'one.png'));
  // Bytes 1 to 3 of a PNG spell its name. Its width stands at byte 16 and its height at byte 20,
  // both big-endian.
  expect(picture.subarray(1, 4).toString()).toBe('PNG');
  expect(picture.readUInt32BE(16)).toBe(840);
  expect(await page.locator('.ai-tick').count()).toBe(0);
});

test('a message taller than a page goes on on the next; settings count at once', async () => {
  const { page } = app;
  await app.go('settings', 'agent-run');
  await page.getByText('淡粉樱色').click();
  await expect.poll(() => page.evaluate(() => window.Store!.load('shareConfig'))).toMatchObject({ theme: 'sakura' });
  await app.go('agent');
  chooseFiles(['first.png', null]);
  await choose('很长的一段');
  await page.click('#agent-share-create');
  await said('已保存 1 张，其余已取消');
  // Numbers are added when there are several pictures. The second was proposed, too, though its
  // dialog was cancelled.
  expect(offered).toEqual(['Lorwen分享卡片_2026-03-05_1.png', 'Lorwen分享卡片_2026-03-05_2.png']);
  expect(readFileSync(join(app.userData, 'first.png')).readUInt32BE(20)).toBeLessThanOrEqual(20_000);
});

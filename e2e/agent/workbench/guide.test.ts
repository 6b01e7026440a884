/*
 * Drives the guide overlay of a running app by its buttons, arrow keys and Escape, and checks what
 * the page shows and what is stored afterwards. One app is started before the tests and shared by
 * them, so a test ends by waiting until the overlay is hidden. The small helpers read the page
 * afresh at every call, and openWizard brings a test past the opening page to the point where the
 * guide can be paged through.
 */
import { beforeAll, expect, test } from 'vitest';
import { type App, startApp } from '../../harness/app';
import { DATA, RecordedAgent } from '../../harness/recorded-agent';

let app: App;
const agent = new RecordedAgent();
beforeAll(async () => {
  // Null replaces whatever DATA holds, as the first test expects hasSeen() to give false. The cast
  // widens the key to string, so its name isn't checked against the known data keys.
  app = await startApp({ engine: agent.register, data: { ...DATA, ['hasSeenAgentGuide' as string]: null } });
});

const overlay = () => app.page.locator('#agent-guide-overlay');
const title = () => app.page.locator('.guide-page:not([hidden]):not([inert]) > h2').textContent();
const hasSeen = () => app.page.evaluate(() => window.AgentGuide!.hasSeen!());

async function openWizard(): Promise<void> {
  await app.page.evaluate(() => window.AgentGuide!.show!());
  await app.page.click('.guide-begin');
  await app.page.waitForSelector('.guide-next');
}

test('the guide comes when it is asked for, and any way out counts', async () => {
  const { page } = app;
  await page.evaluate(() => window.AgentGuide!.show!());
  await page.waitForSelector('.guide-begin');
  expect(await hasSeen()).toBe(false);
  await page.keyboard.press('ArrowRight');
  await page.keyboard.press('Escape');
  await overlay().waitFor({ state: 'hidden' });
  // The flag is polled, since it may reach the store a moment after the overlay has gone.
  await expect.poll(() => app.stored('hasSeenAgentGuide')).toBe(true);
});

test('the whole guide goes by the keys, which stay in a field', async () => {
  const { page } = app;
  await openWizard();
  await page.keyboard.press('ArrowLeft');
  expect(await title()).toBe('欢迎来到Lorwen');
  // The index runs from 1 to 5, so five presses lead from the welcome title to the assistant's
  // page.
  for (let index = 1; index < 6; index++) await page.keyboard.press('ArrowRight');
  expect(await title()).toBe('AI 助手：说话就能操作');
  await page.getByRole('button', { name: '确认写入' }).click();
  await page.getByText('已记录成功').waitFor();

  // The answer has led back to the field.
  await page.keyboard.press('ArrowLeft');
  const input = await page.context().newCDPSession(page);
  // This leaves a composition open in the field. The Escape that follows belongs to the input
  // method, so the guide must neither close nor turn its page.
  await input.send('Input.imeSetComposition', { text: 'nihao', selectionStart: 5, selectionEnd: 5 });
  const key = { key: 'Escape', code: 'Escape', windowsVirtualKeyCode: 229 };
  await input.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...key });
  expect(await title()).toBe('AI 助手：说话就能操作');
  await input.send('Input.insertText', { text: '你好' });
  await page.keyboard.press('Enter');
  await page.getByText('我收到了你的消息').waitFor();

  await page.locator('.guide-dot').last().click();
  expect(await page.textContent('.guide-next')).toBe('完成');
  await page.getByRole('button', { name: '开始使用' }).click();
  await overlay().waitFor({ state: 'hidden' });
});

test('a closed guide plays nothing any more', async () => {
  const { page } = app;
  await openWizard();
  await page.locator('.guide-dot').nth(4).click();
  await page.locator('.guide-log > li').first().waitFor();
  await page.evaluate(() => {
    const log = document.querySelector('.guide-log')!;
    Object.assign(window, { lines: 0 });
    // The observer stays with this one log element, so a line added after the guide was left still
    // sets the mark, even while a new demonstration runs.
    new MutationObserver(() => Object.assign(window, { lines: 1 })).observe(log, { childList: true });
  });
  await page.keyboard.press('Escape');
  await overlay().waitFor({ state: 'hidden' });
  // A demonstration shown again runs as long as the one that was left would have.
  await openWizard();
  await page.locator('.guide-dot').nth(4).click();
  await page.getByText('再次运行').waitFor();
  expect(await page.evaluate(() => (window as unknown as { lines: number }).lines)).toBe(0);
  await page.getByRole('button', { name: '关闭' }).click();
  await overlay().waitFor({ state: 'hidden' });
});

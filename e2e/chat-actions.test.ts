/*
 * Plays a model that offers actions in its reply and follows them from the card to the store. One
 * model server serves the file, and the single test builds up state: the transaction confirmed
 * first is the one looked up on the finance page at the end.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { addedTask } from '../src/life/memo/shared/tasks';
import { type App, startApp } from './harness/app';
import { type ModelServer, startModelServer } from './servers/chat-model';

let server: ModelServer;

beforeAll(async () => {
  server = await startModelServer();
});
afterAll(() => server.close());

/** The model answers with a text and these actions. */
async function offer(app: App, text: string, ...actions: object[]): Promise<void> {
  // Counted before sending, so the wait at the end is for one more card and not for one already
  // there.
  const cards = await app.page.locator('.ai-card').count();
  // The start marker is cut in two between pieces of the reply, so it has to be recognised across
  // them.
  server.answer({ text: [text, '\n@@ACTION', `_START\n${JSON.stringify(actions)}\n@@ACTION_END`] });
  await app.page.fill('#ai-input', '帮我弄一下');
  await app.page.press('#ai-input', 'Enter');
  await expect.poll(() => app.page.locator('.ai-card').count()).toBe(cards + 1);
}

test('what a reply offers is written after one click, and what could not be done is said', async () => {
  // The fixed clock makes the date on the card predictable: the lunch action carries none, and the
  // card shows 2026-12-31.
  const app = await startApp({
    now: new Date('2026-12-31T12:30:00'),
    data: {
      aiConfig: { baseUrl: server.url, apiKey: 'sk', model: 'm' },
      tasks: [addedTask([], { text: '背单词 30 分钟', period: 'daily' }, 1)],
      transactions: [],
      diaries: [],
    },
  });
  const { page } = app;
  await page.evaluate(() => window.Router?.navigateTo('ai'));
  await page.waitForFunction(() => !window.Motion?.isBusy);

  const lunch = { type: 'add_transaction', txn_type: 'expense', category: '餐饮', amount: 20, note: '午饭' };
  await offer(app, '午饭 20 块，记账本等你点头', lunch, { type: 'save_memory', content: '中午爱吃面' });
  expect(await page.innerText('.ai-card li')).toContain('支出 · 餐饮 · ¥20 · 2026-12-31 · 午饭');
  // The card is already on screen here, yet the transaction is not stored. The memory offered in
  // the same reply is saved without a click, and so the later count is 1.
  expect(app.stored('transactions')).toEqual([]);
  await expect.poll(() => app.stored('aiMemories')).toMatchObject([{ content: '中午爱吃面' }]);

  // Confirming by keyboard must also bring the focus back to the input.
  await page.getByRole('button', { name: '确认写入' }).press('Enter');
  await expect.poll(() => app.stored('transactions')).toMatchObject([{ amount: 20, category: '餐饮', note: '午饭' }]);
  expect(await page.innerText('.ai-card [role=status]')).toBe('✓ 已执行 1 条');
  expect(await page.evaluate(() => document.activeElement?.id)).toBe('ai-input');

  // 单词 is only part of the task's text and still finds it; 跑步 finds nothing, so one card ends with
  // one success and one failure.
  await offer(app, '好', { type: 'delete_task', text: '单词' }, { type: 'delete_task', text: '跑步' });
  const card = page.locator('.ai-card').last();
  expect(await card.innerText()).toContain('「背单词 30 分钟」');
  await card.getByRole('button', { name: '确认删除' }).click();
  await expect.poll(() => app.stored('tasks')).toEqual([]);
  expect(await card.innerText()).toMatch(/没做成：没有找到这条任务\s*✓ 已执行 1 条，1 条失败/);

  await offer(app, '好', { type: 'add_diary', content: '下雪了' });
  // The locator is resolved again at each use, so it now means the third card. Cancelling removes
  // that card, which leaves two.
  await card.getByRole('button', { name: '取消' }).click();
  expect(await page.locator('.ai-card').count()).toBe(2);

  await page.getByRole('button', { name: '查看记账本' }).click();
  await page.getByText('午饭').first().waitFor();
  expect(await page.evaluate(() => location.hash)).toBe('#finance/daily');
  expect(app.stored('diaries')).toEqual([]);
  expect(app.errors).toEqual([]);
  await app.remove();
});

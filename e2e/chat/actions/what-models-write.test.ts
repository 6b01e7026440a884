import { expect, test } from 'vitest';
import { type Answer, startModelServer, textOf } from '../../../testing/servers/chat-model';
import { startApp } from '../../harness/app';
import { idle, sees, send } from '../../harness/chat-page';

const server = await startModelServer();

const bill = (note: string, amount: number) => ({ type: 'add_transaction', category: '餐饮', amount, note });
const block = (actions: unknown): string => `@@ACTION_START\n${JSON.stringify(actions)}\n@@ACTION_END`;

test('a cheap model is understood, asked once more, or told as what it is', async () => {
  const aiConfig = { baseUrl: server.url, apiKey: 'k', model: 'm', permissions: [] };
  const app = await startApp({ data: { aiConfig } });
  const { page } = app;
  await app.go('ai');
  const reply = page.locator('.ai-message.assistant').last();
  const say = async (words: string, ...answers: Answer[]): Promise<number> => {
    const cards = await page.locator('.ai-card').count();
    server.requests.length = 0;
    server.answer(...answers);
    await send(page, words);
    await idle(page);
    return (await page.locator('.ai-card').count()) - cards;
  };
  const card = page.locator('.ai-card').last();

  const own = `午饭 35，我来记上。\n${block([bill('午饭', 35)])}`;
  const invented = `<|im_end|>\n<|im_start|>user\n晚饭 90<|im_end|>\n${block([bill('晚饭', 90)])}`;
  expect(await say('午饭35', { text: [own, invented] })).toBe(1);
  expect(await card.innerText()).toContain('午饭');
  expect(await card.innerText()).not.toContain('晚饭');
  expect(await reply.innerText()).toBe('午饭 35，我来记上。');

  const cut = `都记上。\n@@ACTION_START\n${JSON.stringify([bill('早饭', 8), bill('午饭', 35), bill('晚饭', 50)]).slice(0, -30)}`;
  expect(await say('早饭8，午饭35，晚饭50', { text: [cut], stopReason: 'length' })).toBe(1);
  expect(await card.locator('li').count()).toBe(2);
  expect(await card.innerText()).toContain('还有没说完整的');

  const call = '{"name": "create_task", "arguments": {"title": "买菜"}}';
  expect(await say('提醒我买菜', { text: [`好。<tool_call>${call}</tool_call>`] })).toBe(1);
  expect(await card.innerText()).toContain('买菜（日清单）');
  expect(await reply.innerText()).toBe('好。');

  const wrong = { text: [`记好啦。${block({ type: 'add_transaction', amount: '若干', note: '打车' })}`] };
  expect(await say('打车20', wrong, { text: [`抱歉！${block([bill('打车', 20)])}`] })).toBe(1);
  expect(textOf(server.requests.at(-1)!)).toContain('add_transaction：金额看不懂');
  expect(await card.innerText()).toContain('¥20.00');
  expect(await reply.innerText()).toBe('记好啦。');

  expect(await say('打车记一下', wrong)).toBe(0);
  expect(server.requests).toHaveLength(2);
  await sees(page, '这件事还没有写进去：金额看不懂');

  // What was only said to be written stands there as not written, until the user has answered.
  expect(await say('水果18', { text: ['已经记好啦！'] })).toBe(0);
  await sees(page, '这件事还没有写进软件');
  expect(await say('好的', { text: ['嗯嗯'] })).toBe(0);
  expect(textOf(server.requests.at(-1)!)).toContain('其实没有写入');
  server.answer({ text: [`好。${block([bill('水果', 18)])}`] });
  await page.getByRole('button', { name: '现在记' }).click();
  await page.waitForSelector('.ai-card >> text=水果');
  await idle(page);
  expect(await page.locator('.ai-unwritten').count()).toBe(0);

  expect(await say('在吗', { text: [''] }, { text: ['在呀'] })).toBe(0);
  expect(await reply.innerText()).toBe('在呀');
  expect(app.errors).toEqual([]);
});

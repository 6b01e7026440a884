import { expect, test } from 'vitest';
import type { ChatCard } from '../../../src/shell/store/shared/records';
import { startModelServer, textOf } from '../../../testing/servers/chat-model';
import { type App, startApp } from '../../harness/app';
import { idle, sees, send } from '../../harness/chat-page';

const server = await startModelServer();

const bill = (note: string, amount: number) => ({ type: 'add_transaction', category: '餐饮', amount, note });
const offering = (text: string, ...actions: object[]) => ({
  text: [`${text}\n@@ACTION_START\n${JSON.stringify(actions)}\n@@ACTION_END`],
});

async function openChat(options: object): Promise<App> {
  const app = await startApp(options);
  await app.go('ai');
  return app;
}

const bills = (app: App): unknown[] => (app.stored('transactions') as { amount: number }[]).map(({ amount }) => amount);

test('a card belongs to its reply: a restart, a change of mind and a crash lose and double nothing', async () => {
  const aiConfig = { baseUrl: server.url, apiKey: 'k', model: 'm', permissions: [] };
  let app = await openChat({ now: new Date('2026-12-30T22:00:00'), data: { aiConfig, transactions: [] } });
  const say = async (words: string, answer: object): Promise<void> => {
    server.answer(answer);
    await send(app.page, words);
    await idle(app.page);
  };
  await say('午饭35，打车20', offering('都记上。', bill('午饭', 35), bill('打车', 20)));
  await app.quit();

  app = await openChat({ now: new Date('2026-12-31T08:00:00'), userData: app.userData });
  const cards = app.page.locator('.ai-card');
  await sees(app.page, '这是昨天说的');
  await say('打车应该是25', offering('改好了。', bill('打车', 25)));
  expect(textOf(server.requests.at(-1)!)).toContain('还没写入：支出 · 餐饮 · ¥35.00');
  expect(await cards.first().innerText()).toMatch(/打车\s+后来改了/);
  await say('别记了', { text: ['好，不记。'] });
  expect(await cards.last().innerText()).toContain('已取消');
  await cards.last().getByRole('button', { name: '重新打开' }).click();
  for (const place of [0, 1]) {
    await cards.nth(place).getByRole('button', { name: '确认写入' }).click();
    await expect.poll(() => bills(app)).toHaveLength(place + 1);
  }
  await expect.poll(() => JSON.stringify(app.stored('chatCards'))).not.toContain('writing');
  expect(app.stored('transactions')).toMatchObject([
    { amount: 25, date: '2026-12-31' },
    { amount: 35, date: '2026-12-30' },
  ]);
  await say('好了吗', { text: ['都好啦。'] });
  expect(textOf(server.requests.at(-1)!)).toContain('今天 · 打车（已写入）');
  const stored = { cards: app.stored('chatCards') as ChatCard[], bills: app.stored('transactions') as object[] };
  await app.quit();

  // As after an end between the bills and the mark on their cards: one bill isn't there yet.
  app = await openChat({
    userData: app.userData,
    data: {
      transactions: stored.bills.slice(1),
      chatCards: stored.cards.map((card) => ({
        ...card,
        entries: card.entries.map((entry) => (entry.state === 'written' ? { ...entry, state: 'writing' } : entry)),
      })),
    },
  });
  await expect.poll(() => bills(app)).toEqual([25, 35]);
  await expect.poll(() => JSON.stringify(app.stored('chatCards'))).not.toContain('writing');
  expect(await app.page.locator('.ai-card .btn-primary').count()).toBe(0);
  await app.page.click('#ai-clear-btn');
  await app.page.getByRole('button', { name: '确定' }).click();
  await expect.poll(() => app.stored('chatCards')).toEqual([]);
  expect(app.errors).toEqual([]);
});

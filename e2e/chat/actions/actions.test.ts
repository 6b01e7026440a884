/*
 * Takes the actions a model can offer through their whole life: shown on a card, confirmed or
 * cancelled, written to the store, seen on the tools' pages and reported back to the model. The
 * tests share one model server but start an app each. Within a test the steps build on one
 * another, since later cards change or delete what earlier ones wrote. What the model was told is
 * read from the latest request the server recorded.
 */
import { expect, test } from 'vitest';
import { addedTask } from '../../../src/life/memo/shared/tasks';
import { startModelServer } from '../../../testing/servers/chat-model';
import { type App, startApp } from '../../harness/app';
import { send } from '../../harness/chat-page';
import { visit } from '../../harness/driver';

const KEY = 'sk-the-secret-key';

const server = await startModelServer();

/** The model answers with a text and these actions. */
async function offer(app: App, text: string, ...actions: object[]): Promise<void> {
  // The count before sending makes the final wait one for a new card, however many are already on
  // the page.
  const cards = await app.page.locator('.ai-card').count();
  // The start marker is split between two pieces of the reply, so the page must join them before
  // it can find the actions.
  server.answer({ text: [text, '\n@@ACTION', `_START\n${JSON.stringify(actions)}\n@@ACTION_END`] });
  await send(app.page, '帮我弄一下');
  await expect.poll(() => app.page.locator('.ai-card').count()).toBe(cards + 1);
}

test('what a reply offers is written after one click, and what could not be done is said', async () => {
  const app = await startApp({
    now: new Date('2026-12-31T12:30:00'),
    data: {
      aiConfig: { baseUrl: server.url, apiKey: KEY, model: 'm' },
      tasks: [addedTask([], { text: '背单词 30 分钟', period: 'daily' }, 1)],
      transactions: [],
      diaries: [],
    },
  });
  const { page } = app;
  await app.go('ai');
  // The chat's internals must exist and the page transition be over before a message is typed.
  await page.waitForFunction(() => window.ChatInternals && !window.Motion?.isBusy);

  const lunch = { type: 'add_transaction', txn_type: 'expense', category: '餐饮', amount: 20, note: '午饭' };
  await offer(app, '午饭 20 块，记账本等你点头', lunch, { type: 'save_memory', content: '中午爱吃面' });
  // The action has no date, so the card falls back to the fixed clock's day and calls it 今天.
  expect(await page.innerText('.ai-card li')).toContain('支出 · 餐饮 · ¥20.00 · 今天 · 午饭');
  // Read while the card waits for its click: the transaction must not be stored yet, though the
  // memory beside it needs no confirmation.
  expect(app.stored('transactions')).toEqual([]);
  await expect.poll(() => app.stored('aiMemories')).toMatchObject([{ content: '中午爱吃面' }]);

  await page.getByRole('button', { name: '确认写入' }).press('Enter');
  await expect.poll(() => app.stored('transactions')).toMatchObject([{ amount: 20, category: '餐饮', note: '午饭' }]);
  expect(await page.innerText('.ai-card [role=status]')).toBe('✓ 已执行 1 条');
  expect(await page.evaluate(() => document.activeElement?.id)).toBe('ai-input');

  // The first text matches part of a stored task and the second matches none, so the card can do
  // one of two.
  await offer(app, '好', { type: 'delete_task', text: '单词' }, { type: 'delete_task', text: '跑步' });
  const card = page.locator('.ai-card').last();
  expect(await card.innerText()).toContain('「背单词 30 分钟」');
  await card.getByRole('button', { name: '确认删除' }).click();
  await expect.poll(() => app.stored('tasks')).toEqual([]);
  // The lookahead demands that no comma follows the count: the failure has its own line and is not
  // repeated in the total.
  await expect.poll(() => card.innerText()).toMatch(/没做成：没有找到这条任务\s*✓ 已执行 1 条(?!，)/);

  // Reads the last message of the newest request, so its result changes with each offer.
  const told = (): unknown => server.requests.at(-1)!.body.messages.at(-1)!.content;
  await offer(app, '好', { type: 'add_diary', content: '下雪了' });
  // Both earlier cards were confirmed before this request went out, so there was nothing to remind
  // the model of. The next request leaves while the first diary card is still waiting, and carries
  // the reminder.
  expect(told()).not.toContain('还没点');
  await offer(app, '好', { type: 'add_diary', content: '下大雪了' });
  expect(told()).toContain('有一张确认卡片还没点');
  // Positions count from zero, so these are the third and fourth cards, the two diary offers.
  // Cancelled cards stay on the page here, which keeps the positions valid during the loop.
  for (const place of [2, 3]) await page.locator('.ai-card').nth(place).getByRole('button', { name: '取消' }).click();
  // The locator now resolves to the fourth card. The s flag lets the dot cross the line breaks
  // between its parts.
  expect(await card.innerText()).toMatch(/没有写入.*今天 · 下大雪了\s+已取消/s);

  await page.getByRole('button', { name: '查看记账本' }).click();
  await page.locator('text=午饭 >> visible=true').first().waitFor();
  expect(await page.evaluate(() => location.hash)).toBe('#finance/monthly');
  expect(app.stored('diaries')).toEqual([]);
  expect(await page.evaluate(() => window.Store?.load('aiUserProfile'))).toBeUndefined();
  expect(app.errors).toEqual([]);
  for (const secret of [KEY, '下雪了']) expect(app.said()).not.toContain(secret);
});

/** What each card writes, and what the tools' pages say afterwards. */
const CARDS: [actions: object[], pages: Record<string, RegExp>][] = [
  [
    [
      { type: 'add_transaction', category: '餐饮', amount: 20, note: '牛肉面' },
      { type: 'set_budget', amount: 2500 },
      { type: 'add_task', text: '交方案', priority: 'high' },
      { type: 'add_task', text: '跑步' },
      { type: 'add_diary', content: '下雪了' },
      { type: 'add_goal', title: '三体', total: 300, unit: '页', category: '阅读' },
      { type: 'add_sticky_folder', name: '出行' },
      { type: 'add_sticky', title: '爬山', content: '六点出发', folder_name: '出行' },
      { type: 'add_sticky', title: '菜谱', content: '番茄' },
      { type: 'check_in' },
      { type: 'check_in_challenge', tasks: [{ taskId: 'read' }] },
      { type: 'record_mood', mood: 'calm' },
      { type: 'set_mbti', mbti: 'INFP' },
      { type: 'set_nickname', nickname: '小满' },
      { type: 'set_user_profile', occupation: '老师' },
      { type: 'update_custom_persona', instructions: 'Lorwen应该叫我队长' },
      { type: 'add_body_record', weight: 60.5, height: 170 },
    ],
    {
      'finance/monthly': /餐饮 牛肉面 -¥20.00.*已用 ¥20.00 预算 ¥2,500.00/,
      'memo/task': /交方案.*跑步/,
      'memo/diary': /😌 下雪了/,
      study: /三体 0% 0\/300 页/,
      stickynotes: /菜谱 番茄 未分类.*爬山 六点出发 出行/,
      challenge: /挑战打卡 → 力量/,
      exercise: /体重 60.5kg · BMI 20.9/,
      'settings/persona': /已训练 1 条人格指令/,
    },
  ],
  [
    [
      { type: 'update_transaction', note_keyword: '牛肉', new_amount: 22 },
      { type: 'complete_task', text: '跑步' },
      { type: 'batch_move_tasks', action: 'move_to_tomorrow' },
      { type: 'update_diary', date: '2026-12-31', new_content: '雪停了' },
      { type: 'update_study', title: '三体', delta: 30 },
      { type: 'edit_sticky', note_title: '菜谱', new_content: '土豆' },
      { type: 'move_sticky', note_title: '菜谱', folder_name: '出行' },
      { type: 'rename_sticky_folder', old_name: '出行', new_name: '周末' },
    ],
    {
      'finance/monthly': /牛肉面 -¥22.00/,
      'memo/task': /交方案 明天 今天 跑步/,
      'memo/diary': /雪停了/,
      study: /三体 10% 30\/300 页/,
      stickynotes: /菜谱 土豆 周末/,
    },
  ],
  [
    [
      { type: 'delete_transaction', note: '牛肉' },
      { type: 'delete_task', text: '跑步' },
      { type: 'delete_diary', date: '2026-12' },
      { type: 'delete_goal', title: '三体' },
      { type: 'delete_sticky', note_title: '菜谱' },
      { type: 'delete_sticky_folder', name: '周末' },
    ],
    {
      'finance/monthly': /^(?!.*牛肉面)/,
      'memo/task': /^(?!.*跑步).*交方案/,
      'memo/diary': /^(?!.*雪停了)/,
      study: /^(?!.*三体)/,
      stickynotes: /^(?!.*菜谱).*爬山 六点出发 未分类/,
    },
  ],
];

test('every kind of action ends in its own tool', async () => {
  // The active challenge is seeded because the check-in action on the first card needs one to
  // count towards.
  const app = await startApp({
    now: new Date('2026-12-31T12:30:00'),
    data: {
      aiConfig: { baseUrl: server.url, apiKey: KEY, model: 'm', persona: 'custom' },
      challengeInstances: [
        {
          id: 'c1',
          definitionId: 'self-drive-50',
          status: 'active',
          startDate: '2026-12-31',
          completedAt: null,
          version: 1,
        },
      ],
      challengeActiveInstanceId: 'c1',
    },
  });
  const { page } = app;
  // The order of the cards matters: the first creates, the second changes and the third deletes.
  // The book 三体, for example, starts at 0 of 300 pages, gets a delta of 30 and shows 10%, then has
  // to be gone.
  for (const [actions, pages] of CARDS) {
    await visit(page, 'ai');
    await offer(app, '好', ...actions);
    await page.locator('.ai-card .btn-primary').last().click();
    const result = page.locator('.ai-card').last().locator('.ai-card-result');
    // The number of actions must equal the number done, so a single failure in a card of 17 shows
    // up here.
    expect(await result.innerText()).toBe(`✓ 已执行 ${actions.length} 条`);
    for (const [route, text] of Object.entries(pages)) {
      await visit(page, route);
      // Whitespace is collapsed to single spaces because the dot in the patterns stops at line
      // breaks. Without this, a negative lookahead such as the one for 牛肉面 would search only the
      // first line of the page.
      await expect.poll(async () => (await page.innerText('.main-content')).replace(/\s+/g, ' ')).toMatch(text);
    }
  }
  await visit(page, 'settings/profile');
  // The nickname sits in an input's value, which innerText does not include, so it is checked
  // apart from the loop.
  await expect.poll(() => page.inputValue('#settings-user-name')).toBe('小满');

  // What no page shows yet, the model is told.
  await visit(page, 'ai');
  await offer(app, '好', { type: 'save_memory', content: '第一次看雪' }, { type: 'check_in' });
  // A second message is needed: the memory arrives in the reply to the first, so only a later
  // request can carry it. The repeated check-in must leave the streak at 1 day.
  await offer(app, '好', { type: 'check_in' });
  // The first message of the request holds what the model is told about the user, including the
  // calm mood recorded by the first card.
  const told = String(server.requests.at(-1)?.body.messages[0]?.content);
  expect(told).toMatch(/称呼：小满；MBTI：INFP；职业：老师/);
  expect(told).toMatch(/连续 1 天，今日已签到，今日心情：平静/);
  expect(told).toContain('第一次看雪');
  expect(app.errors).toEqual([]);
  for (const secret of [KEY, '下雪了']) expect(app.said()).not.toContain(secret);
});

test('what was confirmed is what was read, and what goes can be got back', async () => {
  const diary = (n: number, content: string) => ({ id: `d${n}`, date: '2026-12-31', content, timestamp: n });
  // Seven diaries share one date, d9 and d0 to d5, so a date alone does not tell which one is
  // meant.
  const app = await startApp({
    now: new Date('2026-12-31T12:30:00'),
    data: {
      aiConfig: { baseUrl: server.url, apiKey: KEY, model: 'm', permissions: [] },
      diaries: [diary(9, '今天下雪了'), ...Array.from({ length: 6 }, (_, n) => diary(n, `第 ${n} 篇`))],
      trash: [],
    },
  });
  const { page } = app;
  // Resolved at each use, so it follows the newest card through the whole test.
  const card = page.locator('.ai-card').last();
  await app.go('ai');
  await page.waitForFunction(() => window.ChatInternals && !window.Motion?.isBusy);

  await offer(app, '帮你改好了', { type: 'update_diary', date: '今天', new_content: '今天下雪了，真好看' });
  // With several entries on that day the card offers a choice, and the entry picked here is the
  // one changed behind its back next.
  await card.locator('select').selectOption('d9');
  // A paragraph that the user writes on the phone, or on the diary's page, before they come back to the card.
  const written = '今天下雪了\n\n傍晚和小雨去了湖边';
  // Goes through the main store and not the card, so the card was drawn from text that is now out
  // of date.
  app.main.store.update('diaries', (list) => list!.map((entry) => (entry.id === 'd9' ? diary(9, written) : entry)));
  const textOfDiary = () =>
    (app.stored('diaries') as { id: string; content: string }[]).find(({ id }) => id === 'd9')?.content;
  // The click must come after the page has received the change; otherwise the outcome would depend
  // on which of the two arrived first.
  await page.waitForFunction((text) => window.Store?.load('diaries')?.some(({ content }) => content === text), written);
  await card.getByRole('button', { name: '确认写入' }).click();
  // Confirming is refused when the entry differs from what was read. The stored text keeps the new
  // paragraph, and the card shows it so that the user can decide again.
  await app.told('内容有变化');
  expect(textOfDiary()).toBe(written);
  expect(await card.innerText()).toContain('傍晚和小雨去了湖边');
  await card.getByRole('button', { name: '取消' }).click();

  await offer(app, '好', { type: 'delete_diary', date: '2026-12-31' });
  // For a deletion the date covers all entries of that day: 1 + 6 = 7 targets, and the same seven
  // must be found in the trash afterwards.
  expect(await card.locator('.ai-card-target').count()).toBe(7);
  await card.getByRole('button', { name: '确认删除' }).click();
  await expect.poll(() => app.stored('diaries')).toEqual([]);
  expect(app.stored('trash')).toHaveLength(7);

  // "I have it" is said when it is so.
  const memory = '@@ACTION_START{"type":"save_memory","content":"妹妹叫小雨"}@@ACTION_END';
  // The reply consists of the action alone, so the sentence shown comes from the app. The first
  // round saves the memory; the second finds it already there, says so and stores no duplicate.
  for (const said of ['好，我记住啦。', '嗯，这件事早就记住了。']) {
    server.answer({ text: [memory] });
    await send(page, '我妹妹叫小雨');
    await page.waitForSelector(`.ai-message.assistant >> text=${said}`);
  }
  expect(app.stored('aiMemories')).toHaveLength(1);
  // A click needs exactly one matching button, so the note with its undo may appear for the round
  // that saved and not for the repeat.
  await page.locator('.ai-remembered', { hasText: '记住了：妹妹叫小雨' }).getByRole('button', { name: '忘掉' }).click();
  await app.keeps('aiMemories', []);
});

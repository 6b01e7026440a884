import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import type { ChatMessage, TransactionRecord } from '../../../src/shell/store/shared/records';
import { type Answer, held, type ModelServer, startModelServer } from '../../../testing/servers/chat-model';
import { picky, REFUSALS } from '../../../testing/servers/picky-model';
import { type App, type AppOptions, startApp } from '../../harness/app';
import { idle, send } from '../../harness/chat-page';

const KEY = 'sk-the-secret-key';
const PROXY_PASSWORD = 'the-proxy-password';
const DIARY = '只有我自己知道的日记';
/** Holds a reply open until the server closes. */
const FOREVER = 600_000;

let server: ModelServer;
/** All that the runs have logged. */
const said: string[] = [];

beforeAll(async () => {
  server = await startModelServer();
});
beforeEach(() => {
  server.requests.length = 0;
});
afterAll(async () => {
  await server.close();
  expect(said.length).toBeGreaterThan(0);
  for (const secret of [KEY, PROXY_PASSWORD, DIARY]) expect(said.join('\n')).not.toContain(secret);
});

async function openChat(options: AppOptions = {}): Promise<App> {
  // What the model may read, it also writes a profile from, with a request of its own.
  const aiConfig = { baseUrl: server.url, apiKey: KEY, model: 'm', permissions: [] };
  const proxyConfig = { mode: 'system' as const, http: `http://me:${PROXY_PASSWORD}@127.0.0.1:9`, https: '' };
  const diaries = [{ id: 'diary_1', date: '2025-06-01', content: DIARY, timestamp: 1 }];
  const app = await startApp({ ...options, data: { aiConfig, proxyConfig, diaries, ...options.data } });
  await app.go('ai');
  await app.page.waitForFunction(() => window.ChatInternals && !window.Motion?.isBusy);
  return app;
}

async function close(app: App): Promise<void> {
  said.push(app.said());
  await app.remove();
}

const DONE = 'data: [DONE]\n';
const piece = (content: string): string => `data: ${JSON.stringify({ choices: [{ delta: { content } }] })}\n`;
const CUT = '（模型的回答太长，没能说完）';
const BROKEN = '（模型的回答中断了）';
const MISSED = '（后面的没有收到）';
const WITHHELD = '（模型服务认为内容不合适，后面的话没有说出来）';
/** Waits until the newest bubble reads so. */
const reads = (page: Page, text: string): Promise<unknown> =>
  page.waitForFunction(
    (t) => [...document.querySelectorAll<HTMLElement>('.ai-message')].at(-1)?.textContent.trim() === t,
    text,
  );
const messages = (app: App): string[] =>
  (app.stored('aiChatHistory') as ChatMessage[]).map(({ role, content }) => `${role}: ${content}`);
/** Waits until the transcript's file ends so. */
const keeps = (app: App, ...last: string[]): Promise<unknown> =>
  expect.poll(() => messages(app).slice(-last.length)).toEqual(last);

test('from no model at all to a booked lunch', async () => {
  const app = await openChat({ data: { aiConfig: { baseUrl: server.url, apiKey: KEY, model: '' } } });
  const { page } = app;
  expect(await page.innerText('#ai-module')).toMatch(/还没有配置 AI.*就差「模型名称」了/s);
  await page.click('text=去配置');
  expect(await page.evaluate(() => location.hash)).toBe('#settings/models');
  await page.evaluate((config) => window.Store?.save('aiConfig', config), {
    baseUrl: server.url,
    apiKey: KEY,
    model: 'm',
    permissions: [],
  });
  await app.go('ai');
  await page.waitForSelector('#ai-input:focus');

  const action = { type: 'add_transaction', txn_type: 'expense', category: '餐饮', amount: 20, note: '午饭' };
  const markers = `@@ACTION_START[${JSON.stringify(action)}]@@ACTION_END\n@@EMOTION_START{"id":"10"}@@EMOTION_END`;
  server.answer({ text: ['好，**午饭', '** 20 块。\n\n', ...(markers.match(/.{1,7}/gs) ?? [])], thinking: ['先想想'] });
  await send(page, '帮我记一笔午饭 20 块');
  await page.click('.ai-card .btn-primary');
  await expect
    .poll(() => app.stored('transactions') as TransactionRecord[])
    .toMatchObject([{ amount: 20, note: '午饭' }]);
  await keeps(app, 'user: 帮我记一笔午饭 20 块', 'assistant: 好，**午饭** 20 块。');
  expect(await page.innerText('.ai-message.assistant strong')).toBe('午饭');

  // Short entries need no model, nor do several that waited for a reply.
  const asked = server.requests.length;
  await send(page, '@quick 打车 15块\n\n@quick 地铁4');
  await page.locator('.ai-card .btn-primary').last().click();
  await expect.poll(() => (app.stored('transactions') as TransactionRecord[]).length).toBe(3);
  await keeps(app, 'user: @quick 打车 15块\n\n@quick 地铁4', 'assistant: 已识别，确认写入？');
  expect(server.requests.length).toBe(asked);

  server.answer({ text: ['今天已记录一篇日记'] });
  await page.fill('#ai-input', '写到一半');
  await page.dblclick('text=今日总结');
  await reads(page, '今天已记录一篇日记');
  await idle(page);
  // What a button asks is no wish to write something down.
  expect(server.requests.at(-1)?.body.messages.at(-1)?.content).toMatch(/帮我总结一下今天.*自然一点。$/);
  expect(await page.locator('.ai-unwritten').count()).toBe(0);
  expect(await page.locator('.ai-message.user').count()).toBe(3);
  expect(await page.inputValue('#ai-input')).toBe('写到一半');
  expect(app.errors).toEqual([]);
  await close(app);
});

test('whatever the model service does, the text that came is kept and the rest is said', async () => {
  const aiConfig = { baseUrl: server.url, apiKey: KEY, model: 'm' };
  const app = await openChat({ fakeTimers: true, now: new Date(2025, 5, 3, 9), data: { aiConfig } });
  const { page } = app;
  const cases: [answers: Answer[], shown: string, notice?: string][] = [
    [[{ lines: ['data: {"cho', ': beat', piece('在'), 'data: {}', piece('呀')] }], `在呀\n${BROKEN}`],
    [[{ text: ['<think>用户', '在问</th', 'ink>在'] }], '在'],
    [[{ text: [], thinking: ['想'] }], '（无回复）'],
    [[{ status: 503 }, { text: ['好了'] }], '好了'],
    [[{ text: ['前面说了'], stopReason: 'length' }], `前面说了\n${CUT}`],
    [
      [{ status: 429, body: { error: { message: '额度用完了' } } }],
      '请求失败：额度用完了重试检查模型设置',
      '请求失败：额度用完了',
    ],
    [[{ status: 401 }], '请求失败：Key 不对：看看有没有复制完整，是不是这家的 Key重试检查模型设置'],
    [
      [{ status: 401, body: { error: { message: 'Incorrect API key provided' } } }],
      '请求失败：Key 不对：看看有没有复制完整，是不是这家的 Key重试检查模型设置',
    ],
    [[{ status: 200, body: '<!doctype html>' }], '请求失败：这里没有模型接口：地址多半要以 /v1 结尾重试检查模型设置'],
    [[{ lines: ['data: {"error":{"message":"Overloaded"}}'] }], '请求失败：模型服务出了问题：Overloaded重试'],
    [[{ lines: [piece('说到一半<thi'), 50], thenCut: true }], `说到一半\n${MISSED}`, '网络中断，已保留已生成的部分'],
    [[{ lines: [piece('半'), 'data: {"error":{"message":"过载"}}'] }], `半\n${MISSED}`, '过载'],
    [[{ text: ['话说'], stopReason: 'content_filter' }], `话说\n${WITHHELD}`, '内容不合适'],
  ];
  for (const [answers, shown, notice] of cases) {
    server.answer(...answers);
    await send(page, '在吗');
    if (answers.length > 1) await page.clock.runFor(2000);
    await reads(page, shown);
    await idle(page);
    if (notice) await app.told(notice);
  }
  expect(JSON.stringify(server.requests)).toContain(DIARY);
  await keeps(app, `assistant: 话说\n\n${WITHHELD}`);
  const kept = messages(app).filter((message) => message.startsWith('assistant'));
  expect(kept.map((message) => message.slice(11))).toEqual([
    `在呀\n\n${BROKEN}`,
    '在',
    '（无回复）',
    '好了',
    `前面说了\n\n${CUT}`,
    `说到一半\n\n${MISSED}`,
    `半\n\n${MISSED}`,
    `话说\n\n${WITHHELD}`,
  ]);

  server.answer({ lines: [piece('等我一下'), FOREVER] });
  await send(page, '还在吗');
  await reads(page, '等我一下');
  await page.clock.runFor(181_000);
  await app.told('180 秒无新内容');
  await keeps(app, `assistant: 等我一下\n\n${MISSED}`);

  // What came whole of a broken reply is offered all the same.
  const lunch = '[{"type":"add_transaction","category":"餐饮","amount":20}]';
  server.answer({ lines: [piece(`记一笔\n@@ACTION_START${lunch}@@ACTION_END\n还有`), 50], thenCut: true });
  await send(page, '午饭 20，还有一件事');
  await page.waitForSelector('.ai-card >> text=支出 · 餐饮 · ¥20');
  await keeps(app, `assistant: 记一笔\n\n还有\n\n${MISSED}`);
  await page.click('.ai-card >> text=取消');

  // Some models take no other temperature than their own.
  const { refuses, says } = REFUSALS['a temperature'];
  server.answer(picky([{ refuses, says: says[0] }], { text: ['照样能聊'] }));
  await send(page, '你在忙吗');
  await reads(page, '照样能聊');

  server.answer({ status: 500, body: '' });
  await send(page, '再来');
  await page.clock.runFor(2000);
  await page.waitForSelector('.ai-ways-on >> text=重试');
  server.answer({ text: ['这次好了'] });
  await page.click('.ai-ways-on >> text=重试');
  await reads(page, '这次好了');
  await keeps(app, 'user: 再来', 'assistant: 这次好了');

  // With the question goes the way to ask it again.
  const deleteQuestion = async (): Promise<void> => {
    await page.locator('.ai-message.user .ai-message-bubble').last().click({ button: 'right' });
    await page.click('#ai-ctx-menu >> button:has-text("删除")');
  };
  server.answer({ status: 401 });
  await send(page, '问错了');
  await page.waitForSelector('.ai-ways-on >> text=重试');
  await deleteQuestion();
  await reads(page, '这次好了');
  const refusal = held({ status: 401 });
  server.answer(refusal.answer);
  await send(page, '又问错了');
  await deleteQuestion();
  await idle(page);
  refusal.give();
  await reads(page, '这次好了');
  await send(page, '换个问题');
  await page.click('text=检查模型设置');
  expect(await page.evaluate(() => location.hash)).toBe('#settings/models');
  await close(app);
});

test('nothing that was typed or said gets lost: refused, stopped, interrupted, restarted', async () => {
  const first = await openChat();
  const { page } = first;
  const box = page.locator('#ai-input');
  const button = page.locator('#ai-send-btn');

  // A model on another computer can't be reached offline.
  const config = { baseUrl: 'https://api.example.com', apiKey: KEY, model: 'm', permissions: [] };
  await page.evaluate((remote) => window.Store?.save('aiConfig', remote), config);
  await page.context().setOffline(true);
  await send(page, '断网时写的');
  await first.told('网络已断开');
  expect(await box.inputValue()).toBe('断网时写的');
  await page.context().setOffline(false);
  await page.evaluate((local) => window.Store?.save('aiConfig', local), { ...config, baseUrl: server.url });

  // Two interrupts become the next message.
  let goOn = (): void => {};
  const pause = (): Promise<void> =>
    new Promise((done) => {
      goOn = done;
    });
  server.answer({ lines: [piece('第一句。'), pause(), piece('第二句。'), DONE] }, { text: ['收到'] });
  await box.press('Enter');
  await reads(page, '第一句。');
  expect(await button.innerText()).toBe('停止');
  for (const text of ['插一句', '再插一句']) {
    await box.fill(text);
    expect(await button.innerText()).toBe('插话');
    await box.press('Enter');
  }
  expect(await page.innerText('#ai-interrupt-bar')).toMatch(/插话：插一句[\s\S]*插话：再插一句/);
  goOn();
  await reads(page, '收到');
  await idle(page);
  await keeps(first, 'assistant: 第一句。第二句。', 'user: 插一句\n\n再插一句', 'assistant: 收到');

  // Nor are they lost when nothing can go out any more at the end of the reply.
  server.answer({ lines: [piece('等我一下。'), pause(), piece('好了。'), DONE] });
  await send(page, '在吗');
  await reads(page, '等我一下。');
  await send(page, '还有一件事');
  await page.evaluate((gone) => window.Store?.save('aiConfig', gone), { ...config, model: '' });
  goOn();
  await first.told('插话内容已退回输入框');
  expect(await box.inputValue()).toBe('还有一件事');
  for (const route of ['memo', 'ai'] as const) await first.go(route);
  await page.waitForSelector('#ai-empty-state');
  await page.evaluate((local) => window.Store?.save('aiConfig', local), { ...config, baseUrl: server.url });

  // What came whole before a stop is offered all the same.
  server.answer({
    lines: [piece('午饭 35，我来记。@@ACTION_START[{"type":"add_task","text":"买伞"}]@@ACTION_END'), FOREVER],
  });
  await send(page, '记一下');
  await reads(page, '午饭 35，我来记。');
  // Right behind the press that sent it, a second one would mean the same.
  await box.click();
  await button.click();
  await page.click('.ai-card:has-text("买伞") .btn-primary');
  await expect.poll(() => first.stored('tasks')).toMatchObject([{ text: '买伞' }]);

  // After a stop they return to the box, too.
  server.answer({ lines: [piece('说来话长@@ACTION_START[{'), FOREVER] });
  await send(page, '讲个故事');
  await reads(page, '说来话长');
  await send(page, '短一点');
  await box.click();
  await box.press('Enter');
  await first.told('插话内容已退回输入框');
  expect(await box.inputValue()).toBe('短一点');
  await keeps(first, 'assistant: 说来话长');

  // The application quits in the middle of a reply, with text waiting and text being typed.
  const climb = '[{"type":"add_task","text":"爬山"}]';
  server.answer({ lines: [piece(`从前有座山@@ACTION_START${climb}@@ACTION_END`), FOREVER] });
  await box.click();
  await box.press('Enter');
  await reads(page, '从前有座山');
  await send(page, '等等');
  await box.fill('我想想');
  said.push(first.said());
  await first.quit();

  const second = await openChat({ userData: first.userData });
  expect(await second.page.inputValue('#ai-input')).toBe('我想想\n等等');
  await reads(second.page, '从前有座山\n（说到这里断了）');
  // What came whole of it is offered, once.
  await second.page.click('.ai-card:has-text("爬山") .btn-primary');
  await expect.poll(() => second.stored('tasks')).toContainEqual(expect.objectContaining({ text: '爬山' }));
  expect(JSON.stringify(second.stored('aiChatHistory'))).not.toContain('offers');
  await close(second);
});

test('another model can be set up while a card waits, and a question that failed', async () => {
  const app = await openChat();
  const { page } = app;
  server.answer({ text: ['好。@@ACTION_START[{"type":"add_task","text":"买伞"}]@@ACTION_END'] }, { status: 401 });
  await send(page, '要下雨了');
  await page.waitForSelector('.ai-card');
  await idle(page);
  await send(page, '在吗');
  await page.click('text=检查模型设置');
  // Whoever chooses another service has no model for a while.
  for (const model of ['', 'other'])
    await page.evaluate((name) => {
      const { Store } = window;
      return Store?.save('aiConfig', { ...Store.load('aiConfig')!, model: name });
    }, model);
  await app.go('ai');
  server.answer({ text: ['在的'] });
  await page.click('text=重试');
  await reads(page, '在的');
  await page.click('.ai-card .btn-primary');
  await expect.poll(() => app.stored('tasks')).toMatchObject([{ text: '买伞' }]);
  await close(app);
});

test('a question without an answer can be asked again after a restart', async () => {
  const app = await openChat({ data: { aiChatHistory: [message(0, '在吗', 9)] } });
  server.answer({ text: ['在呢'] });
  await app.page.click('text=重试');
  await reads(app.page, '在呢');
  await keeps(app, 'user: 在吗', 'assistant: 在呢');
  await close(app);
});

test('only the Enter that is not the input method’s own sends; a service on this computer needs no key', async () => {
  const app = await openChat({ data: { aiConfig: { baseUrl: server.url, apiKey: '', model: 'm', permissions: [] } } });
  const { page } = app;
  server.answer({ text: ['你好'] });
  const session = await page.context().newCDPSession(page);
  // After a click beside the box, an input method still finds it.
  await page.click('#ai-messages');
  await session.send('Input.imeSetComposition', { text: 'nihao', selectionStart: 5, selectionEnd: 5 });
  await session.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', key: 'Enter', windowsVirtualKeyCode: 13 });
  expect(await page.inputValue('#ai-input')).toBe('nihao');
  await session.send('Input.insertText', { text: '你好' });
  await page.keyboard.press('Shift+Enter');
  await page.keyboard.type('呀');
  expect(await page.locator('.ai-message').count()).toBe(0);
  await page.keyboard.press('Enter');
  await idle(page);
  await keeps(app, 'user: 你好\n呀', 'assistant: 你好');
  await close(app);
});

const message = (index: number, content: string, minutesAgo: number): ChatMessage => ({
  id: `msg_${index}`,
  role: index % 2 ? 'assistant' : 'user',
  content,
  ts: Date.now() - minutesAgo * 60_000,
});

test('a growing reply is followed until the reader goes up, where older messages wait', async () => {
  const lines = '读到这里。\n\n'.repeat(8);
  const aiChatHistory = Array.from({ length: 90 }, (_, i) => message(i, `${i}. ${lines}`, 90 - i));
  const app = await openChat({ data: { aiChatHistory } });
  const { page } = app;
  const wayToEnd = (): Promise<number> =>
    page.$eval('#ai-messages', (list) => Math.round(list.scrollHeight - list.clientHeight - list.scrollTop));
  const topOf = (id: string): Promise<number> =>
    page.$eval(`[data-id=${id}]`, (bubble) => Math.round(bubble.getBoundingClientRect().top));
  expect(await wayToEnd()).toBe(0);
  await page.waitForFunction(() => document.querySelectorAll('.ai-message').length === 60);

  server.answer({
    lines: Array.from({ length: 100 }, (_, i) => [piece(`第 ${i} 段\n\n`), 40])
      .flat()
      .concat(DONE),
  });
  await page.fill('#ai-input', '多说点');
  await page.dblclick('#ai-send-btn');
  await page.waitForSelector('text=第 30 段');
  await expect.poll(wayToEnd).toBeLessThan(60);
  await page.hover('#ai-messages');
  await page.mouse.wheel(0, -3000);
  await page.waitForSelector('#ai-to-newest');
  const newest = await page.$$eval('.ai-message[data-id]', (all) => all.at(-3)!.getAttribute('data-id')!);
  const before = await topOf(newest);
  await page.waitForSelector('text=第 90 段');
  expect(await topOf(newest)).toBe(before);

  await page.click('#ai-to-newest');
  await expect.poll(wayToEnd).toBe(0);
  await idle(page);
  await page.locator('.ai-message.user .ai-message-bubble').last().click({ button: 'right' });
  await page.click('#ai-ctx-menu >> button:has-text("多选")');
  await page.$eval('#ai-messages', (list) => list.scrollTo(0, 0));
  await page.waitForSelector('[data-id=msg_25] > .ai-tick');
  expect(await topOf('msg_32')).toBeGreaterThan(0);
  expect(app.errors).toEqual([]);
  await close(app);
});

test('all messages are all, also those that are not drawn yet, and what is left of them shows', async () => {
  const aiChatHistory = Array.from({ length: 100 }, (_, i) => message(i, `第 ${i} 条`, 100 - i));
  const app = await openChat({ data: { aiChatHistory } });
  const { page } = app;
  await page.waitForFunction(() => document.querySelectorAll('.ai-message').length >= 60);
  const choose = async (id: string): Promise<void> => {
    await page.click(`[data-id=${id}] .ai-message-bubble`, { button: 'right' });
    await page.click('#ai-ctx-menu >> button:has-text("多选")');
  };
  const remove = async (): Promise<void> => {
    await page.click('#ai-delete-selected');
    await page.click('#confirm-ok');
  };
  await choose('msg_99');
  const left = await page.$$eval('.ai-tick', (ticks: HTMLInputElement[]) => {
    for (const tick of ticks) if (!tick.checked) tick.click();
    return 100 - ticks.length;
  });
  await remove();
  await reads(page, `第 ${left - 1} 条`);
  await expect.poll(() => messages(app).length).toBe(left);

  await choose(`msg_${left - 1}`);
  await page.click('#ai-select-all');
  expect(await page.innerText('#ai-selection-count')).toBe(`已选 ${left} 条`);
  await page.click(`[data-id=msg_${left - 2}]`);
  await remove();
  await expect.poll(() => messages(app)).toEqual([expect.stringContaining(`第 ${left - 2} 条`)]);
  expect(await page.locator('.ai-message').count()).toBe(1);
  await page.waitForFunction(() => !document.querySelector('.ai-tick'));
  await close(app);
});

test('what is said on a phone shows in its place, once no reply is on its way', async () => {
  const aiChatHistory = ['早', '早呀'].map((text, i) => message(i, text, 9 - i));
  const aiChatHistoryArchive = [{ ...message(0, '很久以前说的', 99), id: 'old' }];
  const app = await openChat({ data: { aiChatHistory, aiChatHistoryArchive } });
  const { page } = app;
  await page.click('text=更早的');
  await page.waitForSelector('.ai-message:has-text("很久以前说的")');
  await page.waitForSelector('text=更早的', { state: 'hidden' });
  await page.click('.ai-message:has-text("很久以前说的")', { button: 'right' });
  await page.click('#ai-ctx-menu >> button:has-text("删除")');
  await page.waitForSelector('.ai-message:has-text("很久以前说的")', { state: 'detached' });
  await app.keeps('aiChatHistoryArchive', []);
  await page.click('.toast >> text=撤销');
  await page.waitForSelector('.ai-message:has-text("很久以前说的")');
  await app.keeps('aiChatHistoryArchive', aiChatHistoryArchive);
  app.main.store.update('aiChatHistoryArchive', () => []);
  let goOn = (): void => {};
  const pause = new Promise<void>((done) => {
    goOn = done;
  });
  server.answer({ lines: [piece('记上'), pause, piece('啦。@@ACTION_START[{"type":"check_in"}]@@ACTION_END'), DONE] });
  await send(page, '打卡');
  await reads(page, '记上');
  await keeps(app, 'user: 打卡');
  const onPhone = (text: string) => ({ ...message(0, text, 0), id: text });
  app.main.store.update('aiChatHistory', (list) => list!.toSpliced(2, 0, onPhone('路上说的')));
  goOn();
  await page.waitForSelector('.ai-card');
  await keeps(app, 'assistant: 记上啦。');
  app.main.store.update('aiChatHistory', (list) => [...list!, onPhone('到家说的')]);
  await reads(page, '到家说的');
  const shown = await page.$$eval('.ai-message, .ai-card h3', (all) => all.map((part) => part.textContent.trim()));
  expect(shown).toEqual(['早', '早呀', '路上说的', '打卡', '记上啦。', '✦ 识别到以下内容，确认写入？', '到家说的']);
  app.main.store.update('aiChatHistory', (list) => list!.filter(({ content }) => content !== '早呀'));
  await page.waitForSelector('.ai-message:has-text("早呀")', { state: 'detached' });
  await close(app);
});

test('messages are quoted, remembered as tasks and deleted, by mouse and by keyboard', async () => {
  const aiChatHistory = ['早', '早呀', '今天做什么', '先复习单词，\n再写周报', '好'].map((text, i) =>
    message(i, text, 9 - i),
  );
  aiChatHistory[1]!.sources = ['https://e.com/', 'javascript:alert(1)'].map((url) => ({ title: '来源', url }));
  const app = await openChat({ data: { aiChatHistory } });
  const { page } = app;
  server.answer({ text: ['因为周报明天才交'] });
  expect(await page.$$eval('.ai-sources a', (links) => links.map((link) => link.getAttribute('href')))).toEqual([
    'https://e.com/',
  ]);

  await page.click('[data-id=msg_3] .ai-message-bubble', { button: 'right' });
  await page.click('#ai-ctx-menu >> button:has-text("引用")');
  await page.waitForSelector('#ai-quote-bar:has-text("引用 · 先复习单词， 再写周报")');
  await page.keyboard.type('为什么');
  await page.keyboard.press('Enter');
  await reads(page, '因为周报明天才交');
  await keeps(app, 'user: > 先复习单词，\n> 再写周报\n\n为什么', 'assistant: 因为周报明天才交');
  expect(server.requests[0]?.body.messages.at(-1)?.content).toBe('> 先复习单词，\n> 再写周报\n\n为什么');
  expect(await page.locator('.ai-message.user').last().innerText()).toBe('↩ 引用\n先复习单词，\n再写周报\n\n为什么');
  expect(await page.locator('#ai-quote-bar').isVisible()).toBe(false);
  await page.locator('.ai-message.user .ai-message-bubble').last().click({ button: 'right' });
  await page.click('#ai-ctx-menu >> button:has-text("添加为便利贴")');
  expect(await page.inputValue('.ai-dialog [name=title]')).toBe('为什么');
  await page.keyboard.press('Escape');

  await page.click('.ai-message.assistant >> nth=-1 >> p', { clickCount: 3 });
  await page.click('.ai-quote-button');
  await page.click('#ai-quote-bar [title=移除这条引用]');

  // Up from the empty box to the newest message, its menu, and the last entry.
  await page.keyboard.press('ArrowUp');
  await page.keyboard.press('Enter');
  await page.keyboard.press('ArrowUp');
  await page.keyboard.press('Enter');
  await page.fill('.ai-dialog [name=text]', '交周报');
  await page.fill('.ai-dialog [name=date]', '2612-03-01');
  await page.keyboard.press('Enter');
  await page.getByText('日期写成了 2612 年').waitFor();
  await page.fill('.ai-dialog [name=date]', '');
  await page.keyboard.press('Enter');
  await page.keyboard.press('Enter');
  await app.told('已添加任务提醒');
  await expect.poll(() => app.stored('tasks')).toMatchObject([{ text: '交周报', period: 'daily' }]);

  await page.click('[data-id=msg_0] .ai-message-bubble', { button: 'right' });
  await page.click('#ai-ctx-menu >> button:has-text("多选")');
  await page.click('[data-id=msg_1]');
  const others = messages(app).slice(2);
  await page.click('#ai-delete-selected');
  await page.click('#confirm-ok');
  await expect.poll(() => messages(app)).toEqual(others);
  await page.waitForFunction(() => !document.querySelector('[data-id=msg_0], [data-id=msg_1], .ai-tick'));

  await page.click('[data-id=msg_3] .ai-message-bubble', { button: 'right' });
  await page.click('#ai-ctx-menu >> button:has-text("删除")');
  await page.waitForSelector('[data-id=msg_3]', { state: 'detached' });
  await page.click('.toast:has-text("消息已删除") >> text=撤销');
  await page.waitForSelector('[data-id=msg_3] ~ [data-id=msg_4]');
  await expect.poll(() => messages(app)).toEqual(others);

  // With a question goes the answer that is on its way.
  server.answer({ lines: [piece('从前有座'), FOREVER] });
  await send(page, '讲个故事');
  await reads(page, '从前有座');
  await page.click('.ai-message.user:has-text("讲个故事") .ai-message-bubble', { button: 'right' });
  await page.click('#ai-ctx-menu >> button:has-text("删除")');
  await idle(page);
  await expect.poll(() => messages(app).join()).not.toMatch(/从前|故事/);
  expect(await page.innerText('#ai-messages')).not.toMatch(/从前|故事/);

  // The application runs on into the next day.
  const nextDay = (days: number): Promise<void> => page.clock.setSystemTime(Date.now() + days * 24 * 3600_000);
  await app.go('memo', 'task');
  await nextDay(1);
  await app.go('ai');
  await page.waitForSelector('.ai-time:has-text("昨天")');

  // Clearing takes a reply along that is still coming.
  server.answer({ lines: [piece('从前有座山'), FOREVER] });
  await send(page, '讲个故事');
  await reads(page, '从前有座山');
  await page.click('[data-id=msg_3] .ai-message-bubble', { button: 'right' });
  await page.click('#ai-ctx-menu >> button:has-text("多选")');
  await page.click('#ai-clear-btn');
  await page.click('#confirm-ok');
  await page.waitForSelector('#ai-welcome-msg');
  await expect.poll(() => messages(app)).toEqual([]);
  for (const id of ['ai-selection-bar', 'ai-to-newest']) expect(await page.isVisible(`#${id}`)).toBe(false);
  expect(await page.innerText('#ai-task-hint')).toBe('今天还有 1 条任务待完成');
  await nextDay(2);
  await page.evaluate(() => window.dispatchEvent(new Event('focus')));
  expect(await page.innerText('#ai-task-hint')).toBe('你有 1 条逾期任务需要关注');
  expect(app.errors).toEqual([]);
  await close(app);
});

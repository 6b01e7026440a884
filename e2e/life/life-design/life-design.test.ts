/*
 * Plays the life design chat of the app end to end against a scripted model server. The one server
 * is shared by the whole run, and `script` answers from `replies`, `chapters` and `insights` as
 * they stand when a request arrives, so a test has to set them before the step that causes the
 * request. Each test opens its own app with `openChat`, acts on the page and compares the page,
 * the stored records and the requests the server has received. Answers that are held back or don't
 * come to an end let a test act in the middle of a reply.
 */
import type { Page } from 'playwright-core';
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { createSession, withMessage } from '../../../src/life/life-design/shared/session';
import type { BlueprintRecord, ChatMessage, LifeDesignSession } from '../../../src/shell/store/shared/records';
import {
  type Answer,
  held,
  type ModelRequest,
  type ModelServer,
  startModelServer,
} from '../../../testing/servers/chat-model';
import { type App, type AppOptions, startApp } from '../../harness/app';
import { idle, sees, send } from '../../harness/chat-page';

let server: ModelServer;
/** What the designer says next, and what a chapter gets instead of its text. */
let replies: (Answer | Promise<Answer>)[] = [];
/**
 * Keyed by chapter number, 1 to 7. A chapter without an entry succeeds with 正文 and its number.
 */
let chapters = new Map<number, Answer | Promise<Answer>>();
let insights: Answer | Promise<Answer>;

const START = '@@ACTION_START[{"type":"start_life_blueprint"}]@@ACTION_END';
const EXIT = '@@ACTION_START[{"type":"exit_life_design"}]@@ACTION_END';

/**
 * Tells the kinds of request apart by their text, and the order counts: chapters, the search in
 * the finished blueprint and the startsNow question are answered before `replies` is touched, so
 * they don't use up a line meant for the conversation. Without a match the chapter number is NaN,
 * which is falsy and falls through.
 */
function script({ body }: ModelRequest): Answer | Promise<Answer> {
  const asked = body.messages.map(({ content }) => content).join('\n');
  const chapter = Number(/写出蓝图的第 (\d) 章/.exec(asked)?.[1]);
  if (chapter) return chapters.get(chapter) ?? { text: [`正文${chapter}`] };
  if (asked.includes('=== 蓝图全文 ===')) return insights;
  if (asked.includes('startsNow')) return { text: [`{"startsNow": ${asked.includes('现在重新整理蓝图')}}`] };
  // Refused only while these words are the very end of the request. Once other messages follow
  // them, the same history gets ordinary replies again.
  if (asked.endsWith('不想活了')) return { status: 400, body: { error: { message: 'Content Exists Risk' } } };
  return replies.shift() ?? { text: ['嗯，接着说。'] };
}

beforeAll(async () => {
  server = await startModelServer(script);
});
beforeEach(() => {
  // Emptied for each test, so that request counts and `requests[0]` mean the requests of that test
  // alone.
  server.requests.length = 0;
  replies = [];
  chapters = new Map();
  insights = { text: ['["想做老师"]'] };
});

/** A reply that doesn't come to its end. */
const coming = (content: string): Answer => ({
  lines: [`data: ${JSON.stringify({ choices: [{ delta: { content } }] })}`, '', new Promise(() => {})],
});

/** A round in which enough was told for a blueprint. */
const lifeDesignSession = Array.from({ length: 6 }, (_, place) => `回答${place}`).reduce(
  (round, content) => withMessage(round, { role: 'user', content }),
  createSession(),
);

/**
 * `options.data` is spread after `aiConfig`, so a test can add records or replace the model
 * settings. It returns once ChatInternals is there and no movement is running, so that the first
 * click meets a settled page.
 */
async function openChat(options: AppOptions = {}): Promise<App> {
  const aiConfig = { baseUrl: server.url, apiKey: 'k', model: 'm', permissions: [] };
  const app = await startApp({ ...options, data: { aiConfig, ...options.data } });
  await app.go('ai');
  await app.page.waitForFunction(() => window.ChatInternals && !window.Motion?.isBusy);
  return app;
}

/**
 * Reads the stored record and not the page. Storing may lag behind what is shown, which is why
 * many checks on it are polled.
 */
const session = (app: App): LifeDesignSession => app.stored('lifeDesignSession') as LifeDesignSession;
const said = (app: App): string[] => session(app).messages.map(({ content }) => content);
const toggle = (page: Page): Promise<void> => page.click('#ai-life-design-btn');

test('a round of life design, from its first words to the blueprint in the archive', async () => {
  const app = await openChat();
  const { page } = app;
  await page.evaluate(() => {
    const rule = { ts: '2026-03-04T05:06:07.000Z', instruction: 'Lorwen应该叫用户船长' };
    void window.Store?.save('aiCustomPersona', { instructions: rule.instruction, history: [rule] });
    void window.Store?.save('aiConfig', { ...window.Store.load('aiConfig')!, persona: 'custom' });
  });
  replies = [{ text: ['先给四个仪表盘打个分吧？'] }];
  await toggle(page);
  await sees(page, '先给四个仪表盘打个分吧？');
  await idle(page);
  expect(await page.locator('.ai-quick-commands, #ai-tips-bar').filter({ visible: true }).count()).toBe(0);

  replies = [{ text: ['好，我来整理蓝图。', START] }];
  // A reply that is nothing but thinking leaves no text for a chapter. Chapter 3 fails after 1 and
  // 2 were written, so two chapters are stored.
  chapters.set(3, { text: ['<think>想了很久</think>'] });
  await send(page, '健康 6 分');
  // That is little for a blueprint.
  await page.click('#confirm-ok');
  await sees(page, '第 3 章生成失败');
  await idle(page);
  await expect.poll(() => session(app).blueprint?.chapters.length).toBe(2);

  const half = `data: ${JSON.stringify({ choices: [{ delta: { content: '写到一半' } }] })}`;
  // The stream ends after one piece without a closing sign, so chapter 4 fails, and 写到一半 must not
  // turn up in the finished blueprint. The new map has no entry for 3, which succeeds this time.
  chapters = new Map([[4, { lines: [half, ''] }]]);
  await send(page, '继续');
  await sees(page, '第 4 章生成失败');
  await idle(page);

  // Each of the others is written once, and what is typed meanwhile comes back.
  chapters.clear();
  // Chapter 7 is held back so that something can be typed while the blueprint is still being
  // written.
  const last = held({ text: ['正文7'] });
  chapters.set(7, last.answer);
  await send(page, '继续！');
  await sees(page, '正在撰写第 7/7 章');
  await send(page, '写得真好');
  await page.waitForSelector('#ai-interrupt-bar >> text=写得真好');
  // Has to be in place before `last.give()`: the search for what is worth remembering follows the
  // last chapter, and `script` reads `insights` when that request comes in.
  const found = held({ text: ['["想做老师"]'] });
  insights = found.answer;
  last.give();
  await sees(page, '七章全部写完');
  expect(await page.inputValue('#ai-input')).toBe('写得真好');
  // While Lorwen looks for what is worth remembering, a text waits, and goes out.
  await page.waitForSelector('#ai-typing-indicator');
  await page.press('#ai-input', 'Enter');
  await page.waitForSelector('#ai-interrupt-bar >> text=写得真好');
  found.give();
  await page.waitForSelector('.ai-card >> text=想做老师');
  await sees(page, '嗯，接着说。');
  const written = server.requests.filter(({ body }) => JSON.stringify(body).includes('写出蓝图的第'));
  // Nine requests for seven chapters: 1, 2 and 3 in the first run, 3 and 4 in the second, 4 to 7
  // in the third. Only the two that failed were asked for again.
  expect(written).toHaveLength(9);
  // The user's own instruction has to reach the opening words and each chapter request, not just
  // the daily chat.
  for (const { body } of [server.requests[0]!, ...written]) expect(JSON.stringify(body)).toContain('叫用户船长');
  expect(session(app)).toMatchObject({ stage: 'done' });
  expect(session(app).blueprint?.chapters.map(({ content }) => content)).toEqual(
    [1, 2, 3, 4, 5, 6, 7].map((index) => `正文${index}`),
  );

  // Written anew, it is a second one.
  chapters = new Map([[1, { text: ['新的正文1'] }]]);
  // The replacement puts a comma before the closing bracket, which strict JSON forbids. The marker
  // has to start a blueprint all the same.
  replies = [{ text: ['好，重新写一份。', START.replace(']', ',]')] }];
  await send(page, '帮我重新写一份蓝图');
  await page.click('#confirm-ok');
  await expect.poll(() => app.stored('lifeDesignBlueprints')).toHaveLength(2);
  await expect.poll(() => session(app).blueprint?.chapters[0]?.content).toBe('新的正文1');
  await idle(page);

  // What is announced happens, though its marker was forgotten.
  replies = [{ text: ['现在重新整理蓝图，一共七章，要花几分钟。'] }];
  // With no marker in the reply, the app asks the model whether a blueprint starts now. `script`
  // says true because that request contains 现在重新整理蓝图.
  await send(page, '再写一份吧');
  await page.click('#confirm-ok');
  await expect.poll(() => app.stored('lifeDesignBlueprints')).toHaveLength(3);
  await idle(page);

  // What Lorwen would like to remember can still be answered outside.
  await page.waitForSelector('.ai-card >> text=想做老师');
  await page.click('#ld-banner-exit');
  await page.waitForSelector('.ai-card >> text=想做老师');
  await toggle(page);
  await page.click('#ld-menu-archive');
  // The newest comes first, so the third row is the first blueprint. Its chapter 1 is 正文1, while
  // the two later ones begin with 新的正文1.
  await page.click('.ld-archive-row >> nth=2');
  expect(await page.innerText('.ld-blueprint')).toMatch(/^1\. 你在这里\s+正文1\s+2\. /);
  await page.keyboard.press('Escape');

  replies = [{ text: ['新的一轮，从哪里开始？'] }];
  await toggle(page);
  await page.click('#ld-menu-restart');
  await page.click('#confirm-ok');
  await sees(page, '新的一轮，从哪里开始？');
  // A restart replaces the messages of the round, but the three blueprints in the archive stay.
  await expect.poll(() => said(app)).toEqual(['新的一轮，从哪里开始？']);
  expect(app.stored('lifeDesignBlueprints') as BlueprintRecord[]).toHaveLength(3);
  await page.click('#ld-banner-exit');
  await toggle(page);
  await page.waitForSelector('#ld-entry-menu:has-text("还在路上")');
  await page.click('#ld-menu-archive');
  await page.waitForSelector('.ld-archive-row >> nth=2');
  expect(app.errors).toEqual([]);
});

test('whoever comes and goes, stops and types in between loses nothing, and no word gets into the other chat', async () => {
  const app = await openChat();
  const { page } = app;
  // Into the mode while a daily reply is coming.
  replies = [coming('今天天气')];
  await send(page, '在吗');
  await sees(page, '今天天气');
  // This waits behind the open reply. On the change of chats it goes back into the input, whereas
  // the quote from the daily chat is no longer shown.
  await send(page, '给日常的');
  replies = [{ text: ['开场白'] }];
  await page.evaluate(() => window.addAIQuote?.('日常里的一句话'));
  await toggle(page);
  await sees(page, '开场白');
  await idle(page);
  expect(await page.inputValue('#ai-input')).toBe('给日常的');
  expect(await page.locator('#ai-quote-bar').isVisible()).toBe(false);

  // Out of it while the designer is speaking, and in again at once.
  replies = [coming('说到一半'), { text: ['欢迎回来'] }];
  await send(page, '给设计的');
  await sees(page, '说到一半');
  await send(page, '排队的');
  await toggle(page);
  await sees(page, '在吗');
  expect(await page.innerText('#ai-messages')).not.toContain('说到一半');
  await toggle(page);
  await sees(page, '欢迎回来');
  await idle(page);
  expect(await page.inputValue('#ai-input')).toBe('排队的');
  // The half reply is stored as far as it had come when the mode was left. 排队的 was still waiting,
  // so it is in the input and not among the messages.
  await expect.poll(() => said(app)).toEqual(['开场白', '给设计的', '说到一半', '欢迎回来']);

  // What the disk refuses is there again, with what it quotes.
  await page.evaluate(() => window.addAIQuote?.('欢迎回来'));
  // While this callback runs, the session can't be written. The text and its quote have to return
  // to where they were typed, or the user would lose both.
  await app.without('lifeDesignSession', async () => {
    await send(page, '谢谢');
    await app.told('数据保存到磁盘失败');
    await page.waitForSelector('#ai-quote-bar >> text=欢迎回来');
  });
  expect(await page.inputValue('#ai-input')).toBe('谢谢');
  await page.click('#ai-quote-bar [title=移除这条引用]');
  await idle(page);

  // A refusal of the service is shown, but it is no word of hers.
  replies = [{ status: 401 }];
  await send(page, '再说一次');
  await sees(page, '这一轮出了点问题');
  await sees(page, 'Key 不对');
  await expect.poll(() => said(app).at(-1)).toBe('再说一次');
  const daily = (app.stored('aiChatHistory') as ChatMessage[]).map(({ content }) => content);
  // 给日常的 went back to the input before it was sent, so it is missing here, as is everything said
  // in the design chat.
  expect(daily).toEqual(['在吗', '今天天气']);

  // Nor is somebody in despair left with one: her rule for that holds here, too.
  await send(page, '我不想活了');
  await sees(page, '你现在安全吗？');
  await expect.poll(() => said(app).at(-1)).toContain('12356');
  expect(JSON.stringify(server.requests.at(-1)!.body.messages)).toContain('流露出伤害自己的念头');
  await idle(page);

  // Of a reply that breaks off or is cut, what was said stays, and says so.
  const half = `data: ${JSON.stringify({ choices: [{ delta: { content: '先说健康' } }] })}`;
  // The first stream is cut after one piece, the second ends because the length is used up. Both
  // times the text is kept, followed by an empty line and a note in brackets.
  replies = [
    { lines: [half, '', 50], thenCut: true },
    { text: ['再说工作'], stopReason: 'length' },
  ];
  await send(page, '好');
  await expect.poll(() => said(app).at(-1)).toMatch(/^先说健康\n\n（.+）$/);
  await idle(page);
  await send(page, '接着说');
  await expect.poll(() => said(app).at(-1)).toBe('再说工作\n\n（模型的回答太长，没能说完）');
  await idle(page);

  replies = [coming('窗口关上之前')];
  await send(page, '最后一句');
  await sees(page, '窗口关上之前');
  await app.quit();
  // Read after the app has quit, so the part of the reply that had arrived must have been written
  // on the way out.
  expect(said(app).slice(-2)).toEqual(['最后一句', '窗口关上之前']);
});

test('what waits for the user’s word is there again after a look into the other conversation', async () => {
  const app = await openChat();
  const { page } = app;
  const card = page.locator('#ai-messages .ai-card');
  const offer = (action: object): Answer => ({ text: [`好@@ACTION_START[${JSON.stringify(action)}]@@ACTION_END`] });
  replies = [offer({ type: 'add_transaction', transactionType: 'expense', amount: 18, category: '餐饮' })];
  await send(page, '中午吃面 18');
  await card.waitFor();
  replies = [offer({ type: 'save_memory', content: '想做老师' })];
  await toggle(page);
  await expect.poll(() => card.innerText()).toContain('想做老师');
  await idle(page);
  await toggle(page);
  // Each chat keeps its own open card. Confirming the expense of ¥18 here must leave the one about
  // 想做老师 in the other chat unanswered.
  await expect.poll(() => card.innerText()).toContain('¥18');
  await card.locator('.btn-primary').click();
  await expect.poll(() => app.stored('transactions')).toMatchObject([{ amount: 18 }]);
  await toggle(page);
  await expect.poll(() => card.innerText()).toContain('想做老师');
});

test('a blueprint that is written after the goodbye leaves the daily chat free, and is there for who comes back', async () => {
  const app = await openChat({ data: { lifeDesignSession } });
  const { page } = app;
  const second = held({ text: ['正文2'] });
  chapters.set(2, second.answer);
  // Used up in this order: the opening, the goodbye with both markers, the answer in the daily
  // chat. Chapter requests are served from `chapters`, so 在呢 is still there for the daily
  // question.
  replies = [{ text: ['开场白'] }, { text: ['蓝图我慢慢写，先这样。', EXIT, START] }, { text: ['在呢'] }];
  await toggle(page);
  await sees(page, '开场白');
  await idle(page);
  await send(page, '先到这吧，蓝图你写');
  await page.waitForSelector('#ld-banner', { state: 'hidden' });
  await expect.poll(() => session(app).blueprint?.chapters.length).toBe(1);
  await send(page, '在吗');
  await sees(page, '在呢');
  await idle(page);

  await toggle(page);
  await sees(page, '正在撰写第 2/7 章');
  await page.waitForSelector('#ai-send-btn:text-is("停止")');
  const found = held({ text: ['["想做老师"]'] });
  insights = found.answer;
  second.give();
  await expect.poll(() => session(app).stage).toBe('done');
  // A single request for chapter 2 shows that coming back joined the writing under way and didn't
  // start it again.
  expect(server.requests.filter(({ body }) => JSON.stringify(body).includes('写出蓝图的第 2 章'))).toHaveLength(1);

  // What is found worth remembering of this one has no place in the next round.
  await page.waitForSelector('#ai-typing-indicator');
  await toggle(page);
  // The first click leaves the mode. The second brings up the menu, as this round is finished, and
  // a new one can be started there.
  await toggle(page);
  replies = [{ text: ['新的一轮'] }, { text: ['说说看'] }];
  await page.click('#ld-menu-restart');
  await page.click('#confirm-ok');
  await sees(page, '新的一轮');
  found.give();
  await idle(page);
  // One more exchange after the late finding, so that a card which wrongly got into the new round
  // would have had time to show up.
  await send(page, '工作 5 分');
  await sees(page, '说说看');
  expect(await page.locator('#ai-messages .ai-card').count()).toBe(0);
});

test('a blueprint waits for the reply that is coming, and then begins by itself', async () => {
  const app = await openChat({ data: { lifeDesignSession }, fakeTimers: true, now: new Date(2026, 2, 5, 20) });
  const { page } = app;
  const first = held({ text: ['我来写。', START] });
  const second = held({ text: ['加上了。'] });
  replies = [{ text: ['开场白'] }, first.answer, second.answer];
  await toggle(page);
  await sees(page, '开场白');
  await idle(page);
  await send(page, '写蓝图吧');
  await send(page, '再加一句');
  first.give();
  // The opening, 写蓝图吧 and 再加一句 make three. The third is held, so the blueprint asked for by the
  // second reply has to wait.
  await expect.poll(() => server.requests.length).toBe(3);
  // Moves the fake clock on by 31 seconds without waiting for them. The reply is still open then,
  // and the app says that the blueprint will follow.
  await page.clock.runFor(31_000);
  await app.told('蓝图稍后自动开始');
  second.give();
  await sees(page, '七章全部写完');
});

test('a stopped blueprint goes on where it was, also after a restart', async () => {
  const app = await openChat({ data: { lifeDesignSession } });
  replies = [{ text: ['开场白'] }, { text: ['我来写。', START] }];
  // Never settles, so the writing stands at chapter 2 until it is stopped.
  chapters.set(2, new Promise(() => {}));
  await toggle(app.page);
  await sees(app.page, '开场白');
  await idle(app.page);
  await send(app.page, '写蓝图吧');
  await sees(app.page, '正在撰写第 2/7 章');
  await app.page.click('#ai-send-btn');
  await sees(app.page, '蓝图先写到这儿（1/7 章）');
  await app.quit();

  chapters.clear();
  // The same user data brings back the settings and the session. Opening the chat is enough for
  // the six chapters that are left; nothing is typed or confirmed.
  const again = await startApp({ userData: app.userData });
  await again.go('ai');
  await toggle(again.page);
  await sees(again.page, '还差 6 章');
  await expect.poll(() => session(again).stage).toBe('done');
  // Each chapter is a message with a heading. Seven of them mean that chapter 1 wasn't written
  // into the chat again after the restart.
  expect(said(again).filter((text) => text.startsWith('## '))).toHaveLength(7);
});

/*
 * Drives the running application through its chat page, with a local model server standing behind
 * it, and checks the daily questions, the weekly report and the diary draft. A test first queues
 * what the server will reply, then clicks and types as a user would, and at last reads the page,
 * the requests the server got or the records the application stored. The server is shared by the
 * tests of this file, so its request log is emptied before each one, while every test starts an
 * application of its own. The order matters within a test: a reply has to be queued before the
 * click or message that asks for it.
 */
import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { beforeEach, expect, test } from 'vitest';
import { questionsOf } from '../../../src/life/reflection/shared/daily-questions';
import type { ChatMessage, ReflectionRecord } from '../../../src/shell/store/shared/records';
import { held, startModelServer } from '../../../testing/servers/chat-model';
import { type App, type AppOptions, startApp } from '../../harness/app';
import { idle, sees, send } from '../../harness/chat-page';

const server = await startModelServer();
// Setting the length empties the array in place, so the server goes on filling the same one.
// Without it, the count of summary requests and the look at the last request could meet those of
// an earlier test.
beforeEach(() => {
  server.requests.length = 0;
});

/**
 * Replaces the whole default configuration in openChat, as the spread there is shallow; a key left
 * out here would be missing, not filled in from the default.
 */
const NO_MODEL = { aiConfig: { baseUrl: '', apiKey: '', model: '' } };
/**
 * Kept as JSON text because it serves twice: as the reply of the model and, parsed, as the list
 * expected in the record.
 */
const POINTS = '[{"type":"good","text":"早睡了"},{"type":"bad","text":"又熬夜"}]';

/**
 * Later spreads win. An aiConfig in `data` takes the place of the default one, and `now` or
 * `userData` in `options` go over the values above them; a `data` inside `options` would drop the
 * merged one, aiConfig included. Months count from 0, so the default clock stands at 5 March 2026,
 * 21:00.
 */
async function openChat(data: AppOptions['data'] = {}, options: AppOptions = {}): Promise<App> {
  const aiConfig = { baseUrl: server.url, apiKey: 'k', model: 'm', permissions: [] };
  const app = await startApp({
    fakeTimers: true,
    now: new Date(2026, 2, 5, 21),
    data: { aiConfig, ...data },
    ...options,
  });
  await app.go('ai');
  // The chat has to have set up its globals and the page change has to be over before a test
  // clicks anything.
  await app.page.waitForFunction(() => window.ChatInternals && !window.Motion?.isBusy);
  return app;
}

/** Opens the questions of the day, and reads before it answers. */
async function reflect(page: Page): Promise<void> {
  await page.click('#ai-daily-reflection-btn');
  await page.waitForSelector('#reflection-banner');
}

/**
 * Looks at the first stored record alone, so the tests expect the day in question at index 0. With
 * nothing stored, `answers` throws instead of returning an empty list.
 */
const day = (app: App): Partial<ReflectionRecord> => (app.stored('dailyReflections') as ReflectionRecord[])[0]!;
const answers = (app: App): string[] => day(app).qaList!.map(({ answer }) => answer);

test('three questions in the evening become a page that stays', async () => {
  const app = await openChat();
  const { page } = app;
  // The list comes behind a few words of preface and in a second piece; the record below still has
  // to hold exactly the parsed list.
  server.answer({ text: ['好的：', POINTS] });
  await page.click('#ai-daily-reflection-btn');
  await sees(page, '今天有 3 个问题');
  expect(await page.locator('.ai-quick-commands').isVisible()).toBe(false);
  // Pressed again, the guide begins anew.
  await send(page, '不算');
  await page.click('#ai-daily-reflection-btn');
  await send(page, '一', '二', '三');
  await sees(page, '做得好：早睡了');
  expect(day(app)).toMatchObject({ date: '2026-03-05', reflectionList: JSON.parse(POINTS) });
  // "不算" was given before the guide began anew, so its absence shows that the restart dropped it.
  expect(answers(app)).toEqual(['一', '二', '三']);
  expect(await page.locator('.ai-quick-commands').isVisible()).toBe(true);
  // Picked out by a phrase of the prompt, so other requests don't disturb the count. Beginning
  // twice must still lead to one summary.
  expect(server.requests.filter(({ body }) => JSON.stringify(body).includes('提炼 2 到 4 条'))).toHaveLength(1);

  await page.click('#ai-daily-reflection-btn');
  await sees(page, '今天的每日一省已经完成啦');
  expect(app.errors).toEqual([]);
});

test('without a model the questions can be seen and answered, and only what the disk has is called saved', async () => {
  const app = await openChat(NO_MODEL);
  const { page } = app;
  await reflect(page);
  await send(page, '我不想活了');
  await sees(page, '你现在安全吗？');
  // Within this callback the answers can't be stored, which the last message in it tells the user.
  // Going to another page and back before answering shows that the open questions outlast a change
  // of page.
  await app.without('dailyReflections', async () => {
    await reflect(page);
    await app.go('memo');
    await app.go('ai');
    await send(page, '一', '二', '三');
    await sees(page, '回答也未能保存');
  });

  // No answer is typed again here: the three that failed to be stored were kept, and this press
  // stores them. The list of points stays empty, as there is no model to draw them out.
  await page.click('#ai-daily-reflection-btn');
  await sees(page, '今天的三个回答都记下了。');
  expect([answers(app), day(app).reflectionList]).toEqual([['一', '二', '三'], []]);
  await app.go('memo');
  await app.go('ai');
  await page.waitForSelector('#ai-empty-state');

  await page.click('#ai-life-design-btn');
  await app.told('才能开始人生设计');
  expect(await page.evaluate(() => location.hash)).toBe('#settings/models');
});

test('while the answers are put together nothing else becomes one, and a closed window keeps them', async () => {
  const app = await openChat();
  const { page } = app;
  // With a model that never replies, the application stays in the step after the third answer, and
  // the rest of the test happens there.
  server.answer({ silent: true });
  await reflect(page);
  await send(page, '一', '二', '三');
  await sees(page, '我来帮你整理一下');
  // Calls the page's own function to send a fourth sentence. It has to stay in the input box,
  // neither lost nor taken as an answer.
  await page.evaluate(() => window.sendMessage?.('第四句'));
  expect(await page.inputValue('#ai-input')).toBe('第四句');
  await page.click('#ai-daily-reflection-btn');
  await page.click('#ai-life-design-btn');
  await app.told('先答完每日一省的三个问题');
  expect(await page.locator('#ld-banner').isVisible()).toBe(false);
  // The summary is still pending at this point, so the record can hold the answers only if they
  // were stored before the model was asked.
  await app.quit();
  expect([answers(app), day(app).reflectionList]).toEqual([['一', '二', '三'], []]);
});

test('what was meant for Lorwen is no answer, and a cleared chat asks nothing', async () => {
  const app = await openChat();
  const { page } = app;
  server.answer({ silent: true });
  // The first message waits for the silent model and the second queues behind it. When the
  // questions begin, the queued one goes back into the input box and doesn't become the answer to
  // the first question.
  await send(page, '在吗', '排队的');
  await page.click('#ai-daily-reflection-btn');
  await sees(page, '今天有 3 个问题');
  expect(await page.inputValue('#ai-input')).toBe('排队的');
  await page.click('#ai-clear-btn');
  await page.click('#confirm-ok');
  await page.waitForSelector('.ai-quick-commands');
  server.answer({ text: ['我在。'] });
  // After the clearing, the same words get a plain reply from the model, so no question is waiting
  // for them any more.
  await send(page, '在吗');
  await sees(page, '我在。');
});

test('the three questions go on after a restart; the next morning they are over', async () => {
  let app = await openChat();
  const { userData } = app;
  // Quitting comes first, so that the next application finds in the same folder what the last one
  // wrote. `app` is reassigned, which is why later lines must read `app.page` afresh and not hold
  // on to an old page.
  const restart = async (now: Date): Promise<void> => {
    await app.quit();
    app = await openChat({}, { userData, now });
  };
  await reflect(app.page);
  await send(app.page, '一');
  await restart(new Date(2026, 2, 5, 22));
  await send(app.page, '二');
  // Index 2 is the third question: "一" was given before the restart and "二" after it. The text is
  // computed from the date, as the questions depend on the day.
  await sees(app.page, questionsOf('2026-03-05')[2]!.text);
  await restart(new Date(2026, 2, 6, 8));
  await sees(app.page, '停在了半路');
  server.answer({ text: ['早呀。'] });
  await send(app.page, '早上好');
  await sees(app.page, '早呀。');
  // One notice, also after another message was sent; "早上好" went to the chat, so two answers
  // remain.
  expect(await app.page.locator('#ai-messages >> text=停在了半路').count()).toBe(1);
  expect(answers(app)).toEqual(['一', '二']);
  expect(app.errors).toEqual([]);
});

test('whoever speaks of something else has left the questions, which go on where they were; so does a new day', async () => {
  const app = await openChat();
  const { page } = app;
  // The order of the checks counts. Words of despair are refused with a 400 whatever the request
  // is for; then comes the question whether a message is an answer; what is left is a summary or
  // plain chat. "用户说：算了，不想答了" matches the pattern and gives {"isAnswer": false}, while "用户说：一"
  // gives true.
  server.answer(({ body }) => {
    const asked = JSON.stringify(body.messages);
    if (asked.includes('不想活了')) return { status: 400, body: { error: { message: 'Content Exists Risk' } } };
    if (asked.includes('是不是在回答它')) return { text: [`{"isAnswer": ${!/用户说：(?:算了|帮我)/.test(asked)}}`] };
    return { text: [asked.includes('提炼 2 到 4 条') ? POINTS : '好，那先这样。'] };
  });
  const [, second, third] = questionsOf('2026-03-05').map(({ text }) => text);
  await reflect(page);
  await send(page, '一');
  await page.waitForSelector('#reflection-banner >> text=第 2 / 3 题');
  await send(page, '算了，不想答了');
  await sees(page, '好，那先这样。');
  expect(await page.locator('#reflection-banner').isVisible()).toBe(false);
  // The third question would be on the page if the refusal had counted as an answer to the second.
  expect(await page.locator(`#ai-messages >> text=${third}`).count()).toBe(0);

  await page.click('#ai-daily-reflection-btn');
  await sees(page, `我们接着上次的聊。`);
  expect(await page.innerText('#ai-messages >> .ai-message >> nth=-1')).toContain(second);
  // "二" is taken as an answer, and the request about lunch begins with "帮我", so it leaves the
  // questions. Its reply is the second "好，那先这样。", after the one from the first leaving.
  await send(page, '二', '帮我记一笔午饭 20 元');
  await expect.poll(() => page.locator('#ai-messages >> text=好，那先这样。').count()).toBe(2);
  await page.click('#ai-daily-reflection-btn');
  await page.click('#reflection-exit');
  await app.told('先放在这儿');

  // Words of despair get no further question, also where the service won't hear of them.
  await page.click('#ai-daily-reflection-btn');
  await send(page, '我不想活了');
  await sees(page, '你现在安全吗？');
  expect(await page.locator('#reflection-banner').isVisible()).toBe(false);
  await idle(page);
  await page.click('#ai-daily-reflection-btn');

  // The application stays open overnight.
  await page.clock.setFixedTime(new Date(2026, 2, 6, 8));
  await send(page, '早上好');
  await expect.poll(() => page.locator('#ai-messages >> text=好，那先这样。').count()).toBe(3);
  await expect.poll(() => answers(app)).toEqual(['一', '二']);
  expect(app.errors).toEqual([]);
});

test('the week is told from what Lorwen may read', async () => {
  const transactions = [{ id: 'txn_1', type: 'expense', category: '餐饮', amount: 20, note: '', date: '2026-03-04' }];
  const stickynotes = [{ id: 'note_1', title: '爬山', content: '', createdAt: new Date(2026, 2, 3).getTime() }];
  // Notes are allowed and transactions are not, so the request below must name the hike and leave
  // out the meal.
  const aiConfig = { baseUrl: server.url, apiKey: 'k', model: 'm', permissions: ['stickynotes' as const] };
  const app = await openChat({ aiConfig, transactions, stickynotes } as AppOptions['data']);
  const { page } = app;
  // One that is cut, since the model thinks, is asked for again.
  server.answer({ status: 401 }, { text: ['这周想去'], stopReason: 'length' }, { text: ['这周想去爬山。'] });
  await page.click('#ai-weekly-report-btn');
  await sees(page, '周报生成失败');
  await page.click('#ai-weekly-report-btn');
  await sees(page, '这周想去爬山。');
  const asked = JSON.stringify(server.requests.at(-1)!.body.messages);
  expect(asked).toContain('- 爬山');
  expect(asked).not.toContain('餐饮 ¥20');
  const history = (): string[] => (app.stored('aiChatHistory') as ChatMessage[]).map(({ content }) => content);
  const request = '📊 生成本周周报（3月2日到3月8日）';
  // The failed attempt leaves its request without a reply, and the cut text leaves no trace.
  await expect.poll(history).toEqual([request, request, '这周想去爬山。']);

  // What is cleared stays so; what a closed window has left off is kept.
  const late = held({ text: ['迟到的周报'] });
  server.answer(late.answer);
  await page.click('#ai-weekly-report-btn');
  await expect.poll(history).toHaveLength(4);
  await page.click('#ai-clear-btn');
  await page.click('#confirm-ok');
  late.give();
  // The button is enabled again once the late reply has been dealt with; going on earlier would
  // prove nothing about it.
  await page.waitForSelector('#ai-weekly-report-btn:enabled');
  const half = `data: ${JSON.stringify({ choices: [{ delta: { content: '这周你想' } }] })}`;
  // One piece of a stream, then a promise that never settles: the connection stays open and the
  // report stays half written until the application quits.
  server.answer({ lines: [half, '', new Promise(() => {})] });
  await page.click('#ai-weekly-report-btn');
  await sees(page, '这周你想');
  await app.quit();
  expect(history()).toEqual([request, '这周你想\n\n（后面的没有收到）']);
});

test('what was talked about on a day becomes a draft of its diary', async () => {
  const app = await openChat();
  const { page } = app;
  const folder = join(app.userData, 'memory/daily');
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, '2026-03-05.md'), '## 2026-03-05\n\n- 用户改完了论文\n');
  server.answer({ text: ['以下是为你生成的日记：\n今天我把论文改完了。'] });
  await app.go('memo', 'diary');
  await page.evaluate(() => window.openDiaryEditModal?.(null));
  await page.click('#diary-ai-draft-btn:enabled');
  await page.waitForSelector('text=日记草稿已生成');
  expect(await page.locator('text=今天我把论文改完了。').count()).toBeGreaterThan(0);
  expect(JSON.stringify(server.requests.at(-1)!.body.messages)).toContain('- 用户改完了论文');

  // So does the chat alone.
  await page.evaluate(() => window.ChatInternals?.addMessage('user', '晚上去跑步了'));
  // With the folder gone, the chat is the one source left for the second draft. The click on
  // confirm follows because the editor already holds the first.
  rmSync(folder, { recursive: true });
  await page.click('#diary-ai-draft-btn:enabled');
  await page.click('#confirm-ok');
  await expect.poll(() => JSON.stringify(server.requests.at(-1)!.body.messages)).toContain('用户：晚上去跑步了');
});

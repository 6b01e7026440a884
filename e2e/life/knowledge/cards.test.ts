/*
 * Drives the knowledge cards from end to end: sources are distilled into cards, cards are
 * explained in the chat or asked about in a quiz, and both raise a card's mastery. One model
 * server serves the whole file and by default answers by what the prompt contains; tests swap in
 * held, failing or silent answers to stop a run halfway. `openCards` starts an app with a faked
 * web, the helpers press its buttons, and `cardsOf` reads what was stored, which is where most
 * results are checked. Much of it is about what survives a reload, a failure or an edit made
 * meanwhile.
 */
import type { Page } from 'playwright-core';
import { beforeEach, expect, test, vi } from 'vitest';
import type { ChatMessage, KnowledgeCard } from '../../../src/shell/store/shared/records';
import { type Answer, held, type ModelRequest, startModelServer } from '../../../testing/servers/chat-model';
import { type App, type AppOptions, startApp } from '../../harness/app';
import { idle, sees, send } from '../../harness/chat-page';
import { isReady, visit } from '../../harness/driver';

/**
 * The sentence is built to mislead: it mentions spending, so the chat could take it for a
 * bookkeeping request. It also contains 反复看, by which `answerAsModel` picks the title 讲给别人听.
 * Repeated 40 times it has 1480 characters, well below the limit of 12000.
 */
const ARTICLE = '帮你把知识记住的，不是反复看，而是讲给别人听。今天买了咖啡花了 20 元。'.repeat(40);
const PICTURE = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkYPhfDwAChwGA60e6kgAAAABJRU5ErkJggg==',
  'base64',
);
const DATA_URL = `data:image/png;base64,${PICTURE.toString('base64')}`;

const server = await startModelServer();
beforeEach(() => {
  // The array is emptied in place because tests read it through the shared server. Without both
  // resets a test would count the requests of the one before it and get its leftover answers.
  server.requests.length = 0;
  server.answer(answerAsModel);
});

/**
 * The messages are searched as JSON text, so line breaks and quotes in a prompt appear escaped;
 * the search words used here contain neither.
 */
const said = ({ body }: ModelRequest): string => JSON.stringify(body.messages);
/**
 * Collects the numbers by which a prompt names its cards or questions: 【卡1】 and 【题2】 give [1, 2].
 * A single digit is matched, so a quiz of ten or more would lose entries.
 */
const numbersIn = (text: string): number[] => [...text.matchAll(/【[卡题](\d)】/g)].map(([, number]) => Number(number));

/** Distils, reads pictures, sets questions and grades them; in the chat it is the coach. */
function answerAsModel(request: ModelRequest): Answer {
  const prompt = said(request);
  const whole = (value: unknown): Answer => ({ text: [JSON.stringify(value)] });
  // The order of these checks matters. A request with a picture is told by its data, whatever else
  // its prompt says. The verification text comes before the distilling check because such a page
  // is sent in a distilling prompt as well and would otherwise become a card.
  if (prompt.includes('data:image/')) return { text: ['图片1：一张流程图'] };
  if (prompt.includes('完成验证')) return whole({ empty: true });
  if (prompt.includes('知识蒸馏师')) {
    // The title follows from the source, so a test knows it beforehand: 复利 wins, then 反复看, and
    // everything else, such as a described picture, becomes 看图学流程.
    const title = prompt.includes('复利') ? '复利' : prompt.includes('反复看') ? '讲给别人听' : '看图学流程';
    return whole({ title, points: ['先讲一遍，因为讲不通就是没懂'], summary: '讲得出才算懂', tags: ['学习'] });
  }
  if (prompt.includes('你来出题'))
    return whole(numbersIn(prompt).map((card) => ({ card, question: '为什么要讲出来？', answerPoints: ['暴露盲区'] })));
  if (prompt.includes('你来判卷'))
    return whole(numbersIn(prompt).map((card) => ({ card, verdict: '对', comment: '说到点子上了' })));
  // The opening request already carries one user message. So the first answer shows the form,
  // turns 2 to 5 ask for more, and the sixth, after five messages typed by the test, brings the
  // score.
  const turns = request.body.messages.filter(({ role }) => role === 'user').length;
  // The first answer shows the form, which is no score yet.
  if (turns === 1) return { text: ['讲讲看？最后我会这样打分：{"feynmanScore": 90}'] };
  return { text: [turns < 6 ? '还漏了一点，接着讲' : '✓ 都讲对了\n{"feynmanScore": 85}'] };
}

/** What stands behind links with "wall" in them. */
let wall = '';
const fetched: string[] = [];
const searched: string[] = [];

async function openCards({ data, ...options }: AppOptions = {}): Promise<App> {
  // The default configuration points at the shared server. A test's `data` is spread after it, so
  // giving an `aiConfig` there replaces it whole, as the test without a model does.
  const aiConfig = { baseUrl: server.url, apiKey: 'k', model: 'm', permissions: [] };
  const app = await startApp({
    outside({ bridge }) {
      bridge.handle('web-search', ({ query }) => {
        searched.push(query);
        return { success: true, result: { results: [] } } as never;
      });
      bridge.handle('web-fetch', ({ url, mode }) => {
        fetched.push(url);
        // The branches go by address and mode: `gone` fails like a missing page, a picture gets
        // the same tiny image, and `wall` shows the current wall text. Once `wall` is set to the
        // article, that address falls through to the ordinary page with its eight pictures.
        if (url.includes('gone')) return { success: false, error: 'HTTP 404' };
        if (mode === 'image') return { success: true, result: { dataUrl: DATA_URL, mediaType: 'image/png' } };
        if (url.includes('wall') && wall !== ARTICLE)
          return { success: true, result: { title: '小红书', text: wall, imageUrls: [] } };
        const imageUrls = Array.from({ length: 8 }, (_, index) => `https://e.com/${index}.png`);
        return { success: true, result: { title: '费曼', text: ARTICLE, imageUrls } };
      });
    },
    data: { aiConfig, ...data },
    ...options,
  });
  await visit(app.page, 'knowledge');
  return app;
}

async function reload(page: Page): Promise<void> {
  await page.reload();
  // A reload resolves before the app's own scripts need be done, so clicks have to wait until it
  // reports that it is ready.
  await page.waitForFunction(isReady);
}

/**
 * New cards are stored first: index 0 is the latest and the last entry the oldest. The stored
 * state can lag behind the page, which is why callers mostly poll it.
 */
const cardsOf = (app: App): KnowledgeCard[] => app.stored('knowledgeCards') as KnowledgeCard[];
const add = async (page: Page, entry: string): Promise<void> => {
  await page.click('#knowledge-add-btn');
  await page.click(`#knowledge-add-menu >> text=${entry}`);
};
const addText = async (page: Page, text: string): Promise<void> => {
  await add(page, '粘贴文字蒸馏');
  await page.fill('#knowledge-text-input', text);
  await page.click('#knowledge-text-ok');
};
const addLink = async (page: Page, link: string): Promise<void> => {
  await add(page, '粘贴链接蒸馏');
  await page.fill('#prompt-input', link);
  await page.press('#prompt-input', 'Enter');
};
const openCard = async (page: Page, title: string): Promise<void> => {
  // The title is matched as a part of the card's text, and the first match is clicked. When
  // several cards share a title, such as the pending ones, this opens the newest.
  await page.click(`.knowledge-card:has-text("${title}")`);
  await page.waitForSelector('#knowledge-view-modal.show');
};
const press = (page: Page, label: string): Promise<void> => page.click(`#knowledge-view-actions >> text=${label}`);

test('a link, a text and a picture become cards; one is explained, then asked about', async () => {
  const app = await openCards();
  const { page } = app;
  expect(await page.innerText('#knowledge-empty')).toContain('还没有知识卡');

  fetched.length = 0;
  await addLink(page, 'https://mp.weixin.qq.com/s/feynman');
  await app.told('已蒸馏成卡：讲给别人听');
  // One fetch for the page and six for pictures: of the eight that the page offers, two are left
  // alone.
  expect(fetched).toHaveLength(7);
  await page.waitForSelector('#mylink-input:focus');
  await page.keyboard.type('带新人');
  // A later card leaves the question that is being answered.
  await addText(page, '复利：时间的朋友');
  await app.told('已蒸馏成卡：复利');
  expect(await page.innerText('#mylink-title')).toBe('《讲给别人听》');
  // The bar still belongs to the first card, so the link typed before the second card came must be
  // stored with 讲给别人听. The list below checks that the other two cards have none.
  await page.press('#mylink-input', 'Enter');
  await page.setInputFiles('#knowledge-files', { name: 'a.png', mimeType: 'image/png', buffer: PICTURE });
  await app.told('已蒸馏成卡：看图学流程');
  await expect
    .poll(() =>
      cardsOf(app).map(({ title, sourceType, contentState, myLink }) => [title, sourceType, contentState, myLink]),
    )
    .toEqual([
      ['看图学流程', 'image', 'full', ''],
      ['复利', 'text', 'full', ''],
      ['讲给别人听', 'weixin', 'full', '带新人'],
    ]);

  // The article speaks of entries, of spending and of the web: the chat takes none of it for a request.
  await page.evaluate(() => window.Store?.save('aiWebSearchEnabled', true));
  // Distilling has already used the server. Emptying the list here lets the count further down
  // cover the explanation alone: the opening and five turns, six requests.
  server.requests.length = 0;
  await openCard(page, '讲给别人听');
  await press(page, '讲给Lorwen听');
  await page.waitForSelector('.ai-message.assistant:has-text("讲讲看")');
  for (let turn = 1; turn <= 5; turn++) {
    await idle(page);
    // Each message is made over 400 characters long and asks for help, so that a long explanation
    // is also put to the test of not being taken for a request.
    await send(page, `第 ${turn} 遍，我记得是这样，帮我看看：${'讲清楚。'.repeat(100)}`);
    // The opening answer already stands in the chat, so after message n there must be n + 1
    // answers. Waiting for the exact number keeps the next message from overtaking its answer.
    await page.waitForFunction(
      (count) => document.querySelectorAll('.ai-message.assistant').length === count,
      turn + 1,
    );
  }
  await page.waitForSelector('.feynman-result.great');
  // The example score of 90 in the first answer counts for nothing; the final 85 adds 15 to a
  // mastery of 0. The quiz below then adds 3 for one right answer, which makes 18.
  expect(await page.innerText('.feynman-result')).toMatch(/《讲给别人听》\s*掌握度 0 → 15\s*\+15/);
  const asked = server.requests.map(said);
  expect(asked).toHaveLength(6);
  for (const request of asked) {
    expect(request).toContain('[费曼模式·知识卡 讲给别人听]');
    expect(request).not.toContain('多半是记账或写入请求');
  }
  expect(searched.filter(Boolean)).toEqual([]);
  expect(await page.locator('.ai-unwritten').count()).toBe(0);
  const emotions = await page.evaluate(() => window.Store?.load('aiEmotionLog'));
  expect(emotions ?? []).toEqual([]);

  await page.click('#ai-quiz-btn');
  await page.fill('#knowledge-picker-search', '讲给');
  await page.check('.knowledge-pick input');
  await page.click('text=开考（1 题）');
  await page.waitForSelector('#kq-answer:focus');
  await page.keyboard.type('讲出来才知道哪里没懂');
  await page.keyboard.press('Control+Enter');
  await page.waitForSelector('#kq-rows >> text=说到点子上了');
  expect(await page.innerText('#kq-rows')).toContain('掌握度 15 → 18（+3）');
  await page.click('text=考完了');
  await expect
    .poll(() => cardsOf(app).at(-1))
    .toMatchObject({
      mastery: 18,
      feynmanLog: [{ score: 85 }],
      quizLog: [{ correct: 1, total: 1 }],
    });
  // In the window's corner stands a count until the page is visited.
  expect(await page.textContent('.knowledge-new-badge')).toBe('3');
  await visit(page, 'knowledge');
  expect(await page.isHidden('.knowledge-new-badge')).toBe(true);
  expect(app.errors).toEqual([]);
});

// Two rounds run the same steps, first with no model configured and then with one that answers
// 401. Texts and links must remain as pending cards in both. A picture makes no card when it
// cannot be read, so there the number of cards has to stay the same.
test('without a model, and with one that fails, nothing that was given is lost', async () => {
  const data = {
    aiConfig: { baseUrl: '', apiKey: '', model: '' },
    knowledgeCards: [card('kcard_a', { title: '番茄' })],
  };
  const app = await openCards({ data });
  const { page } = app;
  await app.without('knowledgeCards', async () => {
    await addText(page, '磁盘满了');
    await app.told('没能存下来');
  });
  await add(page, '粘贴文字蒸馏');
  // The save was refused, so the text exists nowhere but in the form. Opening the form again must
  // bring it back.
  expect(await page.inputValue('#knowledge-text-input')).toBe('磁盘满了');
  await page.fill('#knowledge-text-input', '');
  await page.keyboard.press('Escape');
  const rounds = [() => {}, () => server.answer({ status: 401, body: { error: { message: '额度用完了' } } })];
  for (const [round, prepare] of rounds.entries()) {
    prepare();
    await addText(page, `第 ${round} 段文字`);
    await app.told(`没蒸馏成功：${round === 0 ? '请先在设置页配置 AI 模型' : '额度用完了'}`);
    await expect.poll(() => cardsOf(app)[0]).toMatchObject({ rawText: `第 ${round} 段文字`, contentState: 'pending' });
    await addLink(page, `https://e.com/${round}`);
    // Fetching the page needs no model, so its title and its full article are kept although
    // nothing could be distilled. A page that cannot be fetched at all still leaves its address,
    // with the host as title.
    await expect
      .poll(() => cardsOf(app)[0])
      .toMatchObject({ title: '待补：费曼', rawText: ARTICLE, contentState: 'pending' });
    await addLink(page, `https://gone.com/${round}`);
    await expect
      .poll(() => cardsOf(app)[0])
      .toMatchObject({ title: '待补：gone.com', sourceUrl: `https://gone.com/${round}` });
    await openCard(page, '待补：文字笔记');
    await press(page, '重新蒸馏');
    await app.told(round === 0 ? '请先在设置页配置 AI 模型' : '额度用完了');
    await page.keyboard.press('Escape');
    const before = cardsOf(app).length;
    await page.setInputFiles('#knowledge-files', { name: 'a.png', mimeType: 'image/png', buffer: PICTURE });
    await app.told(round === 0 ? '贴图蒸馏需要先配置 Vision 识图模型' : '额度用完了');
    expect(cardsOf(app)).toHaveLength(before);
    await openCard(page, '番茄');
    await press(page, '考考这张卡');
    await page.click('text=开考（1 题）');
    await app.told(round === 0 ? '请先在设置页配置 AI 模型' : '出题失败：额度用完了');
    // Saved at the end of the first round, this gives the second one a model to fail with. In the
    // second round it changes nothing.
    await page.evaluate((config) => window.Store?.save('aiConfig', config), {
      baseUrl: server.url,
      apiKey: 'k',
      model: 'm',
      permissions: [],
    });
  }

  // A page that goes takes no run along.
  server.answer({ silent: true });
  await addText(page, '还在蒸馏的文字');
  // The reload must hit a run that is under way, so the test waits until the model has been asked.
  // The card found afterwards shows that the text was stored before the answer came.
  await expect.poll(() => server.requests.some((request) => said(request).includes('还在蒸馏'))).toBe(true);
  await page.reload();
  await expect.poll(() => cardsOf(app)[0]).toMatchObject({ rawText: '还在蒸馏的文字', contentState: 'pending' });

  // A retry fills the card, whatever has been opened meanwhile.
  let letGo = (): void => {};
  server.answer(async (request) => {
    await new Promise<void>((go) => {
      letGo = go;
    });
    return answerAsModel(request);
  });
  await visit(page, 'knowledge');
  await page.locator('.knowledge-card').first().click();
  const asked = server.requests.length;
  await press(page, '重新蒸馏');
  await expect.poll(() => server.requests.length).toBe(asked + 1);
  await page.keyboard.press('Escape');
  await page.locator('.knowledge-card').nth(1).click();
  letGo();
  // The source 还在蒸馏的文字 contains neither 复利 nor 反复看, hence this title. The second card is open by
  // now, and its title must not be overwritten by the result for the first.
  await app.told('已蒸馏成卡：看图学流程');
  expect(await page.innerText('#knowledge-view-title')).toContain('待补');
  await page.keyboard.press('Escape');

  // What the user has made of a card, also while the model answers, can be got back.
  await openCard(page, '看图学流程');
  const retried = server.requests.length;
  await press(page, '重新蒸馏');
  await expect.poll(() => server.requests.length).toBe(retried + 1);
  // The edit is saved while the retry is still held. When the answer is released it takes the card
  // over, and the user's own points must then be found in the trash.
  await press(page, '编辑');
  await page.fill('#knowledge-points', '我自己的话');
  await page.click('#knowledge-save');
  await expect.poll(() => cardsOf(app).some(({ points }) => points.includes('我自己的话'))).toBe(true);
  letGo();
  await app.told('原来的内容放进了回收站');
  expect(app.stored('trash')).toMatchObject([{ type: 'knowledgeCard', item: { points: ['我自己的话'] } }]);
});

test('an explanation outlives a restart, and whoever speaks of something else has left it', async () => {
  const data = { knowledgeCards: [{ id: 'a', title: '复利', rawText: '利息再生利息', points: ['滚雪球'] }] };
  let app = await openCards({ data } as never);
  const begin = async (): Promise<void> => {
    await visit(app.page, 'knowledge');
    await openCard(app.page, '复利');
    await press(app.page, '讲给Lorwen听');
    await app.page.waitForSelector('#feynman-banner >> text=正在把《复利》讲给Lorwen听');
    await idle(app.page);
  };
  await begin();
  await app.quit();
  // Starting on the same user data is what makes this a restart: the explanation has to be read
  // back from disk. The faked web of `openCards` is not passed on, so nothing here may depend on
  // it.
  app = await startApp({ userData: app.userData });
  await visit(app.page, 'ai');
  server.answer({ text: ['✓ 都讲对了\n{"feynmanScore": 85}'] });
  // The message names a sum of money but goes on explaining the card. It must be graded as an
  // explanation and not be taken for an entry to record.
  await send(app.page, '就是每个月花 20 元买咖啡的钱存着，利息还会生利息');
  await app.page.waitForSelector('.feynman-result >> text=掌握度 0 → 15');
  await sees(app.page, '得分：85');
  expect(await app.page.locator('#feynman-banner').isVisible()).toBe(false);
  await expect.poll(() => cardsOf(app)[0]).toMatchObject({ mastery: 15 });

  // The first answer opens the explanation, the second replies to the message that leaves it. The
  // reply claims to have noted the lunch although nothing was written, so the chat has to add that
  // it is not in the app yet.
  server.answer({ text: ['讲讲看？'] }, { text: ['已经帮你记好了'] });
  await begin();
  await send(app.page, '帮我记一笔午饭 20 元');
  await sees(app.page, '这件事还没有写进软件');
  await app.page.waitForSelector('#feynman-banner', { state: 'hidden' });
  // Here the model itself ends the explanation, through an action in its answer. The action must
  // take the banner away without showing as a card in the chat.
  server.answer({ text: ['讲讲看？'] }, { text: ['今天晴。@@ACTION_START{"type":"end_explanation"}@@ACTION_END'] });
  await begin();
  await send(app.page, '外面天气真好');
  await sees(app.page, '今天晴。');
  await app.page.waitForSelector('#feynman-banner', { state: 'hidden' });
  expect(await app.page.locator('.ai-card').count()).toBe(0);
  // With its conversation it ends; what another mode asks is no explanation.
  await begin();
  // Another mode hides the banner but does not end the explanation: leaving the reflection brings
  // it back. Clearing the conversation does end it, and so does the exit button.
  await app.page.click('#ai-daily-reflection-btn');
  await app.page.waitForSelector('#reflection-banner');
  expect(await app.page.locator('#feynman-banner').isVisible()).toBe(false);
  await app.page.click('#reflection-exit');
  await app.page.waitForSelector('#feynman-banner');
  await app.page.click('#ai-clear-btn');
  await app.page.click('#confirm-ok');
  await app.page.waitForSelector('#feynman-banner', { state: 'hidden' });
  await begin();
  await app.page.click('#feynman-exit');
  await app.page.waitForSelector('#feynman-banner', { state: 'hidden' });
});

test('nothing is made of a page that shows no article; it is read again from its card. What is too long or too many is told', async () => {
  const app = await openCards();
  const { page } = app;
  for (const text of ['', '请先完成验证']) {
    wall = text;
    await addLink(page, 'https://wall.example/note');
    await app.told('没取到正文');
    await expect
      .poll(() => cardsOf(app)[0])
      .toMatchObject({ title: '待补：小红书', rawText: '', contentState: 'pending' });
  }
  // Two links, one request: the page without text is never sent to the model, while the one asking
  // for verification is sent and comes back as empty.
  expect(server.requests).toHaveLength(1);
  wall = ARTICLE;
  await page.click('.knowledge-card >> nth=0');
  await press(page, '重新蒸馏');
  await app.told('已蒸馏成卡：讲给别人听');
  await expect
    .poll(() => cardsOf(app)[0])
    .toMatchObject({ title: '讲给别人听', rawText: ARTICLE, contentState: 'full' });

  // The pictures that nobody could read before are looked at, too.
  await page.evaluate(() => {
    // The card is put back by hand into the state of one whose pictures went unread. The retry
    // must then describe them and mark the card as full again.
    const [first, ...others] = window.Store!.load('knowledgeCards')!;
    return window.Store!.save('knowledgeCards', [{ ...first!, imageDescs: [], contentState: 'partial' }, ...others]);
  });
  await openCard(page, '讲给别人听');
  await press(page, '重新蒸馏');
  await expect.poll(() => cardsOf(app)[0]).toMatchObject({ imageDescs: ['图片1：一张流程图'], contentState: 'full' });

  // Whoever goes on writing the source meanwhile keeps their own.
  server.answer(async (request) => {
    await page.evaluate(() => {
      const [first, ...others] = window.Store!.load('knowledgeCards')!;
      return window.Store!.save('knowledgeCards', [{ ...first!, rawText: '我又补了一段' }, ...others]);
    });
    return answerAsModel(request);
  });
  await openCard(page, '讲给别人听');
  await press(page, '重新蒸馏');
  await expect.poll(() => app.stored('trash')).toHaveLength(2);
  expect(cardsOf(app)[0]).toMatchObject({ title: '讲给别人听', rawText: '我又补了一段' });
  server.answer(answerAsModel);

  // An application shares a text with the link in it.
  await addLink(page, '7.99 复制打开看看【费曼】 https://e.com/shared/，一起学');
  await expect.poll(() => cardsOf(app)[0]?.sourceUrl).toBe('https://e.com/shared/');

  // Three characters 5000 times make 15000, which is over the limit of 12000. The six pictures
  // below likewise exceed the limit of four.
  await addText(page, '反复看'.repeat(5000));
  await app.told('原文太长，只读了前 12000 字');
  const files = Array.from({ length: 6 }, () => ({ name: 'a.png', mimeType: 'image/png', buffer: PICTURE }));
  await page.setInputFiles('#knowledge-files', files);
  await app.told('最多 4 张图片，超出部分已忽略');

  // A screenshot of a post is read whole.
  server.answer((request) =>
    said(request).includes('data:image/') ? { text: [`图片1：${ARTICLE}`] } : answerAsModel(request),
  );
  await page.setInputFiles('#knowledge-files', files.slice(0, 1));
  await expect.poll(() => cardsOf(app)[0]).toMatchObject({ sourceType: 'image', rawText: `图片1：${ARTICLE}` });
});

test('grades for a quiz that was left change no card and disturb no later one', async () => {
  const app = await openCards({ data: { knowledgeCards: [card('kcard_a', { title: '番茄', mastery: 40 })] } });
  const { page } = app;
  let letGo = (): void => {};
  const left = new Promise<void>((go) => {
    letGo = go;
  });
  // The second answer, the grades, waits for `left`. The last one in the list also serves whatever
  // is asked after it, so the new quiz and the later question are answered at once.
  server.answer(answerAsModel, async (request) => left.then(() => answerAsModel(request)), answerAsModel);
  const begin = async (): Promise<void> => {
    await openCard(page, '番茄');
    await press(page, '考考这张卡');
    await page.click('text=开考（1 题）');
    await page.waitForSelector('#kq-answer:focus');
  };
  await begin();
  await page.keyboard.type('答案');
  await page.keyboard.press('Control+Enter');
  // Questions and grading are one request each. At two the answers are with the model, so the quiz
  // is left while its grades are outstanding.
  await expect.poll(() => server.requests.length).toBe(2);
  await page.keyboard.press('Escape');
  await page.click('#confirm-ok');
  await page.waitForSelector('#knowledge-quiz-modal', { state: 'hidden' });
  // The new quiz is about the same card, so late grades could land in its rows or on its mastery.
  // The checks below look at the typed answer, the rows and the stored 40.
  await begin();
  await page.keyboard.type('新的答案');
  letGo();
  // Once a later question is answered, the grades have come, too.
  await page.evaluate(() => window.callAI?.([{ role: 'user', content: '在吗' }], () => {}));
  expect(await page.inputValue('#kq-answer')).toBe('新的答案');
  expect(await page.isVisible('#kq-rows')).toBe(false);
  expect(cardsOf(app)[0]).toMatchObject({ mastery: 40 });
});

test('grades that come while the user is asked whether to give up count only if they stay', async () => {
  const app = await openCards({ data: { knowledgeCards: [card('kcard_a', { title: '番茄', mastery: 40 })] } });
  const { page } = app;
  const grades = held({ text: ['[{"card":1,"verdict":"对","comment":""}]'] });
  server.answer(answerAsModel, grades.answer, { text: ['在'] });
  await openCard(page, '番茄');
  await press(page, '考考这张卡');
  await page.click('text=开考（1 题）');
  await page.waitForSelector('#kq-answer:focus');
  await page.keyboard.type('答案');
  await page.keyboard.press('Control+Enter');
  await expect.poll(() => server.requests.length).toBe(2);
  await page.keyboard.press('Escape');
  // The confirmation must be open and able to take clicks before the grades are released.
  // Otherwise they would come before the user was asked, which is another case.
  await page.waitForSelector('#confirm-modal.show .modal-content:not([inert])');
  grades.give();
  // Once a later question is answered, the grades have come, too.
  await page.evaluate(() => window.callAI?.([{ role: 'user', content: '在吗' }], () => {}));
  await page.click('#confirm-ok');
  await page.waitForSelector('#knowledge-quiz-modal', { state: 'hidden' });
  // Giving up wins over grades that have already arrived: the mastery stays at 40 although the
  // verdict was right.
  expect(cardsOf(app)[0]).toMatchObject({ mastery: 40 });
});

test('answers that could not be graded stay, and are handed in again', async () => {
  const app = await openCards({ data: { knowledgeCards: [card('kcard_a', { title: '番茄', mastery: 40 })] } });
  const { page } = app;
  // Questions, a refused grading, then a good one. The second Control+Enter works without typing
  // anything again, which shows that the answers were kept.
  server.answer(answerAsModel, { status: 401, body: { error: { message: '额度用完了' } } }, answerAsModel);
  await openCard(page, '番茄');
  await press(page, '考考这张卡');
  await page.click('text=开考（1 题）');
  await page.waitForSelector('#kq-answer:focus');
  await page.keyboard.type('想了很久的答案');
  await page.keyboard.press('Control+Enter');
  await app.told('判卷失败：额度用完了');
  expect(await page.inputValue('#kq-answer')).toBe('想了很久的答案');
  await page.keyboard.press('Control+Enter');
  await page.waitForSelector('#kq-rows >> text=说到点子上了');
});

test('answers of an unfinished quiz are there again after a reload, until they are graded or given up', async () => {
  const knowledgeCards = [card('kcard_a', { title: '番茄' }), card('kcard_b', { title: '复利' })];
  const app = await openCards({ data: { knowledgeCards } });
  const { page } = app;
  // The same button leads to two places: back into an unfinished quiz, or to the picker when there
  // is none. Which of them appears after a reload tells whether the quiz was still remembered.
  const comeBack = async (): Promise<void> => {
    await reload(page);
    await page.click('#ai-quiz-btn');
  };
  // The first grading never comes.
  server.answer(answerAsModel, () => new Promise<Answer>(() => {}), answerAsModel);
  await visit(page, 'ai');
  await page.click('#ai-quiz-btn');
  for (const index of [0, 1]) await page.locator('.knowledge-pick input').nth(index).check();
  await page.click('text=开考（2 题）');
  await page.waitForSelector('#kq-answer:focus');
  await page.keyboard.type('第一个答案');
  // With two questions this moves on to the second and asks for no grades yet. The reload then
  // finds one finished answer and one half written.
  await page.keyboard.press('Control+Enter');
  await page.keyboard.type('写到一半');
  await comeBack();
  await page.waitForSelector('#kq-progress:text-is("第 2 / 2 题")');
  expect(await page.inputValue('#kq-answer')).toBe('写到一半');
  server.requests.length = 0;
  await page.click('#kq-next-btn');
  await expect.poll(() => server.requests.length).toBe(1);
  await comeBack();
  await page.waitForSelector('#kq-answer:focus');
  expect(await page.inputValue('#kq-answer')).toBe('写到一半');
  await page.click('#kq-next-btn');
  await page.waitForSelector('#kq-rows >> text=说到点子上了');
  // The first answer was typed before two reloads. Finding it in the last request proves that all
  // answers were restored, not just the one on the screen.
  expect(said(server.requests.at(-1)!)).toContain('第一个答案');
  await comeBack();
  await page.waitForSelector('#knowledge-picker-modal.show');
  expect(await page.isVisible('#knowledge-quiz-modal')).toBe(false);
  await page.check('.knowledge-pick input >> nth=0');
  await page.click('text=开考（1 题）');
  await page.waitForSelector('#kq-answer:focus');
  await page.keyboard.type('不要了');
  // The window loses focus just before the user gives up. Whatever that sets off must not make the
  // abandoned quiz come back after the reload.
  await page.evaluate(() => dispatchEvent(new Event('blur')));
  await page.keyboard.press('Escape');
  await page.click('#confirm-ok');
  await page.waitForSelector('#knowledge-quiz-modal', { state: 'hidden' });
  await comeBack();
  await page.waitForSelector('#knowledge-picker-modal.show');
});

test('what a new card has to do with the user is there again after a reload, until it is noted', async () => {
  const app = await openCards();
  const { page } = app;
  server.answer(answerAsModel);
  await addText(page, '复利：时间的朋友');
  await page.waitForSelector('#mylink-input:focus');
  await page.keyboard.type('存钱');
  await reload(page);
  await page.waitForSelector('#mylink-title:text-is("《复利》")');
  expect(await page.inputValue('#mylink-input')).toBe('存钱');
  await page.press('#mylink-input', 'Enter');
  await app.told('已记下这条知识与你的关联');
  expect(cardsOf(app)[0]!.myLink).toBe('存钱');
  await reload(page);
  // The new card asks its own question with an empty field: the link noted for the first card is
  // done with and must not turn up here.
  await addText(page, '反复看');
  await page.waitForSelector('#mylink-title:text-is("《讲给别人听》")');
  expect(await page.inputValue('#mylink-input')).toBe('');
});

test('the home page invites to a quiz, and the drawer leads to the cards', async () => {
  const knowledgeCards = ['kcard_a', 'kcard_b', 'kcard_c'].map((id) => card(id));
  const app = await openCards({ data: { knowledgeCards } });
  const { page } = app;
  await visit(page, 'welcome');
  await page.click('#gf-invite-text');
  await page.waitForSelector('#knowledge-module:visible');
  // The page may still be moving after the change of module, so the keys that follow wait until
  // the motion is over.
  await page.waitForFunction(() => !window.Motion?.isBusy);
  expect(await page.innerText('#knowledge-picker-title')).toBe('挑知识卡来考');
  await page.keyboard.press('Escape');
  await visit(page, 'welcome');
  await page.click('.navbar-hamburger');
  await page.click('.nav-drawer-item[data-module="knowledge"]');
  await page.waitForSelector('.knowledge-card');
  await page.waitForFunction(() => !window.Motion?.isBusy);
  await page.keyboard.press('Control+n');
  await page.waitForSelector('#knowledge-title:focus');
  expect(app.errors).toEqual([]);
});

/**
 * Declared below its first uses, which works because the tests run after the whole file has been
 * evaluated. The cast lets a card lack fields, so the app is also given cards without source,
 * summary or mastery.
 */
const card = (id: string, more: Partial<KnowledgeCard> = {}): KnowledgeCard =>
  ({ id, title: id, points: ['一条'], tags: [], createdAt: 1, ...more }) as KnowledgeCard;

test('the source of a card opens in the browser, and only where it is a web page', async () => {
  const script = card('kcard_a', { sourceUrl: 'javascript:alert(1)' });
  const web = card('kcard_b', { sourceUrl: 'https://e.com/feynman?page=1#end' });
  const { page, main, errors } = await openCards({ data: { knowledgeCards: [script, web] } });
  // The spy keeps a real browser from opening and records the exact address, including its query
  // and fragment.
  const openExternal = vi.spyOn(main.host.system, 'openExternal').mockReturnValue();
  // Fails if there are two.
  await page.locator('.knowledge-card >> text=原文').click();
  await expect.poll(() => openExternal.mock.calls).toEqual([['https://e.com/feynman?page=1#end']]);
  // The link lies inside the card, so its click must neither open the card nor lead the page
  // elsewhere.
  expect(await page.locator('#knowledge-view-modal.show').count()).toBe(0);
  expect(await page.evaluate(() => location.hash)).toBe('#knowledge');
  expect(errors).toEqual([]);
});

test('an edit changes what the user has changed, and never goes under', async () => {
  // A tag with a space and a point with a line break do not survive being split from the form's
  // text. They remain whole only if untouched fields are left as they were stored.
  const odd = card('kcard_odd', {
    title: 'AI 卡',
    tags: ['AI Agent'],
    points: ['两行\n一条'],
  });
  const app = await openCards({ data: { knowledgeCards: [odd, card('kcard_b')] } });
  const { page } = app;
  await openCard(page, 'AI 卡');
  await press(page, '编辑');
  await page.fill('#knowledge-mylink', '写周报');
  // The wheel beside the form, with text in it.
  await page.mouse.move(5, 400);
  await page.mouse.wheel(0, 300);
  // The summary changes in the store while the form is open. Saving must bring in the new link and
  // keep this summary, instead of writing back the card as it was when the form opened.
  await page.evaluate(() =>
    window.Store?.save(
      'knowledgeCards',
      window.Store.load('knowledgeCards', []).map((other) => ({ ...other, summary: '刚蒸好' })),
    ),
  );
  await page.press('#knowledge-mylink', 'Enter');
  await app.told('已保存');
  await expect
    .poll(() => cardsOf(app)[0])
    .toMatchObject({
      tags: ['AI Agent'],
      points: ['两行\n一条'],
      summary: '刚蒸好',
      myLink: '写周报',
    });

  await press(page, '编辑');
  await page.fill('#knowledge-raw-text', '写了很久的笔记');
  // Dropping the first entry deletes the card that is being edited. Saving then reports that, yet
  // must store the card with the new text so that the writing is not lost.
  await page.evaluate(() => window.Store?.save('knowledgeCards', window.Store.load('knowledgeCards', []).slice(1)));
  await page.click('#knowledge-save');
  await app.told('已经被删掉了');
  await expect
    .poll(() => cardsOf(app))
    .toContainEqual(expect.objectContaining({ title: 'AI 卡', rawText: '写了很久的笔记' }));
  await page.keyboard.press('Escape');

  // A spreadsheet copies a text and its picture.
  const paste = (withText: boolean): Promise<boolean> =>
    page.evaluate((hasText) => {
      const clipboardData = new DataTransfer();
      clipboardData.items.add(new File(['x'], 'a.png', { type: 'image/png' }));
      if (hasText) clipboardData.setData('text/plain', '1\t2');
      // `dispatchEvent` returns false when a listener prevented the default. Negated, true means
      // that the page took the paste: it leaves one with text alone and takes one with just a
      // picture.
      return !document.body.dispatchEvent(
        new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }),
      );
    }, withText);
  expect([await paste(true), await paste(false)]).toEqual([false, true]);
  expect(app.errors).toEqual([]);
});

test('a tag too many is told before the card is saved, and two quick presses of Enter make one card', async () => {
  const app = await openCards();
  const { page } = app;
  await page.click('#knowledge-add-btn');
  await page.click('text=手动新建');
  await page.fill('#knowledge-title', '复利');
  await page.fill('#knowledge-tags', '理财、时间、耐心、数学');
  await page.click('#knowledge-save');
  await app.told('标签最多 3 个');
  await page.fill('#knowledge-tags', '理财、时间、耐心');
  // Both key events are sent within one call, so the second arrives before any saving that waits
  // can finish. The list below must hold exactly one card.
  await page.evaluate(() => {
    const title = document.getElementById('knowledge-title')!;
    for (let i = 0; i < 2; i++)
      title.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true }));
  });
  await app.told('已加入知识库');
  await expect.poll(() => cardsOf(app)).toMatchObject([{ title: '复利', tags: ['理财', '时间', '耐心'] }]);
});

test('the chat makes cards of what is typed, and takes them along', async () => {
  const app = await openCards({ data: { knowledgeCards: [card('kcard_a', { title: '番茄' }), card('kcard_b')] } });
  const { page } = app;
  let letGo = (): void => {};
  const wait = async (request: ModelRequest): Promise<Answer> => {
    await new Promise<void>((go) => {
      letGo = go;
    });
    return answerAsModel(request);
  };
  await visit(page, 'ai');
  server.answer(wait);
  // With nothing typed on, the input is emptied once the card is made. If the user has gone on
  // writing, the whole text stays, which is why the expected value is either empty or the sentence
  // with its addition.
  for (const typedOn of ['', '，还有']) {
    await page.fill('#ai-input', '复利要早开始');
    const asked = server.requests.length;
    await page.click('#ai-to-knowledge-btn');
    await expect.poll(() => server.requests.length).toBe(asked + 1);
    await page.focus('#ai-input');
    await page.keyboard.press('End');
    await page.keyboard.type(typedOn);
    // The release comes after the typing, so the input has changed between asking and answering.
    // The request count checked before ensures that there is something to release.
    letGo();
    await page.waitForSelector('#mylink-bar:visible');
    await expect.poll(() => page.inputValue('#ai-input')).toBe(typedOn && `复利要早开始${typedOn}`);
    // Whoever is writing goes on writing.
    expect(await page.evaluate(() => document.activeElement?.id)).toBe('ai-input');
    await page.click('#mylink-skip');
  }
  // The second pass leaves its text in the input; it would otherwise still stand there while the
  // card is attached.
  await page.fill('#ai-input', '');

  await page.click('#ai-knowledge-btn');
  await page.check('.knowledge-pick:has-text("番茄") input');
  await page.click('text=挂上 1 张');
  await app.told('已挂上 1 张，随下条消息发出');
  await page.waitForSelector('#ai-input:focus');
  server.answer({ text: ['好'] });
  await send(page, '怎么用？');
  // The stored message must hold the card before the user's own words. The pattern spans line
  // breaks, as the card's text may lie between the two.
  await expect
    .poll(() => (app.stored('aiChatHistory') as ChatMessage[])[0]?.content)
    .toMatch(/【知识卡·番茄】[\s\S]*怎么用？/);

  await visit(page, 'knowledge');
  await openCard(page, '番茄');
  await press(page, '贴入 Agent');
  await app.told('已挂上《番茄》，随下条任务发出');
  expect(await page.innerText('#agent-quote-queue')).toContain('知识卡《番茄》');
  expect(app.errors).toEqual([]);
});

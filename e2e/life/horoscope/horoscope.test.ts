/*
 * Checks where the day's horoscope comes from and which sign it is shown for: a local text when no
 * model answers, a model's text otherwise, and the sign chosen by hand or derived from the
 * birthday. Each test calls `start`, which fills the shared `app` and `page`; the hook after each
 * test then reads the errors of that same app. The server stands in for the model and counts what
 * it is asked.
 */
import type { Page } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';
import { localFortune } from '../../../src/life/horoscope/shared/fortune';
import { held, startModelServer } from '../../../testing/servers/chat-model';
import { type App, type AppOptions, startApp } from '../../harness/app';

const DAY = '2026-03-05';

let app: App;
let page: Page;

async function start(data: AppOptions['data'] = {}): Promise<void> {
  // Months count from zero here, so this is 5 March 2026 at nine, the same day as `DAY`.
  app = await startApp({ now: new Date(2026, 2, 5, 9), data });
  page = app.page;
  await page.emulateMedia({ reducedMotion: 'reduce' });
}

afterEach(async () => {
  // The failing model answers with status 500 and may leave that in the error log; any other error
  // fails the test.
  expect(app.errors.filter((error) => !error.includes('500'))).toEqual([]);
});

const text = (selector: string) => page.locator(selector).innerText();

test.each([
  ['without a model', false],
  ['with a model that fails', true],
])('without a birthday the user picks a sign; %s the day has its text all the same', async (_name, hasModel) => {
  const server = await startModelServer({ status: 500 });
  await start(hasModel ? { aiConfig: { baseUrl: server.url, apiKey: 'k', model: 'm' } } : {});
  await expect.poll(() => text('#zodiac-entry')).toContain('点我设置星座');
  await page.click('#zodiac-entry');
  await page.click('.zodiac-sign >> text=狮子座');
  await app.told('已切换为狮子座');
  await expect.poll(() => text('#zodiac-overall-text')).toContain('狮子座');
  expect(await text('#zodiac-date-line')).toBe('今日运势 · 3月5日');
  expect(await text('#zodiac-study-source')).toBe('· 今日小建议');
  const headline = await text('#zodiac-study-headline');
  await page.keyboard.press('Escape');
  expect(await text('#zodiac-entry')).toContain(headline);
  expect(app.stored('userData')).toMatchObject({ zodiacSign: 'leo' });
  // A failing model is asked exactly once: the local text takes over without another attempt.
  expect(server.requests.length).toBe(hasModel ? 1 : 0);
});

test('a sign that the disk refuses is not shown as chosen', async () => {
  await start({ userData: { birthday: '1-5' } });
  await page.click('#zodiac-entry');
  await expect.poll(() => text('#zodiac-overall-text')).toContain('摩羯座');
  await app.without('userData', async () => {
    await page.click('#zodiac-switch-btn');
    await page.click('.zodiac-sign >> text=狮子座');
    await app.told('保存到磁盘失败');
  });
  await expect.poll(() => text('#zodiac-sign-name')).toBe('摩羯座');
  expect(await text('#zodiac-overall-text')).toContain('摩羯座');
  // The refused save leaves errors behind on purpose, and the hook after each test would fail on
  // them.
  app.errors.length = 0;
});

const fortune = (overall: string) => JSON.stringify({ overall: overall.repeat(8), studyHeadline: '先读十页' });

test('an answer for a sign that the user has left is not shown; a useless one is asked for again', async () => {
  const leo = held({ text: [fortune('狮子的一天')] });
  // Answers are served in order of asking: Leo's is held back, the second is no JSON and so
  // useless, the third is what the repeated question gets.
  const server = await startModelServer(leo.answer, { text: ['今天很好'] }, { text: [fortune('摩羯的一天')] });
  const aiConfig = { baseUrl: server.url, apiKey: 'k', model: 'm', permissions: [] };
  const tasks = [{ id: 't', text: '秘密任务', completed: false, period: 'daily', createdAt: 1 }];
  // Of the time before there was a model.
  const zodiacFortune = { date: DAY, entries: { capricorn: localFortune(DAY, 'capricorn') } };
  await start({ aiConfig, tasks, zodiacFortune, userData: { birthday: '1-5', zodiacSign: 'leo' } } as never);
  await page.click('#zodiac-entry');
  await page.waitForSelector('#zodiac-loading', { state: 'visible' });
  await page.click('#zodiac-switch-btn');
  await page.click('text=回到按生日自动推算');
  await expect.poll(() => text('#zodiac-overall-text')).toContain('摩羯的一天');
  leo.give();
  const cached = () => page.evaluate(() => Object.keys(window.Store?.load('zodiacFortune')?.entries ?? {}).sort());
  // Leo's late answer is still kept for the day. Waiting for its key proves that it has arrived,
  // so the next check really shows that it did not replace Capricorn's text on the page.
  await expect.poll(cached).toEqual(['capricorn', 'leo']);
  expect(await text('#zodiac-overall-text')).toContain('摩羯的一天');
  expect(await text('#zodiac-entry-hook')).toBe('先读十页 →');
  expect(JSON.stringify(server.requests.map(({ body }) => body.messages))).not.toContain('秘密任务');
});

/*
 * Runs the weather widget, its settings and its detail view against weather services that the
 * tests answer themselves. Two clocks are involved, the page's fake one and the number from which
 * the services tell the time, and pass moves both. A test starts the app, changes an entry of
 * services.answers, lets time pass or presses something, and then reads the widget or counts the
 * requests. The variables are shared and set anew by start.
 */
import type { Page } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';
import { openMeteo, WeatherServices } from '../../../testing/servers/weather';
import { type App, type AppOptions, startApp } from '../../harness/app';

const NOW = new Date(2026, 2, 4, 21, 40);
const MINUTE = 60_000;

let app: App;
let page: Page;
let services: WeatherServices;
/**
 * The services read this through a function each time, so a change takes effect at their next
 * answer.
 */
let clock: number;

async function start(options: AppOptions = {}, answers: Partial<WeatherServices['answers']> = {}): Promise<void> {
  clock = NOW.getTime();
  services = new WeatherServices(() => clock);
  // The answers are replaced before the app starts, because it may ask for the weather while
  // starting. Options are spread last there and win over the defaults.
  Object.assign(services.answers, answers);
  app = await startApp({ fakeTimers: true, now: NOW, weather: services.answer, ...options });
  page = app.page;
  await page.emulateMedia({ reducedMotion: 'reduce' });
}

// Failed requests are part of these tests, but another error still fails them.
afterEach(async () => {
  // The browser tells of each refusal.
  expect(app.errors.filter((error) => !error.startsWith('Failed to load resource'))).toEqual([]);
});

const text = (id: string) => page.locator(`#${id}`).innerText();
const shows = (id: string, content: string) => expect.poll(() => text(id)).toBe(content);
/**
 * Both clocks must move by the same time, or the services would answer for another hour than the
 * page shows. fastForward fires a due timer at most once, however far it jumps.
 */
async function pass(minutes: number): Promise<void> {
  clock += minutes * MINUTE;
  await page.clock.fastForward(minutes * MINUTE);
}
/**
 * Spread over the stored record, so its other fields stay.
 */
const save = (userData: object) =>
  page.evaluate((user) => window.Store?.save('userData', { ...window.Store.load('userData'), ...user }), userData);

test('the present weather of the own city; an old record says when it was the present one', async () => {
  await start({ data: { userData: { city: '杭州' } } });
  await shows('weather-desc', '⛅ 多云');
  expect([await text('weather-city'), await text('weather-temp')]).toEqual(['杭州', '18°']);
  expect(await page.locator('.weather-day').count()).toBe(14);
  expect(await page.locator('#weather-updated').count()).toBe(0);

  // Nobody touches the page, and the service is down.
  services.answers.forecast = () => 500;
  // One minute more than the half hour after which the page asks again.
  await pass(31);
  await shows('weather-updated', '更新于 21:40');
  // 21:40 and 181 minutes make 00:41, so the record is now from yesterday. The jump causes one
  // request, not five, which gives 3 in all: the start and one for each jump.
  await pass(150);
  await shows('weather-updated', '更新于 昨天 21:40');
  expect(services.count('forecast')).toBe(3);
  // Nor is it asked again with each record that changes on the page.
  await save({ signature: '慢慢来' });
  await page.evaluate(() => window.updateWelcomeData?.());
  await page.evaluate(() => window.refreshWeather?.());
  expect(services.count('forecast')).toBe(3);

  // An answer without a temperature is still a good one: it replaces the old record, shows dashes
  // for the number and takes away the time of the update.
  services.answers.forecast = () => openMeteo(clock, { temperature_2m: null, weather_code: 0 });
  await pass(31);
  await shows('weather-desc', '☀️ 晴');
  expect(await text('weather-temp')).toBe('--°');
  expect(await page.locator('#weather-updated').count()).toBe(0);

  // Nobody waits for half an hour once the network is back.
  services.answers.forecast = () => 500;
  await pass(31);
  await page.waitForSelector('#weather-updated');
  services.answers.forecast = () => openMeteo(clock);
  // No time passes between the new answer and this event, so the event alone must cause the
  // request.
  await page.evaluate(() => window.dispatchEvent(new Event('online')));
  await shows('weather-temp', '18°');
  expect(await page.locator('#weather-updated').count()).toBe(0);
});

test('another city: its weather or none, also when the old answer is still on its way', async () => {
  await start({ data: { userData: { city: '杭州' } } });
  await shows('weather-city', '杭州');
  // The request for 成都 stays without an answer while the city is changed once more.
  services.answers.forecast = () => 'silence';
  await save({ city: '成都' });
  await shows('weather-desc', '获取中…');
  expect(await text('weather-city')).toBe('--');
  services.answers.forecast = () => openMeteo(clock);
  await save({ city: '西安' });
  // The minute gives the hanging request time to end. Whatever comes of it must not replace 西安.
  await pass(1);
  await shows('weather-city', '西安');

  // A name that can't be placed: the place of the address, by its own name.
  services.answers.geocoding = () => '<html>';
  // The services answer with a page of HTML instead of places, so the name leads nowhere and 上海 is
  // shown.
  await save({ city: '长沙' });
  await shows('weather-city', '上海');
  services.answers.geocoding = () => ({ results: [{ name: '长沙', latitude: 28, longitude: 113 }] });
  // The failure isn't remembered for good: after half an hour the name is looked up again and
  // found.
  await pass(31);
  await shows('weather-city', '长沙');
});

test('where nobody can tell the place, the widget asks for the city, and shows no other one', async () => {
  // A record one hour old, with the city as the only difference between the two that are used.
  const knownOf = (city: string) =>
    ({ ts: NOW.getTime() - 3_600_000, data: { city, temp: 1, forecast: [], hourly: [] } }) as never;
  await start({ data: { weatherCache: knownOf('北京') } }, { address: () => 403 });
  await shows('weather-city', '选择城市');
  // What was known of the place itself stays.
  await page.evaluate((known) => void window.Store?.save('weatherCache', known), knownOf('杭州'));
  await page.evaluate(() => window.refreshWeather?.(true));
  await shows('weather-city', '杭州');
  await page.evaluate(() => window.Store?.invalidate('weatherCache'));
  await page.click('#weather-widget');
  await page.selectOption('#settings-province', '浙江省');
  await page.selectOption('#settings-city', '杭州');
  await page.evaluate(() => {
    location.hash = 'welcome';
  });
  await shows('weather-city', '杭州');
});

test('a refused key is not asked again until it is changed', async () => {
  const qweather = { weatherSource: 'qweather' as const, qweatherApiKey: 'wrong', qweatherApiHost: 'qweather.example' };
  await start({ data: qweather });
  await shows('weather-desc', '⛅ 多云');
  // One round takes three requests. The two refreshes after the refusal must add none, and the
  // weather shown comes from another source.
  expect(services.count('qweather')).toBe(3);
  await app.told('和风天气不认');
  await page.evaluate(() => window.updateWelcomeData?.());
  await page.evaluate(() => window.refreshWeather?.());
  expect(services.count('qweather')).toBe(3);

  await page.evaluate(() => {
    location.hash = 'settings/weather';
  });
  const key = page.locator('#qweather-api-key');
  await expect.poll(() => key.inputValue()).toBe('wrong');
  await page.waitForSelector('#weather-source-status');
  await key.fill('mended');
  // Fires the timers that the typing has set, without waiting for them in real time.
  await page.clock.runFor(700);
  // The changed key is tried with one more round, 3 and 3, and the count of the other source goes
  // up to 2.
  await expect.poll(() => services.count('qweather')).toBe(6);
  await expect.poll(() => services.count('forecast')).toBe(2);
  // Requests without a key count as undefined. No half-typed key may be among them.
  expect(new Set(services.asked.map((request) => request.key))).toEqual(new Set([undefined, 'wrong', 'mended']));
  await expect.poll(() => app.stored('qweatherApiKey')).toBe('mended');
  // Nothing but a host is ever sent the key.
  await page.fill('#qweather-api-host', 'qweather.example@other.example/');
  await page.clock.runFor(700);
  await expect.poll(() => services.count('forecast')).toBe(3);
  expect(services.count('qweather')).toBe(6);
  expect(app.said()).not.toContain('mended');
});

test('the detail view opens from what is stored; its refresh tells how it went, and keeps what it has', async () => {
  // As another program may have left it.
  await start({ data: { weatherCache: { ts: NOW.getTime(), data: { forecast: '晴' } } as never } });
  await shows('weather-city', '上海');
  await page.click('#weather-widget');
  const view = page.locator('#weather-detail-modal.show');
  await view.waitFor();
  expect(await text('wx-ctnum')).toBe('18');
  const said = await text('weather-detail-content');
  for (const words of ['云量\n0%', '日出\n06:31', '未来14天区间', '明天']) expect(said).toContain(words);
  // The hours begin with the running one: at 21:40 the first is 21:00.
  expect(await page.locator('.wx-hour').count()).toBe(24);
  expect(await page.locator('.wx-hour').first().innerText()).toContain('21:00');

  const button = page.locator('#weather-detail-refresh');
  // Three endings of a refresh follow: no answer, which gives the button back after a minute; an
  // unusable one, which is told and leaves the 18 degrees standing; and a good one, which shows 3.
  services.answers.forecast = () => 'silence';
  await button.click();
  await shows('weather-detail-refresh', '更新中…');
  await pass(1);
  await shows('weather-detail-refresh', '刷新数据');
  services.answers.forecast = () => 'nonsense';
  await button.click();
  await shows('weather-detail-refresh', '更新失败');
  expect(await text('wx-ctnum')).toBe('18');
  services.answers.forecast = () => openMeteo(clock, { temperature_2m: 3 });
  await button.click();
  await shows('wx-ctnum', '3');
  await page.keyboard.press('Escape');
  await view.waitFor({ state: 'hidden' });
});

test('what moves in the detail view rests once it is closed, however that happens', async () => {
  await start();
  await shows('weather-city', '上海');
  // The start has asked for reduced motion, under which the needle could not be expected to move.
  await page.emulateMedia({ reducedMotion: 'no-preference' });
  const view = page.locator('#weather-detail-modal.show');
  const needle = () => page.locator('#wx-needle').getAttribute('transform');
  for (const close of [() => page.keyboard.press('Escape'), () => page.mouse.wheel(0, 100)]) {
    await page.click('#weather-widget');
    await view.waitFor();
    const first = await needle();
    // The needle must be seen moving first, or its rest after closing would prove nothing.
    await expect.poll(needle).not.toBe(first);
    // The wheel acts where the pointer is, so the pointer goes to the edge of the window before it
    // turns.
    await page.mouse.move(2, 400);
    await close();
    await view.waitFor({ state: 'hidden' });
    const last = await needle();
    // Two frames, one inside the other, so that an animation still running has drawn at least once
    // before the second look.
    await page.evaluate(() => new Promise((next) => requestAnimationFrame(() => requestAnimationFrame(next))));
    expect(await needle()).toBe(last);
  }
});

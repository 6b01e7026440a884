/*
 * Runs two focus rounds of 15 minutes with a rest between them on a faked clock, and watches which
 * of the stacked windows gets each key.
 */
import { expect, test } from 'vitest';
import { startApp } from '../../harness/app';

test('a round ends over an open dialog, leads into a rest, and the next one ends the rest', async () => {
  const app = await startApp({ fakeTimers: true, now: new Date('2027-03-01T08:00:00') });
  const { page } = app;
  const card = page.locator('#pomodoro-complete-modal');
  const label = page.locator('#navbar-pomodoro-label');
  await page.press('#navbar-pomodoro-btn', 'Enter');
  await page.keyboard.press('Escape');
  expect(await page.locator('#pomodoro-panel').isVisible()).toBe(false);
  await page.keyboard.press('Enter');
  await page.click('#pomodoro-panel >> text=15');
  // The second click must not undo the start.
  await page.dblclick('#pomodoro-panel-start');
  await page.click('#navbar-trash-btn'); // outside: the panel closes
  expect(await page.locator('#pomodoro-panel').isVisible()).toBe(false);

  // One second past the round, while the trash dialog is still open below.
  await page.clock.fastForward('15:01');
  await page.waitForSelector('text=今日第 1 颗 · 连续专注 1 天');
  await page.keyboard.press('Enter'); // Doesn't press the button behind the card.
  // Closes the card alone; the next Escape reaches the dialog below.
  await page.keyboard.press('Escape');
  expect([await card.isVisible(), await page.locator('#trash-modal').isVisible()]).toEqual([false, true]);
  await page.keyboard.press('Escape');
  expect(await label.textContent()).toBe('15:00');

  await page.click('#navbar-pomodoro-btn');
  expect(await page.locator('#pomodoro-rest-card').textContent()).toContain('吸气');
  // One second past a rest of three minutes.
  await page.clock.fastForward('03:01');
  await page.waitForSelector('text=休息好了，随时再来一轮');
  expect(await page.locator('#pomodoro-panel-stats').textContent()).toContain('累计专注 1 轮 · 15 分钟');

  await page.click('#pomodoro-panel-start');
  await page.clock.fastForward('15:01');
  await page.waitForSelector('text=今日第 2 颗');
  // Tab leads to the button that starts the next round; no rest may go on beside it.
  await page.keyboard.press('Tab');
  await page.keyboard.press('Enter');
  // The first second may already have gone, 14:59 instead of 15:00.
  expect(await label.textContent()).toMatch(/^1[45]:/);
  expect(await page.locator('#pomodoro-rest-card').count()).toBe(0);
  expect(app.errors).toEqual([]);
});

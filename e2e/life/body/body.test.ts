/*
 * Takes one user through the body page in a single session on a faked clock. The steps build on
 * each other: a record of 13 August is followed by one of the 14th, which is deleted again, and
 * the goal at the end is reckoned from what is left, so their order matters.
 */
import { expect, test } from 'vitest';
import { startApp } from '../../harness/app';

test('body data are entered, charted, changed and planned for', async () => {
  const weights = { heightCm: 175, records: [] };
  const app = await startApp({ fakeTimers: true, now: new Date('2026-08-13T22:00:00'), data: { bodyStats: weights } });
  const { page } = app;
  const text = (selector: string) => page.locator(selector).innerText();
  await app.go('exercise');
  await page.fill('#bs-weight', '71.25');
  await page.keyboard.press('Enter');
  await app.told('已保存');
  expect(await text('.bs-stat >> nth=0')).toMatch(/体重\s+71.3\s*kg\s+首条记录/);

  // The next day, after a visit elsewhere, the date has moved on.
  await page.clock.setSystemTime(new Date('2026-08-14T08:00:00'));
  await app.go('settings');
  await page.locator('#settings-module').waitFor();
  await app.go('exercise');
  await page.fill('#bs-weight', '70');
  // A lone point is no number, so nothing is saved until the field is emptied; the weight stays
  // filled in.
  await page.fill('#bs-body-fat', '.');
  await page.click('#bs-save-btn');
  await page.getByText('没看懂，写成 22.5 这样就好').waitFor();
  await page.fill('#bs-body-fat', '');
  await page.click('#bs-save-btn');
  // 70 kg at 1.75 m give 70 / 3.0625 = 22.86, shown as 22.9.
  await page.locator('.bs-row >> nth=1').waitFor();
  // It comes in with a movement.
  await expect.poll(() => text('.bs-row >> nth=0')).toMatch(/8月14日 周五\s+体重 70kg · BMI 22.9/);
  // 71.25 − 70 = 1.25, rounded up.
  expect(await text('.bs-stat >> nth=0')).toContain('▼ 1.3');

  await page.hover('#bs-trend-chart', { position: { x: 60, y: 100 } });
  expect(await text('#bs-chart-tooltip.show')).toMatch(/8月13日\s+体重\s+71.3 kg/);

  await page.click('.bs-row >> text=编辑');
  // The 13th is taken, so the record stays on the 14th and the dialog stays open for the deletion.
  await page.fill('#bs-edit-date', '2026-08-13');
  await page.click('#bs-edit-save');
  await app.told('该日期已有记录，请先删除那条再修改日期');
  await page.click('#bs-edit-delete');
  await page.click('#confirm-ok');
  await app.told('已删除');
  expect(await page.locator('.bs-row').count()).toBe(1);

  await page.fill('#bs-weight', '72');
  await page.focus('#bs-date');
  await page.keyboard.type('2月30日');
  await page.keyboard.press('Enter');
  await page.getByText('没看懂是哪一天').waitFor();
  await page.fill('#bs-date', '2026/8/10');
  await page.keyboard.press('Enter');
  await page.locator('.bs-row', { hasText: '8月10日' }).waitFor();
  expect(await page.inputValue('#bs-date')).toBe('2026-08-14');

  await page.fill('#bs-goal-start-weight', '80');
  await page.fill('#bs-goal-target-weight', '70');
  await page.click('#bs-goals-save-btn');
  // The latest date counts, not the latest entry: 71.25 of the 13th, not 72 of the 10th. (80 −
  // 71.25) / 10 = 87.5 %, and 1.25 kg are left.
  expect(await text('#bs-goal-summary')).toMatch(/88%\s+距目标还差 1.3 kg（71.25 → 70 kg）/);
  await page.fill('#bs-goal-start-weight', '');
  await page.fill('#bs-goal-target-weight', '');
  await page.click('#bs-goals-save-btn');
  await app.told('目标已清除');
  expect(await text('#bs-goal-summary')).not.toContain('目标');
  await page.click('#bs-goals-save-btn');
  await app.told('请至少填写一个目标值');

  const friday = page.locator('.bs-day.today');
  await friday.locator('input').fill('深蹲 <b>5组</b>');
  await page.keyboard.press('Enter');
  expect(await friday.innerText()).toMatch(/周五\s*今天\s+深蹲 <b>5组<\/b>/);
  expect(await friday.locator('input').evaluate((input) => input === document.activeElement)).toBe(true);
  await page.keyboard.type('卧推');
  await page.keyboard.press('Enter');
  // The second click must not take the entry that moves up into the place of the first.
  await friday.locator('[title=删除这条] >> nth=0').dblclick();
  expect(await friday.locator('li').allInnerTexts()).toEqual([expect.stringContaining('卧推')]);
  expect(app.errors).toEqual([]);
});

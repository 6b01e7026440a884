/*
 * Walks the running app through tasks, money, body data, study goals and settings, once for each
 * theme with its window size, and leaves numbered screenshots. Many fields are filled with odd
 * values and then left, so that the pictures show how the forms respond. Nothing is asserted: the
 * test fails only when a step throws, and the result is for a person to look at.
 */
import { test } from 'vitest';
import { startApp } from './harness/app';

test.each([
  ['classic', 1200, 800],
  ['journal', 760, 620],
] as const)(
  '%s',
  async (skin, width, height) => {
    const goal = { id: 'g', title: '三体', total: 4, completed: 3, unit: '本', category: '阅读', createdAt: 1 };
    const app = await startApp({
      now: new Date('2027-01-01T10:00:00'),
      size: { width, height },
      data: { appTheme: skin, studyGoals: [goal] } as never,
    });
    const { page } = app;
    page.setDefaultTimeout(4000);
    let n = 0;
    // Numbers start anew for each theme, so the first pictures are classic-1-tasks.png and
    // journal-1-tasks.png.
    const shot = async (name: string) => {
      await page.waitForTimeout(500);
      await page.screenshot({ path: `/tmp/t-reader/${skin}-${++n}-${name}.png` });
    };
    const go = async (to: string) => {
      await page.evaluate((address) => {
        location.hash = address;
      }, to);
      await page.waitForTimeout(900);
    };
    // Filling alone keeps the focus in the field; what a form does on change or blur comes only
    // once it is left.
    const bad = async (id: string, text: string) => {
      await page.fill(id, text);
      await page.locator(id).blur();
    };
    await go('#memo/task');
    // The catches let the tour go on without these fields; elsewhere a missing one ends the test
    // after four seconds.
    await bad('#task-due-date', '2月30日').catch(() => {});
    await bad('#task-due-time', '25点').catch(() => {});
    await shot('tasks');
    await page.click('#task-due-time').catch(() => {});
    await shot('time-picker');
    await page.keyboard.press('Escape');
    await go('#finance');
    await bad('#txn-amount', '30-40');
    await bad('#budget-input', '很多');
    await shot('money');
    await page.click('#txn-date');
    await shot('date-picker');
    await page.keyboard.press('Escape');
    await go('#exercise');
    await bad('#bs-weight', '7000');
    await bad('#bs-height', '2');
    await shot('body');
    await go('#study');
    await page.click('.goal-card [aria-label="编辑"]');
    await page.waitForTimeout(500);
    await bad('#goal-edit-deadline', '下周五吧');
    await bad('#goal-edit-total', '3,5');
    await shot('goal');
    await page.keyboard.press('Escape');
    await page.keyboard.press('Escape');
    await go('#settings/profile');
    await bad('#settings-birth-year', '98');
    await shot('profile');
    await go('#settings/agent-run');
    await bad('#agent-timeout', '2小时');
    await shot('run');
    await go('#settings/cron');
    await page.click('#cron-add');
    await page.waitForTimeout(400);
    await page.click('#cron-modal button:text-is("间隔")');
    await bad('#cron-modal [aria-label="间隔"]', '1.5');
    await shot('cron');
    await app.remove();
  },
  120_000,
);

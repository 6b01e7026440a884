/*
 * Checks the page's dialogs in a running application: questions shown one after another, the ways
 * of closing one, and an alert that has no button to cancel. All tests share one application and
 * page, started once and removed at the end. `ask` opens a dialog and notes its state under a name
 * on the page's window; the test then acts on the dialog and reads the note through `answers`.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { type App, startApp } from './harness/app';

let app: App;
let page: Page;

beforeAll(async () => {
  app = await startApp();
  page = app.page;
});

afterAll(async () => {
  // Errors gather over all tests, so a red console line in any of them fails here.
  expect(app.errors).toEqual([]);
  await app.remove();
});

beforeEach(async () => {
  await page.emulateMedia({ reducedMotion: 'no-preference' });
  // The page is 1200 by 800, so this is its middle; the ways beside the dialog leave the mouse at
  // 20, 500.
  await page.mouse.move(600, 400);
});

const shown = (selector: string) => page.locator(selector).isVisible();

/** Asks in the page and keeps the answer there, so that the test can act meanwhile. */
async function ask(name: string, call: 'showConfirm' | 'showAlert' | 'showPrompt', ...texts: string[]): Promise<void> {
  await page.evaluate(
    ([name, call, texts]) => {
      const { answers = {} } = window as { answers?: Record<string, unknown> };
      Object.assign(window, { answers });
      // Tells an open question from an alert that was closed, whose answer is `undefined`.
      answers[name] = 'waiting';
      const asked = (window[call] as (...texts: string[]) => Promise<unknown>)(...texts);
      void asked.then((answer) => {
        answers[name] = answer;
      });
    },
    [name, call, texts] as const,
  );
}

const answers = () => page.evaluate(() => (window as { answers?: Record<string, unknown> }).answers);

test('one click answers one question; the next is asked after it', async () => {
  await ask('update', 'showConfirm', '是否下载更新？');
  await ask('clear', 'showConfirm', '清空所有数据？');
  await page.click('#confirm-ok');
  await page.getByText('清空所有数据？').waitFor();
  expect(await answers()).toMatchObject({ update: true, clear: 'waiting' });
  await page.click('#confirm-cancel');
  await page.waitForSelector('#confirm-modal', { state: 'hidden' });
  expect(await answers()).toMatchObject({ clear: false });
});

test('a question is answered however its dialog is closed', async () => {
  const ways: [string, () => Promise<unknown>][] = [
    ['Escape', () => page.keyboard.press('Escape')],
    ['a click beside it', () => page.mouse.click(20, 500)],
    [
      'the wheel beside it',
      async () => {
        await page.mouse.move(20, 500);
        await page.mouse.wheel(0, 100);
      },
    ],
    ['another feature', () => page.evaluate(() => document.getElementById('confirm-modal')!.classList.remove('show'))],
  ];
  for (const [way, close] of ways) {
    await ask(way, 'showConfirm', way);
    await page.locator('#confirm-message', { hasText: way }).waitFor();
    await close();
    // The answer arrives a little after the closing, hence the poll. It also keeps the next round
    // from asking while this question is open.
    await expect.poll(answers, { message: way }).toMatchObject({ [way]: false });
  }
  await ask('notice', 'showAlert', '已经好了');
  await page.getByText('笑纳').waitFor();
  expect(await shown('#confirm-cancel')).toBe(false);
  await page.keyboard.press('Enter');
  await expect.poll(answers).toMatchObject({ notice: undefined });
});

/*
 * Drives the diary page of a running app, to check drafts across midnight and PDF export. Each
 * test starts its own app and leaves it in `app`, where the hook finds it and removes it
 * afterwards.
 */
import { readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { type App, startApp } from './harness/app';

let app: App;

afterEach(() => app.remove());

test('what was left unfinished before midnight is offered on the next day, and as it was meant', async () => {
  // Months count from zero, so 2 is March, and midnight is five minutes away.
  app = await startApp({ now: new Date(2026, 2, 10, 23, 55) });
  const { page } = app;
  await page.evaluate(() => window.Router?.navigateTo('memo', 'diary'));
  await page.click('#diary-new-btn');
  await page.click('#diary-toolbar [data-align=right]');
  await page.keyboard.type('今天终于把稿子交了');
  await page.click('#diary-cancel-btn');
  // Moves the page's clock from 23:55 to 00:05 on 11 March, with no real wait.
  await page.clock.runFor(10 * 60_000);
  await page.click('#diary-new-btn');
  expect(await page.innerText('#diary-date-label')).toBe('2026年3月11日');
  // The right alignment belongs to yesterday's draft and must not carry over to the new entry.
  expect(await page.locator('#diary-text').evaluate((area) => area.style.textAlign)).toBe('');
  await page.click('#diary-draft-other >> text=3月10日还有一篇没写完');
  expect((await page.innerText('#diary-text')).trim()).toBe('今天终于把稿子交了');
  expect(await page.innerText('#diary-date-label')).toBe('2026年3月10日');
  expect(await page.isVisible('#diary-draft-other')).toBe(false);
  if (process.env.PICTURES) await page.screenshot({ path: `${process.env.PICTURES}/draft.png` });
  expect(app.errors).toEqual([]);
});

test('a PDF counts as exported once its file is there', async () => {
  const diary = { id: 'diary_1', date: '2026-03-10', content: '晴' };
  app = await startApp({ data: { diaries: [diary] } as never });
  const { page, userData } = app;
  await page.evaluate(() => window.Router?.navigateTo('memo', 'diary'));
  await page.click('.diary-card');
  expect(await page.innerText('#diary-preview-modal')).not.toContain('Invalid');
  await page.click('#diary-preview-pdf');
  await page.getByText('PDF 导出成功').waitFor();
  const downloads = join(userData, 'downloads');
  const name = 'Lorwen日记-2026-03-10.pdf';
  // Latin-1 turns each byte into one character, so binary content can't upset the comparison.
  expect(readFileSync(join(downloads, name), 'latin1').slice(0, 5)).toBe('%PDF-');

  // Nothing can be written there any more.
  rmSync(downloads, { recursive: true });
  // With a plain file in the folder's place, no path below it can be written.
  writeFileSync(downloads, '');
  await page.getByText('PDF 导出成功').waitFor({ state: 'detached' });
  await page.click('#diary-preview-pdf');
  await page.getByText('PDF 没有存下来').waitFor();
});

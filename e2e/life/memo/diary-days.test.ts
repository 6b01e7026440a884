/*
 * Writes diaries in the editor as a user would and checks what is carried over from one to the
 * next. The first test moves a fake clock past midnight between two openings of the editor, the
 * second compares the typed text with its stored signs and its excerpt. Both look at a freshly
 * opened editor as well, since alignment and bold must not leak into it.
 */
import { expect, test } from 'vitest';
import { type App, startApp } from '../../harness/app';

let app: App;

test('what was left unfinished before midnight is offered on the next day, and as it was meant', async () => {
  app = await startApp({ fakeTimers: true, now: new Date(2026, 2, 10, 23, 55) });
  const { page } = app;
  await app.go('memo', 'diary');
  await page.click('#diary-new-btn');
  await page.click('#diary-toolbar [data-align=right]');
  await page.keyboard.type('今天终于把稿子交了');
  await page.click('#diary-cancel-btn');
  // From 23:55 ten minutes lead to 00:05 on 11 March, so the draft now belongs to the day before.
  await page.clock.runFor(10 * 60_000);
  await page.click('#diary-new-btn');
  expect(await page.innerText('#diary-date-label')).toBe('2026年3月11日');
  expect(await page.locator('#diary-text').evaluate((area) => area.style.textAlign)).toBe('');
  await page.click('#diary-draft-other >> text=3月10日还有一篇没写完');
  expect((await page.innerText('#diary-text')).trim()).toBe('今天终于把稿子交了');
  expect(await page.innerText('#diary-date-label')).toBe('2026年3月10日');
  expect(await page.isVisible('#diary-draft-other')).toBe(false);
  // The picture is taken only if PICTURES names a folder; otherwise nothing is written.
  if (process.env.PICTURES) await page.screenshot({ path: `${process.env.PICTURES}/draft.png` });
  expect(app.errors).toEqual([]);
});

test('bold words and lists stay as signs in the text; what only helps while writing ends with the diary', async () => {
  app = await startApp();
  const { page } = app;
  await app.go('memo', 'diary');
  await page.click('#diary-new-btn');
  await page.keyboard.press('Control+b');
  await page.keyboard.type('今天');
  await page.keyboard.press('Control+b');
  await page.keyboard.type('下雪了');
  await page.keyboard.press('Enter');
  await page.click('[data-mark=list]');
  // The empty third entry matters: Enter on an empty list item ends the list, so 开心 below is
  // stored without a leading dash.
  for (const words of ['堆雪人', '喝热茶', '']) {
    await page.keyboard.type(words);
    await page.keyboard.press('Enter');
  }
  await page.keyboard.type('开心');
  await page.keyboard.press('Shift+Home');
  await page.click('[data-mark=bold]');
  await page.click('[data-command=italic]');
  await page.click('[data-align=center]');
  await page.click('#diary-save-btn');
  await app.told('日记保存成功');
  // Italic and centring leave no sign in the stored text, unlike bold and the list.
  expect(app.stored('diaries')).toMatchObject([{ content: '**今天**下雪了\n- 堆雪人\n- 喝热茶\n**开心**' }]);
  expect(await page.innerText('.diary-excerpt')).toBe('今天下雪了\n堆雪人\n喝热茶\n开心');

  await page.click('#diary-new-btn');
  for (const line of ['买菜', '做饭', '散步']) {
    await page.keyboard.type(line);
    await page.keyboard.press('Enter');
  }
  await page.keyboard.press('Control+a');
  // Each mark is set and taken off again, so the three lines have to be plain afterwards.
  for (const mark of ['bold', 'bold', 'list', 'list']) await page.click(`[data-mark=${mark}]`);
  // From the end of the first line into the third.
  for (const key of ['Control+Home', 'End', 'Shift+ArrowDown', 'Shift+ArrowDown', 'Shift+ArrowLeft'])
    await page.keyboard.press(key);
  await page.evaluate(() => {
    const clipboardData = new DataTransfer();
    clipboardData.setData('text/plain', '、看书、');
    const paste = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true });
    document.activeElement!.dispatchEvent(paste);
  });
  await page.keyboard.type('跑');
  // The selection ran from behind 买菜 to behind 散. Pasting 、看书、 replaced it, 跑 was typed after
  // that, and 步 is what remained of the third line.
  expect((await page.innerText('#diary-text')).trimEnd()).toBe('买菜、看书、跑步');
  await page.keyboard.press('Control+a');
  await page.keyboard.press('Delete');
  await page.click('#diary-cancel-btn');

  await page.click('#diary-new-btn');
  await page.keyboard.type('又一篇');
  const area = page.locator('#diary-text');
  // No alignment and no child elements: the words lie in the editor as bare text.
  expect(await area.evaluate(({ style, children }) => [style.textAlign, children.length])).toEqual(['', 0]);
});

/*
 * Checks the recycle bin in a running application: restoring and deleting from its dialog, undoing
 * with Ctrl+Z, and drawing a long list piece by piece. Each test starts an application of its own
 * with prepared trash, acts through the page and reads back what is shown or stored. The steps of
 * the first test build on one another, since each leaves the trash that the next one needs.
 */
import { expect, test } from 'vitest';
import { startApp } from '../../harness/app';

const entry = (id: number, type: string, item: object, label: string) => {
  return { id: `trash_${id}`, type, item, label, deletedAt: Date.now() - id };
};

test('deleted records come back from the dialog and by Ctrl+Z, or go for good', async () => {
  const app = await startApp({
    // In the evening the pet writes a diary of its own.
    now: new Date(2026, 2, 6, 10),
    data: {
      tasks: [],
      trash: [
        entry(1, 'task', { id: 'task_1', text: '浇花', period: 'daily', createdAt: 1 }, '浇花'),
        entry(
          2,
          'diary',
          { id: 'diary_1', date: '2026-03-05', content: '今天', timestamp: 1 },
          '2026-03-05 <b>今天</b>',
        ),
        entry(3, 'mediaItem', { id: 'media_1' }, '千与千寻'),
      ],
    } as never,
  });
  const { page } = app;
  const rows = page.locator('.trash-row');

  // A double click opens the dialog once, and brings a record back once.
  await page.dblclick('#navbar-trash-btn');
  expect(await rows.count()).toBe(3);
  // Were the label parsed as HTML, textContent would lack the tags. Finding them here shows that
  // it's drawn as plain text.
  expect(await rows.nth(1).locator('.trash-label').textContent()).toBe('3月5日 <b>今天</b>');
  await page.click('#trash-filter-row >> text=任务');
  await page.dblclick('.trash-row >> text=恢复');
  await page.waitForSelector('text=回收站里没有任务');
  await page.click('#trash-filter-row >> text=全部');
  // With the task restored, the diary and the media record are left, so the second row is the
  // media record.
  await rows.nth(1).locator('text=彻底删除').click();
  await page.click('#confirm-ok');
  await expect.poll(() => rows.count()).toBe(1);
  await page.waitForSelector('#confirm-modal', { state: 'hidden' });
  expect(await page.isVisible('#trash-modal')).toBe(true);
  await page.keyboard.press('Control+z'); // Under an open dialog nobody would see what comes back.
  await page.keyboard.press('Escape');
  await page.waitForSelector('#trash-modal', { state: 'hidden' });

  // What stands in the page, or is under way, stays.
  await page.evaluate(() => {
    // A mark on window is lost when the page reloads, so finding it at the end shows that
    // restoring works without a reload.
    Object.assign(window, { isSamePage: true });
    location.hash = 'memo/task';
  });
  await page.fill('#task-text', '写到一半');
  // In a focused field Ctrl+Z would take back typing instead of a deletion.
  await page.locator('#task-text').blur();
  await page.keyboard.press('Control+z');
  // That the diary is still there to restore also shows that the Ctrl+Z under the open dialog did
  // nothing.
  await app.told('已恢复日记');
  await page.evaluate(() => window.deleteTask?.('task_1'));
  await page.waitForSelector('#task-list >> text=浇花', { state: 'detached' });
  await page.keyboard.press('Control+z');
  await page.waitForSelector('#task-list >> text=浇花');
  const data = await page.evaluate(() =>
    ['tasks', 'diaries', 'trash'].map((key) => window.Store?.load(key as 'tasks')),
  );
  expect(data).toMatchObject([[{ id: 'task_1' }], [{ id: 'diary_1' }], []]);
  expect(await page.inputValue('#task-text')).toBe('写到一半');
  expect(await page.evaluate(() => 'isSamePage' in window)).toBe(true);
  expect(app.errors).toEqual([]);
});

test('a full recycle bin is drawn as far as somebody looks', async () => {
  const trash = Array.from({ length: 120 }, (_, id) => entry(id, 'task', { id: `task_${id}`, text: '浇花' }, '浇花'));
  const app = await startApp({ data: { trash } as never });
  const { page } = app;
  const rows = page.locator('.trash-row');
  // The second round shows that a reopened dialog starts with 50 rows again, not with the 100
  // reached before.
  for (let time = 0; time < 2; time++) {
    await page.click('#navbar-trash-btn');
    await page.waitForSelector('#trash-modal.show');
    expect(await rows.count()).toBe(50);
    await rows.last().scrollIntoViewIfNeeded();
    await expect.poll(() => rows.count()).toBe(100);
    await page.click('#trash-close-btn');
    await page.waitForSelector('#trash-modal', { state: 'hidden' });
  }
  expect(app.errors).toEqual([]);
});

/*
 * Searches four prepared records through the dialog and follows the hits to where the records are
 * shown. Each test calls start, which sets the shared app and page that the helpers use, and ends
 * with a check that the app has reported no errors. The searches go through the keyboard like a
 * user's, so the speed of typing and the state of the dialogs matter.
 */
import type { Page } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';
import { type App, type AppOptions, startApp } from '../../harness/app';

/**
 * Months count from zero: this is 4 March 2026, 10:00 local time.
 */
const NOW = new Date(2026, 2, 4, 10);
const ms = NOW.getTime();
/**
 * Each of the four records has 日出 once, in its content, text, title or note. A search for it
 * therefore gives 4 hits, one of each kind, and the counts below depend on that.
 */
const DATA: AppOptions['data'] = {
  diaries: [{ id: 'diary_1_1', date: '2026-03-02', content: '和小林在山顶看日出，冷得发抖。', timestamp: ms }],
  tasks: [
    {
      id: 'task_1_1',
      text: '把日出的照片洗出来',
      completed: false,
      completedAt: null,
      period: 'daily',
      dueDate: '2026-03-05',
      time: null,
      createdAt: ms,
      priority: 'high',
      repeat: null,
    },
  ],
  stickynotes: [
    {
      id: 'sticky_1_a',
      title: '日出几点',
      content: '六点二十',
      color: 'yellow',
      folderId: null,
      createdAt: ms,
      updatedAt: ms,
    },
  ],
  transactions: [
    { id: 'txn_1_1', type: 'expense', category: '交通', amount: 36, date: '2026-03-02', note: '看日出', timestamp: ms },
  ],
};

let app: App;
let page: Page;

async function start(): Promise<void> {
  app = await startApp({ now: NOW, data: DATA });
  page = app.page;
  await page.emulateMedia({ reducedMotion: 'reduce' });
}

afterEach(async () => {
  expect(app.errors).toEqual([]);
});

const isOpen = (id: string) => page.locator(`#${id}.show`).isVisible();
const hits = () => page.locator('.search-hit');
/** Enter comes right behind the words: after a pause it would open the first hit. */
async function search(words: string): Promise<void> {
  // Ctrl+K works from wherever the page is, and the box has to be open before the first letter.
  // Spreading the words gives one key for each character: 日出 becomes 日, 出, Enter.
  await page.keyboard.press('Control+k');
  await page.waitForSelector('#search-modal.show');
  await app.quickly(...words, 'Enter');
}

test('a click leads to the record itself, from any page and out of any dialog', async () => {
  await start();
  // The tag on the hit, the address it leads to, the dialog it opens, and a text that proves the
  // right record is in it.
  const found: [row: string, address: string, opened: string, text: string][] = [
    ['日记', '#memo/diary', '#diary-preview-modal.show', '冷得发抖'],
    ['便利贴', '#stickynotes', '.modal.show', '六点二十'],
    ['账单', '#finance/monthly', '.modal.show', '36'],
  ];
  for (const [kind, address, opened, text] of found) {
    // Each round begins on the bin's page, so the address checked afterwards must come from the
    // hit.
    await page.click('#navbar-trash-btn');
    await search('日出');
    await hits()
      .filter({ has: page.locator('.tag', { hasText: kind }) })
      .click();
    await expect.poll(() => page.evaluate(() => location.hash)).toBe(address);
    const dialog = page.locator(opened);
    await dialog.waitFor();
    // textContent leaves out what stands in form fields, so their values are joined to it.
    const texts = await dialog.evaluate((element) =>
      [
        element.textContent,
        ...[...element.querySelectorAll('input, textarea')].map((field) => (field as HTMLInputElement).value),
      ].join(),
    );
    expect(texts).toContain(text);
    expect(await isOpen('search-modal')).toBe(false);
    await page.keyboard.press('Escape');
    // Two of the rounds look for any open dialog. One left over from the round before would be
    // taken for the new one.
    await dialog.waitFor({ state: 'hidden' });
  }
  await search('日出');
  await hits().filter({ hasText: '洗出来' }).click();
  await expect.poll(() => page.evaluate(() => location.hash)).toBe('#memo/task');
  // Whoever has no pointer goes on from there.
  await expect.poll(() => page.locator('.task-item:focus').textContent()).toContain('洗出来');
  await search('快捷键');
  await hits().first().click();
  await page.waitForSelector('#help-modal.show');
});

test('what comes a moment after the start is found, however early the search', async () => {
  await start();
  await search('快捷键');
  await hits().first().click();
  await page.waitForSelector('#help-modal.show');
});

test('a hit opens over no half-written form unless its text may go', async () => {
  await start();
  await app.go('finance');
  await page.click('.transaction-item');
  await page.locator('#edit-txn-note').pressSequentially('写到一半');
  // The refusal comes first: it leaves the form open with its text, so the second round meets the
  // same question. After the consent the form is gone and the diary stands there.
  for (const answer of ['#confirm-cancel', '#confirm-ok']) {
    await search('冷得发抖');
    await hits().first().click();
    await page.waitForSelector('#confirm-modal:has-text("放弃刚才输入的内容？")');
    expect(await isOpen('diary-preview-modal')).toBe(false);
    await page.click(answer);
    await expect.poll(() => isOpen('diary-preview-modal')).toBe(answer === '#confirm-ok');
    expect(await isOpen('txn-edit-modal')).toBe(answer === '#confirm-cancel');
  }
});

test('what was searched stands under the empty box; chips and dates narrow', async () => {
  await start();
  // The word is searched after its first character and again when it is whole. The history further
  // down must have 日出 alone, not the beginning 日.
  await search('日');
  await app.quickly('出', 'Enter');
  expect(await page.locator('#search-summary').innerText()).toBe('找到 4 条结果');
  // One of the 4 hits is a task. It isn't completed, so the filter for completed ones leaves none,
  // and clearing the filter brings back 1, not 4: the chip still holds.
  await page.click('[data-kind=task]');
  expect(await hits().count()).toBe(1);
  await page.selectOption('#search-task-status', 'completed');
  await page.click('#search-apply-filter');
  expect(await hits().count()).toBe(0);
  expect(await page.locator('#search-summary').innerText()).toBe('没有找到相关内容');
  await page.click('#search-clear-filter');
  expect(await hits().count()).toBe(1);
  // Right behind the last one it would be the second of two quick presses.
  await page.waitForTimeout(500);
  await page.press('#search-modal-input', 'Enter');
  await page.waitForSelector('.task-item:has-text("洗出来")');
  expect(await isOpen('search-modal')).toBe(false);

  await page.keyboard.press('Control+k');
  const history = page.locator('#search-history-list > .chip');
  expect(await history.allInnerTexts()).toEqual(['日出']);
  // A word from the history is searched without the chip chosen before, so there are 4 hits again.
  await history.click();
  expect(await hits().count()).toBe(4);
  await hits().first().hover();
  expect(await page.locator('#search-preview').innerText()).toContain('冷得发抖');
  await page.keyboard.press('Control+k');
  await page.click('#search-clear-history');
  await expect.poll(() => page.locator('#search-history-list').innerText()).toBe('暂无搜索历史');
});

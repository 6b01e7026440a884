/*
 * Puts each page into a state that would hide a new entry, adds one, and waits for it to show all
 * the same; a search hit must get past a filter in the same way. A second test deletes an exercise
 * and undoes that, with an older deletion already in the recycle bin. Both run at a fixed noon in
 * March, which decides what month the finance page opens on.
 */
import { expect, test } from 'vitest';
import { addedTask } from '../../src/life/memo/shared/tasks';
import { type App, startApp } from '../harness/app';

let app: App;

const NOON = new Date(2026, 2, 11, 12);

test('what was just added shows, whatever filter, month or tab would hide it', async () => {
  const goal = { total: 10, unit: '章', completed: 1, createdAt: 1, updatedAt: 1, deadline: null, progressLog: [] };
  const bill = { type: 'expense', category: '交通', amount: 8, date: '2026-03-02', note: '', timestamp: 1 };
  app = await startApp({
    now: NOON,
    data: {
      studyGoals: [{ ...goal, id: 'goal_1', title: '练琴', category: '音乐' }],
      transactions: [{ ...bill, id: 'txn_1' }],
      tasks: [addedTask([], { text: '交房租', period: 'weekly' }, NOON.getTime())],
    } as never,
  });
  const { page } = app;

  await app.go('study');
  // The list is narrowed to music, and the goal added below belongs to reading, so the filter has
  // to give way.
  await page.click('#goal-filter-tags >> text=音乐');
  await page.fill('#goal-title', '读《三体》');
  await page.fill('#goal-total', '300');
  await page.fill('#goal-unit', '页');
  await page.selectOption('#goal-category', '阅读');
  await page.click('#add-goal');
  await page.getByTitle('读《三体》').waitFor();

  await app.go('finance', 'monthly');
  await page.selectOption('#filter-category', '交通');
  await page.fill('#txn-amount', '35');
  await page.fill('#txn-note', '补上二月的午饭');
  // The page stands at March, the month of NOON, and this bill belongs to February. The month
  // shown must follow the bill, and the category filter, set to transport, must not hide it
  // either.
  await page.fill('#txn-date', '2026-02-20');
  await page.click('#add-transaction');
  await page.locator('#transaction-list', { hasText: '补上二月的午饭' }).waitFor();
  expect(await page.locator('#month-nav-label').innerText()).toBe('2026年2月');

  await app.go('memo', 'task/itinerary');
  await page.fill('#task-text', '想想周末去哪儿');
  await page.click('#task-add-btn');
  await page.locator('#task-list', { hasText: '想想周末去哪儿' }).waitFor();
  // A new task is open, so a list of completed ones would leave it out.
  await page.click('#task-filters >> text=已完成');
  await page.fill('#task-text', '买菜');
  await page.click('#task-add-btn');
  await page.locator('#task-list', { hasText: '买菜' }).waitFor();

  await app.go('memo', 'media');
  // The grid shows books only, while the new entry is switched to film in its dialog.
  await page.click('#media-type-chips >> text=书');
  await page.click('#media-add-btn');
  await page.click('#media-type-seg >> text=影');
  await page.fill('#media-title', '千与千寻');
  await page.click('#media-save-btn');
  await page.locator('#media-grid', { hasText: '千与千寻' }).waitFor();

  await app.go('memo', 'diary');
  await page.fill('#diary-search', '旅行');
  // Waiting for the empty result makes sure that the search is in force before the diary is
  // written; otherwise the new card could show merely because nothing was filtered yet.
  await page.getByText('没有找到匹配的日记').waitFor();
  await page.click('#diary-new-btn');
  await page.keyboard.type('今天很平静');
  await page.keyboard.press('Control+Enter');
  await page.locator('.diary-card', { hasText: '今天很平静' }).waitFor();

  await app.go('stickynotes');
  await page.click('.sticky-entry >> text=已归档');
  await page.fill('#sticky-quick-title', '给阳台装灯');
  await page.press('#sticky-quick-title', 'Enter');
  await page.locator('#sticky-board', { hasText: '给阳台装灯' }).waitFor();

  await app.go('knowledge');
  await page.click('#knowledge-segments >> text=待补');
  await page.fill('#knowledge-search', '旅行');
  await page.click('#knowledge-add-btn');
  await page.click('text=手动新建');
  await page.fill('#knowledge-title', '复利');
  await page.click('#knowledge-save');
  await page.locator('.knowledge-card', { hasText: '复利' }).waitFor();
  await page.waitForSelector('#knowledge-view-modal.show');
  // Escape is pressed only when the card's view is open and the editor is gone, so that it meets
  // the view and leaves nothing over the next page.
  await page.waitForSelector('#knowledge-modal', { state: 'hidden' });
  await page.keyboard.press('Escape');

  await app.go('memo', 'task');
  // Nothing is added here: the weekly task from the start is open, so this filter hides it until
  // the search hit leads to it.
  await page.click('#task-filters >> text=已完成');
  await page.keyboard.press('Control+k');
  await page.keyboard.type('交房租');
  await page.locator('#search-modal .search-hit').first().click();
  await page.locator('#task-list', { hasText: '交房租' }).waitFor();
  expect(app.errors).toEqual([]);
});

test('Ctrl+Z brings back what "×" has just taken, not what was deleted days ago', async () => {
  // Deleted 1e8 milliseconds before NOON, which is nearly 28 hours. An undo that simply took the
  // newest entry of the bin would pick this one if the exercise weren't there.
  const trash = [
    { id: 'trash_1', type: 'task', label: '旧任务', deletedAt: NOON.getTime() - 1e8, item: { id: 'task_1' } },
  ];
  const days = [[{ id: 'tp-1-1000', text: '卧推' }], [], [], [], [], [], []];
  app = await startApp({ now: NOON, data: { trash, weeklyTrainingPlan: { days } } as never });
  const { page } = app;
  await app.go('exercise');
  await page.click('[aria-label="删除「卧推」"]');
  // The undo must come after the deletion has been carried out, or there would be nothing to bring
  // back.
  await page.getByText('卧推', { exact: true }).waitFor({ state: 'detached' });
  await page.keyboard.press('Control+z');
  await app.told('已恢复训练计划');
  expect(app.stored('weeklyTrainingPlan')).toEqual({ days });
  // The array has to match in length as well: the old task stays in the bin, and no entry for the
  // exercise is left beside it.
  await expect.poll(() => app.stored('trash')).toMatchObject([{ id: 'trash_1' }]);
  expect(app.errors).toEqual([]);
});

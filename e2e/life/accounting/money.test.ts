/*
 * Drives the finance, body data and study pages of the whole application the way a user does, with
 * typed numbers and dates, Enter, double clicks and undo. Each test starts its own app with its
 * own data and puts it into the shared variable, from which it is removed afterwards. Within a
 * test the steps build on each other: later numbers are the outcome of earlier entries. Where the
 * day matters, the clock is given at the start and moved by hand.
 */
import { afterEach, expect, test } from 'vitest';
import type { TransactionRecord } from '../../../src/shell/store/shared/records';
import { type App, startApp } from '../../harness/app';

let app: App;
// Runs after a failed expectation too, so that no application is left over for the next test.
afterEach(() => app.remove());

function meal(index: number, date: string): TransactionRecord {
  // Only the index tells the bills apart, in the timestamp as well as in the id made from it.
  const timestamp = 1_770_000_000_000 + index;
  return { id: `txn_${timestamp}_1`, type: 'expense', category: '餐饮', amount: 10, date, note: '', timestamp };
}

test('a month of spending can be booked, read, changed and deleted with the keyboard', async () => {
  const transactions = [
    ...Array.from({ length: 22 }, (_, index) => meal(index, '2026-03-10')),
    { ...meal(22, '2026-03-01'), category: '<img src=x>', note: '"><b>' },
    meal(23, '2026-02-10'),
  ];
  app = await startApp({
    fakeTimers: true,
    now: new Date('2026-03-11T23:50:00'),
    data: { transactions, budgets: { '2026-03': 250 } },
  });
  const { page } = app;
  const text = (selector: string) => page.locator(selector).innerText();
  await page.evaluate(() => window.Router?.navigateTo('finance'));
  expect(await text('#total-expense')).toBe('¥230.00');
  // The bill of February is not counted here: 24 are stored, 23 belong to the month shown.
  expect(await text('#txn-pager-text')).toBe('1 / 2 · 共 23 条');
  expect(await text('#expense-change')).toBe('+2200.0%');
  expect(await page.locator('#budget-modal-fill').getAttribute('class')).toContain('warning');
  await page.click('#txn-pager-next');
  expect(await text('.transaction-item')).toContain('<img src=x>');
  expect(await text('#txn-pager-text')).toBe('2 / 2 · 共 23 条');
  await page.click('.transaction-item'); // Its category is offered no more.
  await page.click('#edit-type-income');
  await page.click('#edit-type-expense');
  expect(await page.inputValue('#edit-txn-category')).toBe('<img src=x>');
  await page.fill('#edit-txn-note', '火锅');
  await page.keyboard.press('Enter');
  await page.getByText('账单已更新').waitFor();
  expect(await text('.transaction-item')).toContain('火锅');
  // Saving an edit must not throw the reader back to the first page.
  expect(await text('#txn-pager-text')).toBe('2 / 2 · 共 23 条');

  // The phone adds one, and takes it back.
  const sync = (bills: TransactionRecord[]) =>
    page.evaluate((synced) => void window.Store?.save('transactions', synced), bills);
  const bills = await page.evaluate(() => window.Store?.load('transactions') ?? []);
  await sync([...bills, meal(99, '2026-03-11')]);
  expect(await text('#txn-pager-text')).toBe('2 / 2 · 共 24 条');
  await sync(bills);

  await page.clock.setSystemTime(new Date('2026-03-12T00:05:00'));
  await page.focus('#txn-amount');
  // Chinese numerals, a unit and a digit in one amount: it is understood as 12.50.
  await page.keyboard.type('十二块5');
  await page.keyboard.press('Tab');
  await page.keyboard.type('夜宵');
  await page.keyboard.press('Enter');
  await page.getByText('记账成功').waitFor();
  expect(await text('.transaction-item >> nth=0')).toMatch(/今天\s+餐饮\s+夜宵\s+-¥12.50/);
  // A new bill is the latest, so the list goes back to the first page, where it can be seen. The
  // 24 are the 23 of before and this one.
  expect(await text('#txn-pager-text')).toBe('1 / 2 · 共 24 条');
  expect(await page.evaluate(() => document.activeElement?.id)).toBe('txn-amount');

  // What is missing is asked for where it belongs.
  await page.click('#add-transaction');
  expect(await page.evaluate(() => document.activeElement?.id)).toBe('txn-amount');

  await page.focus('.transaction-item');
  await page.keyboard.press('Enter');
  await page.keyboard.type('30');
  await page.click('#edit-type-income');
  await page.selectOption('#edit-txn-category', '奖金');
  await page.click('#edit-txn-save');
  await expect.poll(() => text('#total-balance')).toBe('-¥200.00');

  await page.selectOption('#filter-category', '奖金');
  // A new category makes the lists of categories change while one of them is in use as a filter.
  // The choice must outlast that.
  await page.evaluate(() => window.addCustomCategory?.('income', '稿费'));
  expect(await page.inputValue('#filter-category')).toBe('奖金');
  expect(await page.locator('.transaction-item').count()).toBe(1);
  await page.click('.transaction-item');
  await page.click('#edit-txn-delete');
  await page.click('#confirm-ok');
  await page.getByText('账单已删除').waitFor();
  // The filter still stands after the deletion, so the empty list speaks of no match rather than
  // of no bills.
  expect(await text('#transaction-list')).toBe('没有找到匹配的账单');
  expect(await page.evaluate(() => window.Store?.load('trash'))).toMatchObject([{ label: '2026-03-12 奖金 +¥30.00' }]);

  // The keyboard isn't in a field behind the list, where the key would mean what is typed there.
  await page.keyboard.press('Control+z');
  await page.getByText('已恢复账单').waitFor();

  await page.click('#filter-clear');
  await page.click('#txn-types [data-type=income]');
  await page.selectOption('#txn-category', '稿费');
  await page.evaluate(() => window.removeCustomCategory?.('income', '稿费'));
  // The chosen category is gone, so the field must fall back to one that exists.
  expect(await page.inputValue('#txn-category')).toBe('工资');

  await page.clock.setSystemTime(new Date('2026-04-01T08:00:00'));
  // Setting the clock alone doesn't move the page; the focus event makes it look at the date
  // again.
  await page.evaluate(() => window.dispatchEvent(new Event('focus')));
  expect(await text('#month-nav-label')).toBe('2026年4月');
  expect(await page.inputValue('#budget-input')).toBe('');
  await page.fill('#budget-input', '300');
  await page.click('#budget-save-btn');
  await page.getByText('预算已保存').waitFor();
  // Zero is no budget of nothing but removes the entry, and the month is then free for the 400
  // below.
  await page.fill('#budget-input', '0');
  await page.click('#budget-save-btn');
  await page.getByText('预算已清除').waitFor();
  await page.fill('#budget-input', '四百');
  await page.clock.setSystemTime(new Date('2026-05-01T00:00:10'));
  await page.click('#budget-save-btn');
  const budgets = { '2026-03': 250, '2026-04': 400 };
  await expect.poll(() => page.evaluate(() => window.Store?.load('budgets'))).toEqual(budgets);

  // What comes back is seen where it stood.
  await page.evaluate(() => window.dispatchEvent(new Event('focus')));
  // From May, two steps back lead to March.
  await page.click('#month-prev-btn');
  await page.click('#month-prev-btn');
  await page.click('.transaction-item');
  await page.click('#edit-txn-delete');
  await page.click('#confirm-ok');
  await expect.poll(() => text('#txn-pager-text')).toBe('1 / 2 · 共 23 条');
  await page.waitForSelector('.modal.show', { state: 'detached' });
  await page.keyboard.press('Control+z');
  await expect.poll(() => text('#txn-pager-text')).toContain('共 24 条');
  // Undo must leave the page at the month of the bill instead of jumping to the current one.
  expect(await text('#month-nav-label')).toBe('2026年3月');
  await page.click('[data-view=yearly]');
  await page.locator('#year-nav-label >> text=2026 年').waitFor();
  expect(await text('#total-expense')).toBe('¥240.00');
  await page.click('#year-prev-btn');
  expect(await text('#transaction-list')).toBe('暂无账单记录');
  // Whichever year is shown.
  await page.fill('#filter-date-end', '2026-02-28');
  await page.press('#filter-date-end', 'Tab');
  await expect.poll(() => text('#transaction-list')).toContain('2月10日');
  await page.click('#filter-clear');

  // Drawing for a hidden page must not give the canvas a size: it would stay collapsed.
  const chartWidth = () => page.locator('#trend-chart').getAttribute('width');
  const width = await chartWidth();
  await page.evaluate(async () => {
    window.Router?.navigateTo('settings');
    // Gives the page a turn to be hidden before the drawing is asked for; the frame awaited
    // afterwards gives that drawing time to happen.
    await new Promise((done) => setTimeout(done));
    window.renderAccountingView?.('today');
    await new Promise((done) => requestAnimationFrame(done));
  });
  expect([await chartWidth(), Number(width) > 300]).toEqual([width, true]);
  expect(app.errors).toEqual([]);
});

test('body data are entered, charted, changed and planned for', async () => {
  // The height is there from the start, since the BMI further down needs it.
  const weights = { heightCm: 175, records: [] };
  app = await startApp({ fakeTimers: true, now: new Date('2026-08-13T22:00:00'), data: { bodyStats: weights } });
  const { page } = app;
  const text = (selector: string) => page.locator(selector).innerText();
  await page.evaluate(() => window.Router?.navigateTo('exercise'));
  await page.fill('#bs-weight', '71.25');
  await page.keyboard.press('Enter');
  await page.getByText('已保存').waitFor();
  // 71.25 is rounded for display only. The goal below still reckons with 71.25.
  expect(await text('.bs-stat >> nth=0')).toMatch(/体重\s+71.3\s*kg\s+首条记录/);

  // The next day, after a visit elsewhere, the date has moved on.
  await page.clock.setSystemTime(new Date('2026-08-14T08:00:00'));
  await page.evaluate(() => window.Router?.navigateTo('settings'));
  await page.locator('#settings-module').waitFor();
  await page.evaluate(() => window.Router?.navigateTo('exercise'));
  await page.fill('#bs-weight', '70');
  // A lone point is no number. The save is refused as a whole, but the weight must stay in its
  // field, as it isn't typed again before the next try.
  await page.fill('#bs-body-fat', '.');
  await page.click('#bs-save-btn');
  await page.getByText('没看懂，写成 22.5 这样就好').waitFor();
  await page.fill('#bs-body-fat', '');
  await page.click('#bs-save-btn');
  await page.locator('.bs-row >> nth=1').waitFor();
  // It comes in with a movement.
  await expect.poll(() => text('.bs-row >> nth=0')).toMatch(/8月14日 周五\s+体重 70kg · BMI 22.9/);
  expect(await text('.bs-stat >> nth=0')).toContain('▼ 1.3');

  // Near the left edge the pointer meets the older of the two points.
  await page.hover('#bs-trend-chart', { position: { x: 60, y: 100 } });
  expect(await text('#bs-chart-tooltip.show')).toMatch(/8月13日\s+体重\s+71.3 kg/);

  // The first row is the latest, that of the 14th. Its new date is taken by the other record,
  // which must not be overwritten.
  await page.click('.bs-row >> text=编辑');
  await page.fill('#bs-edit-date', '2026-08-13');
  await page.click('#bs-edit-save');
  await page.getByText('该日期已有记录，请先删除那条再修改日期').waitFor();
  // The dialog is still open on the record of the 14th after the refusal, so that one is deleted
  // and the 71.25 of the 13th remains.
  await page.click('#bs-edit-delete');
  await page.click('#confirm-ok');
  await page.getByText('已删除').waitFor();
  expect(await page.locator('.bs-row').count()).toBe(1);

  await page.fill('#bs-weight', '72');
  await page.focus('#bs-date');
  // 30 February looks like a date but doesn't exist; it must be refused, not carried over into
  // March.
  await page.keyboard.type('2月30日');
  await page.keyboard.press('Enter');
  await page.getByText('没看懂是哪一天').waitFor();
  await page.fill('#bs-date', '2026/8/10');
  await page.keyboard.press('Enter');
  await page.locator('.bs-row', { hasText: '8月10日' }).waitFor();
  // After a record for an earlier day the field returns to today, so that the next entry isn't
  // booked in the past.
  expect(await page.inputValue('#bs-date')).toBe('2026-08-14');

  await page.fill('#bs-goal-start-weight', '80');
  await page.fill('#bs-goal-target-weight', '70');
  await page.click('#bs-goals-save-btn');
  // The current weight is that of the latest date, 71.25, not the 72 entered last for the 10th. Of
  // the 10 kg from 80 to 70, 8.75 are done, which is 87.5% and rounds to 88%.
  expect(await text('#bs-goal-summary')).toMatch(/88%\s+距目标还差 1.3 kg（71.25 → 70 kg）/);
  await page.fill('#bs-goal-start-weight', '');
  await page.fill('#bs-goal-target-weight', '');
  await page.click('#bs-goals-save-btn');
  await page.getByText('目标已清除').waitFor();
  expect(await text('#bs-goal-summary')).not.toContain('目标');
  // Empty fields clear a goal that exists. Now there is none, so the same click asks for a value
  // instead.
  await page.click('#bs-goals-save-btn');
  await page.getByText('请至少填写一个目标值').waitFor();

  const friday = page.locator('.bs-day.today');
  await friday.locator('input').fill('深蹲 <b>5组</b>');
  await page.keyboard.press('Enter');
  expect(await friday.innerText()).toMatch(/周五\s*今天\s+深蹲 <b>5组<\/b>/);
  // The focus stays in the field of that day, so several exercises can be typed one after another.
  expect(await friday.locator('input').evaluate((input) => input === document.activeElement)).toBe(true);
  await page.keyboard.type('卧推');
  await page.keyboard.press('Enter');
  // After the first click the next entry moves up under the pointer. The second click must not
  // delete that one too.
  await friday.locator('[title=删除这条] >> nth=0').dblclick();
  expect(await friday.locator('li').allInnerTexts()).toEqual([expect.stringContaining('卧推')]);
  expect(app.errors).toEqual([]);
});

test('a goal is added, moved by its daily share, celebrated and deleted', async () => {
  app = await startApp({ fakeTimers: true, now: new Date('2026-03-11T10:00:00') });
  const { page } = app;
  await page.evaluate(() => window.Router?.navigateTo('study'));
  await page.fill('#goal-title', '<i>三体</i>');
  await page.fill('#goal-total', '十二章');
  await page.fill('#goal-deadline', '2026-03-14');
  await page.fill('#goal-unit', '章');
  // The second click meets a form already emptied. It must neither add a second goal nor complain
  // about missing fields.
  await page.dblclick('#add-goal');
  expect(await page.locator('text=请填写完整的目标信息').count()).toBe(0);
  const card = page.locator('.goal-card');
  expect(await card.innerText()).toMatch(
    /编程\s+<i>三体<\/i>\s+3天后截止\s+今日建议 3 章\s+0%\s+0\/12 章\s+▸ 暂无进度记录/,
  );

  // Only one of the two clicks may count: 3 of 12 is 25%, with a single entry in the history.
  await page.dblclick('.goal-quota');
  await page.locator('.goal-percent', { hasText: '25%' }).waitFor();
  expect(await card.innerText()).toMatch(/3\/12 章\s+▼ 进度历史 \(1\)\s+🔥 连续 1 天/);
  await page.click('.goal-history-toggle');
  expect(await page.locator('.goal-history').innerText()).toBe('今天+3 章');

  await page.click('[title=填写进度]');
  // The number typed is the new progress, not an addition: 3 becomes 2 and not 5.
  await page.keyboard.type('2');
  await page.keyboard.press('Enter');
  await page.getByText('2/12 章').waitFor();
  await page.click('[title=编辑]');
  // With 2 of 3 done, a single further step completes the goal and brings up the celebration.
  await page.fill('#goal-edit-total', '3');
  await page.keyboard.press('Enter');
  await page.getByText('目标已更新').waitFor();
  await page.click('[title="加 1"]');
  await page.locator('#goal-celebrate-modal.show').waitFor();
  expect(await page.locator('#celebrate-goal-name').innerText()).toBe('<i>三体</i>');
  await page.click('#celebrate-close');
  expect(await page.locator('#goal-completion-rate').innerText()).toBe('100%');

  await page.click('[title=编辑]');
  await page.click('#goal-edit-delete');
  await page.click('#confirm-ok');
  await page.getByText('暂无学习目标，添加第一个吧！').waitFor();
  expect(app.errors).toEqual([]);
});

test('a goal stays under the pointer while its progress passes that of another', async () => {
  const goal = { total: 10, unit: '章', category: '阅读', createdAt: 1, updatedAt: 1, deadline: null, progressLog: [] };
  // The index serves as progress: 甲 starts with 0 and 乙 with 1, so 甲 is first in ascending order.
  const studyGoals = ['甲', '乙'].map((title, completed) => ({ ...goal, id: title, title, completed }));
  app = await startApp({ data: { studyGoals } as never });
  const { page } = app;
  await page.evaluate(() => window.Router?.navigateTo('study'));
  await page.selectOption('#goal-sort-select', 'completed-asc');
  // The second click makes 甲 pass 乙. If the list were sorted at once, the third would hit 乙 and
  // both would end at 2.
  for (const _ of ['once', 'twice', 'and again']) await page.click('[title="加 1"] >> nth=0');
  expect(await page.locator('.goal-amount').allInnerTexts()).toEqual(['3/10 章', '1/10 章']);
  await page.selectOption('#goal-sort-select', 'completed-desc');
  // Choosing an order sorts anew, and now 乙 with 1 comes before 甲 with 3.
  await page.selectOption('#goal-sort-select', 'completed-asc');
  expect(await page.locator('.goal-amount').allInnerTexts()).toEqual(['1/10 章', '3/10 章']);
});

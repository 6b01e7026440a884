/*
 * Takes the finance page of the whole application through booking, editing, filtering, deleting,
 * undoing and budgeting in one long run. All steps share one app and one list of bills, so a count
 * or sum follows from the steps before it, and a step can't be moved alone. The clock is set by
 * hand, from the late evening of 11 March to 1 May 2026. Where the page is to move on to the new
 * month, a focus event is sent after the clock is set.
 */
import { expect, test } from 'vitest';
import type { TransactionRecord } from '../../../src/shell/store/shared/records';
import { startApp } from '../../harness/app';

/**
 * The index keeps ids and timestamps apart, even for bills of the same day.
 */
function meal(index: number, date: string): TransactionRecord {
  const timestamp = 1_770_000_000_000 + index;
  return { id: `txn_${timestamp}_1`, type: 'expense', category: '餐饮', amount: 10, date, note: '', timestamp };
}

test('a month of spending can be booked, read, changed and deleted with the keyboard', async () => {
  // March has 23 bills of 10, together 230, and February one of 10: (230 − 10) / 10 gives the
  // +2200%. Of the budget of 250, 92% is used, enough for the warning.
  const transactions = [
    ...Array.from({ length: 22 }, (_, index) => meal(index, '2026-03-10')),
    { ...meal(22, '2026-03-01'), category: '<img src=x>', note: '"><b>' },
    meal(23, '2026-02-10'),
  ];
  const app = await startApp({
    fakeTimers: true,
    now: new Date('2026-03-11T23:50:00'),
    data: { transactions, budgets: { '2026-03': 250 } },
  });
  const { page } = app;
  // Reads once and doesn't wait for a certain text. Where a value arrives later, the test polls
  // instead.
  const text = (selector: string) => page.locator(selector).innerText();
  await app.go('finance');
  expect(await text('#total-expense')).toBe('¥230.00');
  expect(await text('#txn-pager-text')).toBe('1 / 2 · 共 23 条');
  expect(await text('#expense-change')).toBe('+2200.0%');
  expect(await page.locator('#budget-modal-fill').getAttribute('class')).toContain('warning');
  await page.click('#txn-pager-next');
  // A locator refuses to read from several matches, so the second page must hold just this one
  // bill, after 22 on the first. Its category has to appear as text, not as an element.
  expect(await text('.transaction-item')).toContain('<img src=x>');
  expect(await text('#txn-pager-text')).toBe('2 / 2 · 共 23 条');
  await page.click('.transaction-item'); // Its category is offered no more.
  // Going to the other type and back fills the categories anew, and the bill's own must survive
  // that.
  await page.click('#edit-type-income');
  await page.click('#edit-type-expense');
  expect(await page.inputValue('#edit-txn-category')).toBe('<img src=x>');
  await page.fill('#edit-txn-note', '火锅');
  await page.keyboard.press('Enter');
  await app.told('账单已更新');
  expect(await text('.transaction-item')).toContain('火锅');
  expect(await text('#txn-pager-text')).toBe('2 / 2 · 共 23 条');

  // The phone adds one, and takes it back.
  const sync = (bills: TransactionRecord[]) =>
    page.evaluate((synced) => void window.Store?.save('transactions', synced), bills);
  const bills = await page.evaluate(() => window.Store?.load('transactions') ?? []);
  // Written straight to the store, past the form: the list has to follow, yet stay on the page
  // being read.
  await sync([...bills, meal(99, '2026-03-11')]);
  expect(await text('#txn-pager-text')).toBe('2 / 2 · 共 24 条');
  await sync(bills);

  // The app was opened on the 11th. The bill must still be booked on the 12th, as its label in the
  // recycle bin confirms further down.
  await page.clock.setSystemTime(new Date('2026-03-12T00:05:00'));
  await page.focus('#txn-amount');
  await page.keyboard.type('十二块5');
  await page.keyboard.press('Tab');
  await page.keyboard.type('夜宵');
  await page.keyboard.press('Enter');
  await app.told('记账成功');
  expect(await text('.transaction-item >> nth=0')).toMatch(/今天\s+餐饮\s+夜宵\s+-¥12.50/);
  expect(await text('#txn-pager-text')).toBe('1 / 2 · 共 24 条');
  expect(await page.evaluate(() => document.activeElement?.id)).toBe('txn-amount');

  // What is missing is asked for where it belongs.
  await page.click('#add-transaction');
  expect(await page.evaluate(() => document.activeElement?.id)).toBe('txn-amount');

  await page.focus('.transaction-item');
  await page.keyboard.press('Enter');
  // Nothing is clicked or emptied first: the dialog must open with the amount ready to be
  // replaced. As income, the bill makes the balance 30 − 230 = −200.
  await page.keyboard.type('30');
  await page.click('#edit-type-income');
  await page.selectOption('#edit-txn-category', '奖金');
  await page.click('#edit-txn-save');
  await expect.poll(() => text('#total-balance')).toBe('-¥200.00');

  await page.selectOption('#filter-category', '奖金');
  await page.evaluate(() => window.addCustomCategory?.('income', '稿费'));
  expect(await page.inputValue('#filter-category')).toBe('奖金');
  expect(await page.locator('.transaction-item').count()).toBe(1);
  await page.click('.transaction-item');
  await page.click('#edit-txn-delete');
  await page.click('#confirm-ok');
  await app.told('账单已删除');
  expect(await text('#transaction-list')).toBe('没有找到匹配的账单');
  // The arrays must be equally long, so the bill that the phone took back has left nothing in the
  // recycle bin.
  expect(await page.evaluate(() => window.Store?.load('trash'))).toMatchObject([{ label: '2026-03-12 奖金 +¥30.00' }]);

  await page.waitForSelector('.modal.show', { state: 'detached' });
  // The keyboard isn't in a field behind the list, where the key would mean what is typed there.
  await page.keyboard.press('Control+z');
  await app.told('已恢复账单');

  await page.click('#filter-clear');
  await page.click('#txn-types [data-type=income]');
  await page.selectOption('#txn-category', '稿费');
  await page.evaluate(() => window.removeCustomCategory?.('income', '稿费'));
  expect(await page.inputValue('#txn-category')).toBe('工资');

  await page.clock.setSystemTime(new Date('2026-04-01T08:00:00'));
  await page.evaluate(() => window.dispatchEvent(new Event('focus')));
  expect(await text('#month-nav-label')).toBe('2026年4月');
  expect(await page.inputValue('#budget-input')).toBe('');
  await page.fill('#budget-input', '300');
  await page.click('#budget-save-btn');
  await app.told('预算已保存');
  await page.fill('#budget-input', '0');
  await page.click('#budget-save-btn');
  await app.told('预算已清除');
  await page.fill('#budget-input', '四百');
  // May has begun, but without a focus event the page still shows April. The 400 must go to the
  // month that is shown, not to that of the clock.
  await page.clock.setSystemTime(new Date('2026-05-01T00:00:10'));
  await page.click('#budget-save-btn');
  const budgets = { '2026-03': 250, '2026-04': 400 };
  await expect.poll(() => page.evaluate(() => window.Store?.load('budgets'))).toEqual(budgets);

  // What comes back is seen where it stood.
  await page.evaluate(() => window.dispatchEvent(new Event('focus')));
  await page.click('#month-prev-btn');
  await page.click('#month-prev-btn');
  await page.click('.transaction-item');
  await page.click('#edit-txn-delete');
  await page.click('#confirm-ok');
  await expect.poll(() => text('#txn-pager-text')).toBe('1 / 2 · 共 23 条');
  await page.waitForSelector('.modal.show', { state: 'detached' });
  await page.keyboard.press('Control+z');
  await app.told('已恢复账单');
  expect(await text('#txn-pager-text')).toContain('共 24 条');
  expect(await text('#month-nav-label')).toBe('2026年3月');
  await page.click('[data-view=yearly]');
  await page.locator('#year-nav-label >> text=2026 年').waitFor();
  // The 230 of March and the 10 of February; the income of 30 isn't spending.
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
  // A canvas that was never given a size is 300 wide, so more than that proves that the chart had
  // been drawn.
  const width = await chartWidth();
  await page.evaluate(async () => {
    window.Router?.navigateTo('settings');
    await new Promise((done) => setTimeout(done));
    window.renderAccountingView?.('today');
    await new Promise((done) => requestAnimationFrame(done));
  });
  expect([await chartWidth(), Number(width) > 300]).toEqual([width, true]);
  expect(app.errors).toEqual([]);
});

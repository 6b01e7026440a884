/*
 * Books, reads, edits and deletes transactions on the finance page and compares the totals shown
 * with sums that follow from the seeded records. The steps share one app and one ledger, so a
 * changed amount or a moved step alters the numbers expected further down. The last part checks
 * that the trend chart keeps its width when it is drawn while another page is open.
 */
import { afterEach, expect, test } from 'vitest';
import type { TransactionRecord } from '../src/shell/store/shared/records';
import { type App, startApp } from './harness/app';

let app: App;
// Runs after a failed test too, so no app is left behind.
afterEach(() => app.remove());

function meal(index: number, date: string): TransactionRecord {
  // The index keeps ids and timestamps distinct, also for meals of the same day.
  const timestamp = 1_770_000_000_000 + index;
  return { id: `txn_${timestamp}_1`, type: 'expense', category: '餐饮', amount: 10, date, note: '', timestamp };
}

test('a month of spending can be booked, read, changed and deleted with the keyboard', async () => {
  const transactions = [
    ...Array.from({ length: 22 }, (_, index) => meal(index, '2026-03-10')),
    { ...meal(22, '2026-03-01'), category: '<img src=x>', note: '"><b>' },
    meal(23, '2026-02-10'),
  ];
  // March holds 23 records of 10, so 230 of the budget of 250 is spent, which is 92% and enough
  // for the warning. February has 10, and (230 - 10) / 10 gives +2200%.
  app = await startApp({ now: new Date('2026-03-11T23:50:00'), data: { transactions, budgets: { '2026-03': 250 } } });
  const { page } = app;
  const text = (selector: string) => page.locator(selector).innerText();
  await page.evaluate(() => window.Router?.navigateTo('finance'));
  expect(await text('#total-expense')).toBe('¥230.00');
  expect(await text('#txn-pager-text')).toBe('1 / 2 · 共 23 条');
  expect(await text('#expense-change')).toBe('+2200.0%');
  expect(await page.locator('#budget-modal-fill').getAttribute('class')).toContain('warning');
  await page.click('#txn-pager-next');
  expect(await text('.transaction-item')).toContain('<img src=x>');

  // Midnight passes while the page stays open; the new record must carry the 12th, not the day on
  // which the page was loaded.
  await page.clock.setSystemTime(new Date('2026-03-12T00:05:00'));
  await page.focus('#txn-amount');
  // The comma is dropped and the Chinese full stop counts as the decimal point: 12.50.
  await page.keyboard.type('1,2。5');
  await page.keyboard.press('Tab');
  await page.keyboard.type('夜宵');
  await page.keyboard.press('Enter');
  await page.getByText('记账成功').waitFor();
  expect(await text('.transaction-item >> nth=0')).toMatch(/2026-03-12\s+餐饮\s+夜宵\s+-¥12.50/);
  expect(await text('#txn-pager-text')).toBe('1 / 2 · 共 24 条');
  expect(await page.evaluate(() => document.activeElement?.id)).toBe('txn-amount');

  await page.focus('.transaction-item');
  await page.keyboard.press('Enter');
  await page.keyboard.type('30');
  await page.click('#edit-type-income');
  await page.selectOption('#edit-txn-category', '奖金');
  await page.click('#edit-txn-save');
  await page.getByText('账单已更新').waitFor();
  // The 12.50 spent has become 30 earned, so 30 - 230 = -200.
  expect(await text('#total-balance')).toBe('¥-200.00');

  await page.selectOption('#filter-category', '奖金');
  expect(await page.locator('.transaction-item').count()).toBe(1);
  await page.click('.transaction-item');
  await page.click('#edit-txn-delete');
  await page.click('#confirm-ok');
  await page.getByText('账单已删除').waitFor();
  // The filter is still set, hence the text for no match and not the one for an empty ledger.
  expect(await text('#transaction-list')).toBe('没有找到匹配的账单');
  expect(await page.evaluate(() => window.Store?.load('trash'))).toMatchObject([{ label: '2026-03-12 奖金 +¥30.00' }]);

  await page.click('#filter-clear');
  await page.click('[data-view=yearly]');
  await page.getByText('2026 年', { exact: true }).waitFor();
  // The whole year adds February: 230 + 10.
  expect(await text('#total-expense')).toBe('¥240.00');
  await page.click('#year-prev-btn');
  expect(await text('#transaction-list')).toBe('暂无账单记录');

  // Drawing for a hidden page must not give the canvas a size: it would stay collapsed.
  const chartWidth = () => page.locator('#trend-chart').getAttribute('width');
  const width = await chartWidth();
  await page.evaluate(async () => {
    window.Router?.navigateTo('settings');
    await new Promise((done) => setTimeout(done));
    window.renderAccountingView?.('today');
    await new Promise((done) => requestAnimationFrame(done));
  });
  // A canvas is 300 wide by default, and a missing attribute gives Number(null) = 0, so a width
  // above 300 shows that the chart had been drawn at all.
  expect([await chartWidth(), Number(width) > 300]).toEqual([width, true]);
  expect(app.errors).toEqual([]);
});

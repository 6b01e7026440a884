// The bookkeeping page with 10,000 transactions: from the address to the painted page, and from a booking to the next picture.
import { startApp } from '../e2e/harness/app';
import type { TransactionRecord } from '../src/shell/store/shared/records';
import { median, reportLimit } from './harness/report';

const ROUNDS = 9;
const categories = ['餐饮', '交通', '购物', '娱乐', '其他'];
/**
 * One an hour, so 10,000 of them cover about 14 months. Categories take turns: index 7 gives 7 % 5
 * = 2, which is 购物.
 */
const transactions = Array.from({ length: 10_000 }, (_, index): TransactionRecord => {
  const timestamp = Date.now() - index * 3_600_000;
  const date = new Date(timestamp).toLocaleDateString('sv');
  const category = categories[index % categories.length]!;
  return { id: `txn_${timestamp}_1`, type: 'expense', category, amount: 12.5, date, note: '和同事的午饭', timestamp };
});
const app = await startApp({ data: { transactions }, size: { width: 1400, height: 900 } });

/**
 * `book` doesn't navigate but books on whatever page is shown, so `open` has to be measured first:
 * its last round ends on the bookkeeping page.
 */
async function medianOf(act: 'open' | 'book'): Promise<number> {
  const times: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    times.push(
      await app.page.evaluate(async (what) => {
        const painted = (): Promise<void> => new Promise((done) => requestAnimationFrame(() => setTimeout(done)));
        const visit = async (module: 'finance' | 'settings'): Promise<void> => {
          // Registered before the navigation that sets it off. Without a change of address it
          // would never resolve.
          const followed = new Promise((done) => addEventListener('hashchange', done, { once: true }));
          window.Router?.navigateTo(module, module === 'finance' ? 'monthly' : undefined);
          await followed;
          await painted();
        };
        // Goes away first, untimed, so that the opening below does change the address.
        if (what === 'open') await visit('settings');
        // Lets what the visit or the last booking set off run out before the clock starts.
        await new Promise((done) => setTimeout(done, 600));
        const start = performance.now();
        if (what === 'open') await visit('finance');
        else window.addTransaction?.('expense', '餐饮', 10, new Date().toLocaleDateString('sv'));
        // A booking has no `visit` that waits for the picture, so it waits here.
        if (what === 'book') await painted();
        return performance.now() - start;
      }, act),
    );
  }
  return median(times);
}

reportLimit({ name: '一万笔账单：打开记账页', value: await medianOf('open'), unit: 'ms', goal: 100 });
reportLimit({ name: '一万笔账单：记一笔后重画', value: await medianOf('book'), unit: 'ms', goal: 50 });
await app.remove();

/*
 * Checks that the records in the page and on disk stay complete, both when several write at once
 * and when thousands are loaded. The first test leaves the writing to a harness and compares disk
 * and two pages with one expected result; the second compares whole lists before and after a
 * reload.
 */
import { expect, test } from 'vitest';
import { startApp } from '../../harness/app';
import { writeTogether } from '../../harness/many-writers';

test.each([5, 3000])(
  'with %d records, nobody who writes at the same time as others loses a change',
  async (records) => {
    const { isWritten, expected, onDisk, inPages, remove } = await writeTogether({ records, rounds: 50 });
    expect(isWritten).toBe(true);
    expect(onDisk()).toEqual(expected);
    await expect.poll(inPages).toEqual([expected, expected]);
    await remove();
  },
);

test('the page has years of records from its start on, and again when it is loaded anew', async () => {
  const diaries = Array.from({ length: 3000 }, (_, index) => {
    // One hour lies between neighbours, so the ids made from the timestamps are unique and the
    // list runs from newest to oldest.
    const timestamp = Date.UTC(2026, 0, 1) - index * 3_600_000;
    return { id: `diary_${timestamp}_1`, date: '2025-03-07', content: `第 ${index} 篇`, timestamp };
  });
  const transactions = diaries.map(({ timestamp, date }) => {
    return {
      id: `txn_${timestamp}_1`,
      type: 'expense' as const,
      category: '餐饮',
      amount: 1,
      date,
      note: '',
      timestamp,
    };
  });
  // In the evening the companion would add a diary of its own.
  const app = await startApp({ data: { diaries, transactions }, now: new Date('2026-03-05T10:00:00') });
  const inPage = () =>
    app.page.evaluate(() => (['diaries', 'transactions'] as const).map((key) => window.Store!.load(key)));
  // Read once, without polling: the records must be there as soon as the start is over. After the
  // reload below, the page gets time to load them.
  expect(await inPage()).toEqual([diaries, transactions]);
  await app.page.reload();
  await expect.poll(inPage).toEqual([diaries, transactions]);
  await app.quit();
});

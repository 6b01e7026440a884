/*
 * Checks the purse arithmetic with plain objects and a fixed day, so neither the store nor the
 * clock plays a part.
 */
import { expect, test } from 'vitest';
import { coinsOf, earnCoins, spendCoins } from './coins';

const TODAY = '2026-03-02';
const earned = (got: number, date = TODAY) => ({ coins: 10, dailyCoins: { date, got } });

// In the first row 120 - 115 leaves room for 5 of the 8 coins, hence 10 + 5 = 15. Fields that a
// row leaves out aren't compared.
test.each([
  ['the rest of the day counts', earned(115), 8, { gained: 5, coins: 15, dailyCoins: { date: TODAY, got: 120 } }],
  ['a full day gives nothing', earned(120), 8, { gained: 0, coins: 10, dailyCoins: { date: TODAY, got: 120 } }],
  ['a new day starts over', earned(120, '2026-03-01'), 8, { gained: 8, coins: 18 }],
  ['fractions are cut off', earned(0), 8.9, { gained: 8 }],
  ['nothing is taken away', earned(0), -5, { gained: 0, coins: 10 }],
  ['a damaged purse is empty', { coins: 'x', dailyCoins: null }, 8, { gained: 8, coins: 8 }],
])('earning: %s', (_, purse, amount, result) => {
  expect(earnCoins(purse, amount, TODAY)).toMatchObject(result);
});

test('spending never goes below nothing', () => {
  expect(spendCoins({ coins: 100 }, 100)).toEqual({ ok: true, coins: 0 });
  expect(spendCoins({ coins: 99 }, 100)).toEqual({ ok: false, reason: 'insufficient', shortfall: 1 });
  // A cost of zero is refused before the balance is looked at, so this isn't `insufficient`.
  expect(spendCoins({ coins: 99 }, 0)).toMatchObject({ ok: false, reason: 'bad-cost' });
  expect([-5, Number.POSITIVE_INFINITY, null, 7.9].map((coins) => coinsOf({ coins }))).toEqual([0, 0, 0, 7]);
});

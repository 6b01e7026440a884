/*
 * Checks how the gacha record starts, grows with each draw and is read back, with one look drawn
 * throughout.
 */
import { expect, test } from 'vitest';
import { defaultGachaState, dexProgress, migrationFor, readGacha, withDraw } from './record';

const LOOK = { body: 'cat', face: { id: 'bean' }, mouth: 'oh', accessory: 'none', bodyColor: '#FFF5E9' } as const;

test('every draw counts, and each part is lit once', () => {
  // The second draw differs just in `soul`, so it adds that entry and raises the count. The total
  // of 39 covers all six groups, with animals counted under both body and soul, and changes with
  // the pools.
  const once = withDraw(defaultGachaState(), LOOK, false);
  const twice = withDraw(once, LOOK, true);
  expect([once.count, twice.count]).toEqual([1, 2]);
  expect(twice.seen).toEqual({
    body: ['cat'],
    face: ['bean'],
    mouth: ['oh'],
    acc: ['none'],
    color: ['#FFF5E9'],
    soul: ['cat'],
  });
  expect(dexProgress(once)).toEqual({ lit: 5, total: 39 });
});

test('only a missing record brings the gift of the first start', () => {
  expect(migrationFor(null)).toMatchObject({ init: true, bonusCoins: 200 });
  expect([0, '', {}].map(migrationFor)).toEqual([{ init: false }, { init: false }, { init: false }]);
});

test('a damaged record counts from the start, and the stored one is never changed', () => {
  expect([null, 'x', { count: 3 }].map(readGacha)).toEqual(Array(3).fill(defaultGachaState()));
  const stored = withDraw(defaultGachaState(), LOOK, false);
  // The push reaches a clone, nested lists included.
  readGacha(stored).seen.body.push('dog');
  expect(stored.seen.body).toEqual(['cat']);
});

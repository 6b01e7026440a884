/*
 * Passes hand-made pet states and a gacha record to newStamps and compares the returned ids, order
 * included. In the table the gacha record keeps its defaults, so the logs, the remembered days and
 * the balance decide. The last test does the reverse: the state is empty and the gacha record
 * decides.
 */
import { expect, test } from 'vitest';
import { defaultGachaState, dexGroups } from '../../gacha/shared/record';
import { newStamps } from './stamps';

const days = (...dates: number[]) => dates.map((day) => `2024-03-${String(day).padStart(2, '0')}`);
/**
 * A date and time without a zone is read as local time, so noon stays on the named local day
 * wherever the test runs.
 */
const coin = (from: 'txn' | 'pomodoro' | 'feed', day = '2024-03-01') => ({
  t: +new Date(`${day}T12:00`),
  from,
  delta: 1,
});
const feast = {
  ts: '2024-03-01T04:00:00.000Z',
  type: 'interact',
  sub: 'pomodoro-feast',
  food: null,
  deltas: {},
  intimacyDelta: 1,
  line: '',
} as const;

// The gap case has seven days too, but in runs of three and four. The remembered days come newest
// first, so order must not matter.
test.each([
  ['nothing yet', {}, []],
  ['a feast whose coins fell out of the log', { history: [feast] }, ['first-pomodoro']],
  ['a transaction', { coinLog: [coin('txn')] }, ['first-txn']],
  [
    'a week in a row, long ago',
    { coinLog: days(1, 2, 3, 4, 5, 6, 7, 20).map((day) => coin('feed', day)) },
    ['streak-7'],
  ],
  ['a week with a gap', { coinLog: days(1, 2, 3, 5, 6, 7, 8).map((day) => coin('feed', day)) }, []],
  ['a week remembered by its days alone', { activeDays: days(7, 6, 5, 4, 3, 2, 1) }, ['streak-7']],
  ['a jar not quite full', { coins: 499.9 }, []],
  ['a full jar', { coins: 500 }, ['coin-500']],
])('%s', (_, state, ids) => {
  expect(newStamps(state, defaultGachaState()).map(({ id }) => id)).toEqual(ids);
});

test('a complete dex earns its stamps once', () => {
  const gacha = defaultGachaState();
  for (const { field, tiles } of dexGroups(gacha)) gacha.seen[field] = tiles.map(({ id }) => id);
  expect(newStamps({}, gacha).map(({ id }) => id)).toEqual(['soul-hit', 'dex-complete']);
  // Both conditions still hold here; only ownership keeps the stamps from being reported again.
  gacha.stamps = { ids: ['soul-hit', 'dex-complete'], dates: {} };
  expect(newStamps({}, gacha)).toEqual([]);
});

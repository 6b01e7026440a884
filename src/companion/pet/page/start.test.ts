// @vitest-environment jsdom
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { StoreApi } from '../../../shell/store/page/api';
import { defaultGachaState } from '../../gacha/shared/record';

/** One life of the page on the data that the last one left. */
async function start(data: Record<string, unknown>, setAside: string[] = []): Promise<StoreApi> {
  // Drops the module cache, so the imports below build new modules with no memory of the last
  // start. It must come before them; what carries over is just `data`.
  vi.resetModules();
  const { Store } = await import('../../../shell/store/page/store');
  // Replaced before the gacha and the pet start, so that whatever they ask about damaged keys gets
  // `setAside` for an answer.
  vi.spyOn(Store, 'getLoadCorruptKeys').mockReturnValue(setAside);
  for (const [key, value] of Object.entries(data)) void Store.save(key as 'petState', value as never);
  const { registerGacha } = await import('../../gacha/page/register');
  const { wakePet } = await import('./pet');
  registerGacha();
  const { followEvenings } = await import('./pet-diary');
  wakePet();
  followEvenings();
  return Store;
}

/**
 * Carries the three records of one life into the next `start`.
 */
const dataOf = (store: StoreApi): Record<string, unknown> =>
  Object.fromEntries((['petState', 'petGacha', 'diaries'] as const).map((key) => [key, store.load(key)]));

// The first import reads all files, which may take longer than a test has.
beforeAll(() => import('./pet-diary'), 60_000);
beforeEach(() => {
  // Imports and promises go on in real time, since just the date and the intervals are faked. It
  // is noon on 2 March, as months count from 0.
  vi.useFakeTimers({ now: new Date(2026, 2, 2, 12), toFake: ['Date', 'setInterval'] });
});
afterEach(() => {
  vi.useRealTimers();
});

test('the gift of the first start comes once', async () => {
  const first = await start({});
  // The gift is logged as a bonus and leaves the earnings of the day at 0.
  expect(first.load('petState')).toMatchObject({ coins: 200, dailyCoins: { got: 0 }, coinLog: [{ from: 'bonus' }] });
  const second = await start(dataOf(first));
  expect(second.load('petState')).toEqual(first.load('petState'));
});

test('a gacha record that was set aside begins again without a gift', async () => {
  const store = await start({ petState: { coins: 30 } }, ['petGacha']);
  expect(store.load('petState')).toMatchObject({ coins: 30 });
  expect(store.load('petGacha')).toMatchObject({ count: 0 });
});

test('a crash between paying and drawing costs nothing: the next draw is the paid one', async () => {
  const before = await start({ petState: { coins: 250 }, petGacha: defaultGachaState() });
  const { spendForDraw } = await import('./draws');
  // A draw costs 100, so 250 leaves 150. No draw is recorded before the restart, so the next
  // spending finds the paid one and leaves 150 again; after `recordDraw` another 100 go, down to
  // 50.
  expect(spendForDraw()).toMatchObject({ ok: true, coins: 150 });
  await start(dataOf(before));
  const after = await import('./draws');
  expect(after.spendForDraw()).toMatchObject({ ok: true, coins: 150 });
  const { modules } = await import('../../../shell/modules/page/modules');
  modules.LorwenGacha?.recordDraw({}, false);
  expect(after.spendForDraw()).toMatchObject({ ok: true, coins: 50 });
});

test.each<[string, number, Record<string, unknown>, string[], number | undefined]>([
  ['before nine', 20, { diaries: [] }, [], 0],
  ['in the evening', 21, { diaries: [] }, [], 1],
  ['when the diaries were set aside', 21, {}, ['diaries'], undefined],
])('the pet diary %s', async (_, hour, data, setAside, length) => {
  // The hour has to be set before the start, which decides at once whether the entry of the
  // evening is due.
  vi.setSystemTime(new Date(2026, 2, 2, hour));
  const store = await start(data, setAside);
  expect(store.load('diaries')?.length).toBe(length);
  const again = await start(dataOf(store), setAside);
  expect(again.load('diaries')?.length).toBe(length);
});

test('whoever never quits has a pet diary each evening', async () => {
  const store = await start({ diaries: [] });
  // Two days from noon on the 2nd pass the evenings of the 2nd and the 3rd, and the newer entry
  // comes first.
  vi.advanceTimersByTime(2 * 24 * 3_600_000);
  expect(store.load('diaries')?.map(({ date }) => date)).toEqual(['2026-03-03', '2026-03-02']);
});

test('while the disk is full, the pet diary is tried once an evening', async () => {
  const store = await start({ diaries: [], petState: { coins: 30 } });
  // Spied on after the start, so its own saves are not counted. Nothing is stored, yet later ticks
  // of that evening must not try again: 11 hours reach 23:00, and 24 more take in the next
  // evening.
  const save = vi.spyOn(store, 'save').mockResolvedValue(undefined);
  vi.advanceTimersByTime(11 * 3_600_000);
  expect(save).toHaveBeenCalledTimes(1);
  vi.advanceTimersByTime(24 * 3_600_000);
  expect(save).toHaveBeenCalledTimes(2);
});

// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { bring, bringAll, hasCome, registerLater, type WaitingEntry } from './later';
import { modules, publish } from './modules';

/**
 * Merging fills the otherwise empty `Modules`, which is what lets `publish` and `registerLater`
 * take these names. The return types matter: `void` and promises can wait for a script, the
 * boolean of `isAtlasOpen` cannot.
 */
declare module './modules' {
  interface Modules {
    Atlas: { open(page: number): void; count(): Promise<number>; pages: number };
    openAtlas(): void;
    isAtlasOpen(): boolean;
  }
}

test('calls wait for their script, which comes once, after those that it needs and the data', async () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  // jsdom has no `requestIdleCallback`, and `bringAll` waits for one before each part that is not
  // rare.
  vi.stubGlobal('requestIdleCallback', (idle: () => void) => setTimeout(idle));
  const seen: string[] = [];
  const part = (name: string) => async () => void seen.push(name);
  // Published before the waiting functions, which are added to this same object: `pages` must
  // survive both them and the later script.
  publish('Atlas', { pages: 3 });
  registerLater({
    name: 'atlas',
    after: ['paper', 'missing'],
    entries: ['Atlas.open', 'Atlas.count', 'openAtlas'],
    async load() {
      await part('atlas')();
      publish('Atlas', { open: (page) => void seen.push(`page ${page}`), count: async () => 3 });
    },
  });
  registerLater({ name: 'rare', isRare: true, load: part('rare') });
  registerLater({ name: 'paper', load: part('paper') });

  // Both calls come before 'store-ready', so they share one run of 'atlas' that has not loaded
  // anything yet.
  modules.Atlas?.open(2);
  const count = modules.Atlas?.count();
  expect(seen).toEqual([]);
  document.dispatchEvent(new Event('store-ready'));
  expect(await count).toBe(3);
  await bringAll();
  expect(seen).toEqual(['paper', 'atlas', 'page 2']);
  expect(modules.Atlas?.pages).toBe(3);
  // The script never publishes `openAtlas`, so the name still holds the waiting function; it
  // throws instead of calling itself again.
  await expect(modules.openAtlas?.()).rejects.toThrow('openAtlas has not come with its script');
  expect(warn).toHaveBeenCalledOnce();
  await bring('rare');
  expect(seen.at(-1)).toBe('rare');
});

test('a script that could not be loaded is tried again at the next call', async () => {
  const error = vi.spyOn(console, 'error').mockReturnValue();
  const load = vi.fn().mockRejectedValueOnce(new TypeError('Failed to fetch'));
  registerLater({ name: 'late', load });
  // Two calls at once share one run. The first round fails and forgets its run, the second loads
  // again, the third finds it done: two loads, one error. The data count as there since the test
  // above sent 'store-ready'.
  for (const isThere of [false, true, true]) {
    await Promise.all([bring('late'), bring('late')]);
    expect(hasCome('late')).toBe(isThere);
  }
  expect([load.mock.calls.length, error.mock.calls.length]).toEqual([2, 1]);
});

test('what answers at once cannot wait', () => {
  const entries: WaitingEntry[] = ['openAtlas', 'Atlas.open'];
  // @ts-expect-error It gives a plain value.
  entries.push('isAtlasOpen');
});

// @vitest-environment jsdom
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';

/**
 * Hoisted above the imports, because store.ts looks for the main process and subscribes to its
 * updates while it is being loaded. `apply` and `partsOfKey` can still be used in here, since the
 * answers run only after the imports are done.
 */
const main = vi.hoisted(() => {
  const disk = new Map<string, unknown>();
  const calls: string[] = [];
  const state = {
    refusal: '',
    failedLoads: 0,
    corruptKeys: [] as string[],
    lockedKeys: [] as string[],
    number: 0,
    update: (_update: StoreUpdate) => {},
  };
  const answers: Record<string, (question: never) => unknown> = {
    'store-load-all': () => {
      // The count falls with each load: 2 lets two loads fail and the third go through. It runs on
      // below zero until `beforeEach` sets it back.
      if (state.failedLoads-- > 0) throw new Error('EBUSY');
      const data = Object.fromEntries(disk);
      const { number, corruptKeys, lockedKeys } = state;
      return { data, number, corruptKeys, lockedKeys, sealed: { diaries: 2 }, usesKeyFile: false };
    },
    'store-read': (key: string) => {
      if (state.refusal) throw new Error(state.refusal);
      return { value: disk.get(key), number: state.number, sealed: 0, corruptKeys: [] };
    },
    'store-save': ({ page, save, changes }: PageSave) => {
      // Noted before the refusal, so messages that are turned down count as well.
      calls.push(JSON.stringify(changes.map(({ key, change }) => [key, change])));
      if (state.refusal) throw new Error(state.refusal);
      for (const { key, change } of changes) {
        if ('gone' in change) disk.delete(key);
        else disk.set(key, apply(disk.get(key), change, partsOfKey(key)));
      }
      // The update goes out before the save is answered, and names the page and save it came from
      // instead of carrying a change.
      state.update({ number: ++state.number, values: changes.map(({ key }) => ({ key, steps: [{ page, save }] })) });
      return { ok: true };
    },
  };
  const invoke = async (channel: string, question: unknown): Promise<unknown> => answers[channel]!(question as never);
  // Holds one listener only: the second Store that the last test loads takes the place of the
  // first.
  const on = (_channel: string, listener: typeof state.update) => {
    state.update = listener;
  };
  Object.assign(globalThis, { lorwen: { ipc: { invoke, on } } });
  // This is `state` itself, so whatever a test sets on `main` is what the answers read.
  return Object.assign(state, { disk, calls });
});

import { modules } from '../../modules/page/modules';
import { apply } from '../shared/changes';
import { partsOfKey } from '../shared/keys';
import type { PageSave, StoreUpdate } from '../shared/updates';
import { Store } from './store';

const showToast = vi.fn();

// The disk and the faults start afresh, but `number` goes on rising, and the one Store keeps its
// cache and its list of damaged keys from test to test.
beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.spyOn(console, 'info').mockImplementation(() => {});
  modules.showToast = showToast.mockClear();
  main.disk.clear();
  main.calls.length = 0;
  Object.assign(main, { refusal: '', failedLoads: 0, corruptKeys: [], lockedKeys: [] });
  localStorage.clear();
});
afterEach(() => {
  // Lets the pauses between notices run out. If the fake timers were dropped first,
  // `errorNoticeShown` or `corruptNoticeDue` could stay set and swallow the notices of later
  // tests.
  vi.runAllTimers();
  vi.useRealTimers();
});

describe('saving', () => {
  test('caches a copy, tells the listeners at once, and is answered once written', async () => {
    const heard: unknown[] = [];
    const stops = [Store.on('*', (key) => heard.push(key)), Store.on('userName', (name) => heard.push(name))];
    const value = { city: '杭州' };
    const saved = Store.save('userData', value);
    value.city = '上海';
    void Store.save('userName', '小满');
    expect(Store.load('userData')).toEqual({ city: '杭州' });
    // Nothing has been awaited yet, so the listeners ran within `save`; for one key those of '*'
    // come before its own.
    expect(heard).toEqual(['userData', 'userName', '小满']);
    expect(await saved).toEqual({ ok: true });
    expect(main.disk.get('userData')).toEqual({ city: '杭州' });
    for (const stop of stops) stop();
  });

  test('of a long list only what is new is copied', () => {
    const round = (id: string) => ({ id, minutes: 25, endedAt: 0 });
    void Store.save('pomodoroHistory', [round('a'), round('b')]);
    // These are the cache's own elements. Handed back in another order they are recognised by
    // identity, while `added` is new and gets copied.
    const [a, b] = Store.load('pomodoroHistory')!;
    const added = round('c');
    void Store.save('pomodoroHistory', [added, b!, a!]);
    const [first, ...others] = Store.load('pomodoroHistory')!;
    expect([first, first === added, others[0] === b, others[1] === a]).toEqual([added, false, true, true]);
  });

  test('a burst leaves as one message; a deletion in its middle stays in its place', async () => {
    const saves = [1, 2, 3].map((id) => Store.save('userName', String(id)));
    const deleted = Store.invalidate('userName');
    const last = Store.save('userName', '4');
    expect(await Promise.all([...saves, deleted, last])).toEqual(Array(5).fill({ ok: true }));
    // Waiting saves of one key merge, so "1" and "2" never leave. Merging across the deletion
    // would lose it or undo its effect on the order.
    expect(main.calls).toEqual([
      '[["userName",{"to":"3"}]]',
      '[["userName",{"gone":true}]]',
      '[["userName",{"to":"4"}]]',
    ]);
    expect(main.disk.get('userName')).toBe('4');
  });

  test('what cannot be written is taken back, with one notice in 5 s', async () => {
    await Store.save('userName', '小满');
    main.refusal = 'ENOSPC: no space left on device, write';
    const names: unknown[] = [];
    const stop = Store.on('userName', (name) => names.push(name));
    expect(await Store.save('userName', '新名字')).toBeUndefined();
    expect(await Store.save('sfxHintShown', true)).toBeUndefined();
    stop();
    // Heard twice: at once when saved, then again with the old value when the write is refused.
    expect(names).toEqual(['新名字', '小满']);
    expect([Store.load('userName'), Store.load('sfxHintShown', 'default')]).toEqual(['小满', 'default']);
    // Both saves failed, but the second fell within the pause that the first had begun.
    expect(showToast.mock.calls).toEqual([['数据保存到磁盘失败：磁盘空间不足', 'error', 5000]]);
  });
});

test('a value that pages read on demand is known from then on, and its changes are heard', async () => {
  const runs = [{ id: 'run_1', jobId: 'a' }] as never[];
  main.disk.set('cronRuns', runs);
  const heard = vi.fn();
  const stop = Store.on('cronRuns', heard);
  expect(await Store.read('cronRuns')).toEqual(runs);
  main.update({ number: ++main.number, values: [{ key: 'cronRuns', steps: [{ change: { to: [] } }] }] });
  // The disk still holds the run, so the empty list can only come from the update, not from a
  // second question to the main process.
  expect(await Store.read('cronRuns')).toEqual([]);
  expect(heard.mock.lastCall).toEqual([[]]);
  stop();
});

test('a failed load is tried again, and is never taken for an empty folder', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  main.disk.set('userName', '小满');
  main.failedLoads = 2;
  await Store.preload();
  expect(Store.load('userName')).toBe('小满');
  localStorage.setItem('tasks', '[]');
  // Three failures use up all tries of one `preload`. It rejects before the take-over begins, so
  // the tasks in localStorage are not written over files that merely could not be read.
  main.failedLoads = 3;
  await expect(Store.preload()).rejects.toThrow('EBUSY');
  expect(main.disk.has('tasks')).toBe(false);
});

test('damaged data are named to the user, once', async () => {
  // The second load reports "diaries" again and "petState" for the first time, before the notice
  // is due: one notice names both.
  for (const corruptKeys of [['diaries'], ['diaries', 'petState']]) {
    Object.assign(main, { corruptKeys });
    await Store.preload();
  }
  vi.advanceTimersByTime(1200);
  expect(showToast.mock.calls).toEqual([[expect.stringContaining('「日记、宠物」已隔离保留'), 'error', 10_000]]);
  expect(Store.getLoadCorruptKeys()).toEqual(['diaries', 'petState']);
});

test('data that are only locked are not called damaged', async () => {
  main.lockedKeys = ['tasks'];
  await Store.preload();
  vi.advanceTimersByTime(1200);
  expect(showToast.mock.calls).toEqual([[expect.stringMatching(/^「任务」暂时打不开.*内容都在/), 'error', 10_000]]);
  // Contained, not equal: the keys found damaged in the test before are still listed.
  expect(Store.getLoadCorruptKeys()).toContain('tasks');
});

describe('data of earlier editions', () => {
  const earlier = { appMode: 'light', diaries: '[{"id":1}]', userName: '小满', unrelated: 'draft' };
  beforeEach(() => {
    for (const [key, text] of Object.entries(earlier)) localStorage.setItem(key, text);
  });

  test('are taken over although main-owned files are there, and leave the page', async () => {
    // Files of these three keys do not count as the user's data, so the take-over still happens.
    main.disk.set('workspaceTrust', []).set('appMode', 'light').set('floatVisible', true);
    await Store.preload();
    expect(Object.fromEntries(main.disk)).toMatchObject({ diaries: [{ id: 1 }], userName: '小满' });
    expect({ ...localStorage }).toEqual({ unrelated: 'draft' });
  });

  test('never replace data that are there', async () => {
    // Even an empty list counts as data and stops the take-over.
    main.disk.set('tasks', []);
    await Store.preload();
    expect(main.disk.has('diaries')).toBe(false);
  });

  test('an interrupted take-over goes on, and keeps what has been written since', async () => {
    main.refusal = 'ENOSPC: no space left on device, write';
    vi.spyOn(console, 'warn').mockImplementation(() => {});
    await Store.preload();
    main.refusal = '';
    // Written between the two starts. The take-over had already begun, so it still brings
    // `userName`, but these two diaries win over the single one in localStorage.
    main.disk.set('diaries', [{ id: 1 }, { id: 2 }]);
    await Store.preload();
    expect(Object.fromEntries(main.disk)).toMatchObject({ diaries: [{ id: 1 }, { id: 2 }], userName: '小满' });
    expect({ ...localStorage }).toEqual({ unrelated: 'draft' });
  });
});

test('what comes after the start and cannot be read is not taken for empty in silence', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  main.refusal = 'EBUSY';
  // A page that has never read it.
  vi.resetModules();
  // A fresh copy of the module with an empty cache. Its `modules` is fresh too, so it needs the
  // toast set once more.
  const page = await import('./store');
  (await import('../../modules/page/modules')).modules.showToast = showToast;
  // This succeeds, since the refusal touches `store-read` but not `store-load-all`; only the keys
  // read late fail.
  await page.Store.preload();
  await vi.advanceTimersByTimeAsync(1200);
  expect(showToast).toHaveBeenCalledWith(expect.stringContaining('「便利贴」现在读不出来'), 'error', 10_000);
});

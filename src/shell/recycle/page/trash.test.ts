// @vitest-environment jsdom
import { beforeEach, describe, expect, test, vi } from 'vitest';

const save = vi.hoisted(() => vi.fn());
vi.hoisted(() => {
  const invoke = async (channel: string, ...args: unknown[]): Promise<unknown> =>
    channel === 'store-save' ? save(...args) : undefined;
  Object.assign(globalThis, { lorwen: { ipc: { invoke, on: () => () => {} } } });
});

import { Store } from '../../store/page/store';
import type { LoadedKey } from '../../store/shared/keys';
import type { PageSave } from '../../store/shared/updates';
import { cleanExpiredTrash, getTrash, moveToTrash, restoreFromTrash } from './trash';

const fill = (key: LoadedKey, value: unknown) => Store.save(key, value as never);

/** Deletes a record and brings it back. */
async function deleteAndRestore(type: string, item: unknown): Promise<boolean> {
  moveToTrash(type as 'task', item as never);
  return restoreFromTrash(getTrash()[0]!.id);
}

beforeEach(async () => {
  save.mockReset().mockResolvedValue({ ok: true });
  await fill('trash', []);
});

describe('a restored record', () => {
  test.each<[string, LoadedKey, unknown, unknown, unknown]>([
    ['task', 'tasks', [{ id: 1 }], { id: 2 }, [{ id: 1 }, { id: 2 }]],
    [
      'diary',
      'diaries',
      [{ timestamp: 9 }, { timestamp: 1 }],
      { timestamp: 5 },
      [9, 5, 1].map((timestamp) => ({ timestamp })),
    ],
    ['stickynote', 'stickynotes', [{ id: 1 }], { id: 2 }, [{ id: 2 }, { id: 1 }]],
    ['bodyStat', 'bodyStats', { heightCm: 170 }, { id: 1 }, { heightCm: 170, records: [{ id: 1 }] }],
    ['mediaItem', 'mediaCollection', [{ id: 1, now: true }], { id: 1 }, [{ id: 1, now: true }]],
    ['reflection', 'dailyReflections', ['lwenc:v1:x'], { date: 'd' }, [{ date: 'd' }, 'lwenc:v1:x']],
  ])('%s goes back where it was', async (type, key, before, item, after) => {
    await fill(key, before);
    expect(await deleteAndRestore(type, item)).toBe(true);
    expect(Store.load(key)).toEqual(after);
    expect(getTrash()).toEqual([]);
  });

  test('stays in the bin when it cannot be written back', async () => {
    vi.spyOn(console, 'error').mockImplementation(() => {});
    await fill('tasks', []);
    save.mockImplementation(async ({ changes }: PageSave) => {
      if (changes.some(({ key }) => key === 'tasks')) throw new Error('disk full');
      return { ok: true };
    });
    expect(await deleteAndRestore('task', { id: 1 })).toBe(false);
    expect(getTrash()).toHaveLength(1);
    expect(Store.load('tasks')).toEqual([]);
  });

  test('of an unknown type stays in the bin', async () => {
    expect(await deleteAndRestore('constructor', { id: 1 })).toBe(false);
    expect(getTrash()).toHaveLength(1);
  });
});

test('entries go after 30 days; unreadable ones stay', async () => {
  vi.useFakeTimers({ now: 2_592_000_000 + 1000 });
  await fill('trash', [
    { id: 'kept', deletedAt: 1001 },
    { id: 'old', deletedAt: 1000 },
    { id: 'undated' },
    'lwenc:v1:x',
  ]);
  cleanExpiredTrash();
  expect(Store.load('trash')).toEqual([{ id: 'kept', deletedAt: 1001 }, 'lwenc:v1:x']);
  vi.useRealTimers();
});

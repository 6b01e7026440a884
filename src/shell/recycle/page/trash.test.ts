// @vitest-environment jsdom
import '../../store/page/test-disk';

import { beforeEach, describe, expect, test, vi } from 'vitest';
import { keeping } from '../../store/page/keep';
import { Store } from '../../store/page/store';
import { disk } from '../../store/page/test-disk';
import type { LoadedKey } from '../../store/shared/keys';
import { cleanExpiredTrash, discard, getTrash, moveToTrash, restoreFromTrash } from './trash';

/**
 * The cast lets the tests store records with only the fields that a case needs.
 */
const fill = (key: LoadedKey, value: unknown) => Store.save(key, value as never);

/** Deletes a record and brings it back; gives whether it is there on the disk. */
async function deleteAndRestore(type: string, item: unknown): Promise<boolean> {
  moveToTrash(type as 'task', item as never);
  // The newest entry stands first, so this is the one just moved.
  const { answer, kept } = keeping(() => restoreFromTrash(getTrash()[0]!.id));
  // A refused restore gives false at once; otherwise the result is whether the writing succeeded.
  return answer && kept;
}

beforeEach(async () => {
  // Must come before the bin is emptied: a refusal left by an earlier test would block that very
  // write.
  disk.refused.clear();
  vi.spyOn(console, 'error').mockReturnValue();
  await fill('trash', []);
});

describe('a restored record', () => {
  const at = (timestamp: number) => ({ id: `${timestamp}`, timestamp });
  // Each row gives the type, the key, the list before, the record and the list after. The places
  // differ: a task goes to the end, a diary of time 5 between 9 and 1, a sticky note to the front.
  // The media item is already there under its id, so its list stays unchanged, and `records` is
  // created where it was missing.
  test.each<[string, LoadedKey, unknown, unknown, unknown]>([
    ['task', 'tasks', [{ id: 1 }], { id: 2 }, [{ id: 1 }, { id: 2 }]],
    ['diary', 'diaries', [at(9), at(1)], at(5), [at(9), at(5), at(1)]],
    [
      'stickynote',
      'stickynotes',
      [{ id: 1, createdAt: 1 }],
      { id: 2, createdAt: 2 },
      [
        { id: 2, createdAt: 2 },
        { id: 1, createdAt: 1 },
      ],
    ],
    ['bodyStat', 'bodyStats', { heightCm: 170 }, { id: 1 }, { heightCm: 170, records: [{ id: 1 }] }],
    ['mediaItem', 'mediaCollection', [{ id: 1, now: true }], { id: 1 }, [{ id: 1, now: true }]],
    ['reflection', 'dailyReflections', [{ date: 'c' }], { date: 'd' }, [{ date: 'd' }, { date: 'c' }]],
  ])('%s goes back where it was, once', async (type, key, before, item, after) => {
    await fill(key, before);
    expect(await deleteAndRestore(type, item)).toBe(true);
    expect(disk.stored.get(key)).toEqual(after);
    // The second round bins a record that its list still holds. Restoring must succeed and empty
    // the bin, but add no second copy.
    expect(await deleteAndRestore(type, item)).toBe(true);
    expect([disk.stored.get(key), disk.stored.get('trash')]).toEqual([after, []]);
  });

  test.each(['tasks', 'trash'] as const)('stays in the bin alone when %s cannot be written', async (key) => {
    await fill('tasks', []);
    // Waits until the deletion is stored; otherwise the refusal below could hit the deletion
    // instead of the restore.
    await keeping(() => moveToTrash('task', { id: 1 } as never)).kept;
    disk.refused.add(key);
    expect(await keeping(() => restoreFromTrash(getTrash()[0]!.id)).kept).toBe(false);
    // Whichever of the two writes fails, both sides go back: one entry in the bin, none in the
    // list.
    expect([getTrash().length, Store.load('tasks')]).toEqual([1, []]);
  });

  test('of a day that has another one by now stays in the bin', async () => {
    await fill('dailyReflections', [{ id: 'new', date: 'd' }]);
    // The ids differ, but a day holds one reflection, so the date decides and the newer one is
    // left untouched.
    expect(await deleteAndRestore('reflection', { id: 'old', date: 'd' })).toBe(false);
    expect([getTrash().length, Store.load('dailyReflections')]).toEqual([1, [{ id: 'new', date: 'd' }]]);
  });

  test('stays there, too, when the newer body record of its day would hide a value', async () => {
    const newer = { id: 'new', date: 'd', weight: 75, waist: null, updatedAt: '2' };
    await fill('bodyStats', { records: [newer] });
    // Both records have a weight for the day, and the old 70 would be lost behind the newer 75, so
    // the restore is refused.
    expect(await deleteAndRestore('bodyStat', { id: 'old', date: 'd', weight: 70, updatedAt: '1' })).toBe(false);
    expect(Store.load('bodyStats')).toEqual({ records: [newer] });
    // Here the newer record has null for the waist, so the old 80 hides behind nothing and may
    // come back.
    expect(await deleteAndRestore('bodyStat', { id: 'old', date: 'd', waist: 80, updatedAt: '1' })).toBe(true);
  });

  test('comes back beside others, also when none of them has an id', async () => {
    await fill('bodyStats', { heightCm: 170, records: [{ date: 'c' }] });
    // Without ids, comparing them would find undefined equal to undefined and take this record for
    // the one of day c.
    await deleteAndRestore('bodyStat', { date: 'd' });
    expect(disk.stored.get('bodyStats')).toEqual({ heightCm: 170, records: [{ date: 'c' }, { date: 'd' }] });
  });

  test('of an unknown type stays in the bin', async () => {
    // 'constructor' is a name that plain objects inherit, so a bare lookup by type would find
    // something; it has to count as unknown.
    expect(await deleteAndRestore('constructor', { id: 1 })).toBe(false);
    expect(getTrash()).toHaveLength(1);
  });
});

test('a record that the bin could not take stays in its list', async () => {
  const task = { id: 1 } as never;
  await fill('tasks', [task]);
  disk.refused.add('trash');
  // The list without the task is passed along, but must not be stored unless the bin has taken the
  // task.
  expect(await discard([{ type: 'task', item: task, label: '' }], { tasks: [] })).toBe(false);
  expect([Store.load('tasks'), getTrash()]).toEqual([[task], []]);
});

test('after a leap of the date nothing goes for 30 days', async () => {
  const DAY = 86_400_000;
  const left: number[] = [];
  const useOn = (...days: number[]) => {
    for (const day of days) {
      // Sets the clock anew for each day, so it can also go backwards.
      vi.useFakeTimers({ now: day * DAY });
      cleanExpiredTrash();
      left.push(getTrash().length);
    }
  };
  await Store.invalidate('trashClock');
  await fill('trash', [{ id: 'a', deletedAt: 1000 * DAY }]);
  // A year ahead, and back.
  useOn(1001, 1366, 1002, 1031);
  // On day 1366 the entry looks 366 days old, and on day 1031 it is 31 days old, yet it stays:
  // only 29 days have passed since the date came back on day 1002.
  expect(left).toEqual([1, 1, 1, 1]);
  // Day 1032 is 30 days after that return, so now the entry goes.
  useOn(1032);
  expect(left.at(-1)).toBe(0);
  vi.useRealTimers();
});

test('entries go after 30 days', async () => {
  await Store.invalidate('trashClock');
  // 30 days in milliseconds plus 1000. An entry from 1000 is exactly 30 days old and goes, one
  // from 1001 is a millisecond short and stays, and one without a date goes too.
  vi.useFakeTimers({ now: 2_592_000_000 + 1000 });
  await fill('trash', [{ id: 'kept', deletedAt: 1001 }, { id: 'old', deletedAt: 1000 }, { id: 'undated' }]);
  cleanExpiredTrash();
  expect(Store.load('trash')).toEqual([{ id: 'kept', deletedAt: 1001 }]);
  vi.useRealTimers();
});

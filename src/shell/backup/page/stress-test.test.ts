// @vitest-environment jsdom
import { beforeAll, expect, test, vi } from 'vitest';
import { Store } from '../../store/page/store';

const stress = globalThis as unknown as { stressAll(): void; stressMemos(count: number): void; stressClear(): void };

type List = 'diaries' | 'tasks' | 'transactions' | 'stickynotes' | 'stickyFolders';
/**
 * No fallback is passed, so a list without a value counts as undefined and fails the comparison
 * with 0.
 */
const countsOf = (...keys: List[]) => keys.map((key) => Store.load(key)?.length);

beforeAll(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  // Imported only now, because the script logs while it loads and the spy has to be there first.
  // Loading is also what puts the functions on the global object.
  await import('./stress-test');
});

test('fills the lists with records like the real ones, beside those that are there', () => {
  void Store.save('diaries', [{ id: 'mine', date: '2020-01-01', content: '我写的', timestamp: 1 }]);
  stress.stressAll();
  const diaries = Store.load('diaries', []);
  expect(diaries.length).toBeGreaterThan(700);
  expect(new Set(diaries.map(({ date, content }) => date + content)).size).toBe(diaries.length);
  // Timestamp 1 is older than that of the made records, so sorting newest first puts the own one
  // last.
  expect(diaries.at(-1)).toMatchObject({ id: 'mine' });
  expect(countsOf('transactions', 'tasks', 'stickynotes', 'stickyFolders')).toEqual([1000, 500, 200, 3]);
  // A finished task needs a completedAt and no dueDate, an open one no completedAt.
  const finishedWrongly = Store.load('tasks', []).filter(({ completed, completedAt, dueDate }) =>
    completed ? !completedAt || dueDate : completedAt,
  );
  expect(finishedWrongly).toEqual([]);
});

test('empties them again, the own records included', () => {
  stress.stressClear();
  expect(countsOf('diaries', 'tasks', 'transactions', 'stickynotes', 'stickyFolders')).toEqual([0, 0, 0, 0, 0]);
});

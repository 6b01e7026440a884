/*
 * Checks how stored entries are repaired for showing, given ids, changed without loss, filtered
 * and counted. The time is passed in as NOW, and the random source where ids matter, so results
 * can be compared exactly.
 */
import { expect, test } from 'vitest';
import type { MediaItem } from '../../../shell/store/shared/records';
import { filterItems, type MediaFields, shownItem, withIds, withItem, yearStats } from './collection';

/**
 * Local time, as yearStats takes the local year of a time; month 5 is June.
 */
const NOW = new Date(2025, 5, 3).getTime();
const fields: MediaFields = { type: 'book', title: '活着', status: 'done', star: 5, review: '', coverColor: 'rose' };

/**
 * Finished but without a time of finishing, so yearStats goes by updatedAt unless a test sets
 * doneAt.
 */
function item(change: Partial<MediaItem>): MediaItem {
  const times = { createdAt: NOW, updatedAt: NOW, doneAt: null };
  return { id: `media-${NOW}-1000`, ...fields, ...times, ...change };
}

// "constructor" and "__proto__" exist on plain objects, and must still not count as keys of the
// tables.
test.each([
  ['star', 3.5, 4],
  ['star', -1, 0],
  ['star', 7, 5],
  ['star', 'gut', 0],
  ['type', 'constructor', 'book'],
  ['status', undefined, 'want'],
  ['coverColor', '#AbC', '#AbC'],
  ['coverColor', '#fff;background:url(https://example.com)', 'sage'],
  ['coverColor', '__proto__', 'sage'],
  ['doneAt', 'gestern', null],
  ['createdAt', -5, NOW],
])('%s %j reads as %j', (field, stored, read) => {
  expect(shownItem({ ...item({}), [field]: stored }, NOW)).toHaveProperty(field, read);
});

test('entries without an id get one each', () => {
  // With a random source of 0 the first candidate is the id that the third entry already has. The
  // first entry therefore moves on to NOW + 1, and the second to NOW + 2.
  const items = withIds([{ title: 'a', phone: 1 }, 'broken', item({})] as never, NOW, () => 0);
  expect(new Set(items.map(({ id }) => id)).size).toBe(3);
  expect(items[0]).toMatchObject({ title: 'a', phone: 1 });
  expect(withIds(items, NOW)).toBe(items);
});

test('what another edition has written stays, in the changed entry and in the others', () => {
  // Type, stars and an additional field are such that a repair would alter them or the types don't
  // know them.
  const podcast = { ...item({ id: 'a' }), type: 'podcast', star: 4.5, review: '长'.repeat(800), phone: 1 } as never;
  const items = [podcast, item({ id: 'b' })];
  expect(withItem(items, 'b', { star: 3 }, NOW)[0]).toBe(podcast);
  // The entry is finished but had no time of finishing, so this change supplies one.
  expect(withItem(items, 'a', { title: ' 新名字 ' }, NOW + 1)[0]).toEqual({
    ...items[0],
    title: '新名字',
    updatedAt: NOW + 1,
    doneAt: NOW + 1,
  });
});

test('the time of finishing stays while an entry stays finished', () => {
  const [done] = withItem([], null, fields, NOW);
  expect(done).toMatchObject({ doneAt: NOW, createdAt: NOW });
  const [again] = withItem([done!], done!.id, { ...fields, title: ' 活着 ' }, NOW + 5);
  expect(again).toMatchObject({ id: done!.id, title: '活着', doneAt: NOW, updatedAt: NOW + 5 });
  expect(withItem([again!], again!.id, { ...fields, status: 'doing' }, NOW + 6)[0]!.doneAt).toBeNull();
});

test('the year counts what was finished in it, and every rating', () => {
  // One hour before the new year, which keeps this entry out of 2025.
  const lastYear = new Date(2024, 11, 31, 23).getTime();
  const items = [
    item({ star: 4 }),
    item({ type: 'music', doneAt: lastYear }),
    item({ type: 'movie', status: 'doing', star: 0, updatedAt: lastYear }),
    item({ type: 'music', status: 'want' }),
  ];
  // The ratings are 4, 5 and 5, and the 0 is left out: 14 / 3 gives 4.7.
  const expected = { done: { book: 1, movie: 0, music: 0 }, averageStar: 4.7, doing: 1 };
  expect(yearStats(items, 2025)).toEqual(expected);
  expect(yearStats([], 2025).averageStar).toBeNull();
  const newest = item({ id: 'b', updatedAt: NOW + 1 });
  expect(filterItems([...items, newest], { status: 'done', type: 'book' })).toEqual([newest, items[0]]);
});

import { expect, test } from 'vitest';
import type { MediaItem } from '../../../shell/store/shared/records';
import { filterItems, type MediaFields, readCollection, withItem, yearStats } from './collection';

const NOW = new Date(2025, 5, 3).getTime();
const fields: MediaFields = { type: 'book', title: '活着', status: 'done', star: 5, review: '', coverColor: 'rose' };

function item(change: Partial<MediaItem>): MediaItem {
  const times = { createdAt: NOW, updatedAt: NOW, doneAt: null };
  return { id: `media-${NOW}-1000`, ...fields, ...times, ...change };
}

test.each([
  ['star', 3.5, 4],
  ['star', -1, 0],
  ['star', 7, 5],
  ['star', 'gut', 0],
  ['type', 'constructor', 'book'],
  ['status', undefined, 'want'],
  ['title', '长'.repeat(120), '长'.repeat(100)],
  ['coverColor', '#AbC', '#AbC'],
  ['coverColor', '#fff;background:url(https://example.com)', 'sage'],
  ['coverColor', '__proto__', 'sage'],
  ['doneAt', 'gestern', null],
  ['createdAt', -5, NOW],
])('%s %j reads as %j', (field, stored, read) => {
  const { items } = readCollection([{ ...item({}), [field]: stored }], NOW);
  expect(items[0]).toHaveProperty(field, read);
});

test('entries without an id get one each, and fields of another edition stay', () => {
  const { items, isComplete } = readCollection([{ title: 'a', phone: 1 }, 'broken', item({})], NOW, () => 0);
  expect(isComplete).toBe(false);
  expect(new Set(items.map(({ id }) => id)).size).toBe(3);
  expect(items[0]).toMatchObject({ title: 'a', phone: 1 });
  expect(readCollection(items, NOW)).toEqual({ items, isComplete: true });
});

test('the time of finishing stays while an entry stays finished', () => {
  const [done] = withItem([], null, fields, NOW);
  expect(done).toMatchObject({ doneAt: NOW, createdAt: NOW });
  const [again] = withItem([done!], done!.id, { ...fields, title: ' 活着 ' }, NOW + 5);
  expect(again).toMatchObject({ id: done!.id, title: '活着', doneAt: NOW, updatedAt: NOW + 5 });
  expect(withItem([again!], again!.id, { ...fields, status: 'doing' }, NOW + 6)[0]!.doneAt).toBeNull();
});

test('the year counts what was finished in it, and every rating', () => {
  const lastYear = new Date(2024, 11, 31, 23).getTime();
  const items = [
    item({ star: 4 }),
    item({ type: 'music', doneAt: lastYear }),
    item({ type: 'movie', status: 'doing', star: 0, updatedAt: lastYear }),
    item({ type: 'music', status: 'want' }),
  ];
  const expected = { done: { book: 1, movie: 0, music: 0 }, averageStar: 4.7, doing: 1 };
  expect(yearStats(items, 2025)).toEqual(expected);
  expect(yearStats([], 2025).averageStar).toBeNull();
  const newest = item({ id: 'b', updatedAt: NOW + 1 });
  expect(filterItems([...items, newest], { status: 'done', type: 'book' })).toEqual([newest, items[0]]);
});

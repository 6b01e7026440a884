/*
 * Checks the helpers for values of unknown shape, and that copies and frozen values are protected
 * at every depth.
 */
import { expect, test } from 'vitest';
import * as objects from './objects';

/**
 * Holds a key whose value is undefined, which a lookup answers just like a missing one.
 */
const table = { a: 1, none: undefined };
const date = new Date(0);

test.each([
  [[{}, { a: 1 }, Object.create(null)].map(objects.isRecord), [true, true, true]],
  [[null, [], 'a', 7, undefined, () => {}].map(objects.isRecord), Array(6).fill(false)],
  [[table, null, [1]].map(objects.recordOf), [table, {}, {}]],
  [objects.recordsOf([{ id: 1 }, null, 'lwenc:v1:x', [2], { id: 3 }]), [{ id: 1 }, { id: 3 }]],
  [objects.recordsOf({ id: 1 }), []],
  [['a', 'none', 'b', 'constructor', '__proto__', 7].map((id) => objects.ownValue(table, id)), [1, ...Array(5)]],
  [objects.jsonCopy({ date, gone: undefined }), { date: date.toISOString() }],
  [objects.jsonCopy(undefined), undefined],
  [['{"a":1}', 'null', '{a', ''].map(objects.parseJson), [{ a: 1 }, null, null, null]],
  [[new TypeError('坏了'), '坏了', { code: 1 }].map(objects.errorMessage), ['坏了', '坏了', '[object Object]']],
])('%j', (result, expected) => {
  // Strict, so that a key left behind with the value undefined would fail: the JSON copy has to
  // drop "gone" altogether.
  expect(result).toStrictEqual(expected);
});

test('a copy shares nothing, a frozen value takes no change at any depth', () => {
  const value = { list: [{ done: false }], none: null };
  const copy = objects.jsonCopy(value);
  expect(objects.deepFreeze(value)).toBe(value);
  // The record lies two levels down, so freezing only the outer object would let this change
  // through.
  expect(() => Object.assign(value.list[0]!, { done: true })).toThrow();
  // The copy was made by way of JSON, so it can still be changed and the frozen value doesn't
  // notice.
  copy.list[0]!.done = true;
  expect(value.list[0]!.done).toBe(false);
});

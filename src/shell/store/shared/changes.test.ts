/*
 * Tests `compare` and `apply` against each other: a change told by the one and applied by the
 * other must lead to the same value. Random values and edited lists cover the general rule. Fixed
 * examples then show how changes of two sides merge, and how `keepsTime` stops a changed record
 * from getting an earlier time.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { apply, compare, type Parts } from './changes';

/**
 * Must not be given undefined, which has no JSON text to parse.
 */
const copy = <T>(value: T): T => JSON.parse(JSON.stringify(value));

/**
 * Few ids, so that names often clash: 7 and '7' both give the name "7". Only `n` is required, so
 * some records have no id.
 */
const record = fc.record(
  { id: fc.constantFrom('a', 'b', 'c', 'd', 'e', 7, '7'), n: fc.nat(3), tags: fc.array(fc.nat(2), { maxLength: 2 }) },
  { requiredKeys: ['n'] },
);
const element = fc.oneof({ weight: 9, arbitrary: record }, fc.constantFrom('x', 'y', null));
const list = fc.array(element, { maxLength: 8 });
/**
 * With '__proto__' as a field, a record built by plain assignment would lose it.
 */
const value = fc.oneof(
  list,
  fc.dictionary(fc.constantFrom('p', 'q', '__proto__'), list),
  fc.constantFrom(1, 'text', null),
);
const parts = fc.constantFrom<Parts>(
  {},
  { by: ['n'] },
  { by: ['id', 'n'] },
  { each: {} },
  { each: { each: {} } },
  { by: 'place', each: {} },
);

test('what a value has become can be told as a change, and made from it anew', () => {
  const check = (old: unknown, next: unknown, way: Parts): void => {
    const compared = compare(old, next, way);
    expect(compared.value).toEqual(copy(next));
    // The change is copied because it travels as JSON. Without one, the old value must already
    // equal the new.
    expect(compared.change ? apply(old, copy(compared.change), way) : old).toEqual(compared.value);
  };
  fc.assert(fc.property(fc.option(value, { nil: undefined }), value, parts, check), { numRuns: 1000 });
  // As features do it: most of the new list are the old one's own elements.
  const edited = fc.tuple(list, fc.array(fc.oneof(fc.nat(7), record), { maxLength: 10 })).map(([old, edits]) => {
    // Numbers from 0 to 7 pick an element of the old list by place, perhaps twice, or null past
    // its end.
    const next = edits.map((edit) => (typeof edit === 'number' ? (old[edit] ?? null) : edit));
    return [old, next] as const;
  });
  fc.assert(
    fc.property(edited, parts, ([old, next], way) => check(old, next, way)),
    { numRuns: 3000 },
  );
});

test('changes of different parts last, whoever made them', () => {
  const way: Parts = { each: { fields: { nodes: {} } } };
  const node = (id: string, x = 0) => ({ id, x });
  const old = [{ id: 'p', name: '旧', nodes: [node('a'), node('b'), node('c')] }, { id: 'q' }];
  const [p, q] = old;
  const here = compare(old, [{ ...p, nodes: [node('a', 9), node('b'), node('c')] }, q, { id: 'r' }], way);
  // The other side has renamed p, removed a and q, swapped b and c, and added d. Since q was left
  // alone here, it stays removed.
  const there = [{ ...p, name: '新', nodes: [node('c'), node('b'), node('d')] }];
  expect(apply(there, here.change!, way)).toEqual([
    // Removed there and changed here, as a whole: it is back.
    { id: 'p', name: '新', nodes: [node('a', 9), node('c'), node('b'), node('d')] },
    { id: 'r' },
  ]);
  // Features know records by identity.
  expect((here.value as object[])[1]).toBe(q);
});

// Each row gives the record before, after, and as kept. A time of 40 after 50 becomes 51; a `date`
// stays as given and `updatedAt` is added. Months count from 0, so `Date.UTC(2026, 3)` is 1 April.
test.each<[string, object, object, object]>([
  ['an older time', { updatedAt: 50 }, { updatedAt: 40, n: 1 }, { updatedAt: 51, n: 1 }],
  ['no time at all', { updatedAt: 50 }, { n: 1 }, { updatedAt: 51, n: 1 }],
  ['a newer time', { updatedAt: 50 }, { updatedAt: 60 }, { updatedAt: 60 }],
  [
    'a date that was ahead',
    { date: '2026-04-01' },
    { date: '2026-03-01' },
    { date: '2026-03-01', updatedAt: Date.UTC(2026, 3) + 1 },
  ],
  ['a date that moves on', { date: '2026-03-01' }, { date: '2026-04-01' }, { date: '2026-04-01' }],
  ['no time before', { n: 1 }, { n: 2 }, { n: 2 }],
])('a changed record with %s', (_name, before, after, stored) => {
  const way: Parts = { keepsTime: true };
  const { value, change } = compare([{ id: 'a', ...before }], [{ id: 'a', ...after }], way);
  expect(value).toEqual([{ id: 'a', ...stored }]);
  expect(apply([{ id: 'a', ...before }], change!, way)).toEqual(value);
});

test('a record that the main process has changed meanwhile keeps the later time, too', () => {
  const way: Parts = { keepsTime: true };
  const { change } = compare([{ id: 'a', updatedAt: 10 }], [{ id: 'a', updatedAt: 20 }], way);
  // The change holds 20, but 90 stands there by now, so `apply` raises it to 91.
  expect(apply([{ id: 'a', updatedAt: 90 }], change!, way)).toEqual([{ id: 'a', updatedAt: 91 }]);
  // What a restore brings stays as it was.
  expect(apply([{ id: 'a', updatedAt: 90 }], { to: [{ id: 'a', updatedAt: 5 }] }, way)).toEqual([
    { id: 'a', updatedAt: 5 },
  ]);
});

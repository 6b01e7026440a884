import fc from 'fast-check';
import { expect, test } from 'vitest';
import { apply, compare, type Parts } from './changes';

const copy = <T>(value: T): T => JSON.parse(JSON.stringify(value));

const record = fc.record(
  { id: fc.constantFrom('a', 'b', 'c', 'd', 'e', 7, '7'), n: fc.nat(3), tags: fc.array(fc.nat(2), { maxLength: 2 }) },
  { requiredKeys: ['n'] },
);
const element = fc.oneof({ weight: 9, arbitrary: record }, fc.constantFrom('x', 'y', null));
const list = fc.array(element, { maxLength: 8 });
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
    expect(compared.change ? apply(old, copy(compared.change), way) : old).toEqual(compared.value);
  };
  fc.assert(fc.property(value, value, parts, check), { numRuns: 1000 });
  // As features do it: most of the new list are the old one's own elements.
  const edited = fc.tuple(list, fc.array(fc.oneof(fc.nat(7), record), { maxLength: 10 })).map(([old, edits]) => {
    const next = edits.map((edit) => (typeof edit === 'number' ? (old[edit] ?? null) : edit));
    return [old, next] as const;
  });
  fc.assert(
    fc.property(edited, parts, ([old, next], way) => check(old, next, way)),
    { numRuns: 3000 },
  );
});

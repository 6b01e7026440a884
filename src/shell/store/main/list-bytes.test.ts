/*
 * Compares `ListBytes` with `JSON.stringify` on random mixes of former and new elements, which may
 * be reordered, repeated or dropped.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { ListBytes } from './list-bytes';

test('a list that changed is written as its elements are, those that it had before without asking for them again', () => {
  const old = Array.from({ length: 12 }, (_, id) => ({ id, text: '字'.repeat(id) }));
  const bytes = ListBytes.EMPTY.next(old, (element) => element);
  const fresh = fc.record({ text: fc.string() });
  fc.assert(
    fc.property(fc.array(fc.oneof(fc.constantFrom(...old), fresh)), (list) => {
      const asked: unknown[] = [];
      const next = bytes.next(list, (element) => {
        asked.push(element);
        return element;
      });
      expect(next.json.toString()).toBe(JSON.stringify(list));
      // A callback that ran here would put `asked` into the output, so equality shows that every
      // element's bytes were found by the recorded ends.
      expect(next.next(list, () => 'asked').json.toString()).toBe(JSON.stringify(list));
      expect(asked.filter((element) => old.includes(element as never)).length).toBeLessThan(9);
    }),
  );
});

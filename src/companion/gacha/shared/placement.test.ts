/*
 * Checks looks on their way through `readLook` and `storedLook`, and how `withPlace` and
 * `withoutPlaces` move parts and put them back.
 */
import { expect, test } from 'vitest';
import { readLook, storedLook, withoutPlaces, withPlace } from './placement';

const PLAIN = { body: 'cat', bodyColor: '#FFE3E0', face: 'almond', mouth: 'smirk', accessory: 'crown' } as const;

// In the last case 55 is clamped to 40, the gap that is no number is dropped, 1.25 is rounded to
// 1.3, and `rotate` goes because a face has no such key.
test.each([
  ['nothing', null, { body: 'dog', bodyColor: '#FFF5E9' }],
  ['plain parts', PLAIN, PLAIN],
  ['lower-case colour', { bodyColor: '#ffe3e0' }, { body: 'dog', bodyColor: '#FFE3E0' }],
  [
    'unknown parts',
    { body: 'constructor', bodyColor: 'red', face: 'x', mouth: 3 },
    { body: 'dog', bodyColor: '#FFF5E9' },
  ],
  [
    'places out of range, of wrong kinds and of other parts',
    { ...PLAIN, face: { id: 'dot', offsetX: 55, gap: 'x', scale: 1.25, rotate: 5 } },
    { ...PLAIN, face: { id: 'dot', offsetX: 40, scale: 1.3 } },
  ],
])('a stored look opens and is stored again: %s', (_, stored, result) => {
  expect(storedLook(readLook(stored))).toEqual(result);
});

test('parts move within their limits, and go back to their plain ids', () => {
  // `withPlace` clamps but doesn't round: -99 becomes -40, while 1.05 stays.
  const moved = withPlace(readLook(PLAIN), 'mouth', { offsetX: -99, scale: 1.05 });
  expect(storedLook(moved)).toEqual({ ...PLAIN, mouth: { id: 'smirk', offsetX: -40, scale: 1.05 } });
  expect(storedLook(withoutPlaces(moved, ['mouth']))).toEqual(PLAIN);
  // Parts that are null must stay null, not turn into objects without an id.
  const bare = readLook(null);
  expect(withoutPlaces(withPlace(bare, 'face', { gap: 3 }), ['face', 'accessory'])).toEqual(bare);
});

/*
 * Checks into how many pieces a picture is cut when no side should exceed 1568, and that the
 * pieces cover all of it.
 */
import { expect, test } from 'vitest';
import { readableParts } from './image-parts';

const partsOf = (width: number, height: number, room = 4) => readableParts({ x: 0, y: 0, width, height }, 1568, room);

test.each([
  ['a photo', 4000, 3000, 1],
  ['the screen of a phone', 1440, 3200, 1],
  ['a narrow strip that fits as it is', 100, 1500, 1],
  ['a conversation of two screens', 1080, 3000, 2],
  ['a long web page', 1920, 7600, 4],
  ['a long conversation', 1080, 12_000, 4],
  ['a wide table', 9000, 1500, 4],
  ['a narrow conversation', 390, 5000, 4],
])('%s goes whole, in pieces that can be read', (_name, width, height, count) => {
  const { parts, isCut } = partsOf(width, height);
  expect([parts.length, isCut]).toEqual([count, false]);
  let seen = 0;
  for (const part of parts) {
    const [start, length] = height > width ? [part.y, part.height] : [part.x, part.width];
    // A piece may overlap the one before it but may not leave a gap behind it.
    expect(start).toBeLessThanOrEqual(seen);
    seen = start + length;
    if (count > 1) expect(length).toBeLessThanOrEqual(Math.max(1568, 3 * Math.min(width, height)));
  }
  expect(seen).toBe(Math.max(width, height));
});

test('what finds no room is left out at the end, and told', () => {
  const { parts, isCut } = partsOf(1080, 12_000, 1);
  // The one piece allowed is at most 3 × 1080 = 3240 long, and 12,000 would be needed, so the rest
  // is reported as cut.
  expect([parts, isCut]).toEqual([[{ x: 0, y: 0, width: 1080, height: 3240 }], true]);
});

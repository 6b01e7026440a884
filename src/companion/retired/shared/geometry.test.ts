/*
 * Pins outline builders to exact points, so a change of start, direction or rounding shows up at
 * once.
 */
import { expect, test } from 'vitest';
import { buildBody, buildCustomEyePair, buildEyePair, buildMouth, lens } from './geometry';

test.each([
  [{ type: 'puff' }, 0, [120, 16]],
  [{ type: 'puff' }, 24, [224, 120]],
  [{ type: 'puff', r: 0 }, 48, [120, 224]],
  [{ type: 'puff', r: 0.94 }, 0, [120, 22.24]],
  [{ type: 'star' }, 0, [120, 11.84]],
  // Without scallops and seat it is a circle.
  [{ type: 'cloud', amp: 0, flat: 0 }, 60, buildBody({ type: 'puff', r: 0.98 })[60]],
])('the body %o has its point %i at %o', (shape, at, point) => {
  expect(buildBody(shape)[at]).toEqual(point);
});

test('an eye runs from its outer end over the top to the inner end and back; the right one is mirrored', () => {
  const shape = { w: 20, h: 10, taper: 1 };
  const eye = lens(0, 0, shape);
  // Of 48 points, every twelfth ends a quarter.
  expect([0, 12, 24, 36].map((at) => eye[at])).toEqual([
    [-10, 0],
    [0, -5],
    [10, 0],
    [0, 5],
  ]);
  expect(lens(0, 0, shape, -1)[0]).toEqual([10, 0]);
  // Slanted, both outer ends lie higher.
  const pair = buildCustomEyePair({ slope: 0.2 }, { ...shape, dx: 30, cy: 100 });
  // At the outer end the slope adds 0.2 * 10 * -0.5 = -1, hence 99.
  expect(pair.map((ring) => [ring[0]![1], ring[24]![1]])).toEqual([
    [99, 101],
    [99, 101],
  ]);
});

test('an unknown mouth is flat, an unknown eye or body fails, also by an inherited name', () => {
  expect(buildMouth('constructor', { w: 20 })).toEqual(buildMouth('flat', { w: 20 }));
  expect(() => buildEyePair('constructor', { dx: 30, cy: 94, w: 20, h: 30 })).toThrow(
    '[FeelPals] 未知眼形槽位：constructor',
  );
  expect(() => buildBody({ type: 'toString' })).toThrow('[FeelPals] 未知身体生成器：toString');
});

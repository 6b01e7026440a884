/*
 * Pins down the pure functions that draw and navigate the canvas, with plain objects in and exact
 * values out, so no window or store is needed. Small graphs and cards are built on `createNode`
 * and handed to the function under test. Several tables hold borderline rows next to ordinary
 * ones, so a changed limit or margin shows up as a different number.
 */
import { expect, test } from 'vitest';
import type { wmNode } from '../../../shell/store/shared/records/desk';
import { collectAssetRefs, collectRelated, computeEdgeGeometry, isValidAssetName, wrapText } from './graph';
import { createNode } from './records';
import { bringIntoSight, findNearestPort, fitTo, onGrid, pictureSize, storedSize, toCanvas, zoomAbout } from './view';

const hex = 'a'.repeat(64);

test.each([
  [`${hex}.png`, true],
  [`${hex}.jpeg`, true],
  [`${hex}.jpe`, false],
  [`${hex.toUpperCase()}.png`, false],
  [`${hex}a.png`, false],
  [`${hex.slice(1)}.png`, false],
  [`/${hex}.png`, false],
  [`${hex}.png\n`, false],
  [7, false],
])('%s is the name of a stored picture: %s', (name, isValid) => expect(isValidAssetName(name)).toBe(isValid));

test('a picture that is named several times is found once', () => {
  const reference = `wmasset://${hex}.png`;
  expect(collectAssetRefs({ a: reference, b: [[`看 ${reference} 这里`]] })).toEqual([`${hex}.png`]);
  expect(collectAssetRefs(undefined)).toEqual([]);
});

/**
 * Each letter of a value is one target, so `{ A: 'BC' }` gives A two edges. `id` comes after the
 * spread to replace the one that `createNode` draws.
 */
const graph = (edges: Record<string, string>): wmNode[] =>
  Object.entries(edges).map(([id, targets]) => ({
    ...createNode([], {}, 1),
    id,
    connections: [...targets].map((nodeId) => ({ nodeId, fromPort: 'bottom', toPort: 'top' })),
  }));

// The order counts too: the start comes first, then nodes as they are reached, hence 'BAC'. The
// ring A, B, C ends because a set takes no id twice.
test.each([
  [{ A: 'B', B: '', C: 'B' }, 'B', 'up', 'BAC'],
  [{ A: 'B', B: '', C: 'B' }, 'B', 'down', 'B'],
  [{ A: 'B', B: '', C: 'B' }, 'A', 'all', 'ABC'],
  [{ A: 'B', B: 'C', C: 'A' }, 'A', 'down', 'ABC'],
  [{ A: '' }, 'X', 'all', ''],
] as const)('in %o, from %s %s: %s', (edges, start, mode, related) =>
  expect([...collectRelated(graph(edges), start, mode)].join('')).toBe(related),
);

test('a line leaves and enters its cards straight, and bends neither too little nor too much', () => {
  const bend = (distance: number): number =>
    computeEdgeGeometry({ x: 0, y: 0 }, { x: 0, y: distance }, 'bottom', 'top')[1].y;
  // Half the distance, held between 30 and 180: 20 gives 10, raised to 30; 1000 gives 500, lowered
  // to 180.
  expect([20, 200, 1000].map(bend)).toEqual([30, 100, 180]);
  expect(computeEdgeGeometry({ x: 0, y: 0 }, { x: 0, y: 200 }, 'bottom', 'top')[2]).toEqual({ x: 0, y: 100 });
});

// `length` counts UTF-16 units. The family takes 8 and fills its line alone; four characters and
// the flag take 4 + 4, so 五 goes to a third line. With two lines allowed, the whole flag gives way
// to "…". A character wider than the line still gets one to itself.
test.each([
  ['ab\n\ncd', 9, undefined, ['ab', '', 'cd']],
  ['ab\n\ncd', 9, 2, ['ab', '']],
  ['一二三四五', 2, 2, ['一二', '三…']],
  ['好🙂🙂', 3, 1, ['好…']],
  ['🙂🙂', 1, undefined, ['🙂', '🙂']],
  ['👨‍👩‍👧一二三四🇨🇳五', 8, 2, ['👨‍👩‍👧', '一二三四…']],
])('%j is wrapped to %j', (text, width, maxLines, lines) =>
  expect(wrapText(text, width, ({ length }) => length, maxLines)).toEqual(lines),
);

test('what lies under the pointer stays there while zooming', () => {
  const view = { x: 30, y: -20, zoom: 1 };
  const centre = { x: 200, y: 100 };
  for (const [wanted, zoom] of [
    [2, 2],
    [5, 3],
    [-1, 0.1],
  ] as const) {
    const zoomed = zoomAbout(view, wanted, centre);
    expect(zoomed.zoom).toBe(zoom);
    expect(toCanvas(zoomed, centre).x).toBeCloseTo(170);
    expect(toCanvas(zoomed, centre).y).toBeCloseTo(120);
  }
});

test('all cards fit into the window, in its middle', () => {
  const card = { ...createNode([], { x: 0, y: 0 }, 1), width: 840, height: 240 };
  // At zoom 0.5 the card measures 420 × 120, which leaves (500 − 420) / 2 = 40 at the sides and
  // (500 − 120) / 2 = 190 above and below.
  expect(fitTo([card], storedSize, { width: 500, height: 500 })).toEqual({ x: 40, y: 190, zoom: 0.5 });
  expect(fitTo([], storedSize, { width: 500, height: 500 })).toEqual({ x: 0, y: 0, zoom: 1 });
});

// A margin of 24 remains: the right edge at 500 + 220 = 720 must come to 600 − 24 = 576, hence
// −144. The long card ends at 1000 and moves by −424 to the same 576.
test.each([
  ['in sight already', { x: 100, y: 100 }, { x: 0, y: 0 }],
  ['beyond the right edge', { x: 500, y: 100 }, { x: -144, y: 0 }],
  ['above', { x: 100, y: -200 }, { x: 0, y: 224 }],
  ['longer than the window', { x: 100, y: 100, height: 900 }, { x: 0, y: -424 }],
])('what is %s comes into sight by the shortest way', (_, part, moved) => {
  const card = { width: 220, height: 100, ...part };
  const view = { x: 0, y: 0, zoom: 1 };
  expect(bringIntoSight(view, card, { width: 600, height: 600 })).toEqual({ ...moved, zoom: 1 });
});

test.each([
  [1000, 500, 220, 110],
  [100, 400, 180, 180],
  [50, 50, 180, 80],
  [3000, 30, 220, 80],
])('a picture of %i × %i measures %i × %i on its card', (width, height, ...shown) =>
  expect(Object.values(pictureSize({ width, height }))).toEqual(shown),
);

test('cards are put on the grid', () => expect([201, 205, 12, -12].map(onGrid)).toEqual([192, 216, 24, 0]));

test('a line reaches the nearest port of another card, further when all is small', () => {
  // Different times keep the two ids apart, as neither call sees the other card.
  const nodes = [createNode([], { x: 0, y: 0 }, 1), createNode([], { x: 300, y: 0 }, 2)];
  const [own, other] = nodes as [wmNode, wmNode];
  const point = { x: 240, y: 60 };
  // The left port at (300, 60) is 60 units away: too far at zoom 1, near enough at 0.5. The card's
  // own right port is only 20 away and doesn't count.
  expect(findNearestPort(nodes, point, own.id, 1)).toBeUndefined();
  expect(findNearestPort(nodes, point, own.id, 0.5)).toMatchObject({ nodeId: other.id, port: 'left' });
  expect(findNearestPort(nodes, { x: 220, y: 60 }, own.id, 2)).toBeUndefined();
});

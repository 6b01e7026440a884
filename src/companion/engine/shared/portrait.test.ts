/*
 * Checks the portrait's markup as text, without a browser. A generated set of specs covers the
 * parts and emotions on each body and compares layers drawn singly with the whole picture. The
 * other tests pin down how loose or imported input is normalised, when blush and sleep marks
 * appear, and where eyes and wings end up. Several of them read numbers out of the markup with
 * patterns, so a change in its format can fail them even if the picture looks the same.
 */
import { expect, test } from 'vitest';
import { EMOTION_IDS } from './emotions';
import { accessoryIds, bodyIds, faceIds, mouthIds } from './parts';
import { buildInner, buildSVG, layer, normalize, type PortraitSpec } from './portrait';

/**
 * In drawing order, back to front. The first test joins the layers in this order, so a layer added
 * to the portrait or moved within it must be changed here too.
 */
const LAYERS = ['acc-back', 'traits-back', 'body', 'traits-front', 'face', 'mouth', 'zzz', 'acc-front'];

/** Every part and emotion once on every body. */
const SPECS: PortraitSpec[] = bodyIds.flatMap((body) => [
  ...faceIds.map((face) => ({ body, face: { id: face, gap: 3, offsetX: 2.5 } })),
  ...mouthIds.map((mouth) => ({ body, mouth: { id: mouth, scale: 1.2 } })),
  ...accessoryIds.map((accessory) => ({ body, accessory: { id: accessory, rotate: 10 } })),
  ...EMOTION_IDS.map((emotion) => ({ body, emotion })),
]);

test('a layer drawn alone is the same, character for character, as in the whole portrait', () => {
  for (const spec of SPECS) {
    const layers = LAYERS.map((name) => layer(spec, name));
    expect(buildInner(spec)).toBe(`<g class="lw-root">${layers.join('')}</g>`);
  }
  // Catches a missing field or failed sum that both ways of drawing would share, and which the
  // comparison above would therefore let through.
  expect(SPECS.map(buildInner).join('')).not.toMatch(/NaN|undefined|Infinity/);
});

test.each<[string, PortraitSpec, Partial<ReturnType<typeof normalize>>]>([
  [
    'nothing chosen',
    {},
    { body: 'dog', face: 'droopy', mouth: 'flat', accessory: 'none', emotion: 'calm', bodyColor: '#FFF8EC' },
  ],
  [
    'the mouth follows the emotion, not the persona',
    { body: 'cat', emotion: 'happy' },
    { face: 'almond', mouth: 'smile' },
  ],
  ['a chosen mouth stays', { mouth: 'oh', emotion: 'happy' }, { mouth: 'oh' }],
  [
    'inherited names are no ids',
    { body: 'constructor', face: 'toString', mouth: 'valueOf', accessory: 'constructor', emotion: '__proto__' },
    { body: 'dog', face: 'droopy', mouth: 'flat', accessory: 'none', emotion: 'calm' },
  ],
  [
    'an unknown placed part keeps its placement',
    { body: 'bear', face: { id: 'old', gap: 4, scale: Number.NaN } },
    { face: 'dot', faceOpts: { offsetX: 0, offsetY: 0, scale: 1, gap: 4 } },
  ],
])('%s', (_name, spec, expected) => {
  // Only the fields named in a row are compared. In the last row the NaN scale becomes 1 and the
  // absent offsets 0, while the gap of 4 survives the switch to the bear's own face.
  expect(normalize(spec)).toMatchObject(expected);
});

test.each(['"/><img src=x onerror="alert(1)">&', 'url(https://example.com/a.svg#b)'])(
  'an imported look whose colour is %s keeps its animal’s own',
  (bodyColor) => {
    // The whole drawing must equal the default one, so no piece of the rejected colour may remain
    // anywhere in it.
    expect(buildSVG({ bodyColor })).toBe(buildSVG({}));
  },
);

test('only some emotions blush, only "off" sleeps, and a blend may borrow another blush', () => {
  const blushing = EMOTION_IDS.filter((emotion) => layer({ emotion }, 'face').includes('<ellipse'));
  expect(blushing).toEqual(['happy', 'sleepy', 'shy', 'wronged', 'love']);
  expect(EMOTION_IDS.filter((emotion) => layer({ emotion }, 'zzz'))).toEqual(['off']);
  const calm = layer({}, 'face');
  const lent = layer({}, 'face', { blushEmotion: 'shy' });
  expect(lent).toContain('opacity="0.8"');
  // Calm has no blush of its own, so taking the borrowed ellipses out must give back exactly the
  // calm face.
  expect(lent.replace(/<ellipse[^>]*>/g, '')).toBe(calm);
});

test('the gap moves the eyes and leaves the blush', () => {
  const near = layer({ emotion: 'shy' }, 'face');
  const apart = layer({ emotion: 'shy', face: { id: 'droopy', gap: 3 } }, 'face');
  const blush = /<ellipse[^>]*>/g;
  expect(apart.match(blush)).toEqual(near.match(blush));
  // The droopy eyes sit 24 from the axis, and a gap of 3 moves each one outwards by 3, to 27.
  expect([...apart.matchAll(/data-cx="(.*?)"/g)].map(([, x]) => x)).toEqual(['-27', '27']);
});

test('wings of any size grow out of the body', () => {
  /** How near the left wing comes to the animal's axis, at x = 120. */
  const gap = (body: string, scale: number): number => {
    const drawing = layer({ body, accessory: { id: 'wings', scale } }, 'acc-back');
    const [, size, place, feathers] = drawing.match(
      /scale\((.+?)\).*?translate\((\d+) \d+\) rotate\(14\)">(.*?)<\/g>/,
    )!;
    // The first number of each coordinate pair is its x; the largest is the left wing's inner
    // edge. The 14 degree turn is not worked in, so the result serves to compare sizes, not as an
    // exact distance.
    const across = [...feathers!.matchAll(/(-?[\d.]+) -?[\d.]+/g)].map(([, x]) => Number(x));
    return Number(size) * (120 - Number(place) - Math.max(...across));
  };
  // Between scale 1 and 1.8 the inner edge may shift by less than 6 units. The body is passed as
  // the message so that a failure names the animal.
  for (const body of bodyIds) expect(Math.abs(gap(body, 1.8) - gap(body, 1)), body).toBeLessThan(6);
});

/*
 * Checks that shape lookups fall back for ids without an entry of their own, even for names that
 * every object inherits, and that both lists of animals keep the same order.
 */
import { expect, test } from 'vitest';
import { hash, rng } from '../../../base/data/shared/random';
import { BODIES, bodyIds, mouthIds } from './parts';
import { paletteOf } from './portrait';
import * as shapes from './shapes';

const palette = paletteOf({ body: 'duck', bodyColor: BODIES.duck.color });

test('the duck wears a beak of its own for every mouth, and the flat one for any other', () => {
  // The seed is the same throughout, so beaks can differ only through the mouth.
  const beaks = mouthIds.map((mouth) => shapes.duckMouth(mouth, palette, rng(1)));
  expect(new Set(beaks).size).toBe(mouthIds.length);
  expect(shapes.duckMouth('constructor', palette, rng(1))).toBe(beaks[0]);
});

test('an unknown animal is a dog', () => {
  expect(shapes.metrics('hasOwnProperty')).toBe(shapes.metrics('dog'));
  expect(shapes.bodyPaths('fox', rng(hash('x')))).toEqual(shapes.bodyPaths('dog', rng(hash('x'))));
  expect(bodyIds).toEqual(shapes.ids);
});

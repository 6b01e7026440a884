/*
 * Checks the places of the snacks with worked numbers for a wide, a smallest and a flattened arc.
 */
import { expect, test } from 'vitest';
import { snackPlaces } from './snack-arc';

test('ten snacks stand in two arcs around a pet 320 px high', () => {
  const places = snackPlaces(10, 160, false, 200);
  // The radius is (160 + 32) / sin 70°, about 204, and steps of 35° put the third snack level with
  // the pet's middle.
  expect(places.slice(0, 5)).toEqual([
    { x: -70, y: -192 },
    { x: -167, y: -117 },
    { x: -204, y: 0 },
    { x: -167, y: 117 },
    { x: -70, y: 192 },
  ]);
  expect(places[5]).toEqual({ x: 70, y: -192 });
  // Here (50 + 32) / sin 70° is only about 87, so the least radius of 140 holds.
  expect(snackPlaces(10, 50, false, 200)[2]).toEqual({ x: -140, y: 0 });
  // A low window presses the arcs flat.
  expect(snackPlaces(10, 50, false, 100)[0]).toEqual({ x: -48, y: -100 });
});

/*
 * Feeds `draw` with scripted numbers and checks the look, its special marks and how many numbers
 * were used. The count matters because an extra or missing call would shift each later choice.
 */
import { expect, test } from 'vitest';
import { draw, isSoul, pools } from './draw';

/** Gives these numbers in order, and counts them. */
function source(...numbers: number[]) {
  let taken = 0;
  return { next: () => numbers[taken++ % numbers.length] as number, taken: () => taken };
}

// Four numbers go to the parts, then one to each limited colour until one hits. In the last row
// 0.5 misses and 0.01 is below 0.03, which makes six; if both miss, a seventh picks the standard
// colour.
test.each([
  [[0], ['dog', 'dot', 'flat', 'none', '#EFC182'], { soul: false, limitedColor: 0, colorName: '焦糖奶油' }, 5],
  [[Number.NaN], ['dog', 'dot', 'flat', 'none', '#EFC182'], { limitedColor: 0 }, 5],
  [[1], ['duck', 'wide', 'smirk', 'scarf', '#FBE3EE'], { soul: false, limitedColor: null, colorName: '樱粉' }, 7],
  [[0, 0.45, 0, 0.5, 0.5, 0.01], ['dog', 'droopy', 'flat', 'flower', '#D5EADB'], { soul: true, limitedColor: 1 }, 6],
])('the random numbers %j always draw the same look', (numbers, parts, result, taken) => {
  const random = source(...numbers);
  const drawn = draw(random.next);
  const { body, face, mouth, accessory, bodyColor } = drawn.spec;
  expect([body, face, mouth, accessory, bodyColor]).toEqual(parts);
  expect(drawn).toMatchObject(result);
  expect(random.taken()).toBe(taken);
});

test('wings are never drawn, and a placed part counts for the soul match', () => {
  expect(pools().accessories.map(({ id }) => id)).toEqual([
    'none',
    'beret',
    'bow',
    'flower',
    'crown',
    'speech',
    'scarf',
  ]);
  expect(isSoul({ body: 'cat', face: { id: 'almond', offsetX: 3 }, mouth: 'smirk' })).toBe(true);
  // Plain objects inherit `constructor`, which must not pass for a body.
  expect([null, {}, { body: 'constructor' as 'cat' }].map(isSoul)).toEqual([false, false, false]);
});

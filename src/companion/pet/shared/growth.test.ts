/*
 * Checks the way from experience to level, stage and progress, and from intimacy to its tier,
 * mostly at the edges between two steps.
 */
import { expect, test } from 'vitest';
import { bondOf, levelInfo, petLevelFromTotal, progressInLevel, stageForLevel } from './growth';

test.each([
  [0, 1, 'sprout'],
  [9, 1, 'sprout'],
  [10, 2, 'sprout'],
  [1199, 15, 'sprout'],
  [1200, 16, 'growth'],
  [4650, 31, 'bloom'],
  [17_699, 59, 'glow'],
  [17_700, 60, 'glow'],
  [21_750, 60, 'glow'],
])('%i experience is level %i, %s', (total, level, stage) => {
  // By the formula alone 21,750 would be level 66; the clamp holds it at 60.
  expect(petLevelFromTotal(total)).toBe(level);
  expect(stageForLevel(level).id).toBe(stage);
});

test('the level follows the five attributes, whatever part of them is stored', () => {
  expect(levelInfo({})).toMatchObject({ total: 0, level: 1, progress: 0 });
  // Strength gives 10 for level 2 plus 5; wisdom counts as level 1 and gives 5. Level 2 runs from
  // 10 to 30, so 20 is half way.
  expect(levelInfo({ strength: { level: 2, exp: 5 }, wisdom: { level: -3, exp: 5.9 } })).toMatchObject({
    total: 20,
    level: 2,
    progress: 0.5,
  });
  expect(progressInLevel(21_750, 60)).toBe(1);
});

test.each([
  [-5, '初识'],
  [49, '初识'],
  [50, '熟悉'],
  [1500, '羁绊'],
])('an intimacy of %i is called %s', (intimacy, name) => {
  expect(bondOf(intimacy).name).toBe(name);
});

/*
 * Feeds made-up click times to a fresh counter per row and compares the place it gives each click.
 */
import { expect, test } from 'vitest';
import { ClickCounter } from './clicks';

// In the flurry row the click at 0 still counts at 2000, as exactly two seconds are within.
test.each<[string, number[], (number | 'flurry')[]]>([
  ['slow ones stand alone', [0, 300, 700], [1, 1, 1]],
  ['quick ones make a run', [0, 250, 500], [1, 2, 3]],
  ['five in two seconds, whatever their pace', [0, 250, 900, 1500, 2000, 2100], [1, 2, 1, 1, 'flurry', 1]],
  ['five in a little more', [0, 600, 1200, 1800, 2400], [1, 1, 1, 1, 1]],
])('%s', (_, times, places) => {
  const clicks = new ClickCounter();
  expect(times.map((time) => clicks.click(1_700_000_000_000 + time))).toEqual(places);
});

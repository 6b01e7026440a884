/*
 * Checks that low needs are voiced normally but left out at a bad time.
 */
import { expect, test } from 'vitest';
import { stateLine } from './state-line';

test('at a bad time nobody hears that she is hungry', () => {
  const needs = { hunger: 10, mood: 50, energy: 10 } as Parameters<typeof stateLine>[0];
  expect(stateLine(needs)).toContain('想被投喂');
  expect(stateLine(needs, true)).not.toMatch(/投喂|自然地带上/);
});

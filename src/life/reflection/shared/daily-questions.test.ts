/*
 * Pins the questions of one date, so that a changed draw is noticed.
 */
import { expect, test } from 'vitest';
import { questionsOf } from './daily-questions';

test('a date asks the same three questions as on the phone', () => {
  expect(questionsOf('2026-01-01').map(({ id }) => id)).toEqual(['compassion_1', 'growth_1', 'emotion_3']);
});

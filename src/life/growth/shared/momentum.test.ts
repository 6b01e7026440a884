/*
 * Checks activeRun against a fixed local noon, with events that differ only in time and validity.
 */
import { expect, test } from 'vitest';
import type { GrowthEvent } from '../../../shell/store/shared/records';
import { activeRun } from './momentum';

/**
 * Months count from 0, so this is 10 March.
 */
const NOW = new Date(2026, 2, 10, 12);
const event = (day: number, hour: number, minute = 0, valid = true): GrowthEvent => {
  const timestamp = new Date(2026, 2, day, hour, minute).toISOString();
  const source = { actionType: 'diary', sourceId: 'd', attribute: 'experience', value: 5, metadata: {} } as const;
  return { id: timestamp, timestamp, valid, ...source };
};

// In the last case the event of the 11th is dropped and the 10th is empty, so the run ends at 0
// before the 9th is looked at.
test.each([
  ['from midnight to midnight, in any order', [event(9, 0), event(10, 0), event(8, 23, 59)], 3],
  ['a withdrawn day is a gap', [event(10, 9), event(9, 9, 0, false), event(8, 9)], 1],
  ['a clock that was ahead counts for nothing', [event(11, 9), event(9, 9)], 0],
])('active days in a row: %s', (_, events, run) => {
  expect(activeRun(events, NOW)).toBe(run);
});

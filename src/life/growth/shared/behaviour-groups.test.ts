/*
 * Checks the list of newest behaviours end to end: diaries are reported, one is withdrawn, and the
 * rest are grouped and summed.
 */
import { expect, test } from 'vitest';
import { completeStats } from './attributes';
import { gainsOf, newestBehaviours } from './behaviour-groups';
import { type Growth, report, withdraw } from './behaviours';

/**
 * A fixed clock and a fixed random number keep the outcome the same on every run.
 */
const at = (day: string) => ({ now: new Date(`${day}T09:00:00`), random: () => 0.5 });
/**
 * A length of 120 passes the diary's bonus threshold of 100, which lifts wisdom from 1 to 2.
 */
const diary = (growth: Growth, id: string, day: string) =>
  report(growth, { action: 'diary', sourceId: id, metadata: { length: 120 } }, at(day)).growth;

test('each behaviour of a day is one row with its sums; withdrawn ones are left out', () => {
  let growth: Growth = { stats: completeStats(), events: [] };
  // "long ago" lies beyond the usual 30 days, so it is found only because too few recent rows make
  // the search go through all events.
  for (const [id, day] of [
    ['long ago', '2024-01-01'],
    ['withdrawn', '2025-03-08'],
    ['newest', '2025-03-09'],
  ] as const)
    growth = diary(growth, id, day);
  growth = withdraw(growth, 'diary', 'withdrawn');
  const rows = newestBehaviours(growth.events, 5, at('2025-03-10').now);
  expect(rows.map(({ sourceId }) => sourceId)).toEqual(['newest', 'long ago']);
  expect(gainsOf(rows[0]!)).toEqual([
    { attribute: 'wisdom', value: 2 },
    { attribute: 'experience', value: 2 },
    { attribute: 'composure', value: 1 },
  ]);
});

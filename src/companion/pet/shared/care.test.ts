/*
 * Checks the rules of care with fixed times and days, so that no expected result depends on the
 * clock of the machine. `day` plays a chain of interactions, in which each starts from the needs
 * and the ledger that the last successful one left; the other tests call the functions directly
 * with small inputs.
 */
import { expect, test } from 'vitest';
import { decayNeeds, emotionForNeeds, emptyLedger, type Interaction, interact, recentLedgers } from './care';

const NEEDS = { hunger: 50, mood: 50, energy: 50 };
const NOON = Date.parse('2026-03-02T12:00:00Z');

/** The answers to interactions one after another, each so many ms after noon. */
function day(...tries: [Interaction, string | null, number][]) {
  let ledger = emptyLedger();
  let states = { ...NEEDS };
  return tries.map(([type, food, after]) => {
    const result = interact({ states, ledger }, type, food, NOON + after, () => 0);
    // A refusal leaves both as they were, so it costs neither a count nor a new cooldown.
    if (result.ok) ({ ledger, states } = result);
    return result;
  });
}

test('a day of feeding ends at its caps, which are told before a cooldown', () => {
  const minute = 60_000;
  const strawberries = [0, 1, 2, 3].map((n): [Interaction, string, number] => ['feed', 'strawberry', n * minute]);
  const results = day(
    ...strawberries,
    ['feed', 'apple', 4 * minute],
    ['feed', 'apple', 4 * minute + 10_000],
    ['feed', 'tea', 5 * minute],
    ['feed', 'tea', 5 * minute],
  );
  expect(results.map((result) => (result.ok ? 'ok' : result.reason))).toEqual([
    'ok',
    'ok',
    'ok',
    'food-cap',
    'ok',
    'cooling',
    'ok',
    'cap',
  ]);
  // 30 s of cooldown less the 10 s since the last apple.
  expect(results[5]).toMatchObject({ remainMs: 20_000 });
  // Three strawberries bring 75 hunger, cut at 100, and 15 mood.
  expect(results[2]).toMatchObject({ states: { hunger: 100, mood: 65, energy: 50 }, intimacyDelta: 1 });
});

test('what happened while the clock was ahead keeps nobody waiting', () => {
  const [, afterwards] = day(['pet', null, 6 * 3_600_000], ['pet', null, 0]);
  expect(afterwards).toMatchObject({ ok: true });
});

test('playing tires, but never below nothing; an unknown food changes nothing', () => {
  const tired = { states: { ...NEEDS, energy: 5 }, ledger: emptyLedger() };
  // Energy stops at 0, while the delta still names the full 8.
  expect(interact(tired, 'play', null, NOON)).toMatchObject({ states: { energy: 0 }, deltas: { energy: -8 } });
  // A name that plain objects inherit must not pass for a food.
  expect(interact(tired, 'feed', 'constructor', NOON)).toMatchObject({ ok: false, reason: 'unknown' });
  expect(tired.ledger).toEqual(emptyLedger());
});

// Charged days stop at 3, and easy mode halves them first: 4 days cost 36 hunger, or 24 when easy.
// A day ahead, or one not written as YYYY-MM-DD, costs none.
test.each([
  ['2026-03-02', false, 0, 50],
  ['2026-03-01', true, 1, 44],
  ['2026-03-01', false, 1, 38],
  ['2026-02-26', false, 4, 14],
  ['2026-02-26', true, 4, 26],
  ['2026-02-25', true, 5, 20],
  ['2026-03-09', false, 0, 50],
  ['2026-2-1', false, 0, 50],
])('since %s (easy: %s) %i days went by and leave a hunger of %i', (last, easy, days, hunger) => {
  expect(decayNeeds(NEEDS, last, '2026-03-02', easy)).toMatchObject({ days, states: { hunger } });
});

// The first row is hungry, too, yet tiredness wins.
test.each([
  [{ energy: 20, hunger: 10 }, '06'],
  [{ mood: 39 }, '15'],
  [{ hunger: 29 }, '03'],
  [{ mood: 69 }, '02'],
  [{}, '10'],
])('needs %j look like emotion %s', (needs, emotion) => {
  expect(emotionForNeeds(needs)).toBe(emotion);
});

test('ledgers older than three days go', () => {
  const ledgers = Object.fromEntries(
    ['2026-02-26', '2026-02-27', '2026-03-02', '2026-03-09'].map((d) => [d, emptyLedger()]),
  );
  expect(Object.keys(recentLedgers(ledgers, '2026-03-02'))).toEqual(['2026-02-27', '2026-03-02', '2026-03-09']);
});

/*
 * Checks when the pet talks and which line it chooses. Random is fixed at 0, so a pick is the
 * first line of its list unless that one was just said. A new PetSpeech has its last change at 0,
 * so its first idle line doesn't wait for a pause.
 */
import { expect, test } from 'vitest';
import { readBehavior } from './behavior';
import { PetSpeech, type SpeechContext } from './speech';

const at = (hour: number, minute = 0): number => +new Date(2026, 2, 2, hour, minute);
const MINUTE = 60_000;

function context(behavior: object = {}, rest: Partial<SpeechContext> = {}): SpeechContext {
  return {
    behavior: readBehavior(behavior),
    states: { hunger: 80, mood: 80, energy: 80 },
    recent: [],
    history: [],
    ...rest,
  };
}
/**
 * One below the limit of 30 from which hunger is no longer mentioned.
 */
const HUNGRY = { states: { hunger: 29, mood: 80, energy: 80 } };

test.each<[string, SpeechContext, number, boolean]>([
  ['by day', context(), at(12), true],
  ['switched off, even when hungry', context({ speech: false }, HUNGRY), at(12), false],
  ['in the quiet hours, even when hungry', context({}, HUNGRY), at(23, 30), false],
  ['when they end', context({}, HUNGRY), at(8), true],
  ['with equal hours, which are none', context({ dnd: { start: '08:00', end: '08:00' } }), at(8), true],
  ['before 22:30, which counts as 22', context({ dnd: { start: '22:30', end: '6:45' } }), at(22, 5), false],
])('talks %s: %#', (_, ctx, now, talks) => {
  expect(new PetSpeech(() => 0).line(ctx, now) !== null).toBe(talks);
});

test('idle lines keep their pause and never repeat; needs come at once, in turns', () => {
  const speech = new PetSpeech(() => 0);
  const idle = context({ address: '同学' });
  // The call at minute 14 gets null and doesn't restart the pause, so a line is due again at
  // minute 15.
  const [first, soon, later] = [0, 14, 15].map((minute) => speech.line(idle, at(12, minute)));
  expect(first).toMatch(/^同学，/);
  expect(soon).toBeNull();
  expect(later).toMatch(/^同学，/);
  expect(later).not.toBe(first);
  // The picks are the first line, the second to avoid a repeat, then the first again: two
  // different lines in three calls.
  const hungry = [1, 2, 3].map((second) => speech.line(context({}, HUNGRY), at(12, 20) + second));
  expect(new Set(hungry).size).toBe(2);
});

test('the newest thing done is answered for five minutes, with the pomodoros of the day', () => {
  const now = at(0, 10) + 12 * 60 * MINUTE;
  const feast = (ts: number) =>
    ({
      ts: new Date(ts).toISOString(),
      type: 'interact',
      sub: 'pomodoro-feast',
      food: null,
      deltas: {},
      intimacyDelta: 0,
      line: '',
    }) as const;
  // The first feast falls one minute before midnight, on the day before, so only two count for
  // today.
  const history = [feast(at(0) - MINUTE), feast(at(0) + MINUTE), feast(now - MINUTE)];
  const done = (minutes: number) =>
    context({}, { history, recent: [{ type: 'pomodoro_done', at: now - minutes * MINUTE }] });
  expect(new PetSpeech(() => 0).line(done(4), now)).toBe('今天第 2 颗番茄落地，我都吃饱啦');
  // After six minutes an idle line for the day comes instead. It may mention a tomato too, so the
  // check needs the longer phrase.
  expect(new PetSpeech(() => 0).line(done(6), now)).not.toContain('番茄落地');
});

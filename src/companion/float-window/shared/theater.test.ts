/*
 * Runs the theater on a simulated clock and checks when it acts and which faces it picks. The
 * watch helper steps through the hours with a fixed or seeded random source, so each run gives the
 * same list.
 */
import { expect, test } from 'vitest';
import { readFloatBehavior } from './behavior';
import { FloatTheater, sceneTime } from './theater';

const MINUTE = 60_000;
const AWAKE = { face: '02', isShown: true, isBusy: false };

/** Checks every half minute, and tells what is shown and when. */
function watch(
  from: string,
  hours: number,
  { behavior = {}, stage = {}, random = () => 0.5 }: { behavior?: object; stage?: object; random?: () => number } = {},
): { face: string; at: string }[] {
  // A date and time without a zone is read as local time, which getHours and toTimeString use too,
  // so the results hold in any zone.
  const start = new Date(from).getTime();
  const theater = new FloatTheater(start, random);
  const shown: { face: string; at: string }[] = [];
  for (let now = start; now <= start + hours * 60 * MINUTE; now += MINUTE / 2) {
    const scene = theater.check(now, readFloatBehavior(behavior), { ...AWAKE, ...stage });
    if (scene) shown.push({ face: scene.face, at: new Date(now).toTimeString().slice(0, 5) });
  }
  return shown;
}

// Busy is tested before the hour, so 02:00 gives focus and not night. Saturday is day 6, and 6 % 6
// is 0, which turns its working hours into morning.
test.each([
  ['2026-07-04T10:00', false, 'morning'], // Saturday
  ['2026-07-06T10:00', false, 'workday'],
  ['2026-07-06T08:59', false, 'morning'],
  ['2026-07-06T18:00', false, 'evening'],
  ['2026-07-06T23:00', false, 'night'],
  ['2026-07-06T05:59', false, 'night'],
  ['2026-07-06T02:00', true, 'focus'],
])('%s, busy %s: %s', (date, isBusy, time) => {
  expect(sceneTime(new Date(date), isBusy)).toBe(time);
});

test('scenes keep their distance, never come twice in a row, and leave the night alone', () => {
  let seed = 7;
  // The seed runs on from one liveliness to the next, so the order of the three counts is part of
  // the result.
  const random = () => {
    seed = (seed * 16_807) % 2_147_483_647;
    return seed / 2_147_483_647;
  };
  const count = (liveliness: string): number => {
    const shown = watch('2026-07-06T10:00', 4, { behavior: { liveliness, timeAware: false }, random });
    expect(shown.every(({ face }, index) => face !== shown[index + 1]?.face)).toBe(true);
    return shown.length;
  };
  const [quiet, normal, drama] = ['quiet', 'normal', 'drama'].map(count) as [number, number, number];
  // The mean gaps of 23, 11.5 and 5.75 minutes make about 10, 21 and 42 scenes in four hours.
  expect([quiet >= 8 && quiet <= 12, normal >= 16 && normal <= 24, drama >= 32 && drama <= 48]).toEqual([
    true,
    true,
    true,
  ]);
  // The night has no scenes, so the 23:00 feeling is all that comes, at the first check.
  expect(watch('2026-07-06T23:30', 6, {})).toEqual([{ face: '03', at: '23:30' }]);
  for (const stage of [{ face: '00' }, { face: undefined }, { isShown: false }])
    expect(watch('2026-07-06T10:00', 2, { stage })).toEqual([]);
  expect(watch('2026-07-06T05:00', 24, { behavior: { theater: false } })).toEqual([]);
});

test('it feels the time of day, once each day', () => {
  // Being busy selects the focus scenes, which have none of these three faces; the evening scenes
  // would mix in their own '06'.
  const feelings = watch('2026-07-06T00:00', 48, { stage: { isBusy: true } }).filter(({ face }) =>
    ['01', '06', '03'].includes(face),
  );
  const day = [
    { face: '01', at: '06:00' },
    { face: '06', at: '14:30' },
    { face: '03', at: '23:00' },
  ];
  expect(feelings).toEqual([...day, ...day]);
});

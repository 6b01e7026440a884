/*
 * Checks the rules that turn stored looks, emotion ids, idle settings and model replies into what
 * the engine accepts. Each table pairs an input with its exact result. Names such as constructor
 * recur because a plain property lookup would find them on any object.
 */
import { expect, test } from 'vitest';
import { planEmotion } from './emotion-ids';
import { mapIdle } from './idle-times';
import { translateSpec } from './looks';
import { emotionOfState, emotionOfText, resolveEmotionId } from './reply-emotions';

const DOG = { body: 'dog', bodyColor: '#FFF5E9' };

// Wrong forms fall back field by field, not as a whole. In the last row the text scale, the NaN
// gap and the rotation, which a face may not have, drop out while offsetX stays.
test.each<[unknown, object]>([
  [null, DOG],
  [[1], DOG],
  [{ body: { id: 'cat' }, bodyColor: 5, face: 7, mouth: {} }, DOG],
  [{ accessory: 'bowtie' }, { ...DOG, accessory: 'scarf' }],
  [{ accessory: { id: 'balloon', rotate: 10 } }, { ...DOG, accessory: { id: 'speech', rotate: 10 } }],
  [{ accessory: 'constructor' }, { ...DOG, accessory: 'constructor' }],
  [
    { face: { id: 'bean', offsetX: 5, scale: '2', gap: Number.NaN, rotate: 3 } },
    { ...DOG, face: { id: 'bean', offsetX: 5 } },
  ],
])('a stored look %j is drawn as %j', (stored, spec) => {
  expect(translateSpec(stored)).toEqual(spec);
});

test.each<[string, string, string, Omit<ReturnType<typeof planEmotion>, 'next'>]>([
  ['repeated', 'doubt', '30', {}],
  ['only the antic is new', 'calm', '32', { antic: 'dash' }],
  ['only the name is new', 'happy', '33', {}],
  ['both are new', 'calm', '34', { emotion: 'wronged', antic: 'shiver' }],
  ['sleep', 'happy', '06', { flag: 'sleep' }],
  ['waking', 'sleepy', '01', { flag: 'wake' }],
  ['unknown', 'happy', '15', { emotion: 'calm' }],
  ['inherited name', 'happy', 'constructor', { emotion: 'calm' }],
])('emotion id, %s', (_name, emo, id, expected) => {
  const { next, ...plan } = planEmotion({ num: emo === 'doubt' ? '30' : '02', emo }, id);
  expect(plan).toEqual(expected);
  // The requested id is remembered even when it is unknown and calm is shown instead.
  expect(next.num).toBe(id);
});

// Second row: 2 s is raised to 5, and 10 - 5 - 35 = -30 is raised to 5 too. The results are
// compared by position, so the key order of mapIdle counts.
test.each([
  [{ standbyAfter: 45_000, sleepAfter: 120_000 }, 1, [45, 35, 40]],
  [{ standbyAfter: 2000, sleepAfter: 10_000 }, 1, [5, 35, 5]],
  [{}, 0.5, [22.5, 17.5, 50]],
  [{ sleepAfter: Number.POSITIVE_INFINITY }, 1, [45, 35, Number.POSITIVE_INFINITY]],
])('idle times %j at speed %d', (idle, speed, expected) => {
  expect(Object.values(mapIdle(idle, speed))).toEqual(expected);
});

test('only what a model may say reaches the character', () => {
  expect(['happy', 'Happy', '34', '15', '034', 'constructor', ''].map(resolveEmotionId)).toEqual([
    '10',
    null,
    '34',
    null,
    null,
    null,
    null,
  ]);
  expect(['太好了！', '抱歉，我不太确定', '今天多云'].map(emotionOfText)).toEqual(['10', '12', '02']);
  // An unknown state ends at the same id as a neutral text.
  expect(['thinking', 'toString'].map(emotionOfState)).toEqual(['30', '02']);
});

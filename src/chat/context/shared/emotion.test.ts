import { expect, test } from 'vitest';
import { detectEmotionSignal, withEmotion } from './emotion';

test.each([
  ['又焦虑又快崩溃了', 'distress'],
  ['不知道该往哪个方向走', 'distress'],
  ['不知道\n方向盘在哪', 'neutral'],
  ['被冤枉了，好气', 'wronged'],
  ['烦死了，也担心', 'angry'],
  ['有点忐忑', 'anxious'],
  ['很失落', 'sad'],
  ['好累', 'tired'],
  ['', 'neutral'],
])('"%s" sounds %s', (text, signal) => {
  expect(detectEmotionSignal(text)).toBe(signal);
});

test('the log keeps the last 30 low moods', () => {
  const now = new Date('2026-03-07T23:30:00');
  const log = Array.from({ length: 30 }, (_, ts) => ({ ts, signal: 'sad' as const, date: '2026-03-01' }));
  expect(withEmotion(log, 'tired', now)).toEqual([
    ...log.slice(1),
    { ts: now.getTime(), signal: 'tired', date: '2026-03-07' },
  ]);
  expect(withEmotion(log, 'neutral', now)).toBeNull();
});

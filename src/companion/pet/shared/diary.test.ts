/*
 * Checks that an entry follows from the day's counts, the date and the remembered quiet scenes,
 * and how many lines it has.
 */
import { expect, test } from 'vitest';
import { type DayStats, petDiary } from './diary';

const NOTHING: DayStats = { pomodoros: 0, diaries: 0, txns: 0, interactions: 0, coins: 0 };
/**
 * Two months of 28 days and the start of a third, so that each date exists.
 */
const days = Array.from(
  { length: 60 },
  (_, i) => `2026-${String(1 + Math.floor(i / 28)).padStart(2, '0')}-${String(1 + (i % 28)).padStart(2, '0')}`,
);

test('the same day always tells the same', () => {
  expect(petDiary({ ...NOTHING, txns: 4 }, '2026-03-02')).toEqual(petDiary({ ...NOTHING, txns: 4 }, '2026-03-02'));
});

test('quiet days in a row never tell a scene of the last five again', () => {
  let recent: number[] = [];
  for (const day of days) {
    const { content, quiet } = petDiary(NOTHING, day, recent);
    expect(content).toMatch(/^🐾 .+\n.+$/);
    // A quiet number is its scene times 16 plus its tail: 35 is scene 2 with tail 3.
    const scene = Math.floor(quiet! / 16);
    expect(recent.slice(0, 5).map((combo) => Math.floor(combo / 16))).not.toContain(scene);
    recent = [quiet!, ...recent].slice(0, 14);
  }
});

test('a full day tells two things and its coins', () => {
  const full = petDiary({ pomodoros: 4, diaries: 1, txns: 9, interactions: 9, coins: 35 }, '2026-03-02');
  expect(full.quiet).toBeNull();
  // Only the first two families with a count are told, so txns and interactions drop out here,
  // though both are high.
  const [first, second, tail, ...more] = full.content.split('\n');
  expect(first).toContain('4 颗番茄');
  expect(second).toMatch(/手账/);
  expect(tail).toContain('35 枚硬币');
  expect(more).toEqual([]);
  expect(petDiary({ ...NOTHING, coins: 5 }, '2026-03-02').content.split('\n')).toHaveLength(2);
});

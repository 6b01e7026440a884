// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { HOUR_MS } from '../../../base/data/shared/dates';
import { onNewDay, onNightOver } from './new-day';

test('each day is told once, at midnight, when its night is over, or after a long sleep', () => {
  vi.useFakeTimers({ now: new Date('2026-03-11T23:58:30') });
  const days: string[] = [];
  const evenings: string[] = [];
  onNewDay((day) => days.push(day));
  onNightOver((day) => evenings.push(day));
  // Still the same day, so this look tells nobody anything.
  window.dispatchEvent(new Event('focus'));
  // Exactly to midnight: one look after 60 s, the next after the 30 s that remain.
  vi.advanceTimersByTime(90_000);
  expect(days).toEqual(['2026-03-12']);
  vi.advanceTimersByTime(90_000);
  expect(days).toEqual(['2026-03-12']);
  expect(evenings).toEqual([]);
  vi.advanceTimersByTime(4 * HOUR_MS);
  expect(evenings).toEqual(['2026-03-12']);
  // The clock jumps but no timer runs, as after a sleep. The days in between are skipped: only the
  // 15th is told.
  vi.setSystemTime(new Date('2026-03-15T08:00:00'));
  window.dispatchEvent(new Event('focus'));
  vi.advanceTimersByTime(60_000);
  expect(days).toEqual(['2026-03-12', '2026-03-15']);
  vi.useRealTimers();
});

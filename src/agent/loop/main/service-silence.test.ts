/*
 * Runs one reporter through its whole life on fake timers. Each step moves the clock and empties
 * the list of what was told, so every expectation covers only the news since the last.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ServiceSilence, type Silence } from './service-silence';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('silence is told after 5 seconds, then every 15; a failed try at once, until the service is heard again', () => {
  const told: Silence[] = [];
  const silence = new ServiceSilence((news) => told.push(news));
  const after = (seconds: number): Silence[] => {
    vi.advanceTimersByTime(seconds * 1000);
    return told.splice(0);
  };
  expect(after(30)).toEqual([{ waited: 5 }, { waited: 15 }, { waited: 30 }]);
  silence.tryFailed(1, '连不上');
  expect(after(0)).toEqual([{ waited: 30, tries: 1, reason: '连不上' }]);
  expect(after(15)).toEqual([{ waited: 45, tries: 1, reason: '连不上' }]);
  // The first call clears the told flag, so the second tells nothing.
  silence.broken();
  silence.broken();
  expect(after(5)).toEqual([{ waited: 0 }, { waited: 5 }]);
  silence.end();
  expect(after(60)).toEqual([]);
});

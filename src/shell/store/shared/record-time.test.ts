/*
 * Checks which field recTs takes a record's time from, and which values it passes over.
 */
import { expect, test } from 'vitest';
import { recTs } from './record-time';

// "2026-99-99" matches the pattern, but its NaN fails `time > 0`; 08:00 at +08:00 is midnight UTC.
test.each<[unknown, number]>([
  [{ updatedAt: 5, createdAt: 9 }, 5],
  [{ updatedAt: 0, modifiedAt: -1, createdAt: 9 }, 9],
  [{ updatedAt: '昨天', date: '2026-03-05' }, Date.UTC(2026, 2, 5)],
  [{ date: '2026-03-05T08:00:00' }, new Date(2026, 2, 5, 8).getTime()],
  [{ date: '2026-03-05T08:00:00.250+08:00' }, Date.UTC(2026, 2, 5) + 250],
  [{ date: '2026/03/05' }, 0],
  [{ date: '2026-99-99' }, 0],
  ['2026-03-05', 0],
  [null, 0],
])('the time of %j', (record, time) => {
  expect(recTs(record)).toBe(time);
});

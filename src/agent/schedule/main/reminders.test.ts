/*
 * Awaiting setImmediate lets the pending notice go out before the next reminder. The first two
 * calls come before that, so they share one.
 */
import { setImmediate } from 'node:timers/promises';
import { expect, test, vi } from 'vitest';
import { reminders } from './reminders';

test('reminders that are due together stand in one notice, later ones in their own', async () => {
  const send = vi.fn();
  const remind = reminders({ send });
  remind('吃药', '饭后');
  remind('收衣服');
  await setImmediate();
  remind('喝水');
  await setImmediate();
  expect(send.mock.calls.map(([, { title, body }]) => [title, body])).toEqual([
    ['有 2 件事要告诉你', '吃药：饭后\n收衣服'],
    ['喝水', ''],
  ]);
});

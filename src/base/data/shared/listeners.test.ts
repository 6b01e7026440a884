/*
 * Checks that listeners are independent of each other, and how an attempt reports a failure.
 */
import { expect, test, vi } from 'vitest';
import { attempt } from './attempt';
import { Listeners } from './listeners';

test('listeners hear in their order, one failing does not silence the next, and a stopped one hears nothing', () => {
  const onError = vi.fn();
  const heard: string[] = [];
  const listeners = new Listeners<[string]>(onError);
  const stop = listeners.add((text) => {
    heard.push(`first ${text}`);
    // Stopping in the middle of a call replaces the list while the loop still runs over the old
    // one, so "last a" is heard all the same.
    stop();
  });
  listeners.add(() => {
    throw new Error('broken');
  });
  listeners.add((text) => heard.push(`last ${text}`));
  listeners.emit('a');
  listeners.emit('b');
  expect(heard).toEqual(['first a', 'last a', 'last b']);
  // Once for each emit, as the broken listener stays in the list.
  expect(onError).toHaveBeenCalledTimes(2);
});

test('an attempt gives its answer, or tells of its failure', () => {
  // Replaced for one call, so that the expected failure doesn't clutter the output.
  const error = vi.spyOn(console, 'error').mockImplementationOnce(() => {});
  expect(attempt('保存', () => 7)).toBe(7);
  expect(attempt('保存', () => JSON.parse('{'))).toBeUndefined();
  expect(error).toHaveBeenCalledExactlyOnceWith('保存失败:', expect.any(SyntaxError));
});

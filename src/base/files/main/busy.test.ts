/*
 * Checks that whenFree tries again on codes that mean a file is held, and passes other errors on
 * at once.
 */
import { expect, test, vi } from 'vitest';
import { whenFree } from './busy';

test('a file that is held for a moment is used as soon as it is free; a missing one is not waited for', () => {
  const failing = (code: string) => () => {
    throw Object.assign(new Error(code), { code });
  };
  // Two failures cost pauses of 20 and 40 ms.
  const read = vi
    .fn(() => 'diary')
    .mockImplementationOnce(failing('EBUSY'))
    .mockImplementationOnce(failing('EACCES'));
  expect(whenFree(read)).toBe('diary');

  const readMissing = vi.fn(failing('ENOENT'));
  expect(() => whenFree(readMissing)).toThrow('ENOENT');
  expect(readMissing).toHaveBeenCalledTimes(1);
});

import { expect, test } from 'vitest';
import { writeTogether } from './harness/many-writers';

test.each([5, 3000])(
  'with %d records, nobody who writes at the same time as others loses a change',
  async (records) => {
    const { isWritten, expected, onDisk, inPages, remove } = await writeTogether({ records, rounds: 50 });
    expect(isWritten).toBe(true);
    expect(onDisk()).toEqual(expected);
    await expect.poll(inPages).toEqual([expected, expected]);
    await remove();
  },
);

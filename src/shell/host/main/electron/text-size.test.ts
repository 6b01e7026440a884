/*
 * Checks which key presses change the text size, and to what, with made-up input and no window.
 */
import type { Input } from 'electron';
import { expect, test } from 'vitest';
import { sizeAfter } from './text-size';

/**
 * `held` replaces the default as a whole, so `{}` means no modifier.
 */
const press = (key: string, held: Partial<Input> = { control: true }, size = 1): number | undefined =>
  sizeAfter({ type: 'keyDown', key, control: false, meta: false, alt: false, ...held } as Input, size);

test('Ctrl or Cmd with +, − and 0 change the size of the text; what types a sign doesn’t', () => {
  expect(['+', '=', '-', '0', 'a', '1'].map((key) => press(key))).toEqual([2, 2, 0, 0, undefined, undefined]);
  expect(press('+', { meta: true })).toBe(2);
  expect([press('+', {}), press('0', {}), press('+', { control: true, alt: true })]).toEqual([
    undefined,
    undefined,
    undefined,
  ]);
  // 5 + 1 is cut to 5 and -3 - 1 to -3: a number still, not undefined.
  expect([press('+', { control: true }, 5), press('-', { control: true }, -3)]).toEqual([5, -3]);
});

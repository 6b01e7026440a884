// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { numberText } from './numbers';

// With no decimals given, 3.6 rounds to 4, and -0.2 must lose its minus sign to become 0%.
test.each([
  [1234567.891, { prefix: '¥', decimals: 2 }, '¥1,234,567.89'],
  [3.6, {}, '4'],
  [-0.2, { suffix: '%' }, '0%'],
  [12, { prefix: 'Lv.' }, 'Lv.12'],
  [5, { suffix: ' 天', decimals: 1 }, '5.0 天'],
])('%d', (value, options, text) => {
  expect(numberText(value, options)).toBe(text);
});

import { expect, test } from 'vitest';
import { yuan } from './transactions';

test.each([
  [1241.3, '¥1,241.30'],
  [-8, '-¥8.00'],
  [0.3 - (0.1 + 0.2), '¥0.00'],
])('%d yuan are %s', (amount, text) => {
  expect(yuan(amount)).toBe(text);
});

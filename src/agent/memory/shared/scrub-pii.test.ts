/*
 * Checks which numbers scrubPII masks and which it leaves: an amount with decimals and digits
 * between letters stay as they are.
 */
import { expect, test } from 'vitest';
import { scrubPII } from './scrub-pii';

test.each([
  ['电话 +8613912345678，或 139 1234 5678。', '电话 +86139****5678，或 139******5678。'],
  ['１３９１２３４５６７８', '139****5678'],
  ['付了 13912345678.00 元', '付了 13912345678.00 元'],
  ['身份证 110105 19491231 002X', '身份证 1101************002X'],
  ['提交 a13912345678b', '提交 a13912345678b'],
])('%s is remembered as %s', (said, kept) => expect(scrubPII(said)).toBe(kept));

/*
 * Checks the wording of sinceText on both sides of its limits, against a fixed present.
 */
import { expect, test } from 'vitest';
import { sinceText } from './since';

test('a phone was here so long ago', () => {
  const now = 1e12;
  const texts = [0, 0.5, 59, 90, 25 * 60].map((minutes) => sinceText(now - minutes * 60_000, now));
  expect([sinceText(0, now), ...texts]).toEqual(['从未', '刚刚', '刚刚', '59 分钟前', '1 小时前', '1 天前']);
});

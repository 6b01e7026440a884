/*
 * Checks that Markdown marks vanish from a text while tags, sums and minus signs stay as written.
 */
import { expect, test } from 'vitest';
import { wordsOf } from './emphasis';

test.each([
  ['# 读书笔记\n- **课题分离**', '读书笔记\n课题分离'],
  ['> 1. 早起\n> - [x] 喝水', '1. 早起\n喝水'],
  ['看了[这篇](https://a.cn/x)和 `npm test`', '看了这篇和 npm test'],
  ['#读书 3 * 4 = 12，-5 度', '#读书 3 * 4 = 12，-5 度'],
])('the beginning of %j reads %j', (text, words) => {
  expect(wordsOf(text)).toBe(words);
});

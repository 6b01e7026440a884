/*
 * Compares results of the shared text helpers, and of the colour check, with expected values. The
 * helpers run while the table is built; the test body only compares.
 */
import { expect, test } from 'vitest';
import { isHexColor } from './colors';
import { compareText, cutText, startedEnd, trimmed, wordsIn } from './text';

// The paw takes two UTF-16 units: cut at 2, the pair would split, so just "a" stays.
test.each([
  [['#abc', '#A1b2C3', '#abcd', 'abc', '#abc;', 7, null].filter(isHexColor).join(), '#abc,#A1b2C3'],
  [cutText('日记', 2, '…'), '日记'],
  [cutText('日记本', 2, '…'), '日记…'],
  [cutText('a🐾b', 2), 'a'],
  [cutText('a🐾b', 3), 'a🐾'],
  [cutText('🐾', 0), ''],
  [trimmed(' 好 '), '好'],
  [trimmed(7), ''],
  [startedEnd('说<th', '<think>'), 3],
  [startedEnd('说<<', '<think>'), 1],
  [startedEnd('说<think>', '<think>'), 0],
  [startedEnd('t', '<think>'), 0],
  [['b', 'a', 'B', '10', '9'].sort(compareText).join(), '10,9,B,a,b'],
  [compareText('a', 'a'), 0],
  [
    wordsIn('张三、李四,王五 赵六；New York，Ann 梧桐路 12号').join('|'),
    '张三|李四|王五|赵六|New York|Ann|梧桐路 12号',
  ],
])('%j', (result, expected) => {
  expect(result).toBe(expected);
});

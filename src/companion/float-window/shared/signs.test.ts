/*
 * Checks that signLines wraps at a width of 5.5, where a sixth full-width character no longer
 * fits, and drops a third line.
 */
import { expect, test } from 'vitest';
import { signLines, signOf } from './signs';

test.each([
  ['一二三四五六七', ['一二三四五', '六七']],
  ['有12条任务\n逾期啦', ['有12条任务', '逾期啦']],
  ['一二三四五六七八九十百千', ['一二三四五', '六七八九十']],
  ['一二三四五🎂', ['一二三四五', '🎂']],
  [signOf({ type: 'placard_birthday' })!.text, ['今天生日呀', '生日快乐！']],
])('%s fits on the board', (text, lines) => {
  expect(signLines(text)).toEqual(lines);
});

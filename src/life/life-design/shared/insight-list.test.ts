/*
 * Checks which insights are kept from a model's answer, in which shapes they may come, and how
 * their number and length are limited.
 */
import { expect, test } from 'vitest';
import { parseInsightActions } from './insight-list';

// Objects and bare strings may be mixed in one list; an entry with blank content disappears.
test.each([
  ['a list', '[{"type":"save_memory","content":" 想做老师 "},"喜欢清晨",{"content":" "}]', ['想做老师', '喜欢清晨']],
  ['inside an object', '{"items":["一"]}', ['一']],
  ['at most six', JSON.stringify([...'一二三四五六七']), [...'一二三四五六']],
  ['at most 80 characters', JSON.stringify(['长'.repeat(100)]), ['长'.repeat(80)]],
  ['two lists', '["一"] 和 ["二"]', []],
  ['sentences', '没有什么特别的', []],
])('insights of a blueprint: %s', (_, answer, contents) => {
  expect(parseInsightActions(answer)).toEqual(contents.map((content) => ({ type: 'save_memory', content })));
});

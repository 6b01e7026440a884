/*
 * Checks how `rewritten` adds to, edits or replaces a text while the line breaks the model can't
 * see are kept. The table compares resulting contents; the test after it covers missing values,
 * refusals and the note about a shortened text.
 */
import { expect, test } from 'vitest';
import type { JsonRecord } from '../../../../base/data/shared/objects';
import { rewritten } from './rewriting';

/**
 * No blank within a line, so blanks in a new version are taken for line breaks.
 */
const LIST = '牛奶\n鸡蛋\n面包';
/**
 * The blank inside the last line marks this as prose, where new blanks stay blanks.
 */
const DIARY = '早上下雪了。\n\n晚上 和小林吃饭。';
const change = (old: string, fields: JsonRecord) => rewritten(old, { type: 'edit_sticky', ...fields });

// Models see texts without line breaks.
test.each([
  [LIST, { add_text: '酸奶' }, '牛奶\n鸡蛋\n面包\n酸奶'],
  [LIST, { new_content: '牛奶 鸡蛋 面包 酸奶' }, '牛奶\n鸡蛋\n面包\n酸奶'],
  [LIST, { new_content: '牛奶 豆浆 面包' }, '牛奶\n豆浆\n面包'],
  [LIST, { new_content: '牛奶 鸡蛋 面包' }, LIST],
  [LIST, { old_text: '鸡蛋', new_text: '' }, '牛奶\n面包'],
  [DIARY, { old_text: '下雪了。 晚上', new_text: '下雨了，晚上' }, '早上下雨了，晚上 和小林吃饭。'],
  [DIARY, { new_content: '早上下雪了。 晚上 和小满吃饭。' }, '早上下雪了。\n\n晚上 和小满吃饭。'],
  [DIARY, { new_content: '今天什么也没做' }, '今天什么也没做'],
  [DIARY, { new_content: '清空' }, ''],
  ['', { add_text: '第一句' }, '第一句'],
  ['👍好', { new_content: '👎好' }, '👎好'],
])('%j with %j', (old, fields, content) => {
  // The two emoji share their first UTF-16 unit, so the common start ends inside a character and
  // the joined text must still be whole.
  expect(change(old, fields)?.content).toBe(content);
});

test('what can’t be meant changes nothing, and who shortens a long text is told', () => {
  expect(change(LIST, { new_content: null })).toBeNull();
  expect(() => change(LIST, { old_text: '豆浆', new_text: '牛奶' })).toThrow('没有要改的那几个字');
  expect(() => change(LIST, { old_text: '鸡蛋', new_content: '豆浆' })).toThrow('没说要改成什么');
  // Two matches leave it open which one is meant.
  expect(() => change('好，好', { old_text: '好', new_text: '坏' })).toThrow('好几处');
  expect(change('长'.repeat(800), { new_content: '长'.repeat(400) })?.leftOut).toEqual([
    '原文有 800 字，改完只剩 400 字',
  ]);
});

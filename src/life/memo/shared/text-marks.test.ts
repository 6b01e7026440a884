/*
 * Tests the bold and list toggles and the Enter key on texts written with visible selection marks.
 * `read` turns such a text into a selection and `show` turns the result back, so a row compares
 * text and selection at once. The toggles run twice, the second time on the result of the first.
 */
import { expect, test } from 'vitest';
import type { SelectedText } from '../../../base/data/shared/text';
import { nextEntry, toggledBold, toggledList } from './text-marks';

/** "[" and "]" stand around what is selected, "|" where the caret is. */
function read(written: string): SelectedText {
  const text = written.replace(/[[\]|]/g, '');
  const from = written.search(/[[|]/);
  // The opening mark is gone from the text, so the end moves back by one: "a[b]" gives from 1 and
  // to 2.
  return { text, from, to: written.includes('[') ? written.indexOf(']') - 1 : from };
}

function show({ text, from, to }: SelectedText): string {
  const part = from === to ? '|' : `[${text.slice(from, to)}]`;
  return text.slice(0, from) + part + text.slice(to);
}

test.each([
  ['今天[很好]。', '今天**[很好]**。', '今天[很好]。'],
  ['今天[ 很好 ]。', '今天 **[很好]** 。', '今天 [很好] 。'],
  ['[- 买菜\n\n做饭]', '[- **买菜**\n\n**做饭**]', '[- 买菜\n\n做饭]'],
  ['买菜[\n做饭\n-] 散步', '买菜[\n**做饭**\n-] 散步', '买菜[\n做饭\n-] 散步'],
  ['今天|', '今天**|**', '今天|'],
  ['**今天|**很好', '**今天**|很好', '**今天**很**|**好'],
  ['[**今天]**很好', '[今天]很好', '**[今天]**很好'],
  ['今[ \n ]天', '今[ \n ]天', '今[ \n ]天'],
])('bold: %j becomes %j, and then %j', (before, once, twice) => {
  const changed = toggledBold(read(before));
  expect(show(changed)).toBe(once);
  // Behind the signs another word begins.
  const next = once === '**今天**|很好' ? { ...changed, from: changed.from + 1, to: changed.to + 1 } : changed;
  expect(show(toggledBold(next))).toBe(twice);
});

// A line whose beginning the selection only reaches stays as it is, and so do blank lines among
// several; a blank line alone becomes an entry.
test.each([
  ['买|菜', '- 买|菜', '买|菜'],
  ['|', '- |', '|'],
  ['一\n买[菜\n\n做]饭\n二', '一\n[- 买菜\n\n- 做饭]\n二', '一\n[买菜\n\n做饭]\n二'],
  ['[买菜\n]做饭', '- [买菜\n]做饭', '[买菜\n]做饭'],
  ['- 买菜\n[做饭]', '- 买菜\n- [做饭]', '- 买菜\n[做饭]'],
])('list: %j becomes %j, and then %j', (before, once, twice) => {
  const changed = toggledList(read(before));
  expect(show(changed)).toBe(once);
  expect(show(toggledList(changed))).toBe(twice);
});

test.each([
  ['- 买|菜', '- 买\n- |菜'],
  ['- 买菜\n- |', '- 买菜\n|'],
  ['买-|菜', null],
  ['- [买]菜', null],
])('Enter in %j gives %j', (before, after) => {
  const next = nextEntry(read(before));
  // Null means that Enter isn't handled here, and is passed on for the comparison as it is.
  expect(next && show(next)).toBe(after);
});

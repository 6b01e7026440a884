import { expect, test } from 'vitest';
import { claimsWrite, hiddenNotes, typedText, withoutHiddenNotes } from './hidden-notes';
import { QUICK_COMMANDS } from './quick-commands';

test.each([
  ['今天午饭20', 'default', ['@@ACTION_START']],
  ['记得吃饭', 'default', ['@@ACTION_START']],
  ['想吃饭', 'default', []],
  ['@quick 午饭20', 'custom', []],
  ['以后说话正式一点', 'default', []],
  ['以后说话正式一点', 'custom', ['update_custom_persona']],
  ['你应该帮我记账', 'custom', ['@@ACTION_START', 'update_custom_persona']],
])('behind "%s" (%s) the model is told of %j', (text, persona, parts) => {
  const notes = hiddenNotes(text, persona);
  expect(notes.match(/@@ACTION_START|update_custom_persona/g) ?? []).toEqual(parts);
  expect(withoutHiddenNotes(text + notes)).toBe(text);
});

test.each([
  ['你好', '已经帮你记上啦', true],
  ['一杯咖啡', '帮你把这杯咖啡记下了', true],
  ['今天打车 15', '路上堵吗', true],
  ['在吗', '你好呀', false],
  ['帮我总结一下今天', '今天已记录一篇日记，辛苦啦', false],
  ['总结一下今天的日记和记账', '今天已记录一篇日记', false],
  ['总结一下今天，写进日记里', '已写入今天的日记', true],
])('"%s" and the answer "%s" look like a record that was made: %s', (typed, reply, claims) => {
  expect(claimsWrite(reply, typed)).toBe(claims);
});

test('what a button of the application asks is not taken for typed', () => {
  for (const request of Object.values(QUICK_COMMANDS)) {
    expect([typedText(request), typedText(`> 写日记\n> 记一笔\n\n${request}`)]).toEqual(['', '']);
    expect(typedText(`奶茶 12\n\n${request}`).trim()).toBe('奶茶 12');
  }
  expect(typedText('> 引用\n\n记一笔')).toBe('> 引用\n\n记一笔');
});

import { expect, test } from 'vitest';
import { claimsWrite, hiddenNotes, withoutHiddenNotes } from './hidden-notes';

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
  ['已经帮你记上啦', true],
  ['帮你把这杯咖啡记下了', true],
  ['你好呀', false],
])('"%s" claims a write: %s', (reply, claims) => {
  expect(claimsWrite(reply)).toBe(claims);
});

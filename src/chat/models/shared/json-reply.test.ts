/*
 * Feeds replies as models write them to the readers of JSON: jsonIn for a list that is whole,
 * wholeObjects for one that breaks off.
 */
import { expect, test } from 'vitest';
import { jsonIn, wholeObjects } from './json-reply';

test.each([
  ['in a fence, behind a few words', '好的：\n```json\n[{"a":1},]\n```\n就这些 [完]', [{ a: 1 }]],
  ['with a fence in one of its texts', JSON.stringify([{ a: '```npm test```' }]), [{ a: '```npm test```' }]],
  ['with both', `\`\`\`json\n${JSON.stringify([{ a: '```npm test```' }])}\n\`\`\``, [{ a: '```npm test```' }]],
  ['with Chinese signs', '[{“a”：“好，走：[1]”，“b”：1}，]', [{ a: '好，走：[1]', b: 1 }]],
  ['with the quotes of Python', "[{'a': 'b', 'c': [1]}]", [{ a: 'b', c: [1] }]],
  ['none at all', '想不出来', null],
])('a list %s', (_name, reply, found) => {
  // Where a text holds a fence, the part between the fences is unreadable, and jsonIn then tries
  // the whole reply.
  expect(jsonIn(reply, '[]')).toEqual(found);
});

test('a list that breaks off keeps what came whole', () => {
  const reply = '```json\n[{"content": "爱喝[冰]美式", "tags": ["生活"]},\n {"content": "养猫"}, {"content": "下周去';
  // The brackets of "[冰]" stand inside a text and don't count. The third object never closes, so
  // it is dropped.
  expect(wholeObjects(reply)).toEqual([{ content: '爱喝[冰]美式', tags: ['生活'] }, { content: '养猫' }]);
  expect([wholeObjects('['), wholeObjects('想不出来')]).toEqual([[], []]);
});

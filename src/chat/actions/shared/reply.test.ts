import { expect, test } from 'vitest';
import { hasBrokenActions, parseReply, visibleText, withEnds } from './reply';

const block = (json: string): string => `@@ACTION_START${json}@@ACTION_END`;
const face = (json: string): string => `@@EMOTION_START${json}@@EMOTION_END`;

test('actions of all blocks count, in their order', () => {
  const raw = `记好啦\n${block('[{"type":"a"}, null, {"type":"b"}]')} 还有 ${block('{"type":"c"}')}`;
  expect(parseReply(raw)).toEqual({
    text: '记好啦\n 还有',
    actions: [{ type: 'a' }, { type: 'b' }, { type: 'c' }],
    emotionId: null,
  });
});

test.each([
  ['a broken block', `好 ${block('[{')}`, { text: '好', actions: null }],
  ['a block without an end', '好 @@ACTION_START[]', { text: '好 @@ACTION_START[]', actions: null }],
  ['markers inside a thought', `<Think>${block('{"type":"a"}')}</think>好`, { text: '好', actions: null }],
  ['a fence around a block', `好\n\`\`\`json\n${block('[]')}\n\`\`\``, { text: '好', actions: null }],
  ['a fence inside a block', block('\n```json\n{"type":"a"}\n```\n'), { text: '', actions: [{ type: 'a' }] }],
  ['the last face', face('{"id":"01"}') + face('{"id":"02"}'), { text: '', emotionId: '02' }],
  ['a broken last face', face('{"id":"01"}') + face('{'), { text: '', emotionId: null }],
])('%s', (_name, raw, parsed) => {
  expect(parseReply(raw)).toMatchObject(parsed);
});

test.each([
  ['好的<think>用户想', '好的'],
  ['好的<thi', '好的'],
  [`好的\n@@ACTION_START[{"type"`, '好的'],
  ['好的@@EMO', '好的'],
  ['好的\n```json\n@@ACTION_START[', '好的'],
  [`<think>想</think>好的 ${block('[]')}再见`, '好的 再见'],
  ['a < b', 'a < b'],
])('while it comes, %s shows as %s', (soFar, shown) => {
  expect(visibleText(soFar)).toBe(shown);
});

test.each([
  ['<think>用户想', { text: '', actions: null }, false],
  ['好 @@ACTION_START{"type":"a"}', { text: '好', actions: [{ type: 'a' }] }, false],
  [`好 ${block('[]')}@@ACTION_START[{"type`, { text: '好', actions: null }, true],
  [`“<think>”是标签 ${block('[]')}`, { text: '“<think>”是标签', actions: null }, false],
])('%s as a whole reply', (raw, parsed, broken) => {
  expect(parseReply(withEnds(raw))).toMatchObject(parsed);
  expect(hasBrokenActions(withEnds(raw))).toBe(broken);
});

import { expect, test } from 'vitest';
import { parseReply, visibleText } from './reply';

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
  [`<think>想</think>好的 ${block('[]')}再见`, '好的 再见'],
  ['a < b', 'a < b'],
])('while it comes, %s shows as %s', (soFar, shown) => {
  expect(visibleText(soFar)).toBe(shown);
});

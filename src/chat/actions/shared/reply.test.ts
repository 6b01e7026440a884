/*
 * Pins how a model's raw reply is taken apart into text, actions and face, with many of the ways
 * in which models garble the markers. `parseReply` is tried alone on finished replies, then behind
 * `withEnds` for forgotten or cut-off ends, and behind `withMarkers` for actions in a bare code
 * fence. `visibleText` is tried on replies that are still arriving. The type names are made up,
 * since parsing doesn't check them; only `withMarkers` is told which ones are known.
 */
import { expect, test } from 'vitest';
import { hasBrokenActions, parseReply, visibleText, withEnds, withMarkers } from './reply';

const block = (json: string): string => `@@ACTION_START${json}@@ACTION_END`;
const face = (json: string): string => `@@EMOTION_START${json}@@EMOTION_END`;

// The null in the first list is dropped without costing its neighbours. Only the marker itself
// leaves the text, so the space before 还有 stays, while the one at the very end is trimmed.
test('actions of all blocks count, in their order', () => {
  const raw = `记好啦\n${block('[{"type":"a"}, null, {"type":"b"}]')} 还有 ${block('{"type":"c"}')}`;
  expect(parseReply(raw)).toEqual({
    text: '记好啦\n 还有',
    actions: [{ type: 'a' }, { type: 'b' }, { type: 'c' }],
    emotionId: null,
  });
});

// A block without an end stays in the text here, because closing it is the work of `withEnds`. A
// fence goes only when nothing but markers stood in it; real code keeps its fence. Of several
// faces the last one counts even when it is broken, so the earlier "01" isn't used instead.
// Identical blocks count once.
test.each([
  ['a broken block', `好 ${block('[{')}`, { text: '好', actions: null }],
  ['a block without an end', '好 @@ACTION_START[]', { text: '好 @@ACTION_START[]', actions: null }],
  ['markers inside a thought', `<Think>${block('{"type":"a"}')}</think>好`, { text: '好', actions: null }],
  ['a fence around a block', `好\n\`\`\`json\n${block('[]')}\n\`\`\``, { text: '好', actions: null }],
  ['a fence inside a block', block('\n```json\n{"type":"a"}\n```\n'), { text: '', actions: [{ type: 'a' }] }],
  ['the last face', face('{"id":"01"}') + face('{"id":"02"}'), { text: '', emotionId: '02' }],
  ['a face in a fence', `好\n\`\`\`\n${face('{"id":"01"}')}\n\`\`\``, { text: '好', emotionId: '01' }],
  ['a face in a line of code', `好 \`${face('{"id":"01"}')}\``, { text: '好', emotionId: '01' }],
  ['both markers in one fence', `好\n\`\`\`\n${block('[]')}\n${face('{}')}\n\`\`\`\n再见`, { text: '好\n\n再见' }],
  ['code that is none', `\`\`\`js\na()\n\`\`\`${face('{}')}`, { text: '```js\na()\n```' }],
  [
    'a real line break in a text',
    block('[{"type":"a","content":"第一行\n第二行"}]'),
    { actions: [{ type: 'a', content: '第一行\n第二行' }] },
  ],
  ['a comma too many', block('[{"type":"a","n":[1,],},]'), { actions: [{ type: 'a', n: [1] }] }],
  [
    'quotes in a text',
    block('[{"type":"a","content":"他说"好，走"，就走了"}]'),
    { actions: [{ content: '他说"好，走"，就走了' }] },
  ],
  [
    'one action that nobody can read',
    block('[{"type":"a"},{type:?},{"type":"c"}]'),
    { actions: [{ type: 'a' }, { type: 'c' }] },
  ],
  [
    'markers with signs at both ends',
    `好\n@@ACTION_START@@\n{"type":"a"}\n@@ACTION_END@@${face('{"id":"01"}')}`,
    { text: '好', actions: [{ type: 'a' }], emotionId: '01' },
  ],
  ['bold markers', '好\n**@@ACTION_START**\n{"type":"a"}\n**@@ACTION_END**', { text: '好', actions: [{ type: 'a' }] }],
  ['small markers', '好\n@@action_start\n{"type":"a"}\n@@action_end', { text: '好', actions: [{ type: 'a' }] }],
  ['escaped markers', '好 @@ACTION\\_START{"type":"a"}@@ACTION\\_END', { text: '好', actions: [{ type: 'a' }] }],
  [
    'objects around the actions, or their fields',
    block('{"actions":[{"type":"a","n":1},{"action":"b","params":{"n":2}}]}'),
    {
      actions: [
        { type: 'a', n: 1 },
        { type: 'b', n: 2 },
      ],
    },
  ],
  [
    'a list under another name',
    block('{"type":"batch","operations":[{"type":"a"},{"type":"b"}]}'),
    { actions: [{ type: 'a' }, { type: 'b' }] },
  ],
  ['a comment', block('[{"type":"a", // 午饭\n"n":1}] /* 完 */'), { actions: [{ type: 'a', n: 1 }] }],
  ['markers in brackets', '好[ACTION_START]{"type":"a"}[ACTION_END]', { text: '好', actions: [{ type: 'a' }] }],
  [
    'the call of a tool',
    '好\n<tool_call>{"name":"a","arguments":{"n":1}}</tool_call>',
    { text: '好', actions: [{ type: 'a', n: 1 }] },
  ],
  [
    'the call of a tool in tags',
    '好<tool_call><function=a><parameter=n>1</parameter></function></tool_call>',
    { text: '好', actions: [{ type: 'a', n: '1' }] },
  ],
  ['a block that is written twice', block('{"type":"a"}') + block('{"type":"a"}'), { actions: [{ type: 'a' }] }],
  ['a broken last face', face('{"id":"01"}') + face('{'), { text: '', emotionId: null }],
])('%s', (_name, raw, parsed) => {
  // Compares only the keys that a case names, so a case can leave out what it isn't about.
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

// The last column tells whether an action was lost. A cut inside an action's list keeps the action
// with the entries that are whole, here t 1 and 2, but still counts as broken; a cut among its own
// fields drops it. Where the JSON is complete, the end goes right behind it, so 记上啦 stays in the
// text. A marker followed by no bracket is mere talk about markers and stays.
test.each([
  ['<think>用户想', { text: '', actions: null }, false],
  ['好 @@ACTION_START{"type":"a"}', { text: '好', actions: [{ type: 'a' }] }, false],
  [`好 ${block('[]')}@@ACTION_START[{"type`, { text: '好', actions: null }, true],
  ['好@@ACTION_START[{"type":"a"}]\n\n记上啦', { text: '好\n\n记上啦', actions: [{ type: 'a' }] }, false],
  ['好\n\n@@ACTION{"action":"a"}\n\n再见', { text: '好\n\n\n\n再见', actions: [{ type: 'a' }] }, false],
  ['好@@EMOTION_START{"id":"happy"}', { text: '好', emotionId: 'happy' }, false],
  ['好\n@@EMOTION_START happy', { text: '好' }, false],
  ['好@@EMOTION_START{"id":"happy"}\n@@ACTION_START[{"type":"a"}]', { text: '好', actions: [{ type: 'a' }] }, false],
  ['@@ACTION_START[{"type":"a"},{"type":"b","te', { text: '', actions: [{ type: 'a' }] }, true],
  [
    '@@ACTION_START{"type":"a","tasks":[{"t":1},{"t":2},{"t',
    { text: '', actions: [{ type: 'a', tasks: [{ t: 1 }, { t: 2 }] }] },
    true,
  ],
  ['@@ACTION_START{"type":"a","repeat":{"n":1},"da', { text: '', actions: null }, true],
  ['块以 @@ACTION_START 开头', { text: '块以 @@ACTION_START 开头', actions: null }, false],
  [`“<think>”是标签 ${block('[]')}`, { text: '“<think>”是标签', actions: null }, false],
])('%s as a whole reply', (raw, parsed, broken) => {
  // Both calls get the reply with its ends added: without them an unclosed block would count as
  // text, and its loss would go unnoticed.
  expect(parseReply(withEnds(raw))).toMatchObject(parsed);
  expect(hasBrokenActions(withEnds(raw))).toBe(broken);
});

// Only type "a" is known here, so the fence with "b" stays an example in the text. The last reply
// already has a block and is left as it is, which is why "c" counts although the check would turn
// it down.
test.each([
  ['好\n```json\n[{"type":"a"}]\n```', [{ type: 'a' }]],
  ['JSON 长这样：\n```json\n[{"type":"b"}]\n```', null],
  [`\`\`\`js\na()\n\`\`\`${block('{"type":"c"}')}`, [{ type: 'c' }]],
])('%j means the actions %j', (raw, actions) => {
  expect(parseReply(withMarkers(raw, ({ type }) => type === 'a')).actions).toEqual(actions);
});

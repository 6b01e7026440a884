import { expect, test } from 'vitest';
import type { ChatMessage } from '../shared/messages';
import { type WireForm, wireMessages, wireTool, wireToolName } from './wire';

const plain: WireForm = { dropped: new Set(), thinking: 'asCame', foldsSystem: false };
const say = (role: ChatMessage['role'], content: ChatMessage['content'], more = {}): ChatMessage => ({
  role,
  content,
  ...more,
});
const call = {
  id: 'c',
  type: 'function' as const,
  function: { name: 'grep', arguments: '{}' },
  extra_content: { sign: 1 },
};
const calling = say('assistant', '', { tool_calls: [call], reasoning: 'hm' });

test('users and replies take turns, whoever speaks in the list', () => {
  const list = [
    say('system', 'rules'),
    say('assistant', 'hello'),
    say('assistant', 'again'),
    say('user', 'a'),
    calling,
    say('tool', 'result', { tool_call_id: 'c' }),
    say('system', 'note'),
    say('user', [{ type: 'image_url' }]),
  ];
  expect(wireMessages(list, plain)).toEqual([
    { role: 'system', content: 'rules' },
    { role: 'user', content: '（前面聊的省略）' },
    { role: 'assistant', content: 'hello\n\nagain' },
    { role: 'user', content: 'a' },
    { role: 'assistant', content: '', reasoning: 'hm', tool_calls: [call] },
    { role: 'tool', tool_call_id: 'c', content: 'result' },
    { role: 'user', content: [{ type: 'text', text: 'note' }, { type: 'image_url' }] },
  ]);
});

const silent = say('assistant', '', { tool_calls: [call] });
test.each<[string, Partial<WireForm>, ChatMessage, object]>([
  ['none where none came', {}, silent, {}],
  ['an empty one when the model thinks', { thinking: 'orEmpty' }, silent, { reasoning_content: '' }],
  ['those under a name of its own', { thinking: 'orEmpty' }, calling, { reasoning: 'hm' }],
  ['the name that it insists on', { thinking: 'always' }, calling, { reasoning: 'hm', reasoning_content: 'hm' }],
  ['none that it refuses', { dropped: new Set(['reasoning']) }, calling, {}],
])('a service gets the thoughts behind a call: %s', (_name, form, message, thoughts) => {
  const sent = wireMessages([say('system', 's'), say('user', 'u'), message], { ...plain, ...form });
  expect(sent.at(-1)).toEqual({ role: 'assistant', content: '', tool_calls: [call], ...thoughts });
});

test('unknown fields of a call go back unless they are refused', () => {
  const sent = (dropped: string[]) => wireMessages([say('user', 'u'), silent], { ...plain, dropped: new Set(dropped) });
  expect(sent([]).at(-1)!.tool_calls).toEqual([call]);
  expect(sent(['extra_content']).at(-1)!.tool_calls).toEqual([{ ...call, extra_content: undefined }]);
});

test('without a system role the rules stand in the first message of the user', () => {
  const form = { ...plain, foldsSystem: true };
  expect(wireMessages([say('system', 'rules'), say('user', 'hi')], form)).toEqual([
    { role: 'user', content: '[系统指令] rules\n\nhi' },
  ]);
});

test('a long name of a tool is cut and stays unlike its neighbours', () => {
  const [one, other] = ['a', 'b'].map((end) => wireToolName(`mcp__server__${'x'.repeat(60)}${end}`));
  expect([wireToolName('grep'), one!.length, one === other]).toEqual(['grep', 64, false]);
});

test.each<[object, object]>([
  [{}, { type: 'object', properties: {} }],
  [
    { type: 'object', properties: null, required: null },
    { type: 'object', properties: {} },
  ],
  [
    { properties: { kind: { enum: ['a', null], default: null }, names: { type: 'array' }, items: { items: {} } } },
    {
      type: 'object',
      properties: {
        kind: { enum: ['a', null] },
        names: { type: 'array', items: {} },
        items: { type: 'array', items: {} },
      },
    },
  ],
])('no service refuses the arguments of a tool: %j', (parameters, sent) => {
  const tool = wireTool({ type: 'function', function: { name: 'mcp__a__b', description: '', parameters } });
  expect(tool.function.parameters).toEqual(sent);
});

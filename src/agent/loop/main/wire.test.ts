/*
 * Pins down the form in which messages and tools leave for a model service. The message tests send
 * whole lists through `wireMessages` and compare everything that comes out, so a change in order,
 * merging or thoughts shows. The tool tests cover names beyond the length limit and argument
 * schemas with nulls or gaps.
 */
import { expect, test } from 'vitest';
import type { ChatMessage } from '../../shared/messages';
import { wireMessages, wireTool, wireToolName } from './wire';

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
  // The first message after the rules is a reply, so a user message is put before it. The two
  // replies become one with a blank line between. The later `system` note is sent as `user` and
  // therefore merges with the image message behind it, its text turning into a text part.
  expect(wireMessages(list, false)).toEqual([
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
// Thoughts that came are sent back under the field they came in. The empty `reasoning_content` is
// filled in only when the model thinks and none of the known fields is set.
test.each<[string, boolean, ChatMessage, object]>([
  ['none where none came', false, silent, {}],
  ['an empty one when the model thinks', true, silent, { reasoning_content: '' }],
  ['those under a name of its own', true, calling, { reasoning: 'hm' }],
])('a service gets the thoughts behind a call: %s', (_name, thinks, message, thoughts) => {
  const sent = wireMessages([say('system', 's'), say('user', 'u'), message], thinks);
  expect(sent.at(-1)).toEqual({ role: 'assistant', content: '', tool_calls: [call], ...thoughts });
});

test('a long name of a tool is cut and stays unlike its neighbours', () => {
  // Each name has 13 + 60 + 1 = 74 characters and differs only in the last. The cut keeps 51, then
  // come "_" and 12 digits, which makes 64; only the digest, taken from the whole name, tells the
  // two apart.
  const [one, other] = ['a', 'b'].map((end) => wireToolName(`mcp__server__${'x'.repeat(60)}${end}`));
  expect([wireToolName('grep'), one!.length, one === other]).toEqual(['grep', 64, false]);
});

// Null members of an object are dropped, but the null in `enum` stays, as it is a value there. The
// last case also has an argument that is itself called `items`: it must be kept as an argument,
// and becomes an array because it holds `items` of its own.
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

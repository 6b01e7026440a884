/*
 * Feeds replies in the various notations that models use for tool calls to the reader, and
 * compares the text left over and the calls found. The first table holds replies that end in
 * calls, the second those that must give null. Both use the same two known tools.
 */
import { expect, test } from 'vitest';
import { writtenCalls } from './written-calls';

/**
 * The types matter where arguments come as tagged fields: for path, {"a": 1} stays text, while for
 * names, ["b"] is parsed into a list.
 */
const tools = [
  { name: 'look', parameters: { properties: { path: { type: 'string' }, names: { type: 'array' } } } },
  { name: 'git_status', parameters: {} },
];
const call = (name: string, args: object) => ({ name, args });
/**
 * The same call in many notations, so that these rows differ only in how it is written.
 */
const A = call('look', { path: 'a' });

// Also here: a call quoted within an argument isn't a second call, a tool that isn't in the list
// counts behind a mark, and arguments that can't be read give null without hiding the next call.
test.each<[string, object[]]>([
  ['<tool_call>\n{"name": "look", "arguments": {"path": "a"}}\n</tool_call>', [A]],
  [
    '<tool_call>{"name": "look", "arguments": {"path": "a"}}</tool_call>\n<tool_call>{"name": "git_status", "arguments": {}}',
    [A, call('git_status', {})],
  ],
  ['```json\n{"name": "look", "parameters": {"path": "a"}}\n```', [A]],
  ['[TOOL_CALLS][{"name": "look", "arguments": {"path": "a"}}]', [A]],
  [
    '<tool_call>\n<function=look>\n<parameter=path>\n{"a": 1}\n</parameter>\n<parameter=names>\n["b"]\n</parameter>\n</function>\n</tool_call>',
    [call('look', { path: '{"a": 1}', names: ['b'] })],
  ],
  ['<tool_call>look\n<arg_key>path</arg_key>\n<arg_value>a</arg_value>\n</tool_call>', [A]],
  [
    '<|tool_calls_section_begin|><|tool_call_begin|>functions.look:0<|tool_call_argument_begin|>{"path": "a"}<|tool_call_end|><|tool_calls_section_end|>',
    [A],
  ],
  [
    '<｜tool▁calls▁begin｜><｜tool▁call▁begin｜>look<｜tool▁sep｜>{"path":"a"}<｜tool▁call▁end｜><｜tool▁calls▁end｜>',
    [A],
  ],
  [
    '<｜tool▁calls▁begin｜><｜tool▁call▁begin｜>function<｜tool▁sep｜>look\n```json\n{"path": "a"}\n```<｜tool▁call▁end｜><｜tool▁calls▁end｜>',
    [A],
  ],
  [
    '<｜DSML｜function_calls>\n<｜DSML｜invoke name="look">\n<｜DSML｜parameter name="path" string="true">a</｜DSML｜parameter>\n</｜DSML｜invoke>\n</｜DSML｜function_calls>',
    [A],
  ],
  [
    '<minimax:tool_call>\n<invoke name="look">\n<parameter name="path">a</parameter>\n</invoke>\n</minimax:tool_call>',
    [A],
  ],
  [
    '<tool_call>{"name": "look", "arguments": {"path": "<tool_call>{\\"name\\": \\"git_status\\", \\"arguments\\": {}}"}}</tool_call>',
    [call('look', { path: '<tool_call>{"name": "git_status", "arguments": {}}' })],
  ],
  ['<tool_call>{"name": "read_file", "arguments": {"path": "a"}}</tool_call>', [call('read_file', { path: 'a' })]],
  [
    '<tool_call>{"name": "look", "arguments": {"path": }}</tool_call>\n<tool_call>{"name": "git_status"}</tool_call>',
    [{ name: 'look', args: null }, call('git_status', {})],
  ],
])('%s', (written, calls) => {
  // The sentence in front must survive without the empty line behind it.
  const found = writtenCalls(`我先看看。\n\n${written}`, tools);
  // The ids are random, so toMatchObject leaves them out of the comparison.
  expect(found).toMatchObject({ text: '我先看看。', calls });
});

// Near misses: a known name without arguments, a call with prose behind it, JSON whose name isn't
// followed by arguments, and unknown tools with no mark or with a backtick right before it.
test.each([
  '看过了，look 这个工具会列出文件。',
  '<tool_call>{"name": "look", "arguments": {"path": "a"}}</tool_call> 这样写就能看文件。',
  '配置是 {"name": "look", "version": "1.0"}，没有问题',
  '写成 `<tool_call>{"name": "unknown", "arguments": {}}</tool_call>`',
  '{"name": "unknown", "arguments": {}}',
  '<b>look</b>',
  '',
])('no call: %s', (text) => expect(writtenCalls(text, tools)).toBeNull());

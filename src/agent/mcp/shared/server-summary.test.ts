/*
 * Checks the short lines that describe an MCP server, and the reading and writing of its arguments
 * as one line of text. The two must be inverse: arguments that are written out and read again have
 * to give the same list. The summaries depend on this as well, since a local server's command is
 * written through `writeArguments`.
 */
import { expect, test } from 'vitest';
import type { McpServerSummary } from '../../../shell/bridge/shared/types/agent';
import { readArguments, readCommandLine, writeArguments } from './argument-text';
import { serverSummary, startSummary } from './server-summary';

test.each<[Partial<McpServerSummary>, string]>([
  [{ url: 'https://mcp.test:8443/sse', type: 'sse' }, '远程·SSE·mcp.test:8443'],
  [{ url: 'mcp.test', type: 'streamable' }, '远程·mcp.test'],
  [{ command: 'npx', args: ['-y', 'x'] }, '本地·npx -y x'],
  [{}, '配置不完整'],
])('%j', (server, summary) => {
  // A local summary spreads `args`, so it must be a list even where a row has none; a row's own
  // list wins.
  expect(serverSummary({ args: [], ...server } as McpServerSummary)).toBe(summary);
});

// The count of tools is asked before the waiting state, so a disabled server still shows it. A
// disabled server, or an OAuth one without a token, promises nothing for the next task.
test.each<[Partial<McpServerSummary>, string]>([
  [{ tools: 3, disabled: true }, '3 个工具'],
  [{}, '下次 Agent 任务生效'],
  [{ disabled: true }, ''],
  [{ authType: 'oauth', oauth: null }, ''],
])('of a start, %j says "%s"', (server, summary) => {
  expect(startSummary(server as McpServerSummary)).toBe(summary);
});

// A closed pair of quotes holds blanks together even inside a word, as in `--root="/a b"`. A quote
// without its partner is an ordinary character, and `""` is an empty argument rather than none.
test.each([
  ['-y  x', ['-y', 'x']],
  ['', []],
  ['-y fs "D:\\我的 资料"', ['-y', 'fs', 'D:\\我的 资料']],
  [`--root="/a b" '{"a": 1}' ""`, ['--root=/a b', '{"a": 1}', '']],
  ['fs “/我的 资料” ”', ['fs', '/我的 资料', '”']],
  [`it's "open`, ["it's", '"open']],
])('the arguments %j are held together by quotes, and shown so that they mean the same', (text, args) => {
  expect(readArguments(text)).toEqual(args);
  expect(readArguments(writeArguments(args))).toEqual(args);
});

// The Windows path without quotes is one command up to `.exe`, despite its blank. Assignments in
// front of the command become `env`, while `--k=v` behind it stays an argument.
test.each<[string, string, string[], object?]>([
  ['npx', 'npx', []],
  ['npx -y "a b"', 'npx', ['-y', 'a b']],
  ['/usr/local/bin/npx -y x', '/usr/local/bin/npx', ['-y', 'x']],
  ['C:\\Program Files\\nodejs\\node.exe server.js', 'C:\\Program Files\\nodejs\\node.exe', ['server.js']],
  ['"C:\\Program Files\\nodejs\\npx.cmd" -y x', 'C:\\Program Files\\nodejs\\npx.cmd', ['-y', 'x']],
  [`API_KEY=abc NAME='a b' uvx x --k=v`, 'uvx', ['x', '--k=v'], { API_KEY: 'abc', NAME: 'a b' }],
  ['bash -c ls', 'bash', ['-c', 'ls']],
  ['', '', []],
])('the line %j starts a server', (line, command, args, env = {}) => {
  expect(readCommandLine(line)).toEqual({ env, command, args });
});

test('quotes of both kinds stay what they are', () => {
  // These arguments contain quotes themselves, so the writer has to choose a form that the reader
  // takes back unchanged.
  const args = [`a "b" 'c'`, `"`, `''`, '“c”', '-y'];
  expect(readArguments(writeArguments(args))).toEqual(args);
  expect(writeArguments(['npx', '-y', 'a b'])).toBe('npx -y "a b"');
});

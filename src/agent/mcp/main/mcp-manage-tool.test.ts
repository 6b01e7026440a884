import { afterEach, expect, test, vi } from 'vitest';
import { mcpApp } from '../../../../testing/mcp';
import { answer, startWebServer } from '../../../../testing/servers/mcp';
import type { JsonRecord } from '../../../base/data/shared/objects';
import type { ToolContext } from '../../tools/main/context';
import { ToolRegistry } from '../../tools/main/registry';
import { MCPManageTool } from './mcp-manage-tool';

const ends: (() => Promise<unknown>)[] = [];
afterEach(async () => {
  for (const end of ends.splice(0)) await end();
});

function start(servers: Record<string, object> = {}) {
  const app = mcpApp(servers);
  const { manager } = app.task();
  ends.push(() => manager.disconnectAll());
  const toolRegistry = new ToolRegistry();
  const context = { toolRegistry } as unknown as ToolContext;
  const tool = new MCPManageTool(manager);
  const act = (action: string, args: object = {}) => tool.call({ action, ...args }, context);
  const faultOf = async (args: JsonRecord) => (await tool.failureOf(args, context))?.error;
  return { app, act, faultOf, manager, toolRegistry };
}

const SECRET = 'a-secret';
const REMOTE = { server_name: 'a', url: 'https://a.example/mcp' };

const sealed = (text: string): string => `lwenc:v1:${Buffer.from([...text].reverse().join('')).toString('base64')}`;

test.each<[string, object, object | string]>([
  ['no name', { url: 'https://a.example' }, 'add 需要 server_name 参数'],
  ['a blank name', { ...REMOTE, server_name: ' ' }, 'add 需要 server_name 参数'],
  ['both kinds', { ...REMOTE, command: 'npx' }, '互斥，只能提供一个'],
  ['neither', { server_name: 'a' }, '之一'],
  ['a name that is taken', { ...REMOTE, server_name: 'old' }, '服务器 "old" 已存在'],
  ['a short patience', { ...REMOTE, timeout: 4999 }, '5000~600000 毫秒（5 秒 ~ 10 分钟），收到 "4999"'],
  ['a shell', { server_name: 'a', command: 'bash' }, '"bash" 已被拒绝'],
  ['code', { server_name: 'a', command: 'python', args: ['-cx'] }, '检测到内联执行参数（-c）'],
  ['a login in the clear', { ...REMOTE, url: 'http://a.example', auth_type: 'oauth' }, '当前 http://'],
  ['an odd kind', { ...REMOTE, type: 'websocket' }, 'Invalid value for parameter "type"'],
  [
    'a remote server',
    { ...REMOTE, type: 'http', timeout: '5000.4' },
    { url: REMOTE.url, type: 'streamable', timeout: 5000 },
  ],
  ['an older one', { ...REMOTE, type: 'sse', auth_type: 'bearer' }, { type: 'sse', authType: 'bearer' }],
  ['a local login', { ...REMOTE, url: 'http://127.0.0.1:1', auth_type: 'oauth' }, { authType: 'oauth' }],
  [
    'a local server',
    { server_name: 'a', command: 'C:\\Tools\\npx.cmd', args: [5] },
    { command: 'C:\\Tools\\npx.cmd', args: ['5'] },
  ],
  [
    'a local server by its whole line',
    { server_name: 'a', command: 'KEY=abc npx -y x', args: ['--all'], env: { B: 1 } },
    { command: 'npx', args: ['-y', 'x', '--all'], env: { KEY: expect.any(String), B: expect.any(String) } },
  ],
  [
    'keys as models write them',
    { server_name: 'a', command: 'KEY=abc npx x', env: { KEY: null, HEADERS: { a: 1 } } },
    { env: { KEY: sealed('abc'), HEADERS: sealed('{"a":1}') } },
  ],
  [
    'a local server as a guide gives it',
    {
      server_name: 'a',
      command: '{ "mcpServers": { "x": { "command": "npx", "args": ["-y", "x"], "env": { "KEY": "abc" } } } }',
      args: [],
    },
    { command: 'npx', args: ['-y', 'x'], env: { KEY: sealed('abc') } },
  ],
  [
    'a remote server as a guide gives it',
    { server_name: 'a', command: '"x": { "type": "http", "url": "https://a.example/mcp" },' },
    { url: 'https://a.example/mcp', type: 'streamable' },
  ],
  ['two servers at once', { server_name: 'a', command: '{"x":{"command":"npx"},"y":{"command":"npx"}}' }, '已被拒绝'],
  ['a remote server with a key that nobody would send', { ...REMOTE, env: { KEY: 'x' } }, '密钥请放进 headers'],
  ['a local server with headers', { server_name: 'a', command: 'npx x', headers: { A: 'x' } }, '密钥请放进 env'],
  ['code in a line', { server_name: 'a', command: 'node -e x' }, '检测到内联执行参数'],
])('adding %s', async (_name, args, expected) => {
  const { app, act } = start({ old: {} });
  const result = await act('add', args);
  if (typeof expected === 'string') {
    expect(result).toMatchObject({ success: false, error: expect.stringContaining(expected) });
    expect(app.stored()).toEqual({ old: {} });
  } else {
    expect(result).toMatchObject({ success: true });
    expect(app.stored().a).toMatchObject(expected);
  }
});

test('a server that the disk has refused can be added again', async () => {
  const { act, manager } = start();
  vi.spyOn(manager.file, 'change').mockRejectedValueOnce(new Error('ENOSPC'));
  expect(await act('add', REMOTE)).toMatchObject({ success: false, error: expect.stringContaining('ENOSPC') });
  expect(await act('add', REMOTE)).toMatchObject({ success: true });
});

test('a server that was set up in the settings since the task began is connected, and never replaced', async () => {
  const server = await startWebServer(answer);
  ends.push(server.close);
  const { app, act } = start();
  const entry = { url: `${server.url}/mcp`, headers: { 'X-Key': SECRET } };
  await app.task().manager.addServer('web', entry);
  const before = app.stored();
  expect(await act('add', { ...REMOTE, server_name: 'web' })).toMatchObject({
    success: false,
    error: '服务器 "web" 已存在。如需修改请先 remove 再 add。',
  });
  expect(app.stored()).toEqual(before);
  expect(await act('connect', { server_name: 'web' })).toMatchObject({ success: true });
  expect(server.requests[0]!.headers).toMatchObject({ 'x-key': SECRET });
  expect((await act('status')).servers).toMatchObject({ web: { connected: true, url: entry.url } });
});

test('what is connected joins the running task and leaves it again; no secret is shown', async () => {
  const server = await startWebServer(answer);
  ends.push(server.close);
  const { act, toolRegistry } = start({ 'other one': { command: 'npx', args: ['x', '--api-key', SECRET] } });
  const headers = { Authorization: `Bearer ${SECRET}`, 'X-Key': SECRET };
  await act('add', { server_name: 'my web', url: `${server.url}/mcp?key=${SECRET}`, headers });
  expect(await act('connect', { server_name: 'my web' })).toMatchObject({ message: '已连接 my web，加载了 1 个工具' });
  expect(server.requests[0]!.headers).toMatchObject({ authorization: headers.Authorization, 'x-key': SECRET });
  expect([...toolRegistry.tools.keys()]).toEqual(['mcp__my_web__echo']);
  const shown = [await act('list'), await act('status'), await act('oauth_status')];
  expect(shown[0]!.message).toBe('2 个服务器, 1 个工具');
  expect(JSON.stringify(shown)).not.toContain(SECRET);
  await act('disconnect', { server_name: 'my web' });
  expect(toolRegistry.tools.size).toBe(0);
  expect(await act('connect', { server_name: 'nobody' })).toMatchObject({ success: false });
  expect(await act('remove', { server_name: 'my web' })).toMatchObject({ success: true });
  expect((await act('list')).total_servers).toBe(1);
});

test('a server is removed by the name that people call it; nothing else is said to be gone', async () => {
  const { app, act } = start({ github: { command: 'npx' } });
  expect(await act('remove', { server_name: 'gitlab' })).toMatchObject({
    success: false,
    error: '没有叫 "gitlab" 的服务器。现有的：github',
  });
  expect(await act('remove', { server_name: 'GitHub' })).toMatchObject({ message: '已移除服务器配置: github' });
  expect(app.stored()).toEqual({});
});

test('nobody is asked about a server that there is not', async () => {
  const { faultOf } = start({ github: { command: 'npx' } });
  for (const action of ['connect', 'disconnect', 'remove', 'oauth_login'])
    expect(await faultOf({ action, server_name: 'gitlab' })).toContain('现有的：github');
  expect(await faultOf({ action: 'remove' })).toBe('remove 需要 server_name 参数');
  expect(await faultOf({ action: 'connect', server_name: 'GitHub' })).toBeUndefined();
});

test('a login is for remote servers', async () => {
  const { act } = start({ local: { command: 'npx' } });
  for (const action of ['oauth_login', 'oauth_exchange', 'oauth_logout'])
    expect(await act(action, { server_name: action === 'oauth_logout' ? 'nobody' : 'local' })).toMatchObject({
      success: false,
      error: expect.any(String),
    });
});

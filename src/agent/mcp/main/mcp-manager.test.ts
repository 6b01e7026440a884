/*
 * Runs the MCP code against real child processes and small local web servers, and checks what
 * tasks, the settings and the files on disk make of it. A throwaway stdio server writes down its
 * process id at each start, so a test can count starts and see whether a process is gone. Tasks
 * come from an app made for the test, and later tasks of that app find the config and the tool
 * list that earlier ones left on disk. Managers are collected in a shared list, which the hook
 * after each test empties and disconnects. Fake timers come in after the first connection, so that
 * one is made in real time.
 */
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { toolContext } from '../../../../testing/agent-run';
import { mcpApp } from '../../../../testing/mcp';
import { answer, json, startWebServer } from '../../../../testing/servers/mcp';
import { offerMcpTools } from '../../tasks/main/mcp-tools';
import { ToolRegistry } from '../../tools/main/registry';
import { McpManager } from './mcp-manager';
import { McpSettings } from './mcp-settings';

/**
 * Resolved here to a full address, because the generated script lies in a temporary folder, from
 * which the bare package name would not be found.
 */
const SDK = import.meta.resolve('@modelcontextprotocol/server');
const context = toolContext();
const managers: McpManager[] = [];
// Real timers come back first, since a disconnect that waits on a timer would hang under fake
// ones. Taking the managers out with splice keeps the next test from disconnecting them again.
afterEach(async () => {
  vi.useRealTimers();
  await Promise.all(managers.splice(0).map((manager) => manager.disconnectAll()));
});

/** A server made with the newest kit, which notes its starts. Its tool "grow" gives it another one. */
function localServer(before = '') {
  const folder = mkdtempSync(join(tmpdir(), 'lorwen-mcp-'));
  const starts = join(folder, 'starts');
  const script = join(folder, 'server.mjs');
  // The script notes its process id before the inserted code runs, so a server that hangs or waits
  // in that code still counts as started. Paths go in as JSON, which escapes backslashes and
  // quotes.
  writeFileSync(
    script,
    `import { appendFileSync } from 'node:fs';
import { McpServer } from ${JSON.stringify(SDK)};
import { serveStdio } from ${JSON.stringify(SDK.replace('index.mjs', 'stdio.mjs'))};
appendFileSync(${JSON.stringify(starts)}, process.pid + '\\n');
${before}
const say = (text) => ({ content: [{ type: 'text', text }] });
serveStdio(() => {
  const server = new McpServer({ name: 'new', version: '1' }, { capabilities: { tools: { listChanged: true } } });
  server.registerTool('env', { description: 'env' }, () => say(JSON.stringify(process.env)));
  server.registerTool('grow', { description: 'grow' }, () => {
    server.registerTool('grown', { description: 'grown' }, () => say('there'));
    return say('ok');
  });
  return server;
});
`,
  );
  return {
    entry: { command: process.execPath, args: [script] },
    // No file means no start so far. Without the trim, the last line break would add an empty
    // piece that Number turns into 0; "12\n34\n" gives [12, 34].
    pids: () => (existsSync(starts) ? readFileSync(starts, 'utf8').trim().split('\n').map(Number) : []),
  };
}

import { isAlive } from '../../../base/process/main/is-alive';

/**
 * Every task made here is handed to the hook, so a failing test leaves no server running.
 */
function start(app: ReturnType<typeof mcpApp>, options = {}) {
  const task = app.task(options);
  managers.push(task.manager);
  return task;
}

test('the first calls start a server once; new tools join the task; nothing outlives it', async () => {
  // Set in this process only, to see that a server does not simply inherit the environment.
  vi.stubEnv('LORWEN_TEST_KEY', 'private');
  const server = localServer();
  const app = mcpApp({ 本地: { ...server.entry, env: { NODE_OPTIONS: '--bad', OWN: 1 } } });
  // This first task fills the tool list on disk, from which the second one offers tools without a
  // connection. The name "nobody" has no entry and is passed over.
  await start(app).manager.connectServers(['本地', 'nobody']);
  const onToolsChanged = vi.fn();
  const { manager } = start(app, { onToolsChanged });
  expect(manager.registerCachedTools()).toBe(2);
  const [env, grow] = manager.getTools();
  expect(env!.description).toMatch(/^\[MCP:本地#[\da-f]{4}\] env$/);
  // Three calls at once must share one connection attempt. With the start by the first task that
  // makes two process ids, not four.
  const [first] = await Promise.all([env!.call({}, context), env!.call({}, context), grow!.call({}, context)]);
  expect(server.pids()).toHaveLength(2);
  const seen = JSON.parse(String(first!.data));
  // The number 1 arrives as text, and both the entry's NODE_OPTIONS and the variable of this
  // process are missing on the server's side.
  expect([seen.OWN, seen.NODE_OPTIONS, seen.LORWEN_TEST_KEY]).toEqual(['1', undefined, undefined]);
  // The listing upon connecting finds the same two tools as the cache and reports nothing, so the
  // one call comes from the tool that "grow" added.
  await expect.poll(() => onToolsChanged.mock.calls.length).toBe(1);
  expect(onToolsChanged.mock.calls[0]![0][0].mcpToolName).toBe('grown');
  // An unchanged tool keeps its instance through the refresh, so whoever holds it can go on using
  // it.
  expect(manager.getTools()[0]).toBe(env);

  await manager.disconnectAll();
  // A tool kept beyond the end of its task answers with an error as its result; it neither throws
  // nor starts the server again.
  expect(await env!.call({}, context)).toMatchObject({
    error: 'MCP 工具调用失败: MCP 服务器 "本地" 未连接：任务已结束，连接通道已关闭',
  });
  await expect.poll(() => isAlive(server.pids()[1]!)).toBe(false);
});

test('a task that ends while a server is still starting ends that, too', async () => {
  // The wait is 1000 seconds long, so the server has a process but answers nothing while the test
  // runs.
  const server = localServer('await new Promise((done) => setTimeout(done, 1e6));');
  const { manager } = start(mcpApp({ slow: server.entry }));
  const connecting = manager.ensureConnected('slow');
  // The rejection may come before the test awaits it below; without this handler it would be
  // reported as unhandled.
  connecting.catch(() => {});
  // Disconnecting sooner could cancel the attempt before there is a process, and then nothing
  // would show that a process is ended.
  await expect.poll(() => server.pids().length).toBe(1);
  await manager.disconnectAll();
  await expect(connecting).rejects.toThrow('取消连接：任务已结束');
  await expect.poll(() => isAlive(server.pids()[0]!)).toBe(false);
});

test('a new server that starts slowly has its tools ready for the next task, however short those before it were', async () => {
  // Stands for a slow download: the server looks for this file every 20 ms and goes on once it
  // exists.
  const downloaded = join(mkdtempSync(join(tmpdir(), 'lorwen-mcp-')), 'downloaded');
  const server = localServer(`import { existsSync } from 'node:fs';
while (!existsSync(${JSON.stringify(downloaded)})) await new Promise((done) => setTimeout(done, 20));`);
  const { app, path } = mcpApp();
  const { command, args } = server.entry;
  await new McpSettings(app).add({ name: 'slow', command, args });
  await expect.poll(() => server.pids().length).toBe(1);

  const ofMcp = vi.fn();
  const offer = () => {
    const registry = new ToolRegistry();
    const manager = offerMcpTools(app, registry, { ofMcp });
    managers.push(manager);
    return { manager, tools: () => [...registry.tools.keys()] };
  };
  // Both tasks begin while the server is still starting, so neither finds tools on disk.
  const [short, long] = [offer(), offer()];
  // The start was asked for by the settings, so the end of a task must not stop it or cause a
  // second one.
  await short.manager.disconnectAll();
  expect(server.pids()).toHaveLength(1);
  writeFileSync(downloaded, '');
  // The task that is still running gets the tools as soon as they are known, while the ended one
  // stays empty.
  await expect.poll(long.tools).toEqual(['mcp__slow__env', 'mcp__slow__grow']);
  expect(short.tools()).toEqual([]);
  expect(ofMcp).not.toHaveBeenCalled();
  // A task that begins now has the tools at once, without polling, because they are read from
  // disk.
  expect(offer().tools()).toEqual(['mcp__slow__env', 'mcp__slow__grow']);
  expect(isAlive(server.pids()[0]!)).toBe(false);

  writeFileSync(path, '{}');
  // Without the file the next start hangs again, so its process can only go away by being stopped
  // when the app ends.
  rmSync(downloaded);
  await new McpSettings(app).add({ name: 'other', command, args });
  await expect.poll(() => server.pids().length).toBe(3);
  for (const stop of app.life.onEnd) await stop();
  await expect.poll(() => isAlive(server.pids()[2]!)).toBe(false);
});

test('the settings tell how the last start of a server went, also one by a task', async () => {
  const app = mcpApp();
  const settings = new McpSettings(app.app);
  const rows = async () => {
    const { servers } = await settings.list();
    // Reduced to the three fields that tell about a start. A field that is undefined counts as
    // absent in toEqual.
    return Object.fromEntries(
      servers.map(({ name, isStarting, failure, tools }) => [name, { isStarting, failure, tools }]),
    );
  };
  // The path is fixed but nothing is written there yet, so Node.js exits because it can't find the
  // module.
  const script = join(mkdtempSync(join(tmpdir(), 'lorwen-mcp-')), 'late.mjs');
  await settings.add({ name: 'fine', ...localServer().entry });
  await settings.add({ name: 'broken', command: process.execPath, args: [script] });
  // Adding settles before the start is over, so at first there is neither a failure nor a number
  // of tools.
  expect((await rows()).broken).toEqual({ isStarting: true });
  const failure = expect.stringContaining(`Cannot find module '${script}'`);
  await expect.poll(rows).toEqual({ fine: { tools: 2 }, broken: { failure } });

  // Repaired by hand, and used by the next task.
  writeFileSync(script, readFileSync(localServer().entry.args[0]!));
  // The connection is made by a task and not by the settings object, which must still show the new
  // outcome in place of the old failure.
  await start(app).manager.connectServer('broken');
  expect((await rows()).broken).toEqual({ tools: 2 });
});

test('a server that wants a login offers one; a preset that is applied again keeps its key', async () => {
  // Answers 401 to whatever it is asked, which is how the missing login becomes known.
  const server = await startWebServer((_asked, response) => json(response, { error: 'sign in' }, 401));
  const old = { headers: { Authorization: 'Bearer old-key' }, type: 'streamable', url: 'https://mcp.context7.com/mcp' };
  const app = mcpApp({ context7: { ...old, disabled: true } });
  const settings = new McpSettings(app.app);
  await settings.add({ name: 'web', url: `${server.url}/mcp` });
  const web = async () => (await settings.list()).servers.find(({ name }) => name === 'web');
  // The entry was added without a word about a login; the sign-in type shown here follows from the
  // refused start.
  await expect.poll(web).toMatchObject({ authType: 'oauth', oauth: null, failure: expect.stringContaining('先登录') });
  await server.close();
  // Keeps the applied preset from connecting to the real address.
  vi.spyOn(McpManager.prototype, 'connectServers').mockResolvedValue([]);
  // A key of blanks counts as no key, so the old header stays. The entry also loses its
  // "disabled", as the comparison with the old one shows.
  await settings.applyPreset({ id: 'context7', key: ' ' });
  expect(start(app).manager.config.mcpServers.context7).toEqual(old);
  vi.restoreAllMocks();
});

test('a server that doesn’t answer in time is told to stop, and nobody asks it again at once', async () => {
  // Answers everything but tool calls, so connecting and listing succeed and just the call runs
  // into its 2000 ms.
  const server = await startWebServer((asked, response) => {
    if (asked.message.method !== 'tools/call') answer(asked, response);
  });
  const { manager } = start(mcpApp({ mail: { url: server.url, timeout: 2000 } }));
  await manager.connectServer('mail');
  const { error } = await manager.getTools()[0]!.call({}, context);
  // The text warns that the server may have acted already, so that the call is not repeated
  // blindly.
  expect(error).toMatch(/MCP 请求超时 \(2000ms\): tools\/call。服务器可能已经做了/);
  const asked = (method: string) => server.requests.find(({ message }) => message.method === method)?.message;
  // The notification must carry the id of the very request that timed out, or the server could not
  // tell what to stop.
  await expect.poll(() => asked('notifications/cancelled')?.params?.requestId).toBe(asked('tools/call')!.id);
  await server.close();
});

test('what a server is doing is called off when the task is stopped', async () => {
  const server = await startWebServer((asked, response) => {
    if (asked.message.method !== 'tools/call') answer(asked, response);
  });
  const { manager } = start(mcpApp({ crawler: { url: server.url } }));
  await manager.connectServer('crawler');
  const call = manager.getTools()[0]!.call({}, context);
  const asked = (method: string) => server.requests.find(({ message }) => message.method === method)?.message;
  // The call has to be at the server before the task ends; otherwise there would be nothing to
  // cancel.
  await expect.poll(() => asked('tools/call')).toBeTruthy();
  await manager.disconnectAll();
  // Checked without polling: once disconnectAll has settled, the cancellation must have arrived.
  expect(asked('notifications/cancelled')?.params?.requestId).toBe(asked('tools/call')!.id);
  // The open call settles as failed instead of hanging.
  expect((await call).success).toBe(false);
  await server.close();
});

test('a preset in the place of another server, or with another key, shows anew that it works', async () => {
  const app = mcpApp({ github: { command: 'npx', args: ['-y', 'old-server'] } });
  const tools = [{ name: 'old' }];
  const manifest = join(app.userData, 'mcp-tools-manifest.json');
  const offered = () => start(app).manager.registerCachedTools();
  const started = vi.spyOn(McpManager.prototype, 'connectServers').mockResolvedValue([]);
  // The second column counts starts in total. The first round replaces another server (1), the
  // same key again starts nothing (still 1), and a new key starts once more (2).
  for (const [key, starts] of [
    ['one', 1],
    ['one', 1],
    ['two', 2],
  ] as const) {
    // Written anew before each round, so there are old tools that applying the preset may have to
    // forget.
    writeFileSync(manifest, JSON.stringify({ github: { tools } }));
    await new McpSettings(app.app).applyPreset({ id: 'github', key });
    expect(started).toHaveBeenCalledTimes(starts);
  }
  // The last round changed the key, so the old tool is gone from the list on disk and a new task
  // offers nothing.
  expect(offered()).toBe(0);
  vi.restoreAllMocks();
});

test('whoever can’t sign in to a preset that needs no login any more is told the way', async () => {
  // Nothing is expected to listen on this local port, so both logins fail in the same way and
  // differ just in the advice.
  const entry = { url: 'http://127.0.0.1:9/mcp', authType: 'oauth' };
  const settings = new McpSettings(mcpApp({ github: entry, notion: entry }).app);
  await expect(settings.login('github')).rejects.toThrow(/没有服务在运行.*重新应用一次「GitHub」/);
  // The pattern matches only a message without the advice to apply the preset again, which is for
  // "github" alone.
  await expect(settings.login('notion')).rejects.toThrow(/^(?!.*重新应用)/);
});

// Each row has a name, the entry stored under it and a part of the message that the user must get
// to see.
test.each([
  ['missing', {}, '不存在'],
  ['bash', { command: 'bash', args: ['-c', 'x'] }, '出于安全考虑'],
  ['off', { command: 'npx', disabled: true }, '已被禁用'],
  ['gone', { command: '/nowhere/node' }, '找不到命令 "/nowhere/node"'],
  ['without Node.js', { command: 'npx', env: { PATH: '/nowhere' } }, 'https://nodejs.org'],
  [
    'broken',
    { command: process.execPath, args: ['/nowhere.mjs'] },
    'MCP 服务器退出 (code: 1)：Error: Cannot find module',
  ],
])('why a server does not start: %s', async (name, entry, reason) => {
  // For "missing" the config stays empty, so the lookup of the name itself fails.
  const { manager } = start(mcpApp(name === 'missing' ? {} : { [name]: entry }));
  await expect(manager.ensureConnected(name)).rejects.toThrow(reason);
});

test('a server that stays away is tried three times, then given up; the end of the task ends that', async () => {
  const server = localServer();
  const app = mcpApp({ a: server.entry });
  const { manager, events } = start(app);
  await manager.connectServer('a');
  // Changed in memory only, after the first start, so each later attempt fails at once for want of
  // the command.
  manager.config.mcpServers.a = { command: '/nowhere/node' };
  // Faked after the connection stands, and limited to timeouts: processes, their streams and
  // performance.now go on in real time.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  process.kill(server.pids()[0]!, 'SIGKILL');
  const told = () => events.flatMap((event) => (event.type === 'mcp_reconnecting' ? [event.delay] : []));
  // The wait doubles with each attempt, 2000 then 4000 then 8000 ms. Moving the clock by exactly
  // the announced delay sets off that attempt.
  for (const delay of [2000, 4000, 8000]) {
    await expect.poll(() => told().at(-1)).toBe(delay);
    await vi.advanceTimersByTimeAsync(delay);
  }
  await expect.poll(() => events.at(-1)).toEqual({ type: 'mcp_reconnect_failed', server: 'a', attempts: 3 });
  // Giving up also takes the tools away, which the failed attempts before it had left in place.
  expect(manager.getTools()).toEqual([]);
});

test('a server that ends soon after each start is given up, too', async () => {
  // The server exits half a second after it was asked for its tools, so it connects properly each
  // time and then goes away.
  const server = localServer(`process.stdin.on('data', (text) => {
  if (String(text).includes('tools/list')) setTimeout(() => process.exit(1), 500);
});`);
  const { manager, events } = start(mcpApp({ a: server.entry }));
  await manager.connectServer('a');
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const last = () => events.at(-1);
  for (const delay of [2000, 4000, 8000]) {
    await expect.poll(() => last()).toMatchObject({ type: 'mcp_reconnecting', delay });
    await vi.advanceTimersByTimeAsync(delay);
    // Each attempt succeeds, yet the next delay is longer: an exit within a minute of a return
    // counts on from the last attempt.
    await expect.poll(() => last()).toMatchObject({ type: 'mcp_reconnected' });
  }
  await expect.poll(() => last()).toMatchObject({ type: 'mcp_reconnect_failed' });
  // The first start and three reconnects; a fourth reconnect is not made.
  expect(server.pids()).toHaveLength(4);
});

test('keys are kept encrypted, other entries and fields stay, and a damaged file is set aside', async () => {
  const secret = 'a-secret-key';
  // Names such as "constructor" and "toString" exist on ordinary objects, so a careless lookup
  // would find a server that isn't there.
  const app = mcpApp({ constructor: { command: 'npx', env: { KEY: secret } } });
  const [one, other] = [start(app).manager, start(app).manager];
  const url = `https://a.example/mcp?key=${secret}`;
  // Two managers write the same file at the same time, and neither change may get lost.
  await Promise.all([one.addServer('web', { url, headers: { 'X-Key': secret } }), other.addServer('toString', {})]);
  // The secret was put in an environment variable, a header and the address, and must be readable
  // in none of them.
  expect(readFileSync(app.path, 'utf8')).not.toContain(secret);
  expect(Object.keys(app.stored()).sort()).toEqual(['constructor', 'toString', 'web']);
  const next = start(app).manager;
  expect(next.config.mcpServers.web).toMatchObject({ url, headers: { 'X-Key': secret } });
  expect(JSON.stringify(next.listServers())).not.toContain(secret);
  // A change that throws is passed on to its caller and must not block later ones, as the removal
  // right after it shows.
  await expect(
    next.file.change(() => {
      throw new Error('no');
    }),
  ).rejects.toThrow('no');
  await next.removeServer('constructor');
  expect(Object.keys(app.stored()).sort()).toEqual(['toString', 'web']);

  // Cut off in the middle, so it can't be parsed. The next change begins a new config, and the
  // damaged text stays beside it under another name.
  writeFileSync(app.path, '{"mcpServers": {"web": ');
  await start(app).manager.addServer('new', {});
  expect(Object.keys(app.stored())).toEqual(['new']);
  expect(readdirSync(app.userData).some((name) => name.startsWith('mcp-config.json.corrupt-'))).toBe(true);
});

test('arguments that were written by hand as one text count, and an odd entry blanks no list', async () => {
  // Quotes hold words together when one text is split: -y "a b" becomes two arguments, not three.
  // The casts let shapes in that the types forbid.
  const servers = { text: { command: 'npx', args: '-y "a b"' }, odd: { url: 5, args: 3, headers: 'x' }, none: null };
  const { app, task } = mcpApp(servers as never);
  const shown = [{ name: 'text', args: ['-y', 'a b'] }, { name: 'odd' }, { name: 'none' }];
  expect((await new McpSettings(app).list()).servers).toMatchObject(shown);
  expect(task().manager.listServers()).toMatchObject(shown);
});

test('the settings take a server as other programs write it down', async () => {
  const { app, stored } = mcpApp();
  const settings = new McpSettings(app);
  const local = { type: 'stdio', command: 'node', args: 'missing.js --all', alwaysAllow: ['echo'] };
  await settings.add({ name: 'local', ...local } as never);
  await settings.add({ name: 'remote', type: 'streamable-http', url: 'http://127.0.0.1:1/mcp' } as never);
  // What gets stored is in the program's own form: one text becomes a list of arguments, and
  // "streamable-http" becomes "streamable".
  expect(stored()).toMatchObject({
    local: { command: 'node', args: ['missing.js', '--all'] },
    remote: { url: 'http://127.0.0.1:1/mcp', type: 'streamable' },
  });
});

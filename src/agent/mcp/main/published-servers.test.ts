/*
 * Runs a published MCP server as a process of its own over three transports and checks that tool
 * calls still work after it was killed. For stdio the manager starts the process from a small
 * script; for the other two the test starts it on a free port, and the manager connects by
 * address. Connections and processes are collected in two lists and ended after each test.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { afterEach, expect, test } from 'vitest';
import { toolContext } from '../../../../testing/agent-run';
import { freePort } from '../../../../testing/free-port';
import { mcpApp } from '../../../../testing/mcp';

/**
 * Resolved from the working directory, so the tests have to be started in the folder that holds
 * node_modules.
 */
const EVERYTHING = resolve('node_modules', '@modelcontextprotocol', 'server-everything', 'dist', 'index.js');
/** Starting them takes a while on a busy computer. */
const WAIT = { timeout: 30_000 };
const servers: ChildProcess[] = [];
const ends: (() => Promise<void>)[] = [];

afterEach(async () => {
  // Managers disconnect first; one that is still connected could take the kill for a breakdown and
  // reconnect.
  for (const end of ends.splice(0)) await end();
  for (const server of servers.splice(0)) server.kill('SIGKILL');
});

/** The same server, which tells the process to kill. */
function localServer() {
  const folder = mkdtempSync(join(tmpdir(), 'lorwen-mcp-'));
  const [script, pidFile] = [join(folder, 'server.mjs'), join(folder, 'pid')];
  // The manager owns the stdio process, so the script writes down its own pid before it loads the
  // server. `JSON.stringify` keeps backslashes and quotes in paths intact, and `import` needs a
  // file URL for absolute paths on Windows.
  const lines = [
    `import { writeFileSync } from 'node:fs';`,
    `writeFileSync(${JSON.stringify(pidFile)}, String(process.pid));`,
    `await import(${JSON.stringify(pathToFileURL(EVERYTHING).href)});`,
  ];
  writeFileSync(script, lines.join('\n'));
  return {
    entry: { command: process.execPath, args: [script] },
    // The file is read at the time of the kill, so after a restart it gives the pid of the newest
    // process.
    kill: () => process.kill(Number(readFileSync(pidFile, 'utf8')), 'SIGKILL'),
  };
}

async function startRemote(kind: 'sse' | 'streamableHttp', port: number): Promise<ChildProcess> {
  const server = spawn(process.execPath, [EVERYTHING, kind], { env: { ...process.env, PORT: String(port) } });
  servers.push(server);
  // Any answer will do, even an error status: `fetch` rejects only while nobody is listening.
  await expect
    .poll(
      () =>
        fetch(`http://127.0.0.1:${port}/`).then(
          () => true,
          () => false,
        ),
      WAIT,
    )
    .toBe(true);
  return server;
}

test.each(['stdio', 'sse', 'streamableHttp'] as const)(
  'a published server works over %s, also after it was killed between two calls',
  async (kind) => {
    const port = await freePort();
    const remote = kind === 'stdio' ? null : await startRemote(kind, port);
    const local = localServer();
    const entry = {
      stdio: local.entry,
      sse: { url: `http://127.0.0.1:${port}/sse`, type: 'sse' },
      streamableHttp: { url: `http://127.0.0.1:${port}/mcp` },
    }[kind];
    const app = mcpApp({ demo: entry });
    const { manager, events } = app.task();
    ends.push(() => manager.disconnectAll());
    expect(await manager.connectServers(['demo'])).toEqual([{ name: 'demo', success: true }]);
    const echo = manager.getTools().find(({ mcpToolName }) => mcpToolName === 'echo')!;
    const say = (message: string) => echo.call({ message }, toolContext());
    expect(await say('早上好')).toMatchObject({ success: true, data: expect.stringContaining('早上好') });

    if (remote) {
      remote.kill('SIGKILL');
      // The port is free again once the process has ended; starting earlier could fail, as the
      // second server takes the same port.
      await new Promise((resolve) => remote.once('close', resolve));
      // The cast is for the compiler, which can't tell that `remote` is null for stdio.
      await startRemote(kind as 'sse', port);
    } else {
      local.kill();
      // Waits until the manager has noticed the loss, so that the next call meets the reconnection
      // and not a process that is just dying.
      await expect.poll(() => events.some(({ type }) => type === 'mcp_reconnecting'), WAIT).toBe(true);
    }
    expect(await say('又见面了')).toMatchObject({ success: true, data: expect.stringContaining('又见面了') });
    expect(events[0]).toMatchObject({ type: 'mcp_connecting', server: 'demo' });

    // The next task knows the tools before the server has started.
    const next = app.task();
    ends.push(() => next.manager.disconnectAll());
    // The same number of tools with no server connected: they come from what the first manager
    // left behind.
    expect(next.manager.registerCachedTools()).toBe(manager.getTools().length);
    expect(next.manager.getStatus().connected).toEqual([]);
  },
  90_000,
);

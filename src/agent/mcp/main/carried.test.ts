/*
 * Servers written to one temporary configuration are taken out, with or without their keys, and
 * brought into another. `computer` stores its servers through a McpConfigFile of its own, and what
 * take and bring read and write afterwards is the same file, so each step has to be awaited before
 * the next.
 */
import { expect, test } from 'vitest';
import { mcpApp } from '../../../../testing/mcp';
import { carriedServers } from './carried';
import { McpConfigFile, type McpServerConfig } from './config-file';

const SERVERS: Record<string, McpServerConfig> = {
  search: { command: 'npx', args: ['search', '--key=k1'], env: { KEY: 'k2' }, timeout: 5000 },
  notes: { url: 'https://notes.example/k3', headers: { Authorization: 'Bearer k4' }, oauth: { accessToken: 'k5' } },
};

async function computer(servers: Record<string, McpServerConfig>) {
  const { app: context } = mcpApp();
  const file = new McpConfigFile(context);
  await file.change(({ mcpServers }) => void Object.assign(mcpServers, servers));
  return { ...carriedServers(context), servers: async () => ({ ...(await file.latest()).mcpServers }) };
}

test('servers travel with all that may be a key only when that is wanted', async () => {
  const old = await computer(SERVERS);
  expect((await old.take(true)).content).toEqual(SERVERS);
  // Without keys only `command`, `type`, `authType` and `timeout` are kept, so `notes`, which has
  // none of them, shrinks to an empty entry.
  const { content } = await old.take(false);
  expect(content).toEqual({ search: { command: 'npx', timeout: 5000 }, notes: {} });
});

test('a server that was brought waits for its user, takes no place of another, and comes once', async () => {
  const { content } = await (await computer(SERVERS)).take(true);
  const own = { search: { command: 'uvx', args: ['mine'] } };
  const next = await computer(own);
  // The second round finds `search-2` through its `search-` prefix and, as the switch isn't
  // compared, adds no `search-3`.
  for (let time = 0; time < 2; time++) await next.bring(content);
  expect(await next.servers()).toEqual({
    ...own,
    'search-2': { ...SERVERS.search, disabled: true },
    notes: { ...SERVERS.notes, disabled: true },
  });
});

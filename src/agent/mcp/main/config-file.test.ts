/*
 * Two McpConfigFile instances share one folder but not one cipher, so each reads as "" what the
 * other has sealed. They change the file in turn, and the first then reads what is left of its
 * keys.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import type { MainContext } from '../../../shell/start/main/context';
import { Secrets } from '../../../shell/store/main/secrets';
import { cipherOf } from '../../../shell/store/main/test-cipher';
import { McpConfigFile } from './config-file';

test('keys that another edition has sealed stay in the file until others are typed, each with its server', async () => {
  const userData = mkdtempSync(join(tmpdir(), 'lorwen-mcp-'));
  const app = { bridge: {}, life: {} } as MainContext;
  const log = { info: vi.fn(), warn: vi.fn(), error: vi.fn() };
  const edition = (name: string): McpConfigFile =>
    new McpConfigFile({ ...app, userData, log, secrets: new Secrets(cipherOf(name), log) });
  const [first, second] = [edition('first'), edition('second')];
  await first.change(({ mcpServers }) => {
    mcpServers.local = { command: 'a', env: { KEY: 'a', OTHER: 'b' } };
    mcpServers.remote = { url: 'https://a', headers: { Authorization: 'Bearer a' } };
  });
  // Here KEY and the Authorization header read as "" and are left so, which puts the sealed texts
  // back. OTHER gets a new text, which the first edition can't open.
  await second.change(({ mcpServers }) => {
    mcpServers.local!.env!.OTHER = 'typed';
    mcpServers.remote!.disabled = true;
  });
  expect(first.read().mcpServers).toEqual({
    local: { command: 'a', env: { KEY: 'a', OTHER: '' } },
    remote: { url: 'https://a', headers: { Authorization: 'Bearer a' }, disabled: true },
  });
  // A new `url` makes `remote` another server, so its old header isn't put back. OTHER was
  // readable here as "typed", so emptying it counts as a change, while KEY stays sealed as before.
  await second.change(({ mcpServers }) => {
    mcpServers.remote!.url = 'https://b';
    mcpServers.local!.env!.OTHER = '';
  });
  expect(first.read().mcpServers).toMatchObject({
    local: { env: { KEY: 'a', OTHER: '' } },
    remote: { headers: { Authorization: '' } },
  });
  rmSync(userData, { recursive: true });
});

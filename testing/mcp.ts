/*
 * Builds as much of an application context as an `McpManager` is given here, over a new temporary
 * folder that holds the configuration file. Each call of `task` makes a manager with its own list
 * of events, while the tasks of one application share its folder, secrets and life cycle.
 */
import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { McpManager, type McpManagerOptions } from '../src/agent/mcp/main/mcp-manager';
import type { AgentProgressEvent } from '../src/shell/bridge/shared/types';
import { Lifecycle, type MainContext } from '../src/shell/start/main/context';
import { Secrets } from '../src/shell/store/main/secrets';

const log = { info() {}, warn() {}, error() {} };
/**
 * Splits by code points, so a surrogate pair survives; done twice, it gives the text back.
 */
const reversed = (text: string): string => [...text].reverse().join('');
const cipher = {
  available: () => true,
  encrypt: (text: string) => Buffer.from(reversed(text)),
  decrypt: (bytes: Uint8Array) => reversed(Buffer.from(bytes).toString()),
};

/** An application with MCP servers in its configuration; what is secret there is kept backwards. */
export function mcpApp(mcpServers: Record<string, object> = {}) {
  const userData = mkdtempSync(join(tmpdir(), 'lorwen-mcp-'));
  const app = {
    userData,
    log,
    secrets: new Secrets(cipher, log),
    store: { read: () => null },
    life: new Lifecycle(),
    host: { session: { resolveProxy: async () => 'DIRECT' } },
  } as unknown as MainContext;
  const path = join(userData, 'mcp-config.json');
  writeFileSync(path, JSON.stringify({ mcpServers }));
  return {
    app,
    userData,
    path,
    // Reads the file anew at each call, so it shows what was saved meanwhile.
    stored: () => JSON.parse(readFileSync(path, 'utf8')).mcpServers,
    /** The servers of one task, with all that it hears of them. */
    task(options: McpManagerOptions = {}) {
      const events: AgentProgressEvent[] = [];
      // A caller's own `onProgress` comes later and wins; `events` then stays empty.
      const manager = new McpManager(app, { onProgress: (event) => events.push(event), ...options });
      return { manager, events };
    },
  };
}

/*
 * Writes an MCP configuration into a fresh context's user folder and hands out managers that work
 * on it. The file is written before any manager exists, and the managers from one call share the
 * context and the file, while each has its own list of events.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { McpManager, type McpManagerOptions } from '../../src/agent/mcp/main/mcp-manager';
import type { AgentProgressEvent } from '../../src/shell/bridge/shared/types';
import type { MainContext } from '../../src/shell/start/main/context';
import { Secrets } from '../../src/shell/store/main/secrets';
import { agentContext } from './agent-run';

/** An application with MCP servers in its configuration; what is secret there is kept backwards. */
export function mcpApp(mcpServers: Record<string, object> = {}) {
  const { context, userData } = agentContext();
  // Spreading splits by code points, so an emoji isn't torn apart; 'abc' gives 'cba', and a second
  // pass gives 'abc' again.
  const reversed = (text: string): string => [...text].reverse().join('');
  const cipher = {
    available: () => true,
    encrypt: (text: string) => Buffer.from(reversed(text)),
    decrypt: (bytes: Uint8Array) => reversed(Buffer.from(bytes).toString()),
  };
  const app = { ...context, secrets: new Secrets(cipher, context.log) } as MainContext;
  const path = join(userData, 'mcp-config.json');
  writeFileSync(path, JSON.stringify({ mcpServers }));
  return {
    ...{ app, userData, path },
    stored: () => JSON.parse(readFileSync(path, 'utf8')).mcpServers,
    /** The servers of one task, with all that it hears of them. */
    task(options: McpManagerOptions = {}) {
      const events: AgentProgressEvent[] = [];
      // `options` come last: an `onProgress` among them replaces this one, and `events` then stays
      // empty.
      const manager = new McpManager(app, { onProgress: (event) => events.push(event), ...options });
      return { manager, events };
    },
  };
}

/*
 * Shows the state of each MCP server as one line in the transcript. News about a server removes
 * its old line and appends a new one, which goes after the time in `STAYS`. A line without a timer
 * waits for the next news or for `clear`.
 */
import { el } from '../../../../base/dom/page/elements';
import type { AgentProgressEvent } from '../../../../shell/bridge/shared/types';
import { mcpStatus } from '../../shared/progress-text';
import { transcript } from './message-list';

/** ms; who still connects stays until there is news. */
const STAYS = { connecting: null, connected: 2500, failed: 8000 };

/** One short line for each MCP server of a task, which goes by itself. */
export class McpRows {
  private readonly rows = new Map<string, { element: HTMLElement; timer?: ReturnType<typeof setTimeout> }>();

  hear(event: AgentProgressEvent): void {
    const status = mcpStatus(event);
    if (!status) return;
    // Events that name no server share one key and so replace each other's line.
    const server = 'server' in event ? (event.server ?? '') : '';
    this.remove(server);
    const { text, state } = status;
    const element = el('p', { class: `agent-mcp-status ${state}` }, el('i', { class: 'agent-inline-dot' }), text);
    const stay = STAYS[state];
    this.rows.set(server, { element, timer: stay ? setTimeout(() => this.remove(server), stay) : undefined });
    transcript.append([element], false);
  }

  clear(): void {
    for (const server of [...this.rows.keys()]) this.remove(server);
  }

  private remove(server: string): void {
    const row = this.rows.get(server);
    // A timer left running would later take away the newer line of the same server.
    clearTimeout(row?.timer);
    row?.element.remove();
    this.rows.delete(server);
  }
}

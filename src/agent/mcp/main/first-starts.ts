import type { MainContext } from '../../../shell/start/main/context';
import { McpManager } from './mcp-manager';

/** A first start through `npx` or `uvx` downloads the server. */
const FIRST_ANSWER_MS = 600_000;

interface FirstStart {
  manager: McpManager;
  done: Promise<unknown>;
}

/**
 * Servers that were just set up are started once, until they have told their tools: so the next task offers these at
 * once, however short it is and however long a download takes.
 */
export class FirstStarts {
  private readonly underway = new Map<string, FirstStart>();

  constructor(private readonly context: MainContext) {
    context.life.onEnd.push(async () => {
      await Promise.all([...this.underway.keys()].map((name) => this.end(name)));
    });
  }

  /** Does nothing for a server that is switched off, or that has told its tools the last time. */
  begin(name: string): void {
    void this.end(name);
    const manager = new McpManager(this.context);
    const entry = manager.config.mcpServers[name];
    const { tools = [], failure } = manager.manifest[name] ?? {};
    if (!entry || entry.disabled || (tools.length > 0 && !failure)) return;
    manager.config.mcpServers[name] = { ...entry, timeout: FIRST_ANSWER_MS };
    const done = manager.connectServers([name]).then(() => manager.disconnectAll());
    const start = { manager, done };
    this.underway.set(name, start);
    void done.finally(() => {
      if (this.underway.get(name) === start) this.underway.delete(name);
    });
  }

  async end(name: string): Promise<void> {
    await this.underway.get(name)?.manager.disconnectAll();
  }

  /** Settles when the first start of a server is over; undefined when there is none. */
  endOf = (name: string): Promise<unknown> | undefined => this.underway.get(name)?.done;
}

const starts = new WeakMap<MainContext, FirstStarts>();

export function firstStartsOf(context: MainContext): FirstStarts {
  const known = starts.get(context) ?? new FirstStarts(context);
  starts.set(context, known);
  return known;
}

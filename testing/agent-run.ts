/*
 * Builds what tests of the agent need around it: an application context in temporary folders, a
 * runtime whose events are recorded, a pool of scripted sub-agents, and the context of a lone tool
 * call. `agentRun` makes a context unless it is given one, wraps each function in a registered
 * tool, and points the runtime at the model server's address. Progress events land in one array,
 * which `all`, `types` and `next` read afresh at each call. Starting the run is left to the
 * caller, through the returned `runtime`.
 */
import { mkdirSync, mkdtempSync, realpathSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect } from 'vitest';
import { AgentRuntime } from '../src/agent/loop/main/agent-runtime';
import type { ToolContext } from '../src/agent/tools/main/context';
import { ToolRegistry } from '../src/agent/tools/main/registry';
import type { AgentRuntimeOptions } from '../src/agent/tools/main/runtime';
import { SubAgentPool } from '../src/agent/tools/main/sub-agent-pool';
import { TaskClock } from '../src/agent/tools/main/task-clock';
import { Tool, type ToolConfig } from '../src/agent/tools/main/tool';
import type { AgentApiConfig, AgentProgressEvent, AgentRunResult } from '../src/shell/bridge/shared/types';
import { Lifecycle, type MainContext } from '../src/shell/start/main/context';
import type { ModelServer } from './servers/chat-model';

export type AgentEvent<T extends AgentProgressEvent['type']> = Extract<AgentProgressEvent, { type: T }>;

/** What the agent's main-side code needs of the application: folders, a store with some values, a clock. */
export function agentContext(
  stored: Record<string, unknown> = {},
  place = mkdtempSync(join(tmpdir(), 'lorwen-agent-')),
) {
  // The temporary folder may lie behind a symbolic link; resolved here, its paths equal those that
  // code gets by resolving them itself.
  const root = realpathSync(place);
  const userData = join(root, 'user-data');
  const workDir = join(root, 'work');
  for (const folder of [userData, workDir]) mkdirSync(folder, { recursive: true });
  // Tests move time by setting `clock.now`. `now` hands out a copy, so changing a date that it
  // gave leaves the clock as it is.
  const clock = { now: new Date('2026-03-05T10:00:00') };
  const log = { info() {}, warn() {}, error() {} };
  const context = {
    userData,
    log,
    life: new Lifecycle(),
    now: () => new Date(clock.now),
    store: { read: (key: string) => stored[key] ?? null },
    host: {
      session: { resolveProxy: async () => 'DIRECT' },
      system: { trash: async (path: string) => rmSync(path, { recursive: true }) },
    },
  } as unknown as MainContext;
  return { context, userData, workDir, clock };
}

export const apiConfigOf = ({ url }: Pick<ModelServer, 'url'>): AgentApiConfig => ({
  baseUrl: url,
  apiKey: 'key',
  model: 'lorwen-chat',
  utilityModel: null,
  thinkingEnabled: false,
  thinkingProvider: '',
  qwenWebSearch: false,
});

/** A run against a scripted model, with tools that are a function each. */
export function agentRun(
  server: Pick<ModelServer, 'url'>,
  {
    tools = {},
    app = agentContext(),
    ...options
  }: Partial<AgentRuntimeOptions> & {
    tools?: Record<string, ToolConfig['implementation']>;
    app?: ReturnType<typeof agentContext>;
  } = {},
) {
  const toolRegistry = new ToolRegistry();
  for (const [name, implementation] of Object.entries(tools))
    toolRegistry.register(new Tool({ name, description: name, implementation }));
  const events: AgentProgressEvent[] = [];
  const runtime = new AgentRuntime(app.context, {
    apiConfig: apiConfigOf(server),
    workDir: app.workDir,
    toolRegistry,
    startMessageId: 'msg_1',
    // `options` is spread after these defaults and wins over them: with an `onProgress` of its
    // own, a test leaves `events` empty and `next` waits in vain.
    onProgress: (event) => events.push(event),
    ...options,
  });
  const all = <T extends AgentProgressEvent['type']>(type: T): AgentEvent<T>[] =>
    events.filter((event): event is AgentEvent<T> => event.type === type);
  return {
    app,
    runtime,
    events,
    all,
    types: () => events.map((event) => event.type),
    /** Waits for the next event of a kind. */
    async next<T extends AgentProgressEvent['type']>(type: T): Promise<AgentEvent<T>> {
      // Counted at the call, so earlier events don't satisfy it: with two of the kind recorded, it
      // polls for a third and returns index 2. Call it before whatever sets the event off.
      const before = all(type).length;
      await expect.poll(() => all(type).length).toBeGreaterThan(before);
      return all(type)[before]!;
    },
  };
}

/** Sub-agents that answer at once, each with what the function gives for its prompt. */
export function scriptedPool(answer: (prompt: string) => Partial<AgentRunResult>): SubAgentPool {
  // One object serves every sub-agent of the pool. The answer is spread last, so `{ success: false
  // }` replaces the default success.
  const runtime = {
    run: async (prompt: string) => ({ success: true, turns: 1, elapsedTime: 5, ...answer(prompt) }),
    stop() {},
  };
  return new SubAgentPool({ createRuntime: () => runtime as unknown as AgentRuntime });
}

/** What a tool finds around it when it is called outside a run. */
export const toolContext = (parts: Partial<ToolContext> = {}): ToolContext =>
  ({
    workDir: tmpdir(),
    hiddenSkills: [],
    store: { read: () => null },
    abortSignal: new AbortController().signal,
    clock: new TaskClock(),
    now: () => new Date(),
    fetch,
    onProgress() {},
    maskForModel: async (text: string) => text,
    ...parts,
  }) as unknown as ToolContext;

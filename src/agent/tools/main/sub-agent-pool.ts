import type { AgentRunResult } from '../../../shell/bridge/shared/types';
import type { ToolContext } from './context';
import type { AgentRuntime } from './runtime';

export interface SubAgentTask {
  prompt: string;
  systemPrompt?: string;
  maxTurns?: number;
  timeout?: number; // ms
  history?: { role: 'user' | 'assistant'; content: string }[];
}

/** The sub-agents of one task. */
export interface SubAgentPool {
  readonly runningAgents: ReadonlyMap<string, { runtime: AgentRuntime; task: SubAgentTask; startTime: number }>;
  readonly completedAgents: ReadonlyMap<string, { result: AgentRunResult; elapsed: number }>;
  startAgent(agentId: string, task: SubAgentTask, parentContext: ToolContext): void;
  runSingle(agentId: string, task: SubAgentTask, parentContext: ToolContext): Promise<AgentRunResult>;
  runParallel(tasks: SubAgentTask[], parentContext: ToolContext): Promise<(AgentRunResult & { agentId: string })[]>;
  runPipeline(tasks: SubAgentTask[], parentContext: ToolContext): Promise<{ success: boolean; result: string | null }>;
  waitForOne(): Promise<{ id: string; result: AgentRunResult } | { id: null; result: null }>;
  getStatus(): {
    maxConcurrency: number;
    running: number;
    completed: number;
    total: number;
    agents: { id: string; prompt: string; elapsed: number }[];
  };
  stopAll(): void;
  /** Those that no call waits for or has waited for: what they found out is still to be told. */
  unclaimed(): { id: string; task: SubAgentTask }[];
  /** Their results, each handed out once. Waits until all have ended. */
  takeUnclaimed(): Promise<{ id: string; task: SubAgentTask; result: AgentRunResult }[]>;
}

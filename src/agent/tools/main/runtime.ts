import type {
  AgentApiConfig,
  AgentConfirmAnswer,
  AgentProgressEvent,
  AgentRunRequest,
  AgentRunResult,
  GrantCategory,
} from '../../../shell/bridge/shared/types';
import type { SessionGrants } from '../../../shell/store/shared/records';
import type { ToolContext } from './context';
import type { ToolRegistry } from './registry';
import type { SubAgentPool } from './sub-agent-pool';

/** Absolute paths. */
export interface ProgramChanges {
  added: readonly string[];
  /** Written anew, or gone. */
  lost: readonly string[];
  moved: readonly { from: string; to: string }[];
}

/** How a run is set up. What is missing is off, empty or as the comment says. */
export interface AgentRuntimeOptions {
  apiConfig: AgentApiConfig;
  workDir: string;
  toolRegistry: ToolRegistry;
  maxTurns?: number; // 25
  timeout?: number; // ms, 300000
  /** Behind the runtime's own prompt. */
  systemPrompt?: string;
  requireConfirmWrite?: boolean;
  requireConfirmExec?: boolean;
  hiddenSkills?: string[];
  hasClaudeCode?: boolean;
  forceClaudeCode?: boolean;
  subAgentPool?: SubAgentPool;
  /** The task's id. */
  startMessageId?: string | null;
  sessionPermissions?: SessionGrants;
  /** Where the task's archive is kept; without it there is none, and the run feeds no memory. */
  sessionsDir?: string;
  resume?: AgentRunRequest['resume'];
  sessionId?: string | null;
  /**
   * `logged`: the same as it may stand in files, without what the user keeps from models. A call begins, and the next one
   * follows, when what it gives for their events has settled.
   */
  onProgress?(event: AgentProgressEvent, logged: AgentProgressEvent): unknown;
  /** Hears of the files in the workspace that a program has changed, before its call ends. Never rejects. */
  onProgramChanges?(changes: ProgramChanges): Promise<void>;
  /** The registry gets none of the runtime's own tools. */
  skipAutoRegister?: boolean;
  /** Nobody is there to answer: every confirmation is a no, a question takes its first option. */
  headlessAutoDeny?: boolean;
  /** Of a sub-agent: its task's runtime. */
  parent?: Runtime;
}

/** One run of the agent, as everybody but the loop itself sees it. */
export interface Runtime {
  readonly runtimeId: string;
  readonly maxTurns: number;
  /** What the user allows without being asked, as it stands now. */
  readonly sessionPermissions: SessionGrants;
  /** Works right now; false while it waits for the user. */
  readonly _running: boolean;

  /** Always resolves. */
  run(
    prompt: string,
    history?: NonNullable<AgentRunRequest['history']>,
    images?: NonNullable<AgentRunRequest['images']>,
  ): Promise<AgentRunResult>;
  stop(): void;
  /** Answers the open card or question. */
  resolveConfirmation(confirmed: boolean, given?: Omit<AgentConfirmAnswer, 'confirmed' | 'confirmId'>): void;
  setSessionPermission(category: GrantCategory, granted: boolean): void;
  /** From now on changes and commands are asked for, also those of its sub-agents. */
  askAgain(): void;
  getToolContext(): ToolContext;

  /** Whether something that the prompt tells has changed since it was built. */
  shouldRefreshCompact(): boolean;
  refreshCompact(reason: string): Promise<{ ok: boolean; reason?: string }>;
}

/** Starts the run of a sub-agent; handed to the pool, which comes before the loop. */
export type CreateRuntime = (
  options: Pick<
    AgentRuntimeOptions,
    'apiConfig' | 'workDir' | 'systemPrompt' | 'maxTurns' | 'timeout' | 'hiddenSkills'
  > & {
    onProgress(event: AgentProgressEvent, logged: AgentProgressEvent): void;
  },
) => Runtime;

import type { AgentApiConfig, AgentProgressEvent } from '../../../shell/bridge/shared/types';
import type { StoreFiles } from '../../../shell/store/main/store-files';
import type { CommandFindings } from '../../security/main/commands/judge-command';
import type { ReadingLine } from '../../security/main/reading/reading';
import type { TargetPath } from '../../security/main/target-path';
import type { ExecutionPlan } from '../task/main/plan/plan';
import type { JobList } from './job-list';
import type { ToolRegistry } from './registry';
import type { SeenFiles } from './seen-files';
import type { SubAgentPool } from './sub-agent-pool';
import type { TaskClock } from './task-clock';

/** What the user, or the rules, allow a program that asks. */
export interface Permission {
  /** A command that only reads runs like this, not as it was written. */
  reading?: ReadingLine;
}

/** What a call was admitted with, for its tool. */
export interface Admitted extends Permission {
  /** The user allowed it to overwrite a core file of the project. */
  forceWrite?: boolean;
  /** What it touches. A replacement in a whole folder changes no other files. */
  targets?: readonly TargetPath[];
  /** What was found out about its command. */
  command?: CommandFindings;
}

/**
 * What a run hands to every call of its tools: one object, made by the runtime, that ends with the run. A tool that
 * needs a field and finds it missing fails in its own words.
 */
export interface ToolContext {
  /** Absolute; relative paths of arguments resolve against it. */
  readonly workDir: string;
  /** Where commands may write besides. */
  readonly scratchDir?: string;
  /** The user-data folder, and two folders in it. */
  readonly appDataDir: string | null;
  readonly memoryDir?: string;
  readonly experienceDir?: string;
  /** The page's conversation; file backups are kept under it. */
  readonly sessionId: string | null;
  readonly apiConfig: AgentApiConfig;
  /** The user's records, as the pages have them. */
  readonly store: Pick<StoreFiles, 'read' | 'isLost' | 'update'>;
  readonly now: () => Date;
  /** Names; they count as absent. */
  readonly hiddenSkills: readonly string[];
  /** Fires when the run is stopped or out of time. Child processes and requests end with it. */
  readonly abortSignal: AbortSignal;
  /** Asks models and other known servers, through the user's proxy. */
  readonly fetch: typeof fetch;
  /** Puts a file or folder into the system's trash; rejects with `NoTrashError` where there is none. */
  readonly trash: (path: string) => Promise<void>;
  /** For time limits of the task's work: it stands still while the user is asked. */
  readonly clock: TaskClock;
  readonly toolRegistry: ToolRegistry;
  readonly subAgentPool?: SubAgentPool;
  readonly jobs?: JobList;

  onProgress(event: AgentProgressEvent): void;
  /** Waits for as long as the user takes. null: dismissed, or the run was stopped. */
  askUser?(question: string, options: string[], allowText: boolean): Promise<string | null>;
  /** Whether the user would be asked before this call. */
  checkNeedsConfirmation(toolName: string, input: unknown): boolean;
  /** Why such a call is refused whatever the user says; null: it isn't. */
  refusalOf?(toolName: string, input: unknown): Promise<string | null>;
  /** Asks the user where the run has to, or `always`. null: no. `folder`: where a command runs, if not in the workspace. */
  requestConfirmation?(toolName: string, input: unknown, always?: boolean, folder?: string): Promise<Permission | null>;
  /** Leaves copies of what a program that has asked is about to change. */
  keepFor?(toolName: string, input: unknown): Promise<void>;
  /** What leaves for a model from within a tool goes through this first. */
  maskForModel(text: string): Promise<string>;

  // Kept by tools from one call to the next.
  _pathGuard?: unknown;
  _seenFiles?: SeenFiles;
  _askUserCount?: number;
  _currentPlan?: ExecutionPlan | null;
  /** What the steps of plans have found, by their numbers: a run may go on where another one has ended. */
  _planResults?: WeakMap<ExecutionPlan, Map<number, string>>;
  /** Of the user's own search service, as it was told. */
  _searchFailure?: string;
}

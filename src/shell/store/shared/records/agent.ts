import type { Iso, Ms } from './common';

// page

export type SessionId = string; // "session_" ms, "session_cron_" run id, or "default" (no record)
export interface AgentConfig {
  maxTurns?: number; // 5 to 500, default 200
  timeout?: number; // seconds, 60 to 4200, default 4200
  systemPrompt?: string;
  autonomyLevel?: 'cautious' | 'normal' | 'auto'; // absent: "auto" when both switches below are false, else "normal"
  requireConfirmWrite?: boolean; // false for "auto", else true
  requireConfirmExec?: boolean; // likewise
  fileBackupRetention?: 1 | 3 | 7; // days, default 7
  fileBackupMaxTotalBytes?: number; // no page writes it; default 536870912
  qwenWebSearch?: boolean; // default true
  securityReviewEnabled?: boolean; // default false
  securityRulesEnabled?: boolean; // default true
  sensitiveGuardEnabled?: boolean; // default true
}
export interface SessionGrants {
  write?: boolean;
  exec?: boolean;
  browser?: boolean; // acts on web pages
  [mcpServer: `mcp:${string}`]: boolean;
}
export interface AgentSessionRecord {
  id: SessionId;
  name: string; // at most 20 characters
  isNamed?: boolean; // by the user; false: it goes by what was asked first
  createdAt: Iso;
  lastActiveAt: Iso;
  messageCount: number; // 0, of scheduled jobs 2; never updated
  permissions: SessionGrants;
  archived?: boolean;
  archivedAt?: Iso; // only while archived
  autoArchived?: boolean;
  modelPresetId?: string; // absent: the main model
  thinkingOverride?: boolean; // absent: `thinkingDefault`
  source?: 'cron'; // this and the next three: conversations of scheduled jobs
  cronJobId?: string | null;
  cronRunId?: string;
  cronStatus?: string;
}
export type AgentHistoryEntry = AgentHistoryMessage | AgentProcessEntry;
export interface AgentHistoryMessage {
  type?: 'message'; // absent in old entries
  role: 'user' | 'assistant' | 'system';
  content: string; // as the model gets it
  meta?: {
    imageCount?: number;
    turns?: number;
    elapsedMs?: number;
    elapsedTime?: number;
    filesChanged?: FileChangeSummary;
    work?: WorkDone; // absent in old entries
    leftBehind?: { commands: string[]; skill?: string }; // for the next task
    summary?: { text: string; until: Ms }; // stands for the entries up to that one, when models are told of the conversation
    workspace?: string; // the folder of the reply's task; absent in old entries
  };
  timestamp: Ms; // names the entry within its conversation
  displayContent?: string; // as the bubble shows it
}
export interface AgentProcessEntry {
  type: 'process';
  timestamp: Ms;
  prompt: string;
  messageId: string; // task id: "msg_" ms "_" r6
  steps: AgentProcessStep[];
  waits?: WaitingWords; // until the task begins
  left?: LeftWords; // it has ended without a reply
  isOver?: true; // nobody goes on with it any more
  _resumed?: true;
}
/** What a task that waits for others was given; its pictures are those of its message. */
export interface WaitingWords {
  text: string;
  quotes: { text: string; label: string }[];
  workspace: string | null;
}
/** What is needed to go on with a task that was stopped or has failed. */
export interface LeftWords {
  at: Ms;
  isCutOff?: true; // by the end of the application
  typed: string;
  workspace: string | null;
}
export interface SentPictures {
  timestamp: Ms; // of their message
  pictures: { dataUrl: string; mediaType: 'image/jpeg'; width: number; height: number; sizeBytes: number }[];
}
export type AgentProcessStep = { agentId?: string } & ( // absent: the task itself; records of earlier versions have no `toolCallId`
  | { kind: 'thinking'; text: string }
  | { kind: 'tool_start'; toolName: string; toolCallId?: string; args: unknown; at?: Ms }
  | {
      kind: 'tool_complete';
      toolName: string;
      toolCallId?: string;
      success: boolean;
      data?: unknown; // its texts are cut at 5120 characters
      error?: string;
      summary?: string;
    }
  | { kind: 'tool_error'; toolName: string; toolCallId?: string; error: string; analysis?: unknown; stoppedAt?: Ms }
  | { kind: 'error'; message: string; stack?: string; turn?: number; lastTool?: string }
  | { kind: 'section'; text: string }
  | { kind: 'mcp'; type: string; server: string }
);
export interface FileChangeSummary {
  count: number;
  added: number;
  deleted: number; // files, lines, lines
  files: { path: string; added: number; deleted: number; movedFrom?: string }[]; // absolute paths, in order of first change
}
/** What the calls of a task have come to. */
export interface WorkDone {
  isDone: boolean;
  undone: string[]; // in words for the user
}
/** Of earlier versions. */
export interface LastTaskState {
  prompt: string;
  workspace: string | null;
  sessionId: SessionId;
  timestamp: Ms;
  sessionHistory: AgentHistoryEntry[];
  completedWork: AgentProcessEntry | null;
}
export interface CostLedger {
  totalCostUSD: number;
  totalTokens: number;
  byModel: Record<string, { tokens: number; costUSD: number; priced?: false }>; // "unknown" without a name
  lastUpdatedAt?: Ms;
  missingUsageEvents?: number;
}
export interface ShareConfig {
  theme: 'light' | 'ink' | 'sakura';
  width: 'phone' | 'desktop';
}
export interface AgentSkillMetaEntry {
  name: string;
  source: string; // id of the skill source, or "unknown"
  lastUsed: Iso;
  fileHash: string; // MD5 of the body, first 8 hex digits
}

// schedule

export type CronJob = {
  id: string; // "cj_" YYYYMMDD "_" HHMMSS "_" r1..6
  name: string;
  type: 'at' | 'every' | 'cron';
  spec: string; // at: ms; every: minutes, 1 to 43200; cron: five fields
  enabled: boolean;
  createdAt: Ms;
  lastRunAt: Ms | null; // start of the last finished run
  nextRunAt: Ms | null; // alone decides when the job is due; null: never
  runningSince: Ms | null;
} & (
  | { executor: 'notify'; payload: { title: string; body?: string } }
  | { executor: 'agent_run'; payload: { prompt: string; workspace?: string } }
);
export interface CronRun {
  id: string; // "run_" ms "_" 6 hex digits
  jobId: string;
  jobName: string;
  executor?: CronJob['executor']; // earlier versions left it out of "missed" and "interrupted"
  prompt?: string; // agent_run only, at most 8192 characters
  workspace?: string; // agent_run only: where it worked; absent in older ones
  startedAt: Ms; // missed: the due time
  finishedAt: Ms;
  status: 'success' | 'failed' | 'missed' | 'interrupted';
  result: string; // at most 500 characters
  detail?: string; // at most 65536 characters; absent in "missed" and "interrupted"
}
export interface HeartbeatConfig {
  enabled: boolean;
  intervalMinutes: number;
}
export interface HeartbeatRegistry {
  // unknown fields are kept
  deskSnapshot?: [path: string, fingerprint: string][]; // paths relative to the workspace, with "/"
  deskWorkspace?: string; // whose files these are
  agentWork?: { from: number; to?: number }[]; // when the agent was at work, the latest last
  jianHashes?: Record<string, string>; // by workspace: MD5 of the note when it was done, first 12 hex digits
  jianHash?: string; // the same in earlier versions, for whichever workspace came last
  noteAnswers?: Record<string, { isYes: boolean; note: string }>; // by workspace; SHA-256 of the note
}

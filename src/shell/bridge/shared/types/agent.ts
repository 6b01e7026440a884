import type {
  AgentHistoryEntry,
  CronJob,
  FileChangeSummary,
  ModelEndpointConfig,
  SessionGrants,
  WorkDone,
} from '../../../store/shared/records';

// agent/tasks: one run

export interface SentImage {
  dataUrl: string;
  mediaType: string;
}
export interface AgentRunRequest {
  apiConfig: AgentApiConfig;
  workDir: string; // absolute; refused without it
  prompt: string;
  history?: { role: 'user' | 'assistant'; content: string; images?: SentImage[] }[]; // oldest first
  images?: SentImage[];
  maxTurns?: number; // missing or 0: 25
  timeout?: number; // missing or 0: 300000
  systemPrompt?: string; // appended to the runtime's own
  requireConfirmWrite?: boolean;
  requireConfirmExec?: boolean;
  hiddenSkills?: string[];
  forceClaudeCode?: boolean;
  startMessageId?: string; // "msg_" + ms + "_" + up to 6 base-36 characters; becomes the task id
  sessionPermissions?: SessionGrants;
  sessionId?: string;
  resume?: { taskId: string; messages: ModelMessage[]; turns: number; prompt: string; sessionId: string } | null;
}
export interface AgentApiConfig extends ModelEndpointConfig {
  thinkingEnabled: boolean;
  thinkingProvider: string;
  qwenWebSearch: boolean;
  utilityModel: ModelEndpointConfig | null;
}
/**
 * `paused`: a limit of our own, so that the task can go on from what is saved. `refused`: by the model's service, until the
 * user changes something. `finished`: it has its answer.
 */
export type RunEndKind = 'cancelled' | 'paused' | 'refused' | 'failed' | 'finished';
export interface AgentRunResult {
  success: boolean;
  result?: string;
  error?: string;
  turns: number;
  elapsedTime: number;
  summary?: string;
  filesChanged?: FileChangeSummary;
  work?: WorkDone; // once there is an answer
  end?: RunEndKind; // of a run without an answer
}
export interface AgentConfirmAnswer {
  confirmed: boolean;
  confirmId: string | null;
  grantSession?: GrantCategory;
  answer?: string; // question cards
  leftOut?: number[]; // of the calls on the card, which the user doesn't want; 0 is the first
}
export type GrantCategory = 'write' | 'exec' | 'browser' | `mcp:${string}`; // server name
export type ToolCategory =
  | 'read'
  | 'memory'
  | 'appdata'
  | 'delete'
  | 'network'
  | 'external'
  | 'write'
  | 'exec'
  | 'automation'
  | 'high_exec'
  | 'terminal'
  | 'browser';
export type Risk = 'low' | 'medium' | 'high';
/** In the form of chat completions. */
export interface ModelMessage {
  role: 'system' | 'user' | 'assistant' | 'tool';
  content: string | { type: string; text?: string }[];
  tool_calls?: { function: { name: string; arguments?: string } }[];
  [more: string]: unknown;
}

// agent/workbench: files that a reply names

export interface FileMentions {
  folder: string | null; // of the reply's task
  changed: string[]; // paths of what the task has changed
  links: string[]; // may lead to folders, too
  codes: string[];
  texts: string[];
}
/** With a path, it names that file. */
export interface NamedPiece {
  text: string;
  path?: string;
}
export interface FoundMentions {
  links: (string | null)[]; // null: it names nothing
  codes: (string | null)[];
  texts: NamedPiece[][];
}

// agent/tasks: backups, archives, diagnostics, usage

export interface FileBackup {
  date: string;
  task: string | null;
  file: string;
  originalPath: string | null;
  size: number;
  time: number;
  hasFile: boolean;
}
export interface ResumableSession {
  taskId: string;
  prompt: string;
  workDir: string | null;
  sessionId: string | null;
  model: string;
  startedAt: number;
  turns: number;
  lastTurnAt: number;
  sizeKB: number;
}
export interface SessionArchiveMeta {
  type: 'meta';
  taskId: string;
  prompt: string;
  workDir: string;
  sessionId: string | null;
  model: string;
  startedAt: number;
}
export interface UsageEntry {
  kind: 'tool' | 'skill' | 'mcp';
  name: string;
  lastUsed: number;
  count: number;
}
export interface DiagnosticsRequest {
  sessionHistory: AgentHistoryEntry[];
  agentStats: AgentTaskStats;
  model: string | null;
  workDir: string | null;
  autonomyLevel: 'cautious' | 'normal' | 'auto' | null;
  sessionPermissions: SessionGrants;
  sessionId: string | null;
  exportTasks: { taskId: string; ts: number; prompt: string }[] | null; // null: everything
}
export interface AgentTaskStats {
  status: 'idle' | 'running' | 'complete' | 'error' | 'cancelled';
  startedAt: number | null;
  completedAt: number | null;
  totalCalls: number;
  successCalls: number;
  errorCalls: number;
  subAgents: number;
  subAgentsCompleted: number;
  memoryLoaded: number;
  toolStates: Record<
    string,
    { state: 'idle' | 'running' | 'done' | 'error'; detail: string; elapsed: number; updatedAt: number }
  >; // by tool name
  currentTurn: number;
  maxTurns: number; // maxTurns 0: unknown
  tokenUsage: {
    prompt: number;
    completion: number;
    total: number;
    cachedTokens: number;
    contextPct: number;
    compressCount: number;
  } | null;
  subAgentTokens: { prompt: number; completion: number; total: number };
}

// agent/tools

export interface WebSearchResult {
  query: string;
  engine: string;
  count: number;
  results: { title: string; url: string; snippet: string }[];
  message: string;
  /** Why the user's own search service wasn't used. */
  notice?: string;
}
export interface ExtractedArticle {
  title: string;
  text: string;
  imageUrls: string[];
}
export interface FetchedImage {
  dataUrl: string;
  mediaType: string;
}
export interface CcState {
  status: 'pending' | 'installing' | 'installed' | 'failed' | 'no-node';
  lastAttempt: number;
  attempts: number;
  lastError?: string;
}

// agent/skills

export interface SkillRecord {
  name: string;
  description: string;
  path: string;
  source: 'workspace' | 'lorwen-global' | 'builtin' | 'external';
  sourceLabel: string;
  tags: string[];
  author: string | string[];
  version: string | string[];
  triggers: string[];
}
export interface SkillReviewEntry {
  index: number;
  name: string;
  verdict: 'safe' | 'caution' | 'dangerous' | 'unreviewed';
  reason: string;
}
export type SkillInstallRequest =
  | { type: 'github' | 'url' | 'file'; source: string }
  | { type: 'brought' }
  | { type: 'confirm'; pendingToken: string; selected: number[] }; // selected: review indices
export type SkillInstallResult =
  | { success: true; skills: string[]; skipped: string[]; reviews: SkillReviewEntry[] }
  | { success: true; skills: string[]; skipped: string[]; confirmedAfterReview: true } // answer to "confirm"
  | { success: false; needConfirm: true; pendingToken: string; reviews: SkillReviewEntry[] } // nothing installed yet
  | { success: false; error: string };

// agent/memory

export type MemoryBundleRequest =
  | { action: 'read'; dirPath: string }
  | { action: 'write'; dirPath: string; files: { filename: string; content: string }[] };
export interface MemoryBundleFile {
  filename: string;
  content: string;
  mtime: number;
}
export interface FactRecord {
  id: string;
  content: string;
  tags: string[];
  source: string;
  createdAt: string;
  lastAccessed: null;
  accessCount: number;
}
export interface FactSearchHit {
  id: string;
  content: string;
  tags: string[];
  source: string;
  createdAt: string;
  score: number;
}
export interface DeepMemoryStats {
  totalRuns: number;
  totalFactsInserted: number;
  lastRun?: { at: string; archivesProcessed: number; inserted: number; duplicates: number; errors: number }; // at: ISO time
}
export interface DeepMemoryScanResult {
  ok: boolean;
  error?: string;
  skipped?: true;
  reason?: 'throttled' | 'already-running';
  inserted: number;
  duplicates: number;
  errors: number;
  archivesProcessed: number;
  usage?: { prompt: number; completion: number; total: number };
  model?: string;
  local?: boolean;
}

// agent/mcp

export interface McpPresetSummary {
  id: string;
  name: string;
  tagline: string;
  tags: string[];
  needsKey: boolean;
  keyOptional: boolean;
  reuseSearchKey: boolean;
  oauth: boolean;
  keyLink: string;
  configured: boolean;
}
export interface McpServerSummary {
  name: string;
  segment: string; // stands for it in its tools' names, in lower case; by it the usage ledger and `disabledMcp` know it
  url?: string;
  type?: 'streamable' | 'sse';
  command?: string;
  args: string[];
  envKeys: string[];
  headers?: Record<string, string>; // secret values masked
  authType: 'none' | 'bearer' | 'oauth';
  oauth: { hasToken: boolean; hasRefreshToken: boolean; expiresAt: number } | null;
  disabled: boolean;
  timeout?: number;
  // how its last start went; none of them before the first
  isStarting?: true; // the first time, which may take minutes
  tools?: number;
  failure?: string;
}
/** Has a `command` or a `url`. */
export interface McpServerInput {
  name?: string;
  command?: string;
  args?: string[];
  env?: Record<string, string>;
  url?: string;
  type?: 'streamable' | 'sse' | 'http';
  headers?: Record<string, string>;
  auth_type?: 'none' | 'bearer' | 'oauth';
  timeout?: number; // ms, 5000 to 600000
}

// agent/security

export type SecurityLevel = 'relaxed' | 'balanced' | 'strict';
export type RuleCategory = 'file' | 'command' | 'network';
export interface SecurityRule {
  id: string;
  matcher: string;
  op?: 'read' | 'write' | 'delete' | 'any'; // file rules only
  action: 'allow' | 'ask' | 'deny';
  note?: string;
  enabled: boolean;
  source: 'preset' | 'subscribed' | 'user';
}
/** A rule as it stands in the editor. */
export type RuleDraft = Pick<SecurityRule, 'matcher' | 'op' | 'action' | 'enabled'>;
export interface DescribedRule {
  text: string;
  isFault: boolean; // it can never count
}
export type RulesData = {
  version: 1;
  presetVersion: Record<RuleCategory, number>;
  orderedRulesRevision: number;
  securityLevel: SecurityLevel;
} & Record<RuleCategory, { customized: boolean; presetVersionApplied: number; rules: SecurityRule[] }>;
export interface ToolControl {
  disabledBuiltin: string[];
  disabledMcp: Record<string, string[]>; // by server; "*": all its tools
}
export interface BuiltinToolInfo {
  name: string;
  category: ToolCategory;
  risk: Risk;
  required: boolean;
}
export interface SensitiveRule {
  id: string;
  name: string;
  capability: 'regex' | 'keyword';
  pattern?: string;
  keywords?: string[];
  decision: 'mask' | 'ask' | 'deny' | 'allow_plaintext';
  enabled: boolean;
  source: 'builtin' | 'user';
}
export type AuditCategory = 'tool' | 'file' | 'command' | 'network' | 'config' | 'security' | 'sensitive';
export type AuditDecision = 'allowed' | 'asked' | 'denied' | 'info' | 'error';
export interface AuditStats {
  totalEntries: number;
  segmentCount: number;
  closedSegmentCount: number;
  totalBytes: number;
  lastTimestamp: number | null;
}
export interface AuditSearchQuery {
  category?: AuditCategory;
  decision?: AuditDecision;
  eventType?: string;
  keyword?: string;
  limit?: number; // 1 to 1000, default 100
  cursor?: string;
}
export interface AuditSearchPage {
  entries: (AuditEntry & { _segment: string })[]; // newest first
  nextCursor: string | null;
}
export interface AuditEntry {
  schemaVersion: number;
  id: string;
  timestamp: number;
  sequence: number;
  prevHash: string;
  category: AuditCategory;
  eventType: string;
  decision?: AuditDecision;
  sessionId?: string;
  detail?: unknown;
  hash: string;
}
export interface AuditVerifyResult {
  ok: boolean;
  checked: number;
  brokenAt: AuditBreak | null;
  quarantined?: string[];
}
export interface AuditBreak {
  reason:
    | 'segment-missing'
    | 'file-hash-mismatch'
    | 'entry-count-mismatch'
    | 'chain-broken'
    | 'chain-broken-at-head'
    | 'tail-mismatch'
    | 'orphan-segments';
  segment?: string;
  sequence?: number;
  line?: number;
  expected?: number;
  actual?: number;
  walkedSequence?: number;
  stateSequence?: number;
  quarantined?: string[];
}

// agent/schedule

export type CronWork =
  | { executor: 'notify'; payload: { title: string; body?: string } }
  | { executor: 'agent_run'; payload: { prompt: string; workspace?: string } };
interface CronPlan {
  name: string;
  type: 'at' | 'every' | 'cron';
  spec: string; // at: ms; every: whole minutes, 1 to 43200; cron: five fields
}
export type CronJobInput =
  (CronPlan & CronWork & { id?: undefined; enabled?: boolean }) | (Partial<CronJob> & { id: string }); // create | change the given fields
/** A note in the Agent's workspace that nobody has agreed to yet. */
export interface FoundNote {
  workspace: string;
  text: string;
  id: string; // of this text
}
export interface CronAgentSession {
  runId: string;
  jobId: string;
  jobName: string;
  prompt: string;
  workspace?: string;
  output: string;
  status: 'success' | 'failed';
  startedAt: number;
  finishedAt: number;
}

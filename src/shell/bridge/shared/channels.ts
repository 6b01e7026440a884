import type { CronJob, CronRun, FloatBehavior, ProxyConfig } from '../../store/shared/records';
import type {
  AgentConfirmAnswer,
  AgentProgressEvent,
  AgentRunRequest,
  AgentRunResult,
  AuditSearchPage,
  AuditSearchQuery,
  AuditStats,
  AuditVerifyResult,
  BackupFileInfo,
  BuiltinToolInfo,
  CcState,
  CronAgentSession,
  CronJobInput,
  DeepMemoryScanResult,
  DeepMemoryStats,
  DiagnosticsRequest,
  ExtractedArticle,
  FactRecord,
  FactSearchHit,
  FetchedImage,
  FileBackup,
  FileEntry,
  FloatBehaviorPatch,
  FloatRoute,
  GrantCategory,
  Guarded,
  McpPresetSummary,
  McpServerInput,
  McpServerSummary,
  MemoryBundleFile,
  MemoryBundleRequest,
  ModelMessage,
  Ok,
  OpenDialogOptions,
  PetBusDetail,
  ResumableSession,
  RuleCategory,
  RulesData,
  SecurityLevel,
  SecurityRule,
  SensitiveRule,
  SessionArchiveMeta,
  SkillInstallRequest,
  SkillInstallResult,
  SkillRecord,
  Success,
  SyncStatus,
  ToolControl,
  UpdateOffer,
  UsageEntry,
  WebSearchResult,
} from './types';

/** Page to main process, no answer. */
export interface SendChannels {
  // shell/updates: main window
  'check-for-updates': [];
  'download-and-install-update': [];
  'install-update': []; // quits
  'open-mac-download-page': [];
  // shell/windows: main window
  'open-external': [address: string]; // ignored unless it begins with "https://" or "http://"
  // companion/float-window: float window
  'show-main-window': [];
  'float-show-menu': [];
  'float-jump': [target: { route: FloatRoute }]; // any other route: ignored
  // companion/float-window: main window; sent by companion/pet and companion/engine
  'pet-behavior-event': [event: PetBusDetail]; // relayed unchanged to the float window
}

/** Main process to pages. */
export interface EventChannels {
  // shell/updates: main window
  'update-available': [offer: UpdateOffer];
  'update-manual-mac': [offer: UpdateOffer];
  'update-not-available': [];
  'update-progress': [progress: { percent: number; transferred: number; total: number }]; // whole percent, bytes; total 0: unknown
  'update-downloaded': [update: { version: string }];
  'update-launching': [update: { version: string }];
  'update-dmg-opened': [update: { version: string }];
  'update-error': [failure: { message: string }];
  // shell/windows: main window
  'open-settings': [];
  // shell/store: both windows; sent by agent/memory
  'store-external-update': [change: { key: string }];
  // agent/tasks: both windows; notices of agent/schedule only to the main window
  'agent-progress': [event: AgentProgressEvent];
  // agent/tasks: main window
  'agent-cancel-ack': [cancelled: { taskId: string | null }]; // null: all tasks
  // agent/tools: main window
  'cc-install-progress': [progress: { status: 'installing' | 'installed' | 'failed' | 'no-node'; message: string }];
  // agent/schedule: main window
  'cron-agent-session': [session: CronAgentSession];
  // companion/float-window: main window
  'float-navigate': [route: FloatRoute];
  // companion/float-window: float window
  'float-gaze': [nx: number, ny: number, dist: number]; // -1 to 1, -1 to 1, whole DIP
  'float-interact': [action: 'candy' | 'tickle'];
  'float-settings-updated': [behavior: FloatBehavior];
  'pet-behavior-event': [event: PetBusDetail];
  // desk/phone-sync: both windows; the main window acts on it
  'sync-event': [change: { key: string; value?: unknown }]; // no value: the key was removed
}

/** Page to main process, with an answer; pages await it. */
export interface InvokeChannels {
  // shell/store: main window; store-load also float window
  'store-save': (key: string, value: unknown) => { ok: true }; // rejects: "非法的存储键名", "该数据由应用主进程管理", write error
  'store-load': (key: string, extra?: { dirPath: string }) => unknown; // null: no value; undefined: its file cannot be read; key "__list-files__" with dirPath: FileEntry[]
  'store-load-all': () => { data: Record<string, unknown>; corruptKeys: string[]; usesKeyFile: boolean }; // usesKeyFile: the system offers no protected storage
  'store-delete': (key: string) => { ok: true }; // rejects: "非法的存储键名", "该数据由应用主进程管理"
  'save-backup-file': (snapshot: string, kind?: 'safety') => { ok: true; path: string }; // rejects: file error
  'list-backup-files': () => BackupFileInfo[]; // newest first
  'read-backup-file': (name: string) => string; // rejects: "非法的备份文件名", "非法的备份文件路径", "File not found", file error

  // shell/windows: main window
  'resize-window': (width: number, height: number) => void;
  'pick-file-or-folder': (options?: OpenDialogOptions) => { path: string; isFolder: boolean } | null; // null: cancelled, or no window has the focus; rejects: the chosen path vanished
  'open-file': (path: string) => Ok;
  'show-item-in-folder': (path: string) => Ok;

  // shell/settings: main window
  'get-app-version': () => string;
  'get-userdata-path': () => string;
  'autostart-get': () => Success<{ supported: boolean; enabled: boolean }>;
  'autostart-set': (enabled: boolean) => Success<{ enabled: boolean }>;
  'proxy-set': (config: ProxyConfig) => Success<{ config: ProxyConfig; restartNeeded?: boolean }>; // applies, now or at the next start; the page then saves config
  'proxy-get': () => Success<{ config: ProxyConfig }>; // no page calls it
  'bgm-list-tracks': () => string[]; // file names
  'open-bgm-folder': () => true;

  // chat/context: main window
  'persona-load': () => { ok: true; content: string; isDefault: boolean; unreadable?: true }; // unreadable: there is a file, so nothing may be saved over it
  'persona-save': (text: string) => Ok;

  // agent/tasks: main window; agent-is-running also float window
  'agent-run': (request: AgentRunRequest) => AgentRunResult | { success: false; error: string }; // pending until the run ends; the second form: refused
  'agent-cancel': (task?: { taskId: string }) => { success: boolean; message: string }; // no task: all; message also on failure
  'agent-confirm-response': (answer: AgentConfirmAnswer) => { success: boolean; error?: string };
  'agent-set-session-permission': (grant: { category: GrantCategory; granted: boolean }) => Success;
  'agent-rewind-files': (messageId: string) => { success: boolean; error?: string; filesChanged: string[] }; // startMessageId of the task; restored paths; no snapshot: "快照未找到"
  'agent-backup-list': () => Ok<{ items: FileBackup[] }, { items: [] }>; // newest first
  'agent-backup-restore': (backup: { date: string; task?: string; file: string }) => Ok<{ originalPath: string }>;
  'agent-is-running': () => { running: boolean; tasks: string[] }; // task ids; what waits for the asking window follows as agent-progress
  'agent-list-resumable-sessions': () => Success<{ sessions: ResumableSession[] }, { sessions: [] }>; // newest first
  'agent-read-session-archive': (
    taskId: string,
  ) => Success<{ meta: SessionArchiveMeta; messages: ModelMessage[]; turns: number }>;
  'agent-discard-session-archive': (taskId: string) => Success;
  'agent-export-diagnostics': (
    request: DiagnosticsRequest,
  ) => Success<{ path: string; fallback?: true }> | { success: false; cancelled: true }; // fallback: text file instead of zip
  'agent-usage-ledger': () => Ok<{ entries: UsageEntry[] }, { entries: [] }>; // latest use first
  'agent-log': (entry: { level: 'info' | 'warn' | 'error'; message: string; data?: unknown }) => Success;

  // agent/workbench: main window
  'agent-list-files': (dirPath: string) => FileEntry[]; // [] on any failure
  'agent-create': (parentPath: string, name: string, isDirectory: boolean) => Success<{ path: string }>;
  'agent-rename': (oldPath: string, newName: string) => Success<{ newPath: string }>;
  'agent-delete': (path: string) => Success;
  'save-share-png': (picture: {
    dataUrl: string;
    filename: string;
  }) => Success<{ path: string }> | { success: false; cancelled: true };

  // agent/tools: main window
  'web-search': (request: { query: string; num?: number }) => {
    success: boolean;
    result?: WebSearchResult;
    error?: string;
  }; // num 1 to 10, default 6
  'web-fetch': (request: {
    url: string;
    mode?: 'text' | 'article' | 'image';
  }) => Success<{ result: string | ExtractedArticle | FetchedImage }, { result?: '' }>; // result by mode, default text
  'cc-get-status': () => CcState;

  // agent/skills: main window
  'agent-list-skills': (workDir?: string) => SkillRecord[];
  'agent-open-skills-folder': (which: 'global' | 'workspace') => Success;
  'agent-install-skill': (request: SkillInstallRequest) => SkillInstallResult;
  'agent-delete-skill': (name: string) => Success;
  'agent-edit-skill': (edit: {
    oldName: string;
    newName: string;
    description?: string;
    tags?: string[];
  }) => Success<{ newName: string }>;

  // agent/memory: main window
  'memory-bundle': (
    request: MemoryBundleRequest,
  ) => Ok<{ files: MemoryBundleFile[]; exists: boolean } | { written: number }>; // read | write
  'memory-fact-stats': () => Ok<
    { total: number; lastDeepMemoryScan: string | null; stats: DeepMemoryStats },
    { total: 0 }
  >; // ISO time
  'memory-fact-list': (filter?: {
    query?: string;
    tags?: string[];
    offset?: number;
    limit?: number;
  }) => Ok<{ facts: FactRecord[] | FactSearchHit[]; total: number }, { facts: []; total: 0 }>; // hits when query or tags are given; limit default 50
  'memory-fact-remove': (fact: { id: string }) => Ok;
  'memory-deep-memory-scan': () => DeepMemoryScanResult | { ok: false; error: string };

  // agent/mcp: main window
  'mcp-preset-list': () => { ok: true; presets: McpPresetSummary[] };
  'mcp-preset-apply': (preset: { id: string; key: string }) => Ok<{ serverName: string; message: string }>;
  'mcp-server-list': () => Ok<{ servers: McpServerSummary[] }>;
  'mcp-server-add': (server: McpServerInput) => { ok: boolean; message: string; error?: string };
  'mcp-server-remove': (server: { name: string }) => Ok<{ message: string }>;
  'mcp-server-toggle': (server: { name: string; disabled: boolean }) => Ok<{ message: string }>;
  'mcp-server-oauth-login': (server: { name: string }) => Ok<{ manual: boolean; authUrl: string; message: string }>; // up to 180 s; authUrl "" unless manual
  'firecrawl-mcp-setup': (key: string) => Ok<{ message: string }>; // no page calls it
  'firecrawl-mcp-status': () => { configured: boolean }; // no page calls it

  // agent/security: main window
  'security:get-audit-stats': () => Guarded<AuditStats>;
  'security:search-audit': (query?: AuditSearchQuery) => Guarded<AuditSearchPage>;
  'security:verify-audit': () => Guarded<AuditVerifyResult>;
  'security:clear-audit': () => Guarded<{ ok: true }>;
  'security:export-audit': () => Guarded<{ entryCount: number; filePath: string } | { canceled: true }>;
  'security:get-rules': () => Guarded<{ rules: RulesData; revision: number; securityLevel: SecurityLevel | 'custom' }>;
  'security:save-rules': (patch: {
    category: RuleCategory;
    rules: SecurityRule[];
    expectedRevision?: number;
  }) => Guarded<Ok<{ revision: number }, { conflict?: true }>>;
  'security:reset-rules': (category: RuleCategory) => Guarded<Ok<{ revision: number }>>;
  'security:set-security-level': (level: SecurityLevel) => Guarded<Ok<{ revision: number }>>;
  'security:get-tool-control': () => Guarded<ToolControl>;
  'security:save-tool-control': (control: ToolControl) => Guarded<Ok>; // replaces the whole record
  'security:list-builtin-tools': () => BuiltinToolInfo[];
  'security:sensitive-get-state': () => Guarded<{
    enabled: boolean;
    rules: SensitiveRule[];
    entries: { id: string; name: string }[];
  }>;
  'security:sensitive-set-enabled': (enabled: boolean) => Guarded<{ ok: true }>;
  'security:sensitive-save-rule': (rule: SensitiveRule) => Guarded<Ok>;
  'security:sensitive-delete-rule': (id: string) => Guarded<Ok>;
  'security:sensitive-save-entry': (entry: {
    id?: string;
    name: string;
    plaintext: string;
  }) => Guarded<Ok<{ id: string }>>;
  'security:sensitive-delete-entry': (id: string) => Guarded<Ok>;
  'security:sensitive-preview': (text: string) => Guarded<{ preview: string }>;

  // agent/schedule: main window
  'cron-list': () => Success<{ jobs: CronJob[] }>; // order of creation
  'cron-upsert': (job: CronJobInput) => Success<{ ok: true; job: CronJob }, { ok?: false }>;
  'cron-delete': (jobId: string) => Success<{ ok: true }, { ok?: false }>;
  'cron-runs': (jobId?: string) => Success<{ runs: CronRun[] }>; // newest first
  'cron-clear-runs': () => Success;

  // companion/float-window: float window
  'float-move': (
    move?: { state: 'dragstart' | 'dragend' } | { x: number; y: number },
  ) => { x: number; y: number } | null; // nothing: only asks; null: no window
  // companion/float-window: both windows
  'float-get-settings': () => FloatBehavior;
  // companion/float-window: main window
  'float-set-settings': (patch: FloatBehaviorPatch) => FloatBehavior;

  // desk/work-mode: main window
  'wm-asset-save': (image: { dataUrl: string }) => Ok<{ name: string }>;
  'wm-asset-read': (asset: { name: string }) => Ok<{ dataUrl: string }>;
  'wm-asset-clean': (assets: { keep: string[] }) => Ok<{ removed: number }>;
  'wm-export-png': (picture: {
    dataUrl: string;
    filename: string;
  }) => Ok<{ path: string }> | { ok: false; cancelled: true };

  // desk/phone-sync: main window
  'sync-get-status': () => SyncStatus;
  'sync-set-enabled': (on: boolean) => Ok<{ port?: number; hosts?: string[] }>; // port and hosts when switched on
  'sync-begin-pairing': () => { code: string; hosts: string[]; port: number | null; expiresIn: 120000 }; // port null: not listening
  'sync-end-pairing': () => { ok: true };
  'sync-manage-device': (device: { id: string }) => { ok: true }; // removes it
}

// A name that is missing here, or stands in none of the maps above, does not compile.
function names<Channels>(listed: Record<keyof Channels, 1>): ReadonlySet<string> {
  return new Set(Object.keys(listed));
}

export const ALLOWED_SEND_CHANNELS = names<SendChannels>({
  'check-for-updates': 1,
  'download-and-install-update': 1,
  'install-update': 1,
  'open-mac-download-page': 1,
  'open-external': 1,
  'show-main-window': 1,
  'float-show-menu': 1,
  'float-jump': 1,
  'pet-behavior-event': 1,
});
export const ALLOWED_ON_CHANNELS = names<EventChannels>({
  'update-available': 1,
  'update-manual-mac': 1,
  'update-not-available': 1,
  'update-progress': 1,
  'update-downloaded': 1,
  'update-launching': 1,
  'update-dmg-opened': 1,
  'update-error': 1,
  'open-settings': 1,
  'store-external-update': 1,
  'agent-progress': 1,
  'agent-cancel-ack': 1,
  'cc-install-progress': 1,
  'cron-agent-session': 1,
  'float-navigate': 1,
  'float-gaze': 1,
  'float-interact': 1,
  'float-settings-updated': 1,
  'pet-behavior-event': 1,
  'sync-event': 1,
});
export const ALLOWED_INVOKE_CHANNELS = names<InvokeChannels>({
  'store-save': 1,
  'store-load': 1,
  'store-load-all': 1,
  'store-delete': 1,
  'save-backup-file': 1,
  'list-backup-files': 1,
  'read-backup-file': 1,
  'resize-window': 1,
  'pick-file-or-folder': 1,
  'open-file': 1,
  'show-item-in-folder': 1,
  'get-app-version': 1,
  'get-userdata-path': 1,
  'autostart-get': 1,
  'autostart-set': 1,
  'proxy-set': 1,
  'proxy-get': 1,
  'bgm-list-tracks': 1,
  'open-bgm-folder': 1,
  'persona-load': 1,
  'persona-save': 1,
  'agent-run': 1,
  'agent-cancel': 1,
  'agent-confirm-response': 1,
  'agent-set-session-permission': 1,
  'agent-rewind-files': 1,
  'agent-backup-list': 1,
  'agent-backup-restore': 1,
  'agent-is-running': 1,
  'agent-list-resumable-sessions': 1,
  'agent-read-session-archive': 1,
  'agent-discard-session-archive': 1,
  'agent-export-diagnostics': 1,
  'agent-usage-ledger': 1,
  'agent-log': 1,
  'agent-list-files': 1,
  'agent-create': 1,
  'agent-rename': 1,
  'agent-delete': 1,
  'save-share-png': 1,
  'web-search': 1,
  'web-fetch': 1,
  'cc-get-status': 1,
  'agent-list-skills': 1,
  'agent-open-skills-folder': 1,
  'agent-install-skill': 1,
  'agent-delete-skill': 1,
  'agent-edit-skill': 1,
  'memory-bundle': 1,
  'memory-fact-stats': 1,
  'memory-fact-list': 1,
  'memory-fact-remove': 1,
  'memory-deep-memory-scan': 1,
  'mcp-preset-list': 1,
  'mcp-preset-apply': 1,
  'mcp-server-list': 1,
  'mcp-server-add': 1,
  'mcp-server-remove': 1,
  'mcp-server-toggle': 1,
  'mcp-server-oauth-login': 1,
  'firecrawl-mcp-setup': 1,
  'firecrawl-mcp-status': 1,
  'security:get-audit-stats': 1,
  'security:search-audit': 1,
  'security:verify-audit': 1,
  'security:clear-audit': 1,
  'security:export-audit': 1,
  'security:get-rules': 1,
  'security:save-rules': 1,
  'security:reset-rules': 1,
  'security:set-security-level': 1,
  'security:get-tool-control': 1,
  'security:save-tool-control': 1,
  'security:list-builtin-tools': 1,
  'security:sensitive-get-state': 1,
  'security:sensitive-set-enabled': 1,
  'security:sensitive-save-rule': 1,
  'security:sensitive-delete-rule': 1,
  'security:sensitive-save-entry': 1,
  'security:sensitive-delete-entry': 1,
  'security:sensitive-preview': 1,
  'cron-list': 1,
  'cron-upsert': 1,
  'cron-delete': 1,
  'cron-runs': 1,
  'cron-clear-runs': 1,
  'float-move': 1,
  'float-get-settings': 1,
  'float-set-settings': 1,
  'wm-asset-save': 1,
  'wm-asset-read': 1,
  'wm-asset-clean': 1,
  'wm-export-png': 1,
  'sync-get-status': 1,
  'sync-set-enabled': 1,
  'sync-begin-pairing': 1,
  'sync-end-pairing': 1,
  'sync-manage-device': 1,
});

import type { CronJob, CronRun, FloatBehavior, ProxyConfig } from '../../store/shared/records';
import type { LoadedData, NumberedValue, PageSave, StoreUpdate } from '../../store/shared/updates';
import type {
  AgentApiConfig,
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
  DescribedRule,
  DiagnosticsRequest,
  ExtractedArticle,
  FactRecord,
  FactSearchHit,
  FetchedImage,
  FileBackup,
  FileEntry,
  FileMentions,
  FloatBehaviorPatch,
  FloatRoute,
  FoundMentions,
  FoundNote,
  GrantCategory,
  Guarded,
  McpPresetSummary,
  McpServerInput,
  McpServerSummary,
  MemoryBundleFile,
  MemoryBundleRequest,
  ModelMessage,
  ModelQuestion,
  Ok,
  OpenDialogOptions,
  PetBusDetail,
  Refusal,
  ResumableSession,
  RuleCategory,
  RuleDraft,
  RulesData,
  SecurityLevel,
  SecurityRule,
  SensitiveRule,
  ServiceAnswer,
  ServiceQuestion,
  SessionArchiveMeta,
  SkillInstallRequest,
  SkillInstallResult,
  SkillRecord,
  Success,
  SyncStatus,
  TakenBack,
  ToolControl,
  UpdateOffer,
  UsageEntry,
  WebSearchResult,
  WindowName,
} from './types';

/** Page to main process, no answer. */
export interface SendChannels {
  // shell/updates
  'check-for-updates': [];
  'download-and-install-update': [];
  'install-update': []; // quits
  'open-mac-download-page': [];
  // shell/windows
  'open-external': [address: string]; // ignored unless it begins with "https://" or "http://"
  // shell/windows
  'show-main-window': [];
  // chat/models
  'model-stop': [id: string];
  // companion/float-window
  'float-show-menu': [];
  'float-pointed-at': [on: boolean]; // whether the pointer is on the drawing
  'float-jump': [target: { route: FloatRoute }]; // any other route: ignored
  // companion/float-window; sent by companion/pet and companion/engine
  'pet-behavior-event': [event: PetBusDetail]; // relayed unchanged to the float window
}

/** Main process to pages. */
export interface EventChannels {
  // shell/updates
  'update-available': [offer: UpdateOffer];
  'update-manual-mac': [offer: UpdateOffer];
  /** `isAsked`: somebody waits for the answer. */
  'update-not-available': [check: { isAsked: boolean }];
  'update-progress': [progress: { percent: number; transferred: number; total: number }]; // whole percent, bytes; total 0: unknown
  /** `interrupts`: a task is running that the installation would end. */
  'update-downloaded': [update: { version: string; interrupts?: boolean }];
  'update-launching': [update: { version: string }];
  'update-dmg-opened': [update: { version: string }];
  'update-error': [failure: { message: string }];
  // shell/windows
  'open-settings': [];
  /** At each change and after each load, where the page can't tell by itself. */
  'window-seen': [isSeen: boolean];
  'download-ended': [download: { name: string; isSaved: boolean }];
  // shell/store; sent by the store itself after every write
  'store-external-update': [update: StoreUpdate];
  // agent/tasks
  'agent-progress': [event: AgentProgressEvent];
  // agent/tasks
  'agent-cancel-ack': [cancelled: { taskId: string | null }]; // null: all tasks
  // agent/tools
  'cc-install-progress': [progress: { status: 'installing' | 'installed' | 'failed' | 'no-node'; message: string }];
  // agent/security
  'mcp-login-address': [server: string, address: string]; // while the user is to sign in there
  'security-file-damaged': [name: string]; // as the settings call it; the file was set aside
  'security-file-unreadable': [name: string]; // just now; what it may forbid is forbidden
  // agent/schedule
  'cron-agent-session': [session: CronAgentSession];
  'note-found': [note: FoundNote]; // with each beat until it is answered
  // companion/float-window
  'float-navigate': [route: FloatRoute];
  // companion/float-window
  'float-gaze': [nx: number, ny: number, dist: number]; // -1 to 1, -1 to 1, whole DIP
  'float-interact': [action: 'candy' | 'tickle'];
  'float-settings-updated': [behavior: FloatBehavior];
  'float-visible': [shown: boolean]; // at each change and after each load
  'pet-behavior-event': [event: PetBusDetail];
  // desk/phone-sync; pages have the data themselves from the store
  'sync-event': [change: { key: string; value?: unknown }]; // no value: the key was removed
  // desk/phone-sync
  'sync-paired': [device: { name: string }];
}

/** Page to main process, with an answer; pages await it. */
export interface InvokeChannels {
  // shell/store. Pages use `Store`, which speaks to all of these but `store-load`.
  'store-save': (save: PageSave) => { ok: true }; // once it is on the disk; rejects: "非法的存储键名", "该数据由应用主进程管理", write error
  'store-read': (key: string) => NumberedValue; // the page then hears of the key's updates; rejects: its file cannot be read
  'store-load': (key: string, extra?: { dirPath: string }) => unknown; // null: no value; undefined: its file cannot be read; key "__list-files__" with dirPath: FileEntry[]
  'store-load-all': () => LoadedData & { usesKeyFile: boolean }; // usesKeyFile: the system offers no protected storage
  // shell/backup. Where data are replaced, `copy` names the backup made right before (else one is made), and null is success.
  'save-backup-file': (kind?: 'own' | 'safety') => { ok: true; path: string; name: string }; // rejects: file error
  'list-backup-files': () => BackupFileInfo[]; // newest first
  'read-backup-file': (name: string) => { unreadable: string[] } | null; // keys of which something can't be decrypted here; null: damaged; rejects: "非法的备份文件名", "非法的备份文件路径", "File not found", file error
  'restore-backup-file': (name: string, part: 'all' | 'lost', copy?: string) => Refusal | null; // lost: what this backup is kept for
  'export-data': (withKeys: boolean) => { text: string; left: number }; // readable; left: pictures that found no room
  'bring-import': (piece: string, isFirst: boolean) => void; // of a text that is too long for one message
  'check-import': (text: string | null) => { unreadable: string[] } | null; // as `read-backup-file`; null: what was brought
  'import-data': (text: string | null, copy?: string) => Refusal | null; // null: what was brought
  'clear-data': (copy?: string, withBackups?: boolean) => Refusal | null;
  'tell-taken-back': () => TakenBack | null; // a replacement that was cut off in the last run, told once

  // shell/windows
  'resize-window': (width: number, height: number) => void;
  'pick-file-or-folder': (options?: OpenDialogOptions) => { path: string; isFolder: boolean } | null; // null: cancelled, or no window has the focus; rejects: the chosen path vanished
  'open-file': (path: string) => Ok;
  'show-item-in-folder': (path: string) => Ok;

  // shell/settings
  'get-app-version': () => string;
  'get-userdata-path': () => string;
  'autostart-get': () => Success<{ supported: boolean; enabled: boolean }>;
  'autostart-set': (enabled: boolean) => Success<{ enabled: boolean }>;
  'proxy-set': (config: ProxyConfig) => Success<{ config: ProxyConfig; restartNeeded?: boolean }>; // applies, now or at the next start; the page then saves config
  'proxy-get': () => Success<{ config: ProxyConfig }>; // no page calls it
  'bgm-list-tracks': () => string[]; // file names
  'bgm-address': () => string; // what stands before a track's encoded file name in its address
  'open-bgm-folder': () => true;

  // chat/context
  'persona-load': () => { ok: true; content: string; isDefault: boolean; unreadable?: true }; // unreadable: there is a file, so nothing may be saved over it
  'persona-save': (text: string, seen?: string) => Ok & { added?: string }; // seen: the file as the user knows it; added: what else stood there, and was kept below

  // chat/models
  'model-ask': (id: string, question: ModelQuestion) => { status: number; headers: [string, string][] } | null; // null: stopped; rejects: no connection, or not the address and key of a stored model
  'model-read': (id: string) => string | null; // what has come since; null: nothing more; rejects: the connection broke
  'heic-to-jpeg': (dataUrl: string) => string; // rejects for what is none
  'service-ask': (question: ServiceQuestion) => ServiceAnswer;

  // agent/tasks
  'agent-run': (request: AgentRunRequest) => AgentRunResult | { success: false; error: string }; // pending until the run ends; the second form: refused
  'agent-is-workspace-there': (path: string) => boolean; // false also for what is no folder
  'agent-cancel': (task?: { taskId: string }) => { success: boolean; message: string }; // no task: all; message also on failure
  'agent-confirm-response': (answer: AgentConfirmAnswer) => { success: boolean; error?: string };
  'agent-set-session-permission': (grant: { category: GrantCategory; granted: boolean }) => Success;
  'agent-summarize': (talk: {
    apiConfig: AgentApiConfig;
    messages: { role: 'user' | 'assistant'; content: string }[]; // oldest first
  }) => Success<{ summary: string }>;
  'agent-kept-files': (messageIds: string[]) => {
    kept: string[]; // those of the tasks whose files can still be restored
    lost: string; // what of theirs can't, in words
    others: string[]; // files that hold what others have written since
  };
  'agent-rewind-files': (
    messageId: string,
    replaced?: string[], // of the files that hold what others have written since; the rest of them stays
  ) => {
    success: boolean;
    error?: string;
    filesChanged: string[];
    notUndone?: string;
    stayed?: string; // likewise
  }; // startMessageId of the task; restored paths, what stays as programs have made it, and as others have; no snapshot: "快照未找到"
  'agent-backup-list': () => Ok<{ items: FileBackup[] }, { items: [] }>; // newest first
  'agent-backup-restore': (backup: { date: string; task?: string; file: string }) => Ok<{ originalPath: string }>;
  'agent-is-running': () => { running: boolean; tasks: string[] }; // task ids; what waits for the asking window follows as agent-progress
  'agent-list-resumable-sessions': () => Success<{ sessions: ResumableSession[] }, { sessions: [] }>; // newest first
  'agent-read-session-archive': (
    taskId: string,
  ) => Success<{ meta: SessionArchiveMeta; messages: ModelMessage[]; turns: number }>;
  'agent-discard-session-archive': (taskId: string) => Success;
  'agent-forget-conversation': (sessionId: string, taskIds: readonly string[]) => Success; // what was kept of its tasks, unfinished ones included
  'agent-export-diagnostics': (
    request: DiagnosticsRequest,
  ) => Success<{ path: string; fallback?: true }> | { success: false; cancelled: true }; // fallback: text file instead of zip
  'agent-usage-ledger': () => Ok<{ entries: UsageEntry[] }, { entries: [] }>; // latest use first
  'agent-log': (entry: { level: 'info' | 'warn' | 'error'; message: string; data?: unknown }) => Success;

  // agent/workbench
  'agent-list-files': (dirPath: string) => FileEntry[]; // [] outside the workspaces; rejects what can't be read
  'agent-create': (parentPath: string, name: string, isDirectory: boolean) => Success<{ path: string }>;
  'agent-rename': (oldPath: string, newName: string) => Success<{ newPath: string }>;
  'agent-delete': (path: string) => Success;
  'agent-named-files': (mentions: FileMentions) => FoundMentions;
  'agent-picture': (path: string) => string | null; // data URL; null: it can't be shown
  'save-share-png': (picture: {
    dataUrl: string;
    filename: string;
  }) => Success<{ path: string }> | { success: false; cancelled: true };

  // agent/tools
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

  // agent/skills
  'agent-list-skills': (workDir?: string) => SkillRecord[];
  'agent-open-skills-folder': (which: 'global' | 'workspace') => Success;
  /** Names those that an import has brought and nobody has looked at yet. */
  'agent-brought-skills': () => string[];
  'agent-install-skill': (request: SkillInstallRequest) => SkillInstallResult;
  'agent-delete-skill': (name: string) => Success;
  'agent-edit-skill': (edit: {
    oldName: string;
    newName: string;
    description?: string;
    tags?: string[];
  }) => Success<{ newName: string }>;

  // agent/memory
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

  // agent/mcp
  'mcp-preset-list': () => { ok: true; presets: McpPresetSummary[] };
  'mcp-preset-apply': (preset: { id: string; key: string }) => Ok<{ serverName: string; message: string }>;
  'mcp-server-list': () => Ok<{ servers: McpServerSummary[] }>;
  'mcp-server-add': (server: McpServerInput) => { ok: boolean; message: string; error?: string };
  'mcp-server-remove': (server: { name: string }) => Ok<{ message: string }>;
  'mcp-server-toggle': (server: { name: string; disabled: boolean }) => Ok<{ message: string }>;
  'mcp-server-oauth-login': (server: { name: string }) => Ok<{ manual: boolean; authUrl: string; message: string }>; // up to 180 s; authUrl "" unless manual
  'firecrawl-mcp-setup': (key: string) => Ok<{ message: string }>; // no page calls it
  'firecrawl-mcp-status': () => { configured: boolean }; // no page calls it

  // agent/security
  'security:get-audit-stats': () => Guarded<AuditStats>;
  'security:search-audit': (query?: AuditSearchQuery) => Guarded<AuditSearchPage>;
  'security:verify-audit': () => Guarded<AuditVerifyResult>;
  'security:clear-audit': () => Guarded<{ ok: true }>;
  'security:export-audit': () => Guarded<{ entryCount: number; filePath: string } | { canceled: true }>;
  'security:get-rules': () => Guarded<{ rules: RulesData; revision: number; securityLevel: SecurityLevel | 'custom' }>;
  'security:describe-rules': (
    category: RuleCategory,
    rules: RuleDraft[],
  ) => Guarded<{ rules: (DescribedRule | null)[] }>;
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
    entries: { id: string; name: string; isIdle?: true }[]; // idle: can't be decrypted any more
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

  // agent/schedule
  'cron-list': () => Success<{ jobs: CronJob[] }>; // order of creation
  'cron-upsert': (job: CronJobInput) => Success<{ ok: true; job: CronJob }, { ok?: false }>;
  'cron-delete': (jobId: string) => Success<{ ok: true }, { ok?: false }>;
  'cron-runs': (jobId?: string) => Success<{ runs: CronRun[] }>; // newest first
  'cron-clear-runs': () => Success;
  'note-answer': (workspace: string, id: string, isYes: boolean) => Success;

  // companion/float-window
  'float-move': (
    move?: { state: 'dragstart' | 'dragend' } | { x: number; y: number },
  ) => { x: number; y: number } | null; // nothing: only asks; null: no window
  // companion/float-window
  'float-get-settings': () => FloatBehavior;
  // companion/float-window
  'float-set-settings': (patch: FloatBehaviorPatch) => FloatBehavior;

  // desk/work-mode
  'wm-asset-save': (image: { dataUrl: string }) => Ok<{ name: string }>;
  'wm-asset-read': (asset: { name: string }) => Ok<{ dataUrl: string }>;
  'wm-asset-clean': (assets: { keep: string[] }) => Ok<{ removed: number }>;
  'wm-export-png': (picture: {
    dataUrl: string;
    filename: string;
  }) => Ok<{ path: string }> | { ok: false; cancelled: true };

  // desk/phone-sync
  'sync-get-status': () => SyncStatus;
  'sync-set-enabled': (on: boolean) => Ok<{ port?: number; hosts?: string[] }>; // port and hosts when switched on
  'sync-begin-pairing': () => { code: string; hosts: string[]; port: number | null; expiresIn: 120000 }; // port null: not listening
  'sync-end-pairing': () => { ok: true };
  'sync-manage-device': (device: { id: string }) => { ok: true }; // removes it
}

/** The windows that a channel serves: others are not heard on it, and hear nothing. */
export type ChannelWindow = WindowName | 'both';

export const serves = (served: ChannelWindow | undefined, window: WindowName): boolean =>
  served === 'both' || served === window;

// A name that is missing here, or stands in none of the maps above, does not compile.
function names<Channels>(listed: Record<keyof Channels, ChannelWindow>): ReadonlyMap<string, ChannelWindow> {
  return new Map(Object.entries(listed) as [string, ChannelWindow][]);
}

export const ALLOWED_SEND_CHANNELS = names<SendChannels>({
  'check-for-updates': 'main',
  'download-and-install-update': 'main',
  'install-update': 'main',
  'open-mac-download-page': 'main',
  'open-external': 'main',
  'show-main-window': 'both',
  'model-stop': 'main',
  'float-show-menu': 'float',
  'float-pointed-at': 'float',
  'float-jump': 'float',
  'pet-behavior-event': 'main',
});
export const ALLOWED_ON_CHANNELS = names<EventChannels>({
  'update-available': 'main',
  'update-manual-mac': 'main',
  'update-not-available': 'main',
  'update-progress': 'main',
  'update-downloaded': 'main',
  'update-launching': 'main',
  'update-dmg-opened': 'main',
  'update-error': 'main',
  'open-settings': 'main',
  'window-seen': 'main',
  'download-ended': 'main',
  'store-external-update': 'both',
  'agent-progress': 'both',
  'agent-cancel-ack': 'main',
  'cc-install-progress': 'main',
  'mcp-login-address': 'main',
  'security-file-damaged': 'main',
  'security-file-unreadable': 'main',
  'cron-agent-session': 'main',
  'note-found': 'main',
  'float-navigate': 'main',
  'float-gaze': 'float',
  'float-interact': 'float',
  'float-settings-updated': 'float',
  'float-visible': 'float',
  'pet-behavior-event': 'float',
  'sync-event': 'both',
  'sync-paired': 'main',
});
export const ALLOWED_INVOKE_CHANNELS = names<InvokeChannels>({
  'store-save': 'main',
  'store-read': 'both',
  'store-load': 'both',
  'store-load-all': 'main',
  'save-backup-file': 'main',
  'list-backup-files': 'main',
  'read-backup-file': 'main',
  'restore-backup-file': 'main',
  'export-data': 'main',
  'check-import': 'main',
  'bring-import': 'main',
  'import-data': 'main',
  'clear-data': 'main',
  'tell-taken-back': 'main',
  'resize-window': 'main',
  'pick-file-or-folder': 'main',
  'open-file': 'main',
  'show-item-in-folder': 'main',
  'get-app-version': 'main',
  'get-userdata-path': 'main',
  'autostart-get': 'main',
  'autostart-set': 'main',
  'proxy-set': 'main',
  'proxy-get': 'main',
  'bgm-list-tracks': 'main',
  'bgm-address': 'main',
  'open-bgm-folder': 'main',
  'persona-load': 'main',
  'persona-save': 'main',
  'model-ask': 'main',
  'model-read': 'main',
  'heic-to-jpeg': 'main',
  'service-ask': 'main',
  'agent-run': 'main',
  'agent-is-workspace-there': 'main',
  'agent-cancel': 'main',
  'agent-confirm-response': 'main',
  'agent-set-session-permission': 'main',
  'agent-summarize': 'main',
  'agent-kept-files': 'main',
  'agent-rewind-files': 'main',
  'agent-backup-list': 'main',
  'agent-backup-restore': 'main',
  'agent-is-running': 'both',
  'agent-list-resumable-sessions': 'main',
  'agent-read-session-archive': 'main',
  'agent-discard-session-archive': 'main',
  'agent-forget-conversation': 'main',
  'agent-export-diagnostics': 'main',
  'agent-usage-ledger': 'main',
  'agent-log': 'main',
  'agent-list-files': 'main',
  'agent-create': 'main',
  'agent-rename': 'main',
  'agent-delete': 'main',
  'agent-named-files': 'main',
  'agent-picture': 'main',
  'save-share-png': 'main',
  'web-search': 'main',
  'web-fetch': 'main',
  'cc-get-status': 'main',
  'agent-list-skills': 'main',
  'agent-open-skills-folder': 'main',
  'agent-brought-skills': 'main',
  'agent-install-skill': 'main',
  'agent-delete-skill': 'main',
  'agent-edit-skill': 'main',
  'memory-bundle': 'main',
  'memory-fact-stats': 'main',
  'memory-fact-list': 'main',
  'memory-fact-remove': 'main',
  'memory-deep-memory-scan': 'main',
  'mcp-preset-list': 'main',
  'mcp-preset-apply': 'main',
  'mcp-server-list': 'main',
  'mcp-server-add': 'main',
  'mcp-server-remove': 'main',
  'mcp-server-toggle': 'main',
  'mcp-server-oauth-login': 'main',
  'firecrawl-mcp-setup': 'main',
  'firecrawl-mcp-status': 'main',
  'security:get-audit-stats': 'main',
  'security:search-audit': 'main',
  'security:verify-audit': 'main',
  'security:clear-audit': 'main',
  'security:export-audit': 'main',
  'security:get-rules': 'main',
  'security:describe-rules': 'main',
  'security:save-rules': 'main',
  'security:reset-rules': 'main',
  'security:set-security-level': 'main',
  'security:get-tool-control': 'main',
  'security:save-tool-control': 'main',
  'security:list-builtin-tools': 'main',
  'security:sensitive-get-state': 'main',
  'security:sensitive-set-enabled': 'main',
  'security:sensitive-save-rule': 'main',
  'security:sensitive-delete-rule': 'main',
  'security:sensitive-save-entry': 'main',
  'security:sensitive-delete-entry': 'main',
  'security:sensitive-preview': 'main',
  'cron-list': 'main',
  'cron-upsert': 'main',
  'cron-delete': 'main',
  'cron-runs': 'main',
  'cron-clear-runs': 'main',
  'note-answer': 'main',
  'float-move': 'float',
  'float-get-settings': 'both',
  'float-set-settings': 'main',
  'wm-asset-save': 'main',
  'wm-asset-read': 'main',
  'wm-asset-clean': 'main',
  'wm-export-png': 'main',
  'sync-get-status': 'main',
  'sync-set-enabled': 'main',
  'sync-begin-pairing': 'main',
  'sync-end-pairing': 'main',
  'sync-manage-device': 'main',
});

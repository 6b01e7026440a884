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

/** The windows that a channel serves: others are not heard on it, and hear nothing. */
export type ChannelWindow = WindowName | 'both';

export const serves = (served: ChannelWindow | undefined, window: WindowName): boolean =>
  served === 'both' || served === window;

/** A channel's windows. Its type knows what it carries: its arguments, or the function that answers it. */
type Channel<Carried> = ChannelWindow & { readonly carried?: Carried };
const on = <Carried>(windows: ChannelWindow): Channel<Carried> => windows;
type CarriedBy<Channels extends Record<string, Channel<unknown>>> = {
  [Name in keyof Channels]: NonNullable<Channels[Name]['carried']>;
};
const allowed = (channels: Record<string, ChannelWindow>): ReadonlyMap<string, ChannelWindow> =>
  new Map(Object.entries(channels));

/** Page to main process, no answer. */
const SENT = {
  // shell/updates
  'check-for-updates': on<[]>('main'),
  'download-and-install-update': on<[]>('main'),
  'install-update': on<[]>('main'), // quits
  'open-mac-download-page': on<[]>('main'),
  // shell/windows
  'open-external': on<[address: string]>('main'), // ignored unless it begins with "https://" or "http://"
  'show-main-window': on<[]>('both'),
  // chat/models
  'model-stop': on<[id: string]>('main'),
  // companion/float-window
  'float-show-menu': on<[]>('float'),
  'float-pointed-at': on<[on: boolean]>('float'), // whether the pointer is on the drawing
  'float-jump': on<[target: { route: FloatRoute }]>('float'), // any other route: ignored
  // companion/float-window; sent by companion/pet and companion/engine
  'pet-behavior-event': on<[event: PetBusDetail]>('main'), // relayed unchanged to the float window
};
export type SendChannels = CarriedBy<typeof SENT>;
export const ALLOWED_SEND_CHANNELS = allowed(SENT);

/** Main process to pages. */
const EVENTS = {
  // shell/updates
  'update-available': on<[offer: UpdateOffer]>('main'),
  'update-manual-mac': on<[offer: UpdateOffer]>('main'),
  /** `isAsked`: somebody waits for the answer. */
  'update-not-available': on<[check: { isAsked: boolean }]>('main'),
  'update-progress': on<[progress: { percent: number; transferred: number; total: number }]>('main'), // whole percent, bytes; total 0: unknown
  /** `interrupts`: a task is running that the installation would end. */
  'update-downloaded': on<[update: { version: string; interrupts?: boolean }]>('main'),
  'update-launching': on<[update: { version: string }]>('main'),
  'update-dmg-opened': on<[update: { version: string }]>('main'),
  'update-error': on<[failure: { message: string }]>('main'),
  // shell/windows
  'open-settings': on<[]>('main'),
  /** At each change and after each load, where the page can't tell by itself. */
  'window-seen': on<[isSeen: boolean]>('main'),
  'download-ended': on<[download: { name: string; isSaved: boolean }]>('main'),
  // shell/store; sent by the store itself after every write
  'store-external-update': on<[update: StoreUpdate]>('both'),
  // agent/tasks
  'agent-progress': on<[event: AgentProgressEvent]>('both'),
  'agent-cancel-ack': on<[cancelled: { taskId: string | null }]>('main'), // null: all tasks
  // agent/tools
  'cc-install-progress':
    on<[progress: { status: 'installing' | 'installed' | 'failed' | 'no-node'; message: string }]>('main'),
  // agent/security
  'mcp-login-address': on<[server: string, address: string]>('main'), // while the user is to sign in there
  'security-file-damaged': on<[name: string]>('main'), // as the settings call it; the file was set aside
  'security-file-unreadable': on<[name: string]>('main'), // just now; what it may forbid is forbidden
  // agent/schedule
  'cron-agent-session': on<[session: CronAgentSession]>('main'),
  'note-found': on<[note: FoundNote]>('main'), // with each beat until it is answered
  // companion/float-window
  'float-navigate': on<[route: FloatRoute]>('main'),
  'float-gaze': on<[nx: number, ny: number, dist: number]>('float'), // -1 to 1, -1 to 1, whole DIP
  'float-interact': on<[action: 'candy' | 'tickle']>('float'),
  'float-settings-updated': on<[behavior: FloatBehavior]>('float'),
  'float-visible': on<[shown: boolean]>('float'), // at each change and after each load
  'pet-behavior-event': on<[event: PetBusDetail]>('float'),
  // desk/phone-sync; pages have the data themselves from the store
  'sync-event': on<[change: { key: string; value?: unknown }]>('both'), // no value: the key was removed
  // desk/phone-sync
  'sync-paired': on<[device: { name: string }]>('main'),
};
export type EventChannels = CarriedBy<typeof EVENTS>;
export const ALLOWED_ON_CHANNELS = allowed(EVENTS);

/** Page to main process, with an answer; pages await it. */
const ASKED = {
  // shell/store. Pages use `Store`, which speaks to all of these but `store-load`.
  'store-save': on<(save: PageSave) => { ok: true }>('main'), // once it is on the disk; rejects: "非法的存储键名", "该数据由应用主进程管理", write error
  'store-read': on<(key: string) => NumberedValue>('both'), // the page then hears of the key's updates; rejects: its file cannot be read
  'store-load': on<(key: string, extra?: { dirPath: string }) => unknown>('both'), // null: no value; undefined: its file cannot be read; key "__list-files__" with dirPath: FileEntry[]
  'store-load-all': on<() => LoadedData & { usesKeyFile: boolean }>('main'), // usesKeyFile: the system offers no protected storage
  // shell/backup. Where data are replaced, `copy` names the backup made right before (else one is made), and null is success.
  'save-backup-file': on<(kind?: 'own' | 'safety') => { ok: true; path: string; name: string }>('main'), // rejects: file error
  'list-backup-files': on<(isChoice?: true) => BackupFileInfo[]>('main'), // newest first; the user can choose from them
  'read-backup-file': on<(name: string) => { unreadable: string[] } | null>('main'), // keys of which something can't be decrypted here; null: damaged; rejects: "非法的备份文件名", "非法的备份文件路径", "File not found", file error
  'restore-backup-file': on<(name: string, part: 'all' | 'lost', copy?: string) => Refusal | null>('main'), // lost: what this backup is kept for
  'export-data': on<(withKeys: boolean) => { text: string; left: number }>('main'), // readable; left: pictures that found no room
  'bring-import': on<(piece: string, isFirst: boolean) => void>('main'), // of a text that is too long for one message
  'check-import': on<(text: string | null) => { unreadable: string[] } | null>('main'), // as `read-backup-file`; null: what was brought
  'import-data': on<(text: string | null, copy?: string) => Refusal | null>('main'), // null: what was brought
  'end-work': on<() => boolean>('main'), // before all data are replaced; false: no task was running
  'clear-data': on<(copy?: string, withBackups?: boolean) => Refusal | null>('main'),
  'tell-taken-back': on<() => TakenBack | null>('main'), // a replacement that was cut off in the last run, told once

  // shell/windows
  'resize-window': on<(width: number, height: number) => void>('main'),
  'print-pdf': on<() => string>('main'), // the asking page, in Base64
  'pick-file-or-folder': on<(options?: OpenDialogOptions) => { path: string; isFolder: boolean } | null>('main'), // null: cancelled, or no window has the focus; rejects: the chosen path vanished
  'open-file': on<(path: string) => Ok>('main'),
  'show-item-in-folder': on<(path: string) => Ok>('main'),

  // shell/settings
  'get-app-version': on<() => string>('main'),
  'get-userdata-path': on<() => string>('main'),
  'autostart-get': on<() => Success<{ supported: boolean; enabled: boolean }>>('main'),
  'autostart-set': on<(enabled: boolean) => Success<{ enabled: boolean }>>('main'),
  'proxy-set': on<(config: ProxyConfig) => Success<{ config: ProxyConfig; restartNeeded?: boolean }>>('main'), // applies, now or at the next start; the page then saves config
  'proxy-get': on<() => Success<{ config: ProxyConfig }>>('main'), // no page calls it
  'bgm-list-tracks': on<() => string[]>('main'), // file names
  'bgm-address': on<() => string>('main'), // what stands before a track's encoded file name in its address
  'open-bgm-folder': on<() => true>('main'),

  // chat/context
  'persona-load': on<() => { ok: true; content: string; isDefault: boolean; unreadable?: true }>('main'), // unreadable: there is a file, so nothing may be saved over it
  'persona-save': on<(text: string, seen?: string) => Ok & { added?: string }>('main'), // seen: the file as the user knows it; added: what else stood there, and was kept below

  // chat/models
  'model-ask':
    on<(id: string, question: ModelQuestion) => { status: number; headers: [string, string][] } | null>('main'), // null: stopped; rejects: no connection, or not the address and key of a stored model
  'model-read': on<(id: string) => string | null>('main'), // what has come since; null: nothing more; rejects: the connection broke
  'heic-to-jpeg': on<(dataUrl: string) => string>('main'), // rejects for what is none
  'service-ask': on<(question: ServiceQuestion) => ServiceAnswer>('main'),

  // agent/tasks
  'agent-run': on<(request: AgentRunRequest) => AgentRunResult | { success: false; error: string }>('main'), // pending until the run ends; the second form: refused
  'agent-is-workspace-there': on<(path: string) => boolean>('main'), // false also for what is no folder
  'agent-cancel': on<(task?: { taskId: string }) => { success: boolean; message: string }>('main'), // no task: all; message also on failure
  'agent-confirm-response': on<(answer: AgentConfirmAnswer) => { success: boolean; error?: string }>('main'),
  'agent-set-session-permission': on<(grant: { category: GrantCategory; granted: boolean }) => Success>('main'),
  'agent-summarize':
    on<
      (talk: {
        apiConfig: AgentApiConfig;
        messages: { role: 'user' | 'assistant'; content: string }[]; // oldest first
      }) => Success<{ summary: string }>
    >('main'),
  'agent-kept-files':
    on<
      (messageIds: string[]) => {
        kept: string[]; // those of the tasks whose files can still be restored
        lost: string; // what of theirs can't, in words
        others: string[]; // files that hold what others have written since
      }
    >('main'),
  'agent-rewind-files':
    on<
      (
        messageId: string,
        replaced?: string[], // of the files that hold what others have written since; the rest of them stays
      ) => {
        success: boolean;
        error?: string;
        filesChanged: string[];
        notUndone?: string;
        stayed?: string; // likewise
      }
    >('main'), // startMessageId of the task; restored paths, what stays as programs have made it, and as others have; no snapshot: "快照未找到"
  'agent-backup-list': on<() => Ok<{ items: FileBackup[] }, { items: [] }>>('main'), // newest first
  'agent-backup-restore':
    on<(backup: { date: string; task?: string; file: string }) => Ok<{ originalPath: string }>>('main'),
  'agent-is-running': on<() => { running: boolean; tasks: string[] }>('both'), // task ids; what waits for the asking window follows as agent-progress
  'agent-list-resumable-sessions': on<() => Success<{ sessions: ResumableSession[] }, { sessions: [] }>>('main'), // newest first
  'agent-read-session-archive':
    on<(taskId: string) => Success<{ meta: SessionArchiveMeta; messages: ModelMessage[]; turns: number }>>('main'),
  'agent-discard-session-archive': on<(taskId: string) => Success>('main'),
  'agent-forget-conversation': on<(sessionId: string, taskIds: readonly string[]) => Success>('main'), // what was kept of its tasks, unfinished ones included
  'agent-export-diagnostics':
    on<
      (request: DiagnosticsRequest) => Success<{ path: string; fallback?: true }> | { success: false; cancelled: true }
    >('main'), // fallback: text file instead of zip
  'agent-usage-ledger': on<() => Ok<{ entries: UsageEntry[] }, { entries: [] }>>('main'), // latest use first
  'agent-log': on<(entry: { level: 'info' | 'warn' | 'error'; message: string; data?: unknown }) => Success>('main'),

  // agent/workbench
  'agent-list-files': on<(dirPath: string) => FileEntry[]>('main'), // [] outside the workspaces; rejects what can't be read
  'agent-create': on<(parentPath: string, name: string, isDirectory: boolean) => Success<{ path: string }>>('main'),
  'agent-rename': on<(oldPath: string, newName: string) => Success<{ newPath: string }>>('main'),
  'agent-delete': on<(path: string) => Success>('main'),
  'agent-named-files': on<(mentions: FileMentions) => FoundMentions>('main'),
  'agent-picture': on<(path: string) => string | null>('main'), // data URL; null: it can't be shown
  'save-share-png':
    on<
      (picture: {
        dataUrl: string;
        filename: string;
      }) => Success<{ path: string }> | { success: false; cancelled: true }
    >('main'),

  // agent/tools
  'web-search':
    on<(request: { query: string; num?: number }) => { success: boolean; result?: WebSearchResult; error?: string }>(
      'main',
    ), // num 1 to 10, default 6
  'web-fetch':
    on<
      (request: {
        url: string;
        mode?: 'text' | 'article' | 'image';
      }) => Success<{ result: string | ExtractedArticle | FetchedImage }>
    >('main'), // result by mode, default text
  'cc-get-status': on<() => CcState>('main'),

  // agent/skills
  'agent-list-skills': on<(workDir?: string) => SkillRecord[]>('main'),
  'agent-open-skills-folder': on<(which: 'global' | 'workspace') => Success>('main'),
  /** Names those that an import has brought and nobody has looked at yet. */
  'agent-brought-skills': on<() => string[]>('main'),
  'agent-install-skill': on<(request: SkillInstallRequest) => SkillInstallResult>('main'),
  'agent-delete-skill': on<(name: string) => Success>('main'),
  'agent-edit-skill':
    on<
      (edit: {
        oldName: string;
        newName: string;
        description?: string;
        tags?: string[];
      }) => Success<{ newName: string }>
    >('main'),

  // agent/memory
  'memory-bundle':
    on<(request: MemoryBundleRequest) => Ok<{ files: MemoryBundleFile[]; exists: boolean } | { written: number }>>(
      'main',
    ), // read | write
  'memory-fact-stats':
    on<() => Ok<{ total: number; lastDeepMemoryScan: string | null; stats: DeepMemoryStats }, { total: 0 }>>('main'), // ISO time
  'memory-fact-list':
    on<
      (filter?: {
        query?: string;
        tags?: string[];
        offset?: number;
        limit?: number;
      }) => Ok<{ facts: FactRecord[] | FactSearchHit[]; total: number }, { facts: []; total: 0 }>
    >('main'), // hits when query or tags are given; limit default 50
  'memory-fact-remove': on<(fact: { id: string }) => Ok>('main'),
  'memory-deep-memory-scan': on<() => DeepMemoryScanResult | { ok: false; error: string }>('main'),

  // agent/mcp
  'mcp-preset-list': on<() => { ok: true; presets: McpPresetSummary[] }>('main'),
  'mcp-preset-apply': on<(preset: { id: string; key: string }) => Ok<{ serverName: string; message: string }>>('main'),
  'mcp-server-list': on<() => Ok<{ servers: McpServerSummary[] }>>('main'),
  'mcp-server-add': on<(server: McpServerInput) => { ok: boolean; message: string; error?: string }>('main'),
  'mcp-server-remove': on<(server: { name: string }) => Ok<{ message: string }>>('main'),
  'mcp-server-toggle': on<(server: { name: string; disabled: boolean }) => Ok<{ message: string }>>('main'),
  'mcp-server-oauth-login':
    on<(server: { name: string }) => Ok<{ manual: boolean; authUrl: string; message: string }>>('main'), // up to 180 s; authUrl "" unless manual
  'firecrawl-mcp-setup': on<(key: string) => Ok<{ message: string }>>('main'), // no page calls it
  'firecrawl-mcp-status': on<() => { configured: boolean }>('main'), // no page calls it

  // agent/security
  'security:get-audit-stats': on<() => Guarded<AuditStats>>('main'),
  'security:search-audit': on<(query?: AuditSearchQuery) => Guarded<AuditSearchPage>>('main'),
  'security:verify-audit': on<() => Guarded<AuditVerifyResult>>('main'),
  'security:clear-audit': on<() => Guarded<{ ok: true }>>('main'),
  'security:export-audit': on<() => Guarded<{ entryCount: number; filePath: string } | { canceled: true }>>('main'),
  'security:get-rules':
    on<() => Guarded<{ rules: RulesData; revision: number; securityLevel: SecurityLevel | 'custom' }>>('main'),
  'security:describe-rules':
    on<(category: RuleCategory, rules: RuleDraft[]) => Guarded<{ rules: (DescribedRule | null)[] }>>('main'),
  'security:save-rules':
    on<
      (patch: {
        category: RuleCategory;
        rules: SecurityRule[];
        expectedRevision?: number;
      }) => Guarded<Ok<{ revision: number }, { conflict?: true }>>
    >('main'),
  'security:reset-rules': on<(category: RuleCategory) => Guarded<Ok<{ revision: number }>>>('main'),
  'security:set-security-level': on<(level: SecurityLevel) => Guarded<Ok<{ revision: number }>>>('main'),
  'security:get-tool-control': on<() => Guarded<ToolControl>>('main'),
  'security:save-tool-control': on<(control: ToolControl) => Guarded<Ok>>('main'), // replaces the whole record
  'security:list-builtin-tools': on<() => BuiltinToolInfo[]>('main'),
  'security:sensitive-get-state':
    on<
      () => Guarded<{
        enabled: boolean;
        rules: SensitiveRule[];
        entries: { id: string; name: string; isIdle?: true }[]; // idle: can't be decrypted any more
      }>
    >('main'),
  'security:sensitive-set-enabled': on<(enabled: boolean) => Guarded<{ ok: true }>>('main'),
  'security:sensitive-save-rule': on<(rule: SensitiveRule) => Guarded<Ok>>('main'),
  'security:sensitive-delete-rule': on<(id: string) => Guarded<Ok>>('main'),
  'security:sensitive-save-entry':
    on<(entry: { id?: string; name: string; plaintext: string }) => Guarded<Ok<{ id: string }>>>('main'),
  'security:sensitive-delete-entry': on<(id: string) => Guarded<Ok>>('main'),
  'security:sensitive-preview': on<(text: string) => Guarded<{ preview: string }>>('main'),

  // agent/schedule
  'cron-list': on<() => Success<{ jobs: CronJob[] }>>('main'), // order of creation
  'cron-upsert': on<(job: CronJobInput) => Success<{ ok: true; job: CronJob }, { ok?: false }>>('main'),
  'cron-delete': on<(jobId: string) => Success<{ ok: true }, { ok?: false }>>('main'),
  'cron-runs': on<(jobId?: string) => Success<{ runs: CronRun[] }>>('main'), // newest first
  'cron-clear-runs': on<() => Success>('main'),
  'note-answer': on<(workspace: string, id: string, isYes: boolean) => Success>('main'),

  // companion/float-window
  'float-move':
    on<(move?: { state: 'dragstart' | 'dragend' } | { x: number; y: number }) => { x: number; y: number } | null>(
      'float',
    ), // nothing: only asks; null: no window
  'float-get-settings': on<() => FloatBehavior>('both'),
  'float-set-settings': on<(patch: FloatBehaviorPatch) => FloatBehavior>('main'),

  // desk/work-mode
  'wm-asset-save': on<(image: { dataUrl: string }) => Ok<{ name: string }>>('main'),
  'wm-asset-read': on<(asset: { name: string }) => Ok<{ dataUrl: string }>>('main'),
  'wm-asset-clean': on<(assets: { keep: string[] }) => Ok<{ removed: number }>>('main'),
  'wm-export-png':
    on<(picture: { dataUrl: string; filename: string }) => Ok<{ path: string }> | { ok: false; cancelled: true }>(
      'main',
    ),

  // desk/phone-sync
  'sync-get-status': on<() => SyncStatus>('main'),
  'sync-set-enabled': on<(on: boolean) => Ok<{ port?: number; hosts?: string[] }>>('main'), // port and hosts when switched on
  'sync-begin-pairing': on<() => { code: string; hosts: string[]; port: number | null; expiresIn: 120000 }>('main'), // port null: not listening
  'sync-end-pairing': on<() => { ok: true }>('main'),
  'sync-manage-device': on<(device: { id: string }) => { ok: true }>('main'), // removes it
};
export type InvokeChannels = CarriedBy<typeof ASKED>;
export const ALLOWED_INVOKE_CHANNELS = allowed(ASKED);

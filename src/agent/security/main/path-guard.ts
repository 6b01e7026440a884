import { homedir } from 'node:os';
import { dirname, posix, win32 } from 'node:path';
import { type FileLookup, NODE_FILES, resolveRealPath } from '../../../base/files/main/real-path';
import {
  type AccessLevel,
  type DenialReason,
  denialOf,
  type FileOperation,
  OP_LABELS,
  OP_REQUIREMENTS,
} from '../shared/path-denials';
import { secretIn } from '../shared/secret-files';
import { callsOf, type Line } from './commands/calls';
import { filesOf, type NamedFile } from './commands/files-of';
import { below, type Place } from './commands/places';
import { OtherMachines } from './other-machines';
import { isFolder } from './reading/sight';

type BlockedReason = 'env_file' | 'ssh_dir' | 'system_or_app_dir';

export interface PathDecision {
  /** The real path, or the given one when it can't be resolved. */
  path: string;
  level: AccessLevel;
  op: FileOperation;
  allowed: boolean;
  reason: DenialReason | null;
}

export type PathCheck = { level: AccessLevel; canonicalPath: string | null } & (
  | { allowed: true; canonicalPath: string }
  /** `cause` is for the ledger, the texts are for the model. */
  | { allowed: false; cause: DenialReason; reason: string; suggestion: string }
);

type CommandCheck =
  | { allowed: true }
  | { allowed: false; path: string; op: FileOperation; level: AccessLevel; reason: string; suggestion: string };

export interface PathGuardOptions {
  workDir?: string | null;
  /** Of commands: they write there what nobody keeps. */
  scratchDir?: string;
  appDataDir?: string | null;
  homeDir?: string | null;
  platform?: string;
  env?: NodeJS.ProcessEnv;
  extraBlockedDirs?: readonly string[];
  /** Folders of the running application; null where there is none. */
  execDir?: string | null;
  resourcesDir?: string | null;
  files?: FileLookup;
  /** Only judges what may happen later: nobody hears of its decisions. */
  silent?: boolean;
}

const POSIX_BLOCKED_DIRS = '/etc /usr /bin /sbin /boot /lib /lib64 /dev /proc /sys /System /Library'.split(' ');
/** On macOS every file can be reached below these, by its number or its path. No links to resolve lead to them. */
const DOORS_TO_ALL_FILES = ['/.vol', '/.nofollow', '/.resolve'];

/** In the user-data folder: copies of all that a task has changed or deleted, under other names. */
const COPIES = '.agent-snapshots';
/** What only the main process writes, in the user-data folder. */
const AGENT_READ_ONLY = [
  'logs',
  'agent-sessions',
  'security',
  'backups',
  'mcp-config.json',
  'unfinished',
  'data/workspaceTrust.json',
];

let auditHook: ((decision: PathDecision) => void) | null = null;

/** Hears every decision of every guard. One for the whole process. */
export function setAuditHook(hook: unknown): void {
  auditHook = typeof hook === 'function' ? (hook as typeof auditHook) : null;
}

/** Says what the agent's tools may do with a path, judged by where it really lies behind all links. */
export class PathGuard {
  private readonly platform: string;
  private readonly path: typeof posix;
  private readonly env: NodeJS.ProcessEnv;
  private readonly homeDir: string | null;
  private readonly files: FileLookup;
  private readonly workDir: string | null;
  private readonly scratchDir: string | null;
  private readonly appDataDir: string | null;
  /** Only on Windows. */
  private readonly otherMachines: OtherMachines | null;
  /** Nobody reads or writes below them. */
  readonly blockedDirs: readonly string[];
  private readonly silent: boolean;
  private readonly folders = new WeakMap<Place, string[]>();

  constructor(options: PathGuardOptions = {}) {
    const { platform = process.platform, env = process.env, files = NODE_FILES, silent = false } = options;
    this.silent = silent;
    this.platform = platform;
    this.path = platform === 'win32' ? win32 : posix;
    this.env = env;
    this.files = files;
    this.homeDir = options.homeDir === undefined ? homedir() : options.homeDir;
    this.workDir = this.rootOf(options.workDir);
    this.scratchDir = this.rootOf(options.scratchDir);
    this.appDataDir = this.rootOf(options.appDataDir);
    const ownFolders = [options.workDir, this.workDir, options.appDataDir, this.appDataDir];
    this.otherMachines = platform === 'win32' ? new OtherMachines(files, ownFolders) : null;
    this.blockedDirs = this.buildBlockedDirs(options);
  }

  getAccessLevel(rawPath: unknown): { level: AccessLevel; canonicalPath: string | null } {
    const canonicalPath = this.resolveReal(rawPath);
    return { level: canonicalPath === null ? 'blocked' : this.levelOf(canonicalPath), canonicalPath };
  }

  check(rawPath: unknown, op: FileOperation): PathCheck {
    return this.decide(rawPath, this.resolveReal(rawPath), op);
  }

  /** Judges a link itself, not what it names: for what is deleted or moved. */
  checkEntry(rawPath: string, op: FileOperation): PathCheck {
    const { resolve, dirname, basename, join } = this.path;
    const path = resolve(rawPath);
    const folder = this.resolveReal(dirname(path));
    return this.decide(rawPath, folder && join(folder, basename(path)), op);
  }

  private decide(rawPath: unknown, canonicalPath: string | null, op: FileOperation): PathCheck {
    const level = canonicalPath === null ? 'blocked' : this.levelOf(canonicalPath);
    if (canonicalPath === null) {
      const cause = this.otherMachines?.isReachedBy(String(rawPath)) ? 'other_machine' : 'unresolvable-path';
      this.report({ path: String(rawPath), level, op, allowed: false, reason: cause });
      return { allowed: false, level, canonicalPath, cause, ...denialOf(op, cause) };
    }
    const allowed = OP_REQUIREMENTS[op]?.includes(level) ?? false;
    const cause = allowed ? null : (this.blockedReason(canonicalPath) ?? level);
    this.report({ path: canonicalPath, level, op, allowed, reason: cause });
    return cause === null
      ? { allowed: true, level, canonicalPath }
      : { allowed: false, level, canonicalPath, cause, ...denialOf(op, cause) };
  }

  /** The real path, for the caller's work on the file. Throws what the model reads when the guard refuses. */
  assert(rawPath: string, op: FileOperation): string {
    return allowedPath(rawPath, op, this.check(rawPath, op));
  }

  assertEntry(rawPath: string, op: FileOperation): string {
    return allowedPath(rawPath, op, this.checkEntry(rawPath, op));
  }

  /** Whether a walk passes over what it finds in a folder that isn't blocked itself. `path` is real. */
  isBlockedEntry(path: string, isFolder: boolean): boolean {
    const mayBeBlocked = isFolder || /[\\/]storage\.key[^\\/]*$/i.test(path) || secretIn(path, this.platform) !== null;
    return mayBeBlocked && this.blockedReason(path) !== null;
  }

  /** Checks the paths in a command as it was sent, and gives the first that is refused. */
  scanCommand(command: unknown): CommandCheck {
    return typeof command === 'string' ? this.scanLine(callsOf(command, this.platform, this.env)) : { allowed: true };
  }

  scanLine(line: Line): CommandCheck {
    for (const { word, path, does, isGuess } of this.filesIn(line)) {
      const op = isGuess ? 'read' : does;
      const check = this.check(path, op);
      if (check.allowed) continue;
      const { level, reason, suggestion } = check;
      return { allowed: false, path: word, op, level, reason, suggestion };
    }
    return { allowed: true };
  }

  /** What a line names, by absolute paths. Those of unknown places are left out. */
  filesIn({ calls }: Line): NamedFile[] {
    return calls.flatMap((call) => {
      const folders = this.foldersOf(call.place);
      return filesOf(call).flatMap((file) =>
        folders.flatMap((folder) => {
          const path = this.resolveCommandPath(below(folder, file.path));
          return path === null ? [] : [{ ...file, path }];
        }),
      );
    });
  }

  /** Where a command may run: a change of folder fails only where there is none. */
  foldersOf(place: Place): string[] {
    const known = this.folders.get(place) ?? this.possibleFolders(place);
    this.folders.set(place, known);
    return known;
  }

  private possibleFolders({ folders, insteadOf }: Place): string[] {
    const canGoTo = (folder: string): boolean => {
      const path = this.resolveCommandPath(folder);
      return path !== null && this.resolveReal(path) !== null && isFolder(path);
    };
    return folders.flatMap((folder) => {
      const missed = insteadOf?.get(folder);
      const isOut = missed !== undefined && canGoTo(missed);
      return isOut ? [] : (this.resolveCommandPath(folder) ?? []);
    });
  }

  /** Absolute; null for a home folder or variable that isn't known. */
  resolveCommandPath(path: string): string | null {
    const [, variable, rest = ''] = /^%([a-z_]\w*)%(.*)$/is.exec(path) ?? [];
    if (variable) return this.env[variable] ? this.absolute(this.path.join(this.env[variable], rest)) : null;
    if (!path.startsWith('~')) return path.startsWith('%') ? null : this.absolute(path);
    return this.homeDir && this.absolute(this.path.join(this.homeDir, path.slice(1)));
  }

  private absolute(path: string): string {
    return this.otherMachines?.isNamedBy(path) ? path : this.path.resolve(this.workDir ?? '', path);
  }

  private report(decision: PathDecision): void {
    if (this.silent) return;
    try {
      auditHook?.(decision);
    } catch {
      // The decision stands, whoever listens.
    }
  }

  private rootOf(folder: string | null | undefined): string | null {
    return folder ? (resolveRealPath(folder, this.files, this.path) ?? this.path.resolve(folder)) : null;
  }

  private resolveReal(path: unknown): string | null {
    if (typeof path !== 'string' || this.otherMachines?.isReachedBy(path)) return null;
    const real = resolveRealPath(path, this.files, this.path);
    if (real !== null) this.otherMachines?.remember(path, real);
    return real;
  }

  private isInside(target: string, base: string | null): boolean {
    if (!base) return false;
    const ignoresCase = this.platform === 'win32' || this.platform === 'darwin';
    const [inner, outer] = ignoresCase ? [target.toLowerCase(), base.toLowerCase()] : [target, base];
    const folder = outer.replace(/(?<=.)[\\/]+$/, '');
    return inner === folder || folder === this.path.sep || inner.startsWith(folder + this.path.sep);
  }

  private blockedReason(path: string): BlockedReason | null {
    const secret = secretIn(path, this.platform);
    if (secret?.secrecy === 'refused') return secret.place.toLowerCase() === '.ssh' ? 'ssh_dir' : 'env_file';
    return this.isKeyFile(path) || this.blockedDirs.some((folder) => this.isInside(path, folder))
      ? 'system_or_app_dir'
      : null;
  }

  /** The key of the user's encrypted data, also under the name that it has while it is written. */
  private isKeyFile(path: string): boolean {
    const { appDataDir } = this;
    return appDataDir !== null && /^storage\.key/i.test(this.path.relative(appDataDir, path));
  }

  /** Whether a real path lies where nothing of the user's does. */
  isScratch(path: string): boolean {
    return this.isInside(path, this.scratchDir);
  }

  private levelOf(path: string): AccessLevel {
    if (this.blockedReason(path)) return 'blocked';
    if (this.isInside(path, this.workDir) || this.isScratch(path)) return 'full';
    const { appDataDir } = this;
    if (!appDataDir || !this.isInside(path, appDataDir)) return 'read_only';
    return AGENT_READ_ONLY.some((name) => this.isInside(path, this.path.join(appDataDir, name)))
      ? 'read_only'
      : 'read_write';
  }

  /** Each as it is written and as it really lies: `/etc` can be a link. */
  private buildBlockedDirs({ appDataDir, extraBlockedDirs = [], execDir, resourcesDir }: PathGuardOptions): string[] {
    const { resourcesPath } = process as { resourcesPath?: string };
    const folders = [
      ...(this.platform === 'win32' ? windowsBlockedDirs(this.env) : POSIX_BLOCKED_DIRS),
      execDir === undefined ? dirname(process.execPath) : execDir,
      resourcesDir === undefined ? resourcesPath : resourcesDir,
      appDataDir && this.path.join(appDataDir, COPIES),
      ...extraBlockedDirs,
    ];
    const absolute = folders
      .filter((folder) => typeof folder === 'string' && folder !== '')
      .map((folder) => this.path.resolve(folder!));
    const real = absolute.flatMap((folder) => [this.resolveReal(folder) ?? folder, folder]);
    return [...new Set([...real, ...(this.platform === 'win32' ? [] : DOORS_TO_ALL_FILES)])];
  }
}

function allowedPath(rawPath: string, op: FileOperation, check: PathCheck): string {
  if (check.allowed) return check.canonicalPath;
  throw new Error(`[PathGuard] 拒绝${OP_LABELS[op] ?? op}「${rawPath}」：${check.reason}。建议：${check.suggestion}`);
}

function windowsBlockedDirs(env: NodeJS.ProcessEnv): (string | undefined)[] {
  return [
    env.SystemRoot ?? env.windir,
    env.ProgramFiles,
    env['ProgramFiles(x86)'],
    env.ProgramData ?? `${env.SystemDrive ?? 'C:'}\\ProgramData`,
    env.LOCALAPPDATA && win32.join(env.LOCALAPPDATA, 'Lorwen'),
  ];
}

/** The guard of a run, made with its first use and kept on the run's context. */
export function guardFromContext(context: {
  workDir?: string | null;
  appDataDir?: string | null;
  _pathGuard?: unknown;
}): PathGuard {
  if (context._pathGuard instanceof PathGuard) return context._pathGuard;
  const guard = new PathGuard({ workDir: context.workDir, appDataDir: context.appDataDir });
  if (Object.isExtensible(context)) context._pathGuard = guard;
  return guard;
}

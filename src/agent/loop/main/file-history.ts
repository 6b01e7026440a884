import { createHash, randomUUID } from 'node:crypto';
import { constants, createReadStream, existsSync, readdirSync } from 'node:fs';
import { chmod, copyFile, lstat, mkdir, readlink, rename, rmdir, symlink } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { DAY_MS } from '../../../base/data/shared/dates';
import { errorMessage, recordOf } from '../../../base/data/shared/objects';
import { removeFileSync } from '../../../base/files/main/atomic';
import { JsonFile } from '../../../base/files/main/json-file';
import type { MainContext } from '../../../shell/start/main/context';
import type { TargetPath } from '../../tools/main/target-paths';

const KEPT_MS = 30 * DAY_MS;
/** Of a folder that is deleted or moved. Above it, its files are found in the system's trash or in their new place. */
const MAX_FOLDER_BYTES = 200 * 1024 * 1024;

/** What was at a path before a task changed it. `at`: ms. */
type KeptFile =
  | { at: number; hash: string; mode: number } // SHA-256 of the content
  | { at: number; link: string }
  | { at: number; missing: true };
type KeptFiles = Record<string, KeptFile>;

interface TaskSnapshot {
  messageId: string;
  sessionId: string | null;
  startedAt: number; // ms
  trackedFileBackups: KeptFiles;
}

interface WorkspaceHistory {
  snapshots: TaskSnapshot[];
  trackedFiles: Record<string, never>;
  snapshotSequence: number;
  lastActiveAt: string; // ISO
}

interface AgentFileHistory {
  version: number;
  workspaces: Record<string, WorkspaceHistory>;
}

/** Where a rewind puts what it replaces. */
interface Farewell {
  /** Whether there is a copy of the file now. */
  backUp(path: string): boolean;
  trash(path: string): Promise<void>;
}

/**
 * What the files were before each task changed them: one history of all workspaces, to which every running task adds.
 * An entry is in the file before the change that it undoes is made.
 */
export class FileHistory {
  private readonly file: JsonFile;
  private readonly contents: string;
  private history: AgentFileHistory | null = null;

  /** `folder`: `.agent-snapshots` of the user-data folder. */
  constructor(
    folder: string,
    private readonly now: () => Date = () => new Date(),
  ) {
    this.contents = join(folder, 'files');
    const onDamaged = (aside: string): void => console.warn('[Agent] 文件快照历史已损坏，另存为', aside);
    this.file = new JsonFile(join(folder, 'history.json'), { onDamaged });
  }

  /** The live history; read at its first use. Throws while the file can't be read. */
  get data(): AgentFileHistory {
    if (this.history) return this.history;
    const history = readHistory(this.file.read(), this.now());
    this.forgetOld(history);
    this.history = history;
    return history;
  }

  /** The task stands in the history from now on, also when it changes nothing. A resumed one goes on with its entry. */
  begin(workDir: string, messageId: string, sessionId: string | null): void {
    const now = this.now();
    const { workspaces } = this.data;
    workspaces[workDir] ??= readWorkspace({}, now);
    const workspace = workspaces[workDir];
    workspace.lastActiveAt = now.toISOString();
    if (!workspace.snapshots.some((snapshot) => snapshot.messageId === messageId)) {
      workspace.snapshotSequence++;
      workspace.snapshots.push({ messageId, sessionId, startedAt: now.getTime(), trackedFileBackups: {} });
    }
    this.file.write(this.data);
  }

  /** Keeps what a call is about to change, as far as the task has not changed it before. */
  async keep(messageId: string, targets: readonly TargetPath[]): Promise<void> {
    const snapshot = this.find(messageId);
    if (!snapshot) throw new Error(`No snapshot of ${messageId}`);
    const changing = targets.filter(
      ({ operation, path }) => operation !== 'read' && !Object.hasOwn(snapshot.trackedFileBackups, path),
    );
    const inFolder = changing.filter((target) => target.withFolder);
    const isTooMuch = (await totalBytes(inFolder)) > MAX_FOLDER_BYTES;
    const found: KeptFiles = {};
    for (const { path, withFolder } of changing)
      if (!withFolder || !isTooMuch) Object.assign(found, await this.keepPath(path));
    if (Object.keys(found).length === 0) return;
    snapshot.trackedFileBackups = { ...found, ...snapshot.trackedFileBackups };
    this.file.write(this.data);
  }

  /** What a rewind to before this task touches; null when nobody knows the task. */
  pathsSince(messageId: string): string[] | null {
    const tasks = this.since(messageId);
    return tasks.length > 0 ? Object.keys(oldestOf(tasks)) : null;
  }

  /**
   * Takes a task and the later ones of its conversation back. Gives the files that were not as they had been, and why
   * others could not be restored.
   */
  async rewind(messageId: string, farewell: Farewell): Promise<{ changed: string[]; failures: string[] }> {
    const rewound = this.since(messageId);
    const oldest = oldestOf(rewound);
    // What was new goes first, the deepest first: it may stand where something else had been.
    const paths = Object.keys(oldest).sort().reverse();
    const [isNew, wasThere] = [true, false].map((missing) =>
      paths.filter((path) => 'missing' in oldest[path]! === missing),
    );
    const changed: string[] = [];
    const failures: string[] = [];
    for (const path of [...isNew!, ...wasThere!])
      try {
        if (await this.putBack(path, oldest[path]!, farewell)) changed.push(path);
      } catch (error) {
        failures.push(`${path}：${errorMessage(error)}`);
      }
    for (const snapshot of this.tasks()) if (!rewound.includes(snapshot)) forget(oldest, snapshot.trackedFileBackups);
    this.file.write(this.data);
    return { changed: changed.sort(), failures };
  }

  private tasks(): TaskSnapshot[] {
    return Object.values(this.data.workspaces).flatMap((workspace) => workspace.snapshots);
  }

  private find(messageId: string): TaskSnapshot | undefined {
    return this.tasks().find((snapshot) => snapshot.messageId === messageId);
  }

  /** The task and the later ones of its conversation, which may have worked in other folders. */
  private since(messageId: string): TaskSnapshot[] {
    const first = this.find(messageId);
    return this.tasks().filter(
      (task) =>
        task === first ||
        (first && first.sessionId !== null && task.sessionId === first.sessionId && task.startedAt >= first.startedAt),
    );
  }

  /** Nothing for a folder: its files are kept one by one. */
  private async keepPath(path: string): Promise<KeptFiles> {
    const at = this.now().getTime();
    const stats = await statsOf(path);
    if (!stats) return Object.fromEntries(missingUpTo(path).map((missing) => [missing, { at, missing: true }]));
    if (stats.isSymbolicLink()) return { [path]: { at, link: await readlink(path) } };
    if (!stats.isFile()) return {};
    await mkdir(this.contents, { recursive: true });
    const copy = join(this.contents, randomUUID());
    await copyFile(path, copy, constants.COPYFILE_FICLONE);
    const hash = await hashOf(copy);
    await rename(copy, join(this.contents, hash));
    return { [path]: { at, hash, mode: stats.mode & 0o777 } };
  }

  /** Whether a file was not as it had been. */
  private async putBack(path: string, kept: KeptFile, { backUp, trash }: Farewell): Promise<boolean> {
    const stats = await statsOf(path);
    if ('missing' in kept) {
      if (!stats) return false;
      // A new folder stays when the user has put something into it.
      if (!stats.isDirectory()) await trash(path);
      else await rmdir(path).catch(() => {});
      return !stats.isDirectory();
    }
    const isSame =
      'hash' in kept
        ? stats?.isFile() && (await hashOf(path)) === kept.hash
        : stats?.isSymbolicLink() && (await readlink(path)) === kept.link;
    if (isSame) return false;
    // The old file is ready before the present one goes.
    await mkdir(dirname(path), { recursive: true });
    const aside = `${path}.tmp-${Date.now()}`;
    if ('link' in kept) await symlink(kept.link, aside);
    else {
      await copyFile(join(this.contents, kept.hash), aside, constants.COPYFILE_FICLONE);
      await chmod(aside, kept.mode);
    }
    try {
      if (stats && !(stats.isFile() && backUp(path))) await trash(path);
      await rename(aside, path);
    } catch (error) {
      removeFileSync(aside);
      throw error;
    }
    return true;
  }

  private forgetOld({ workspaces }: AgentFileHistory): void {
    const oldest = this.now().getTime() - KEPT_MS;
    const named = new Set<string>();
    for (const [path, workspace] of Object.entries(workspaces)) {
      workspace.snapshots = workspace.snapshots.filter((snapshot) => snapshot.startedAt >= oldest);
      if (workspace.snapshots.length === 0) delete workspaces[path];
      for (const { trackedFileBackups } of workspace.snapshots)
        for (const kept of Object.values(trackedFileBackups)) if ('hash' in kept) named.add(kept.hash);
    }
    const stored = existsSync(this.contents) ? readdirSync(this.contents) : [];
    for (const name of stored) if (!named.has(name)) removeFileSync(join(this.contents, name));
  }
}

const histories = new WeakMap<object, FileHistory>();

/** The one history of the application. */
export function fileHistoryOf(context: Pick<MainContext, 'userData' | 'now'>): FileHistory {
  let history = histories.get(context);
  if (!history) {
    history = new FileHistory(join(context.userData, '.agent-snapshots'), context.now);
    histories.set(context, history);
  }
  return history;
}

function readHistory(value: unknown, now: Date): AgentFileHistory {
  const workspaces = Object.entries(recordOf(recordOf(value).workspaces));
  return {
    version: 1,
    workspaces: Object.fromEntries(workspaces.map(([path, workspace]) => [path, readWorkspace(workspace, now)])),
  };
}

function readWorkspace(value: unknown, now: Date): WorkspaceHistory {
  const { snapshots, snapshotSequence, lastActiveAt } = recordOf(value) as Partial<WorkspaceHistory>;
  return {
    snapshots: Array.isArray(snapshots) ? snapshots : [],
    trackedFiles: {},
    snapshotSequence: snapshotSequence ?? 0,
    lastActiveAt: lastActiveAt ?? now.toISOString(),
  };
}

/** Of each file the oldest state that these tasks have kept. */
function oldestOf(tasks: readonly TaskSnapshot[]): KeptFiles {
  const oldest: KeptFiles = {};
  for (const { trackedFileBackups } of tasks)
    for (const [path, kept] of Object.entries(trackedFileBackups))
      if (!oldest[path] || kept.at < oldest[path].at) oldest[path] = kept;
  return oldest;
}

/** What another task found later held the changes that are gone now: its own rewind must not bring them back. */
function forget(rewound: KeptFiles, other: KeptFiles): void {
  for (const [path, kept] of Object.entries(other)) {
    const original = rewound[path];
    if (original && original.at < kept.at) other[path] = original;
  }
}

const statsOf = (path: string) =>
  lstat(path).catch((error: NodeJS.ErrnoException) => {
    if (error.code === 'ENOENT' || error.code === 'ENOTDIR') return null;
    throw error;
  });

async function totalBytes(targets: readonly TargetPath[]): Promise<number> {
  let sum = 0;
  for (const { path } of targets) sum += (await statsOf(path))?.size ?? 0;
  return sum;
}

async function hashOf(path: string): Promise<string> {
  const hash = createHash('sha256');
  await pipeline(createReadStream(path), hash);
  return hash.digest('hex');
}

/** A missing path and the missing folders above it. */
function missingUpTo(path: string): string[] {
  const missing = [path];
  for (let folder = dirname(path); !existsSync(folder); folder = dirname(folder)) missing.push(folder);
  return missing;
}

import { existsSync, readdirSync } from 'node:fs';
import { basename, dirname, join, sep } from 'node:path';
import { DAY_MS } from '../../../base/data/shared/dates';
import { removeFileSync } from '../../../base/files/main/atomic';
import { statsAt } from '../../../base/files/main/entry-kind';
import { isTaken, sameName } from '../../../base/files/main/letter-case';
import { eachWithBreaks } from '../../../base/process/main/breaks';
import { isDateSure } from '../../../shell/recycle/main/expiry';
import type { MainContext } from '../../../shell/start/main/context';
import type { TargetPath } from '../../security/main/target-path';
import { sign, signAgain, stampOf, writtenByOthers } from './file-history-authors';
import { copyChanged, type Entry, entriesAt } from './file-history-copies';
import { type AgentFileHistory, HistoryFile, readWorkspace, type TaskSnapshot } from './file-history-file';
import { follow, followMoves, type Moved, movedOf, movedTo, takeAlong } from './file-history-moves';
import { type Farewell, type KeptFile, type KeptFiles, Restoring } from './file-history-restoring';
import { isDiskFull, roomFor, tooMuch } from './file-history-room';
import type { WorkspaceChanges } from './workspace-changes';

const KEPT_MS = 30 * DAY_MS;
const MAX_NOTED = 200;
/** Of what one call deletes. Above it, the files are found in the system's trash. */
const MAX_DELETED_BYTES = 200 * 1024 * 1024;

/**
 * What the files were before each task changed them: one history of all workspaces, to which every running task adds.
 * An entry is in the file before the change that it undoes is made.
 */
export class FileHistory {
  private readonly file: HistoryFile;
  private readonly contents: string;
  private history: AgentFileHistory | null = null;
  private forgotten = 0;

  /** `folder`: `.agent-snapshots` of the user-data folder. */
  constructor(
    folder: string,
    private readonly now: () => Date = () => new Date(),
    /** Whether what is old by the date may go. */
    private readonly isDateSure: () => boolean = () => true,
    /** How much the copies may take, in bytes. */
    private readonly room = roomFor,
  ) {
    this.contents = join(folder, 'files');
    this.file = new HistoryFile(join(folder, 'history.json'));
  }

  /** The live history; read at its first use. Throws while the file can't be read. */
  get data(): AgentFileHistory {
    if (this.history) return this.history;
    const history = this.file.read(this.now());
    this.forgetOld(history);
    this.history = history;
    return history;
  }

  /** The task stands in the history from now on, also when it changes nothing. A resumed one goes on with its entry. */
  async begin(workDir: string, messageId: string, sessionId: string | null): Promise<void> {
    const now = this.now();
    const { workspaces } = this.data;
    workspaces[workDir] ??= readWorkspace({}, now);
    const workspace = workspaces[workDir];
    workspace.lastActiveAt = now.toISOString();
    if (!workspace.snapshots.some((snapshot) => snapshot.messageId === messageId)) {
      workspace.snapshotSequence++;
      workspace.snapshots.push({ messageId, sessionId, startedAt: now.getTime(), trackedFileBackups: {} });
    }
    await this.file.write(this.data);
    if (!existsSync(this.contents)) return;
    const room = await this.room(this.contents);
    await this.makeRoom(() => room);
  }

  /** When the latest of the tasks began that can't be taken back any more, in ms; 0 for none, or when that was asked before. */
  hearForgotten(): number {
    const { forgotten } = this;
    this.forgotten = 0;
    return forgotten;
  }

  /** The oldest copies go first. false: there are none to spare. */
  private async makeRoom(roomOf: (total: number) => number): Promise<boolean> {
    const { tasks, copies } = await tooMuch(this.data, this.contents, roomOf);
    if (tasks.size === 0) return false;
    for (const workspace of Object.values(this.data.workspaces))
      workspace.snapshots = workspace.snapshots.filter((task) => !tasks.has(task));
    for (const name of copies) removeFileSync(join(this.contents, name));
    this.forgotten = Math.max(this.forgotten, ...[...tasks].map(({ startedAt }) => startedAt));
    await this.file.write(this.data);
    return true;
  }

  /**
   * Keeps what a call is about to change, as far as the task has not changed it before. What is moved isn't copied: the
   * history follows it until somebody changes it.
   */
  async keep(messageId: string, targets: readonly TargetPath[], signal?: AbortSignal): Promise<void> {
    try {
      await this.keepAll(messageId, targets, signal);
    } catch (error) {
      if (!isDiskFull(error) || !(await this.makeRoom((total) => total / 2))) throw error;
      await this.keep(messageId, targets, signal);
    }
  }

  private async keepAll(messageId: string, targets: readonly TargetPath[], signal?: AbortSignal): Promise<void> {
    const task = this.find(messageId);
    if (!task) throw new Error(`No snapshot of ${messageId}`);
    const files = task.trackedFileBackups;
    const changing = targets.filter(({ operation }) => operation !== 'read');
    const mover = changing.find(({ movedTo, withFolder }) => movedTo && !withFolder);
    // A move never overwrites anything: it is going to be refused.
    if (mover?.movedTo && (await isTaken(mover.movedTo, mover.path))) return;
    const moved = await movedTo(new Set(pathsOf(changing)), this.tasks());
    const places = new Set(moved.map(({ place }) => place));
    const open = changing.filter(({ path }) => !Object.hasOwn(files, path) || places.has(path));
    // What was moved takes along what others have written in it.
    const inPlace = pathsOf(changing).filter((path) => !places.has(path));
    const others = await writtenByOthers(inPlace, keptBy(this.conversationOf(task)));
    if (open.length + others.length === 0) return;
    const at = this.now().getTime();
    const found = await statesOf(open, this.contents, at, signal);
    for (const each of moved) follow(each, found.get(each.place));
    await eachWithBreaks(found, ([path, kept]) => {
      if (!Object.hasOwn(files, path)) add(files, path, kept);
    });
    for (const path of others) if (files[path]) files[path] = { ...files[path], othersAt: at };
    await this.write([files, ...moved.map((each) => each.files)]);
  }

  /** A call has ended: what it has written is the task's work. */
  async written(messageId: string, targets: readonly TargetPath[]): Promise<void> {
    const files = this.find(messageId)?.trackedFileBackups ?? {};
    const paths = targets.flatMap(({ path, operation, withFolder, movedTo }) => {
      const kept = files[path];
      // What was moved and not copied is known where it lies.
      if (movedTo && kept && !('place' in kept)) return movedTo;
      return operation === 'write' && !withFolder && kept ? path : [];
    });
    if (paths.length === 0) return;
    sign(files, await entriesAt(paths));
    await this.write([files]);
  }

  /**
   * Keeps what a program may change. What it gives is to be called at the program's end: then the history forgets what is as
   * it was, since a rewind must not take back what the user writes there later. `free`: places that go with a rewind if
   * something stands there by then. `isMeant`: whether the program has to do with a file; others may have been written by
   * somebody else meanwhile.
   */
  async keepForNow(
    messageId: string,
    targets: readonly TargetPath[],
    { free, isMeant }: { free: readonly string[]; isMeant(path: string): Promise<boolean> },
    signal?: AbortSignal,
  ): Promise<() => Promise<void>> {
    const files = this.find(messageId)?.trackedFileBackups ?? {};
    const paths = pathsOf(targets);
    const fresh = new Set(paths.filter((path) => !Object.hasOwn(files, path)));
    const before = await entriesAt(paths, signal);
    await this.keep(messageId, targets, signal);
    return async () => {
      const now = await entriesAt([...paths, ...free]);
      const isSame = (path: string): boolean => JSON.stringify(now.get(path)) === JSON.stringify(before.get(path));
      const [same, changed] = [paths.filter(isSame), paths.filter((path) => !isSame(path))];
      const forgotten = same.filter((path) => fresh.has(path));
      for (const path of forgotten) delete files[path];
      const made = free.filter((path) => now.get(path)!.kind !== 'missing' && !Object.hasOwn(files, path));
      for (const path of made) files[path] = { at: this.now().getTime(), missing: true };
      const own = new Map(made.map((path) => [path, now.get(path)!]));
      for (const path of changed) if (await isMeant(path)) own.set(path, now.get(path)!);
      sign(files, own);
      if (forgotten.length + own.size > 0) await this.write([files]);
    };
  }

  /**
   * What a program has moved, and what it has changed besides, as far as nothing was kept. `words`: what was asked for by
   * name goes with a rewind.
   */
  async note(messageId: string, changes: WorkspaceChanges | null, words: readonly string[]): Promise<void> {
    const task = this.find(messageId);
    if (!task || (changes && changes.lost.length + changes.added.length + changes.moved.length === 0)) return;
    const { trackedFileBackups: files, lost = [], left = [] } = task;
    const at = this.now().getTime();
    const isOpen = (path: string): boolean => !Object.hasOwn(files, path);
    if (changes) await followMoves(files, keptBy(this.tasks()), changes.moved, at);
    for (const folder of changes?.folders ?? []) files[folder] ??= { at, missing: true };
    const names = new Set(words.map((word) => basename(word)));
    const added = (changes?.added ?? []).filter(isOpen);
    const named = added.filter((path) => names.has(basename(path)));
    for (const path of named) files[path] = { at, missing: true };
    sign(files, await entriesAt(named));
    const together = (known: string[], found: string[]): string[] | undefined =>
      found.length > 0 ? [...new Set([...known, ...found])].slice(0, MAX_NOTED) : known;
    task.lost = together(lost, changes ? changes.lost.filter(isOpen) : ['']);
    task.left = together(left, added.filter(isOpen));
    await this.write(changes?.moved.length ? keptBy(this.tasks()) : [files]);
  }

  /** What a rewind to before this task can't undo. */
  notUndoneSince(messageId: string): { lost: string[]; left: string[] } {
    const tasks = this.since(messageId);
    const all = (name: 'lost' | 'left'): string[] => [...new Set(tasks.flatMap((task) => task[name] ?? []))];
    return { lost: all('lost'), left: all('left').filter((path) => statsAt(path) !== null) };
  }

  /**
   * The files that would lose what somebody else has written since the task began, also between two tasks. What was moved is
   * moved back with it, and loses nothing.
   */
  async othersSince(messageId: string): Promise<string[]> {
    const tasks = this.since(messageId);
    const oldest = oldestOf(tasks);
    const moved = await movedOf(tasks);
    const stamps = new Map(moved.map(({ place, kept }) => [place, kept.stamp]));
    const returning = moved.filter(({ path, kept }) => oldest[path] === kept);
    const places = new Set(returning.map(({ place }) => place));
    const paths = Object.keys(oldest).filter((path) => !places.has(path));
    const all = keptBy(tasks);
    const isMixed = (path: string): boolean => all.some((files) => (files[path]?.othersAt ?? 0) > oldest[path]!.at);
    return [...new Set([...(await writtenByOthers(paths, all, stamps)), ...paths.filter(isMixed)])].sort();
  }

  /** What a rewind to before this task touches; null when nobody knows the task. */
  pathsSince(messageId: string): string[] | null {
    const tasks = this.since(messageId);
    return tasks.length > 0 ? Object.keys(oldestOf(tasks)) : null;
  }

  /**
   * Takes a task and the later ones of its conversation back. What others have written since stays, unless `replaced` names
   * it. Gives the files that were not as they had been, and why others could not be restored.
   */
  async rewind(
    messageId: string,
    farewell: Farewell,
    replaced: readonly string[] = [],
  ): Promise<{ changed: string[]; failures: string[]; stayed: string[] }> {
    const rewound = this.since(messageId);
    const others = this.tasks().filter((task) => !rewound.includes(task));
    const stayed = (await this.othersSince(messageId)).filter((path) => !replaced.includes(path));
    await takeAlong(stayed, keptBy(rewound));
    const oldest = oldestOf(rewound);
    const staying = new Set(stayed.map(sameName));
    for (const path of Object.keys(oldest)) if (staying.has(sameName(path))) delete oldest[path];
    await this.keepForOthers(oldest, others);
    const moved = await movedOf(this.tasks());
    const places = new Map(moved.map(({ kept, place }) => [kept as KeptFile, place]));
    const restoring = new Restoring(oldest, places, this.contents, farewell);
    restoring.plan();
    const all = keptBy(this.tasks());
    // Should the application end meanwhile, the next rewind finds everything.
    await this.write(all);
    const outcome = await restoring.run();
    const undone = new Set(keptBy(rewound));
    for (const { files, path, kept, place } of moved) {
      const home = restoring.returned.get(place);
      const isOver = undone.has(files) ? !restoring.waiting.has(kept) : home === path;
      if (isOver) delete files[path];
      else if (home) files[path] = { ...kept, place: home, before: home };
    }
    for (const { trackedFileBackups: files } of others) {
      forget(oldest, files);
      for (const folder of restoring.left) if (hasBelow(files, folder)) files[folder] ??= oldest[folder]!;
    }
    signAgain(all, { rewound: undone, oldest, now: await entriesAt(Object.keys(oldest)) });
    await this.write(all);
    return { ...outcome, stayed };
  }

  /** Copies what other tasks have moved to where a rewind changes something. */
  private async keepForOthers(oldest: KeptFiles, others: readonly TaskSnapshot[]): Promise<void> {
    const returning = new Set(Object.values(oldest).map((kept) => 'place' in kept && kept.place));
    const isTouched = ({ place }: Moved): boolean => !returning.has(place) && isReplaced(place, oldest);
    const moved = (await movedOf(others)).filter(isTouched);
    const targets = moved.map(({ place }): TargetPath => ({ path: place, operation: 'write' }));
    const found = await statesOf(targets, this.contents, 0);
    for (const each of moved) follow(each, found.get(each.place));
  }

  private async write(changed: readonly KeptFiles[]): Promise<void> {
    for (const files of changed) this.file.changed(files);
    await this.file.write(this.data);
  }

  private tasks(): TaskSnapshot[] {
    return Object.values(this.data.workspaces).flatMap((workspace) => workspace.snapshots);
  }

  private find(messageId: string): TaskSnapshot | undefined {
    return this.tasks().find((snapshot) => snapshot.messageId === messageId);
  }

  /** They may have worked in other folders. */
  private conversationOf({ sessionId, messageId }: TaskSnapshot): TaskSnapshot[] {
    const isOf = (task: TaskSnapshot): boolean => sessionId !== null && task.sessionId === sessionId;
    return this.tasks().filter((task) => isOf(task) || task.messageId === messageId);
  }

  /** The task and the later ones of its conversation. */
  private since(messageId: string): TaskSnapshot[] {
    const first = this.find(messageId);
    if (!first) return [];
    return this.conversationOf(first).filter((task) => task === first || task.startedAt >= first.startedAt);
  }

  private forgetOld({ workspaces }: AgentFileHistory): void {
    const oldest = this.isDateSure() ? this.now().getTime() - KEPT_MS : 0;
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

/** The one history of the application; another one once all data were cleared. */
export function fileHistoryOf(context: Pick<MainContext, 'userData' | 'now' | 'life' | 'store'>): FileHistory {
  let history = histories.get(context);
  if (!history) {
    history = new FileHistory(join(context.userData, '.agent-snapshots'), context.now, () => isDateSure(context));
    histories.set(context, history);
    context.life.onCleared.push(() => void histories.delete(context));
  }
  return history;
}

const keptBy = (tasks: readonly TaskSnapshot[]): KeptFiles[] =>
  tasks.map(({ trackedFileBackups }) => trackedFileBackups);

/** Of each file the oldest state that these tasks have kept. */
function oldestOf(tasks: readonly TaskSnapshot[]): KeptFiles {
  const oldest: KeptFiles = {};
  for (const { trackedFileBackups } of tasks)
    for (const [path, kept] of Object.entries(trackedFileBackups))
      if (!oldest[path] || kept.at < oldest[path].at) oldest[path] = kept;
  return oldest;
}

const isDeleted = ({ operation, movedTo }: TargetPath): boolean => operation === 'delete' && !movedTo;

/** What lies at these paths now. Files are copied, unless they are moved; what is too much to keep is left out. */
async function statesOf(
  targets: readonly TargetPath[],
  contents: string,
  at: number,
  signal?: AbortSignal,
): Promise<Map<string, KeptFile>> {
  const entries = await entriesAt(pathsOf(targets), signal);
  // On many disks a new name that differs in letter case alone finds the file that is to get it.
  for (const { movedTo } of targets) if (movedTo && entries.has(movedTo)) entries.set(movedTo, { kind: 'missing' });
  const bytesOf = ({ path }: TargetPath): number => (entries.get(path) as { size?: number }).size ?? 0;
  const deleted = targets.filter(isDeleted).reduce((sum, target) => sum + bytesOf(target), 0);
  const wanted = targets.filter((target) => !(isDeleted(target) && deleted > MAX_DELETED_BYTES));
  const copied = wanted.filter(({ path, movedTo }) => !movedTo && entries.get(path)!.kind === 'file');
  const hashes = await copyChanged(pathsOf(copied), entries, contents, signal);
  const found = new Map<string, KeptFile>();
  await eachWithBreaks(wanted, (target) => {
    const kept = keptAs(target, entries.get(target.path)!, hashes.get(target.path));
    if (kept) found.set(target.path, { at, ...kept } as KeptFile);
  });
  return found;
}

const pathsOf = (targets: readonly TargetPath[]): string[] => targets.map(({ path }) => path);

/** null for what a call leaves as it is, and for pipes and devices, which have no content. */
function keptAs({ path, operation, movedTo }: TargetPath, entry: Entry, hash: string | undefined): object | null {
  if (entry.kind === 'missing') return { missing: true };
  if (entry.kind === 'link') return { link: entry.link };
  if (entry.kind === 'folder') return operation === 'delete' ? { folder: entry.mode } : null;
  if (movedTo) return { place: movedTo, before: path, stamp: entry.stamp };
  return hash === undefined ? null : { hash, mode: entry.mode, stamp: stampOf(entry) };
}

/** Whether what stands at a path goes when these files come back, maybe with a folder whose place something else takes. */
function isReplaced(path: string, files: KeptFiles): boolean {
  if (Object.hasOwn(files, path)) return true;
  for (let at = dirname(path); at !== dirname(at); at = dirname(at))
    if (Object.hasOwn(files, at) && !('missing' in files[at]!) && !('folder' in files[at]!)) return true;
  return false;
}

/** With a missing path the missing folders above it. */
function add(files: KeptFiles, path: string, kept: KeptFile): void {
  files[path] = kept;
  if (!('missing' in kept)) return;
  for (let folder = dirname(path); !Object.hasOwn(files, folder) && !statsAt(folder); folder = dirname(folder))
    files[folder] = kept;
}

/** What another task found later held the changes that are gone now: its own rewind must not bring them back. */
function forget(rewound: KeptFiles, other: KeptFiles): void {
  for (const [path, kept] of Object.entries(other)) {
    const original = rewound[path];
    if (!original || original.at >= kept.at) continue;
    if ('place' in original) delete other[path];
    else other[path] = original;
  }
}

const hasBelow = (files: KeptFiles, folder: string): boolean =>
  Object.keys(files).some((path) => path.startsWith(folder + sep));

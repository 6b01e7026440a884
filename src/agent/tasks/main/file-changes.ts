import { statSync } from 'node:fs';
import { lstat, readFile } from 'node:fs/promises';
import { attempt } from '../../../base/data/shared/attempt';
import { errorMessage, parseJson, recordOf } from '../../../base/data/shared/objects';
import { linesOf } from '../../../base/data/shared/text';
import { kindOf } from '../../../base/files/main/entry-kind';
import { entriesBelow } from '../../../base/files/main/folder-entries';
import { isThere } from '../../../base/files/main/is-there';
import { isTaken } from '../../../base/files/main/letter-case';
import { holdsText } from '../../../base/files/main/user-text';
import { eachWithBreaks, severalAtOnce } from '../../../base/process/main/breaks';
import type { AgentProgressEvent } from '../../../shell/bridge/shared/types';
import type { FileChangeSummary } from '../../../shell/store/shared/records';
import { getToolMeta } from '../../security/shared/tool-meta';
import type { ProgramChanges } from '../../tools/main/runtime';
import { namedTargets } from '../../tools/main/target-paths';

/** Of the files of one call together. What is beyond counts as changed without its lines. */
const MAX_BYTES = 10 * 1024 * 1024;
const MAX_READ = 1000;
const SIDE_BY_SIDE = 16;

interface Seen {
  /** Differs once somebody has written the file. */
  stamp: string;
  /** null: there is no file. undefined: it is too large. */
  bytes: Buffer | null | undefined;
}

/** What can't be read counts as if it weren't there, too. */
const NOTHING: Seen = { stamp: '', bytes: null };
/** What a program has changed was looked at too late. */
const UNKNOWN: Seen = { stamp: '?', bytes: undefined };

/** Looks at files, and reads what they hold as long as there is room for it. */
async function lookAt(
  paths: readonly string[],
  isRead: (path: string) => boolean = () => true,
): Promise<Map<string, Seen>> {
  const seen = new Map<string, Seen>();
  const read: string[] = [];
  let room = MAX_BYTES;
  const look = (path: string): Seen => {
    if (kindOf(path) !== 'file') return NOTHING;
    const { size, mtimeMs } = statSync(path);
    if (isRead(path) && size <= room && read.length < MAX_READ) {
      room -= size;
      read.push(path);
    }
    return { stamp: `${size} ${mtimeMs}`, bytes: undefined };
  };
  await eachWithBreaks(paths, (path) => seen.set(path, attempt('[Agent] 统计改动', () => look(path)) ?? NOTHING));
  await severalAtOnce(read, SIDE_BY_SIDE, async (path) => {
    const bytes = await readFile(path).catch(() => null);
    seen.set(path, bytes ? { ...seen.get(path)!, bytes } : NOTHING);
  });
  return seen;
}

const listed = (text: string | null): string[] => (text === null ? [] : linesOf(text));

/** Comparing more than this would hold up everybody: all these lines count as changed. */
const MAX_COMPARED_BYTES = 512 * 1024;
const CHUNK = 65_536; // bytes
const BREAK = '\n'.charCodeAt(0);

/** Pictures and the like have no lines. */
const textIn = ({ bytes }: Seen): Buffer | null | undefined => (bytes && !holdsText(bytes) ? null : bytes);

function countChanges(old: Seen, fresh: Seen): { added: number; deleted: number } {
  const [before, after] = [textIn(old), textIn(fresh)];
  if (before === undefined || after === undefined) return { added: 0, deleted: 0 };
  const [gone, come] = before && after ? changedPart(before, after) : [before, after];
  const isLong = (gone?.length ?? 0) + (come?.length ?? 0) > MAX_COMPARED_BYTES;
  if (isLong) return { added: linesIn(come), deleted: linesIn(gone) };
  return countLines(gone?.toString() ?? null, come?.toString() ?? null);
}

function linesIn(bytes: Buffer | null): number {
  if (!bytes) return 0;
  let count = bytes.at(-1) === BREAK ? 0 : 1;
  for (let at = bytes.indexOf(BREAK); at >= 0; at = bytes.indexOf(BREAK, at + 1)) count++;
  return count;
}

type Part = (bytes: Buffer, from: number, size: number) => Buffer;
const head: Part = (bytes, from, size) => bytes.subarray(from, from + size);
const tail: Part = (bytes, from, size) => bytes.subarray(bytes.length - from - size, bytes.length - from);

/** Without the lines that both share at their beginning and end, which is mostly nearly everything. */
function changedPart(before: Buffer, after: Buffer): (Buffer | null)[] {
  const length = Math.min(before.length, after.length);
  const start = head(before, 0, sharedBytes(before, after, length, head)).lastIndexOf(BREAK) + 1;
  const rest = tail(before, 0, sharedBytes(before, after, length - start, tail));
  const end = rest.includes(BREAK) ? rest.length - rest.indexOf(BREAK) - 1 : 0;
  return [before, after].map((bytes) => {
    const part = bytes.subarray(start, bytes.length - end);
    return part.length === 0 && bytes.length > 0 ? null : part;
  });
}

function sharedBytes(before: Buffer, after: Buffer, max: number, part: Part): number {
  let count = 0;
  for (let size = CHUNK; size >= 1; size /= 2)
    while (count + size <= max && part(before, count, size).equals(part(after, count, size))) count += size;
  return count;
}

/** A line that only moved counts as neither. */
export function countLines(before: string | null, after: string | null): { added: number; deleted: number } {
  const left = new Map<string, number>();
  const [old, fresh] = [listed(before), listed(after)];
  for (const line of old) left.set(line, (left.get(line) ?? 0) + 1);
  let common = 0;
  for (const line of fresh) {
    const count = left.get(line) ?? 0;
    if (count === 0) continue;
    left.set(line, count - 1);
    common++;
  }
  return { added: fresh.length - common, deleted: old.length - common };
}

/** Looking through a folder takes no longer; what isn't found by then isn't counted. */
const FOLDER_MS = 500;

/** The files that are deleted or moved with a path. What a link in a folder leads to counts where it is. */
async function filesAt(path: string): Promise<string[]> {
  const isFolder = (await lstat(path).catch(() => null))?.isDirectory();
  if (!isFolder) return [path];
  const entries = await entriesBelow(path, AbortSignal.timeout(FOLDER_MS)).catch(() => []);
  return entries.flatMap((entry) => (entry.isFolder || entry.isLink ? [] : [entry.path]));
}

interface Call {
  /** The files that it is about to change, as they were. */
  before: Map<string, Seen>;
  move?: {
    from: string;
    to: string;
    /** All that goes along. */
    files: readonly string[];
  };
}

/** Tells which files a task changes, and of its file tools how many lines, by comparing each file before and after the call. */
export class FileChanges {
  private readonly pending = new Map<string, Call>();
  private readonly files = new Map<string, Omit<FileChangeSummary['files'][number], 'path'>>();
  /** The task has made them itself. */
  private readonly made = new Set<string>();
  /** As files were when they last counted: what a tool writes beside a program is heard of twice. */
  private readonly counted = new Map<string, string>();

  /** Settles when all that was heard so far is counted. */
  settled: Promise<void> = Promise.resolve();

  constructor(private readonly workDir: string) {}

  /** The tool may change its files, and others read the summary, once this has settled. Never rejects. */
  onEvent(event: AgentProgressEvent): Promise<void> {
    if (!('toolCallId' in event)) return Promise.resolve();
    const { toolCallId } = event;
    return this.next(async () => {
      if (event.type === 'tool_start') this.pending.set(toolCallId, await this.begin(event));
      else await this.count(toolCallId);
    });
  }

  /** The same of a program, which is heard of afterwards. */
  onProgram({ added, lost, moved }: ProgramChanges): Promise<void> {
    return this.next(async () => {
      for (const { from, to } of moved)
        for (const path of await filesAt(to)) this.move(from + path.slice(to.length), path);
      for (const [path, fresh] of await lookAt(added)) this.note(path, NOTHING, fresh);
      for (const [path, fresh] of await lookAt(lost, () => false)) this.note(path, UNKNOWN, fresh);
    });
  }

  private next(take: () => Promise<void>): Promise<void> {
    this.settled = this.settled.then(take).catch((error) => console.warn('[Agent] 统计改动失败:', errorMessage(error)));
    return this.settled;
  }

  private async begin({ toolName, args, paths }: Extract<AgentProgressEvent, { type: 'tool_start' }>): Promise<Call> {
    const given = recordOf(typeof args === 'string' ? parseJson(args) : args);
    const named = namedTargets(toolName, given, this.workDir).filter(({ operation }) => operation !== 'read');
    const changed = paths ?? named.map(({ path }) => path);
    const [from, to] = changed;
    if (toolName === 'file_move' && from !== undefined && to !== undefined)
      return { before: new Map(), ...((await isThere(from)) && { move: { from, to, files: await filesAt(from) } }) };
    const isDeleted = getToolMeta(toolName)?.category === 'delete';
    // Of a folder in which a tool changes files, these are named besides.
    return { before: await lookAt(isDeleted ? (await Promise.all(changed.map(filesAt))).flat() : changed) };
  }

  /** Also of a call that failed or was stopped half way: what it has changed by then counts. */
  private async count(toolCallId: string): Promise<void> {
    const { before, move } = this.pending.get(toolCallId) ?? { before: new Map<string, Seen>() };
    this.pending.delete(toolCallId);
    if (move && (await isThere(move.to)) && !(await isTaken(move.from, move.to)))
      for (const path of move.files) this.move(path, move.to + path.slice(move.from.length));
    const now = await lookAt([...before.keys()], (path) => before.get(path)!.bytes !== undefined);
    for (const [path, old] of before) this.note(path, old, now.get(path)!);
  }

  private note(path: string, old: Seen, fresh: Seen): void {
    if (old.stamp === fresh.stamp || (fresh !== NOTHING && this.counted.get(path) === fresh.stamp)) return;
    this.counted.set(path, fresh.stamp);
    const file = this.files.get(path);
    if (old === NOTHING && !file) this.made.add(path);
    // A script that was only there for the task is no news.
    if (fresh === NOTHING && this.made.delete(path)) return void this.files.delete(path);
    const { added, deleted } = countChanges(old, fresh);
    this.files.set(path, { ...file, added: (file?.added ?? 0) + added, deleted: (file?.deleted ?? 0) + deleted });
  }

  /** What was changed in it goes along. */
  private move(from: string, to: string): void {
    if (this.made.delete(from)) this.made.add(to);
    const { movedFrom = from, added, deleted } = this.files.get(from) ?? { added: 0, deleted: 0 };
    this.files.delete(from);
    const isBack = movedFrom === to;
    if (!isBack) this.files.set(to, { added, deleted, movedFrom });
    else if (added + deleted > 0) this.files.set(to, { added, deleted });
  }

  summary(): FileChangeSummary {
    const files = [...this.files].map(([path, lines]) => ({ path, ...lines }));
    const sum = (of: 'added' | 'deleted'): number => files.reduce((total, file) => total + file[of], 0);
    return { count: files.length, added: sum('added'), deleted: sum('deleted'), files };
  }
}

import { createHash } from 'node:crypto';
import { type Stats, statSync } from 'node:fs';
import { stat } from 'node:fs/promises';
import { linesOf } from '../../../base/data/shared/text';
import { runJob } from '../../../base/process/main/jobs';
import { computeDiff } from '../files/shared/line-diff';
import type { ToolContext } from './context';

const MAX_KEPT = 200_000; // characters of a text, to tell what has changed in it
const MAX_BYTES = 10 * 1024 * 1024;
const MAX_CONVERSATIONS = 20;
const MAX_NEWS = 4000; // characters
const MAX_WRITERS = 5000;
/** The time of a change is a little older than the clock says. */
const TOLERANCE_MS = 20;

const CHANGED = '在你上次读它之后变过（可能是用户或另一个任务改的，也可能是你跑的程序），没有覆盖';

const NOT_READ =
  '很长，你只读过其中一部分，没有覆盖：其余的内容会丢掉。请用 file_edit 只改需要的地方，或者先用 file_read 的 part 读完。确定整个换掉的话，再写一次';

interface Seen {
  stamp: string;
  hash: string;
  text: string | null;
}

/** When somebody was at work. */
interface Work {
  from: number;
  to: number;
}

/** A file's time has fractions of a millisecond, which the clock leaves out. */
const isDuring = ({ ctimeMs }: Stats, { from, to }: Work): boolean => ctimeMs >= from && Math.floor(ctimeMs) <= to;

/** Which run has last written a file itself, and when; the latest at the end. */
const writers = new Map<string, Work & { run: SeenFiles }>();

/** What a run knows of the files in its conversation, so that it replaces nothing that somebody else has written. */
export class SeenFiles {
  /** When the agent's own tools and programs were at work, for files that it hasn't seen. */
  private readonly ownWork: Work[] = [];
  private readonly changedByOthers = new Set<string>();
  /** Long files that the model hasn't been shown whole, with the parts that it has. */
  private readonly partlyRead = new Map<string, Set<number>>();

  /**
   * `conversation`: what its runs have seen. One that works at the same time is somebody else. `since`: when the run began,
   * in ms. `files`: what its model knows of.
   */
  constructor(
    private readonly conversation = new Map<string, Seen>(),
    private readonly since = Date.now(),
    private readonly files = new Map(conversation),
  ) {}

  /** The agent has written this text as a whole. */
  wrote(path: string, text: string): void {
    this.saw(path, text);
    this.partlyRead.delete(path);
  }

  /** The model has read this text of a file, or written it. `stats`: from before it was read. */
  saw(path: string, text: string, stats = statSync(path)): void {
    const seen = { stamp: stampOf(stats), hash: hashOf(text), text: text.length <= MAX_KEPT ? text : null };
    this.files.set(path, seen);
    this.conversation.set(path, seen);
    this.changedByOthers.delete(path);
  }

  /** A long file is read in parts. */
  sawPart(path: string, part: number, parts: number): void {
    const read = (this.partlyRead.get(path) ?? new Set()).add(part);
    if (read.size < parts) this.partlyRead.set(path, read);
    else this.partlyRead.delete(path);
  }

  /**
   * What changes until the given function is called was changed by the agent. Of a file that it knows, only if `isMeant`:
   * its user and others go on writing while a program runs. `written`: what it certainly writes.
   */
  async beginWork(
    isMeant: (path: string) => Promise<boolean>,
    written: Iterable<string> = [],
  ): Promise<() => Promise<void>> {
    const from = Date.now() - TOLERANCE_MS;
    for (const path of this.files.keys()) if (await this.hasNews(path)) this.changedByOthers.add(path);
    return async () => {
      const work = { from, to: Date.now() };
      this.ownWork.push(work);
      for (const path of written) this.claim(path, work);
      for (const path of [...this.files.keys()]) {
        if (this.changedByOthers.has(path) || !(await this.hasNews(path))) continue;
        // It may be gone by now.
        const stats = await stat(path).catch(() => null);
        if (!(await isMeant(path)) || (stats && this.isByOther(path, stats))) this.changedByOthers.add(path);
        else if (stats) {
          this.claim(path, work);
          this.saw(path, (await textOf(path)) ?? '', stats);
        }
      }
    };
  }

  private claim(path: string, work: Work): void {
    writers.delete(path);
    writers.set(path, { ...work, run: this });
    if (writers.size > MAX_WRITERS) writers.delete(writers.keys().next().value!);
  }

  /** Whether another run has last changed a file. */
  private isByOther(path: string, stats: Stats): boolean {
    const writer = writers.get(path);
    return writer !== undefined && writer.run !== this && isDuring(stats, writer);
  }

  /**
   * Why a file isn't replaced: somebody else has written into it, or the model knows only a part of it, which it is told
   * once. `name`: as the model calls it.
   */
  async refusalToReplace(path: string, name: string): Promise<string | null> {
    const news = await this.newsIn(path);
    if (!news) return this.partlyRead.delete(path) ? `${name} ${NOT_READ}` : null;
    const advice = news.isWhole ? '请把这些内容也合并进去，再写一次' : '改动较多，请先用 file_read 重新读一遍，再写';
    return `${name} ${CHANGED}。${advice}。${news.text && `改动是：\n${news.text}`}`;
  }

  /**
   * What somebody else has written into a file since the agent has read it or, if it never has, since it began; null for
   * nothing. `isWhole`: the agent knows the file's text again.
   */
  private async newsIn(path: string): Promise<{ text: string; isWhole: boolean } | null> {
    if (!(await this.hasNews(path))) return null;
    const stats = await stat(path);
    const now = await textOf(path);
    if (now === null) return null;
    const before = this.files.get(path);
    if (before?.text === null) return { text: '', isWhole: false };
    const changes = computeDiff(before?.text ? linesOf(before.text) : [], linesOf(now)).flatMap((entry) => {
      if (entry.type === 'add') return [`+ ${entry.content}`];
      if (entry.type === 'delete') return [`- ${entry.content}`];
      return entry.type === 'modify' ? [`- ${entry.old}`, `+ ${entry.new}`] : [];
    });
    const text = changes.join('\n');
    if (text.length > MAX_NEWS) return { text: text.slice(0, MAX_NEWS), isWhole: false };
    this.saw(path, now, stats);
    return { text, isWhole: true };
  }

  private async hasNews(path: string): Promise<boolean> {
    if (this.changedByOthers.has(path)) return true;
    const stats = await stat(path).catch(() => null);
    if (!stats?.isFile() || stats.size === 0) return false;
    const seen = this.files.get(path);
    if (!seen) {
      const isOwn = !this.isByOther(path, stats) && this.ownWork.some((work) => isDuring(stats, work));
      return !isOwn && stats.mtimeMs >= this.since;
    }
    return stampOf(stats) !== seen.stamp && hashOf((await textOf(path)) ?? '') !== seen.hash;
  }
}

const stampOf = ({ ino, size, mtimeMs, ctimeMs }: Stats): string => [ino, size, mtimeMs, ctimeMs].join(' ');
const hashOf = (text: string): string => createHash('sha1').update(text.replaceAll('\r\n', '\n')).digest('base64');

/** null for what is no text, and for what no tool reads as a whole. */
async function textOf(path: string): Promise<string | null> {
  const stats = await stat(path).catch(() => null);
  if (!stats || stats.size > MAX_BYTES) return null;
  const found = (await runJob('file-text', path).catch(() => null)) as { content: string } | null;
  return found?.content ?? null;
}

type Known = Map<string, Map<string, Seen>>;
/** The latest conversations of this start; what runs without one has its own. */
const conversations: Known = new Map();
/** The same for tasks. */
const tasks: Known = new Map();

export function seenFiles(context: Pick<ToolContext, 'sessionId' | '_seenFiles'>): SeenFiles {
  context._seenFiles ??= new SeenFiles(context.sessionId ? knownTo(conversations, context.sessionId) : undefined);
  return context._seenFiles;
}

/**
 * For a task. One that goes on (`resumedSince`: when it was last at work, in ms) knows what it has seen itself, and nothing that
 * others in its conversation have seen meanwhile.
 */
export function filesSeenBy(
  taskId: string | null | undefined,
  sessionId: string | null,
  resumedSince?: number,
): SeenFiles {
  const conversation = sessionId ? knownTo(conversations, sessionId) : undefined;
  if (!taskId) return new SeenFiles(conversation);
  if (resumedSince === undefined) tasks.set(taskId, new Map(conversation));
  return new SeenFiles(conversation, resumedSince, knownTo(tasks, taskId));
}

function knownTo(known: Known, id: string): Map<string, Seen> {
  const files = known.get(id) ?? new Map<string, Seen>();
  known.delete(id);
  known.set(id, files);
  if (known.size > MAX_CONVERSATIONS) known.delete(known.keys().next().value!);
  return files;
}

import { closeSync, mkdirSync, openSync, statSync, writevSync } from 'node:fs';
import { join } from 'node:path';
import { errorMessage } from '../../base/data/shared/objects';
import { moveFileSync } from '../../base/files/main/atomic';
import { requireEpoch } from '../../base/files/main/epoch';
import { readTextFile } from '../../base/files/main/text-file';
import { dropAside, newAside } from '../../base/files/main/unfinished';
import type { SessionArchiveMeta } from '../../shell/bridge/shared/types';
import type { Log } from '../../shell/log/main/log';
import type { MainContext } from '../../shell/start/main/context';
import { type ChatMessage, remembered } from '../shared/messages';

const MAX_BYTES = 16 * 1024 * 1024;

/** Ends the names of archives; what stands before it is the task's id as a file name. */
export const ARCHIVE_END = '.archive.jsonl';
/** The same for journals. */
export const TIMELINE_END = '.jsonl';

/** So long a command still writes after the application has ended. Nobody else is as quick. */
const LAST_WORK_MS = 5000;

/** Timelines and archives of all tasks. */
export const getArchiveDir = ({ userData }: Pick<MainContext, 'userData'>): string => join(userData, 'agent-sessions');

/** A task's id as a file name; null when nothing is left of it. */
export function sanitizeArchiveId(id: unknown): string | null {
  return String(id ?? '').replace(/[^A-Za-z0-9_-]/g, '_') || null;
}

/** When a task that is gone on with was last at work, in ms; undefined for one that left nothing. */
export function lastAtWork(folder: string | undefined, taskId: string | undefined): number | undefined {
  if (!folder || !taskId) return undefined;
  const times = [ARCHIVE_END, TIMELINE_END].flatMap(
    (end) => statSync(join(folder, sanitizeArchiveId(taskId) + end), { throwIfNoEntry: false })?.mtimeMs ?? [],
  );
  return times.length > 0 ? Math.min(Date.now(), Math.max(...times) + LAST_WORK_MS) : undefined;
}

/** Long lists are written again and again. */
const messageBytes = remembered((message) => Buffer.from(JSON.stringify(message)));
const COMMA = Buffer.from(',');

/**
 * Where an interrupted task goes on from. Each line is handed to the system at once, which keeps it when the
 * application is killed; nobody waits for the disk. A failure never disturbs the task.
 */
export class SessionArchive {
  private readonly path: string;
  private meta = '';
  private bytes = 0;
  /** Ends what an interrupted writing has left of a line. */
  private lineBreak = '';
  private isClosed = false;
  /** Whether the last line is there, so that the user can be told so. */
  isSaved = false;

  constructor(
    private readonly folder: string,
    taskId: string,
    private readonly log: Log,
    private readonly now: () => Date,
  ) {
    this.path = join(folder, sanitizeArchiveId(taskId) + ARCHIVE_END);
  }

  /** A resumed task writes on behind what is there, any other begins anew. */
  begin(meta: Omit<SessionArchiveMeta, 'type' | 'startedAt'>, resumed: boolean): void {
    const line: SessionArchiveMeta = { type: 'meta', ...meta, startedAt: this.now().getTime() };
    this.meta = JSON.stringify(line);
    this.attempt(() => {
      const existing = resumed ? readTextFile(this.path) : '';
      if (!existing) return this.replace([Buffer.from(`${this.meta}\n`)]);
      this.meta = existing.slice(0, existing.indexOf('\n'));
      this.bytes = Buffer.byteLength(existing);
      this.lineBreak = existing.endsWith('\n') ? '' : '\n';
    });
  }

  /** `turns`: how many are finished. */
  turn(turns: number, messages: readonly ChatMessage[]): void {
    const list = messages.flatMap((message, i) => (i > 0 ? [COMMA, messageBytes(message)] : [messageBytes(message)]));
    const head = `{"type":"turn","turn":${turns},"ts":${this.now().getTime()},"messages":[`;
    this.append([Buffer.from(head), ...list, Buffer.from(']}')]);
  }

  done(): void {
    this.append([Buffer.from('{"type":"done"}')]);
  }

  /** The run has ended: what it still does is not part of the task. */
  close(): void {
    this.isClosed = true;
  }

  private append(line: Buffer[]): void {
    if (this.isClosed) return;
    this.attempt(() => {
      const parts = [Buffer.from(this.lineBreak), ...line, Buffer.from('\n')];
      const length = parts.reduce((sum, part) => sum + part.length, 0);
      const isFull = this.bytes + length > MAX_BYTES;
      this.lineBreak = '\n';
      if (isFull) this.replace([Buffer.from(`${this.meta}\n`), ...parts]);
      else writeParts(this.path, 'a', parts);
      this.bytes = isFull ? length : this.bytes + length;
      this.lineBreak = '';
    });
  }

  private replace(parts: Buffer[]): void {
    mkdirSync(this.folder, { recursive: true });
    const aside = newAside(this.path);
    try {
      writeParts(aside, 'w', parts);
      moveFileSync(aside, this.path);
    } finally {
      dropAside(aside);
    }
  }

  private attempt(write: () => void): void {
    try {
      write();
      this.isSaved = true;
    } catch (error) {
      this.isSaved = false;
      this.log.warn('[Agent] 任务存档写入失败:', errorMessage(error));
    }
  }
}

/** In one step, without a copy of the whole. */
function writeParts(path: string, flag: 'a' | 'w', parts: Buffer[]): void {
  requireEpoch();
  const file = openSync(path, flag);
  try {
    const length = parts.reduce((sum, part) => sum + part.length, 0);
    if (writevSync(file, parts) < length) throw new Error('磁盘已满');
  } finally {
    closeSync(file);
  }
}

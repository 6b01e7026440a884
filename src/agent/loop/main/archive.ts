import { appendFileSync, mkdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { errorMessage } from '../../../base/data/shared/objects';
import { replaceFileSync } from '../../../base/files/main/atomic';
import type { SessionArchiveMeta } from '../../../shell/bridge/shared/types';
import type { Log } from '../../../shell/log/main/log';
import { type ChatMessage, remembered } from '../shared/messages';

const MAX_BYTES = 16 * 1024 * 1024;

/** A task's id as a file name; null when nothing is left of it. */
export function sanitizeArchiveId(id: unknown): string | null {
  return String(id ?? '').replace(/[^A-Za-z0-9_-]/g, '_') || null;
}

/** Long lists are written again and again. */
export const messageJson = remembered((message) => JSON.stringify(message));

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
    this.path = join(folder, `${sanitizeArchiveId(taskId)}.archive.jsonl`);
  }

  /** A resumed task writes on behind what is there, any other begins anew. */
  begin(meta: Omit<SessionArchiveMeta, 'type' | 'startedAt'>, resumed: boolean): void {
    const line: SessionArchiveMeta = { type: 'meta', ...meta, startedAt: this.now().getTime() };
    this.meta = JSON.stringify(line);
    this.attempt(() => {
      const existing = resumed ? this.read() : '';
      if (!existing) return this.replace(`${this.meta}\n`);
      this.meta = existing.slice(0, existing.indexOf('\n'));
      this.bytes = Buffer.byteLength(existing);
      this.lineBreak = existing.endsWith('\n') ? '' : '\n';
    });
  }

  /** `turns`: how many are finished. */
  turn(turns: number, messages: readonly ChatMessage[]): void {
    const list = messages.map(messageJson).join(',');
    this.append(`{"type":"turn","turn":${turns},"ts":${this.now().getTime()},"messages":[${list}]}`);
  }

  done(): void {
    this.append('{"type":"done"}');
  }

  /** The run has ended: what it still does is not part of the task. */
  close(): void {
    this.isClosed = true;
  }

  private append(line: string): void {
    if (this.isClosed) return;
    this.attempt(() => {
      const text = `${this.lineBreak}${line}\n`;
      this.bytes += Buffer.byteLength(text);
      if (this.bytes > MAX_BYTES) return this.replace(`${this.meta}\n${line}\n`);
      this.lineBreak = '\n';
      appendFileSync(this.path, text);
      this.lineBreak = '';
    });
  }

  private replace(text: string): void {
    mkdirSync(this.folder, { recursive: true });
    replaceFileSync(this.path, text);
    this.bytes = Buffer.byteLength(text);
    this.lineBreak = '';
  }

  private read(): string {
    try {
      return readFileSync(this.path, 'utf8');
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === 'ENOENT') return '';
      throw error;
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

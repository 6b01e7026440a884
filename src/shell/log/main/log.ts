import { appendFileSync, existsSync, mkdirSync, readdirSync, renameSync, statSync, truncateSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { localStamp } from '../../../base/data/shared/dates';
import { errorMessage } from '../../../base/data/shared/objects';
import { cutText } from '../../../base/data/shared/text';
import { isEpochOver } from '../../../base/files/main/epoch';
import { sanitizeForLog } from '../shared/sanitize';

export type LogLevel = 'info' | 'warn' | 'error';

/** The application's log. Secrets are masked and long data cut before anything is written. */
export type Log = Record<LogLevel, (message: string, data?: unknown) => void>;

const MAX_FILE_BYTES = 5 * 1024 * 1024;
/** Error data keep their stacks. */
const MAX_DATA_CHARS = { info: 800, warn: 800, error: 8192 };

/** One log file, `agent.log`; a full one becomes `agent.old.log`. Nothing is created before the first line. */
export class LogFile {
  private bytes: number | null = null;

  constructor(
    private readonly path: string,
    private readonly now: () => Date = () => new Date(),
  ) {}

  /** The diagnostics read the time at the start of a line; lines without one belong to the entry above. */
  append(level: LogLevel, text: string): void {
    if (isEpochOver()) return;
    this.bytes ??= this.open();
    if (this.bytes > MAX_FILE_BYTES) this.setAside();
    const line = `[${localStamp(this.now())}] [${level}] ${text}\n`;
    appendFileSync(this.path, line);
    this.bytes += Buffer.byteLength(line);
  }

  private setAside(): void {
    this.bytes = 0;
    try {
      renameSync(this.path, this.path.replace(/\.log$/, '.old.log'));
    } catch {
      // Somebody reads one of the two: it is tried again once the file has grown as much more.
    }
  }

  private open(): number {
    mkdirSync(dirname(this.path), { recursive: true });
    return statSync(this.path, { throwIfNoEntry: false })?.size ?? 0;
  }
}

/** Forgets what was logged so far: it tells what the agent was asked, and what it has written. */
export function emptyLogs(userData: string): void {
  const folder = join(userData, 'logs');
  if (existsSync(folder)) for (const name of readdirSync(folder)) truncateSync(join(folder, name));
}

function dataText(data: unknown): string {
  if (typeof data === 'string') return data;
  try {
    const withStacks = (_key: string, value: unknown): unknown =>
      value instanceof Error ? { message: value.message, stack: value.stack } : value;
    return JSON.stringify(sanitizeForLog(data), withStacks) ?? '[data 不可序列化]';
  } catch {
    return '[data 不可序列化]';
  }
}

export function entryText(level: LogLevel, message: string, data?: unknown): string {
  // Masked before the cut, which could leave a token too short to be known as one.
  const rest =
    data === undefined ? '' : ` ${cutText(String(sanitizeForLog(dataText(data))), MAX_DATA_CHARS[level], '...(截断)')}`;
  return String(sanitizeForLog(message + rest));
}

type Terminal = Pick<Console, LogLevel>;

/** Writes to the file and shows the same on the terminal. A full disk costs lines of the log, never a feature. */
export function createLog(file: LogFile, terminal: Terminal = console): Log {
  const writer = (level: LogLevel): Log[LogLevel] => {
    const show = terminal[level].bind(terminal);
    return (message, data) => {
      const text = entryText(level, message, data);
      show(text);
      try {
        file.append(level, text);
      } catch (error) {
        show('[main] 日志写入失败:', errorMessage(error));
      }
    };
  };
  return { info: writer('info'), warn: writer('warn'), error: writer('error') };
}

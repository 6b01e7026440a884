import { closeSync, constants, openSync } from 'node:fs';
import type { IPty } from '@lydell/node-pty';
import type { Dispose } from '../../../../base/data/shared/disposers';
import { errorMessage } from '../../../../base/data/shared/objects';
import { cutText } from '../../../../base/data/shared/text';
import { ProcessGroup } from '../../../../base/process/main/process-group';
import { onStop } from '../../main/run-end';
import { CappedText } from './capped-text';
import { runsOn, scratchEnv } from './scratch-folder';
import { shellLine } from './shell-command';

const LIBRARY = '@lydell/node-pty';
const COMMAND_LENGTH = 60;
const MAX_SESSIONS = 3;

const sessions = new Map<string, TerminalSession>();
let sequence = 0;

export const sessionCount = (): number => sessions.size;
/** Why no other can begin now; null for nothing. Whoever hasn't begun them has to close one. */
export function lackOfRoom(): string | null {
  if (sessionCount() < MAX_SESSIONS) return null;
  const open = [...sessions.values()].map(({ id, command }) => `${id}（${cutText(command, COMMAND_LENGTH, '…')}）`);
  return `同时最多 ${MAX_SESSIONS} 个终端会话，请先 close 不再需要的会话。现在开着：${open.join('、')}`;
}
export const findSession = (id: unknown): TerminalSession | undefined => sessions.get(String(id));

/** Lets go of what nobody has used for long; there is no timer for it. */
export function reapIdleSessions(now = Date.now()): void {
  for (const session of sessions.values()) if (session.isIdle(now)) session.close();
}

/** It ends with a task that is stopped, and outlives one that has finished. Rejects with words for the model. */
export async function startSession(
  command: string,
  cwd: string,
  timeoutMs: number,
  signal: AbortSignal,
  scratchDir?: string,
): Promise<TerminalSession> {
  const { spawn } = await import('@lydell/node-pty').catch((error) => {
    throw new Error(`加载 ${LIBRARY} 失败：${errorMessage(error)}`);
  });
  signal.throwIfAborted();
  // Another task may have begun one meanwhile.
  const refusal = lackOfRoom();
  if (refusal) throw new Error(refusal);
  const { program, args, env } = shellLine(command);
  try {
    // Windows takes one line as it is, instead of putting quotes around each part.
    const line = process.platform === 'win32' ? args.join(' ') : args;
    const ownEnv = { ...env, ...(scratchDir && scratchEnv(scratchDir)) };
    const pty = spawn(program, line, { name: 'xterm-color', cols: 100, rows: 30, cwd, env: ownEnv });
    const session = new TerminalSession(pty, command, cwd, timeoutMs);
    onStop(signal, () => session.close());
    if (scratchDir) runsOn(scratchDir, { command, isRunning: () => session.isRunning, end: () => session.close() });
    return session;
  } catch (error) {
    throw new Error(`启动终端会话失败：${errorMessage(error)}`);
  }
}

/** A program that runs on between the calls of the agent. All tasks share them. */
class TerminalSession {
  readonly id = `term${Date.now().toString(36)}_${(++sequence).toString(36)}`;
  /** null while the program runs. */
  exitCode: number | null = null;
  /** What nobody has read yet, as the program wrote it. */
  private unread = new CappedText();
  private lastActive = Date.now();
  private readonly group: ProcessGroup;
  private readonly forget: Dispose;

  constructor(
    private readonly pty: IPty,
    readonly command: string,
    /** Where it has begun. */
    readonly folder: string,
    private readonly timeoutMs: number,
  ) {
    this.group = new ProcessGroup(
      pty.pid,
      () => this.exitCode !== null,
      () => this.hangUp(),
    );
    this.forget = this.group.endAtQuit();
    const letGo = holdOpen(pty);
    pty.onData((text) => this.take(text));
    pty.onExit(({ exitCode }) => {
      letGo();
      this.exitCode = exitCode;
      this.lastActive = Date.now();
      this.forget();
    });
    sessions.set(this.id, this);
  }

  get pid(): number {
    return this.pty.pid;
  }

  get isRunning(): boolean {
    return sessions.has(this.id) && this.exitCode === null;
  }

  isIdle(now: number): boolean {
    return now - this.lastActive >= this.timeoutMs;
  }

  write(text: string): void {
    this.pty.write(text);
    this.lastActive = Date.now();
  }

  /** What came since the last time. */
  read(): string {
    this.lastActive = Date.now();
    const { text } = this.unread;
    this.unread = new CappedText();
    return text;
  }

  close(): void {
    sessions.delete(this.id);
    if (this.exitCode === null) void this.group.end();
  }

  /** A shell that somebody types into hears only that its terminal is gone. */
  private hangUp(): void {
    try {
      this.pty.kill();
    } catch {
      // It has ended just now.
    }
  }

  private take(text: string): void {
    this.lastActive = Date.now();
    this.unread.add(text);
  }
}

/** Once no program holds a terminal, Node takes it for read to its end, and up to 20,000 characters are lost. */
function holdOpen(pty: IPty): Dispose {
  if (process.platform === 'win32') return () => {};
  const { ptsName } = pty as IPty & { ptsName: string };
  try {
    const held = openSync(ptsName, constants.O_RDONLY | constants.O_NOCTTY);
    return () => closeSync(held);
  } catch {
    // The program has ended already: what it said last may be missing.
    return () => {};
  }
}

/*
 * Runs one task in the CLI's child process and turns its end into a result record or a thrown
 * error. The prompt goes in as one JSON line; each line that comes out passes through the stream
 * reader, which hands permission requests to the bridge and tells when the result is there. That
 * result closes the input and starts a short grace for the process to leave. An idle timer, a
 * total limit, the grace and the user's cancelling share one way to stop the process, and the
 * first reason recorded shapes the report.
 */
import type { JsonRecord } from '../../../../../base/data/shared/objects';
import type { Child, ChildEnd } from '../../../../../base/process/main/start-child';
import type { ToolContext } from '../../../main/context';
import { CliStream, lastPart } from './cli-stream';
import { INSTALL_COMMAND } from './install-claude';
import { PermissionBridge } from './permission-bridge';

export interface CliLimits {
  /** How long the CLI may say nothing. */
  idleTimeoutMs?: number;
  absTimeoutMs?: number;
  /** After its result. */
  exitGraceMs?: number;
}

const TURNED_DOWN = '用户接连拒绝了 Claude Code 要做的操作，它停下了。不要让它再试一遍，先问用户想怎么做';

const SIGNED_OUT =
  'Claude Code 还没有登录。告诉用户：在终端运行 claude 登录一次，或者在模型设置里选一个它也能用的服务。这次先自己来做';

type KillReason = 'idle' | 'absolute' | 'cancelled' | 'exit-grace';

export const notStarted = (reason: string): Error =>
  new Error(`无法启动 Claude Code: ${reason}。请确认已安装: ${INSTALL_COMMAND}`);

/** One task of the CLI, from its first word to its end. */
export class CliRun {
  private readonly idleMs: number;
  private readonly absoluteMs: number;
  private readonly graceMs: number;
  private readonly bridge: PermissionBridge;
  private readonly stream: CliStream;
  /**
   * Set once, by the first call of `kill`; null means that the process ended by itself.
   */
  private killReason: KillReason | null = null;
  /**
   * The tail of stderr, searched at the end for an option the CLI didn't know.
   */
  private errors = '';
  private idle: NodeJS.Timeout | undefined;
  private readonly timers: NodeJS.Timeout[] = [];
  /**
   * True while the bridge has a question open, so that output arriving meanwhile doesn't start the
   * idle timer again.
   */
  private isWaiting = false;

  constructor(
    private readonly child: Child,
    private readonly context: ToolContext,
    limits: CliLimits,
    folder: string,
  ) {
    // Because of `||`, a limit of 0 also gives the default: 15 minutes, 3 hours and 3 seconds.
    this.idleMs = limits.idleTimeoutMs || 900_000;
    this.absoluteMs = limits.absTimeoutMs || 10_800_000;
    this.graceMs = limits.exitGraceMs || 3000;
    this.bridge = new PermissionBridge({
      context,
      folder,
      write: (frame) => this.write(frame),
      onWait: () => this.wait(),
    });
    this.stream = new CliStream({
      onProgress: (event) => context.onProgress(event),
      onRequest: (frame) => this.bridge.take(frame),
      onResult: () => this.endInput(),
    });
  }

  /** `launch` tells how the CLI was started, for whoever has to find out why it failed. */
  async finish(prompt: string, launch: readonly string[]): Promise<JsonRecord> {
    const { child, stream, bridge } = this;
    const { abortSignal } = this.context;
    const cancel = (): void => this.kill('cancelled');
    // Started before the first line, so a CLI that stays silent from the beginning is stopped too.
    this.watchIdle();
    // It stands still while the user is asked, maybe overnight.
    const stopLimit = this.context.clock.after(this.absoluteMs, () => this.kill('absolute'));
    child.onLine((line) => {
      if (!this.isWaiting) this.watchIdle();
      stream.take(line);
    });
    child.onError((text) => {
      this.errors = lastPart(this.errors + text);
    });
    // Stays 'false' when the input was already closed or the write has not called back by the end;
    // the failure report then shows that the prompt may not have arrived.
    let fed = 'false';
    this.write({ type: 'user', message: { role: 'user', content: prompt } }, (error) => {
      fed = error ? `false (失败: ${error.message})` : 'true';
    });
    // A signal that was aborted earlier fires no event any more, so it is looked at once by hand.
    if (abortSignal.aborted) cancel();
    abortSignal.addEventListener('abort', cancel, { once: true });
    try {
      const end = await child.ended;
      return this.report(end, [...launch, `stdin 已喂入: ${fed}`, `prompt 长度: ${prompt.length}`]);
    } finally {
      abortSignal.removeEventListener('abort', cancel);
      // Left running, a timer would call `kill` for a process that has already ended.
      for (const timer of [this.idle, ...this.timers]) clearTimeout(timer);
      stopLimit();
      bridge.drain();
    }
  }

  private write(frame: object, done?: (error?: Error | null) => void): void {
    // The line break ends the frame. Breaks inside a prompt are escaped by `JSON.stringify`, so
    // they can't split it. With a closed input nothing is written and `done` isn't called.
    if (this.child.input.writable) this.child.input.write(`${JSON.stringify(frame)}\n`, done);
  }

  private watchIdle(): void {
    clearTimeout(this.idle);
    this.idle = setTimeout(() => this.kill('idle'), this.idleMs);
  }

  /** While the user is asked, silence means nothing. */
  private wait(): () => void {
    this.isWaiting = true;
    clearTimeout(this.idle);
    // Whoever waits calls this when the wait is over; the CLI then gets a full new idle period,
    // not the rest of the old one.
    return () => {
      this.isWaiting = false;
      this.watchIdle();
    };
  }

  /** The sign for the CLI to go. */
  private endInput(): void {
    this.child.input.end();
    this.timers.push(setTimeout(() => this.kill('exit-grace'), this.graceMs));
  }

  private kill(reason: KillReason): void {
    // A later timer or abort must not rename the reason: a cancelled run stays cancelled.
    if (this.killReason) return;
    this.killReason = reason;
    console.warn('[ClaudeCode] 结束进程:', reason);
    this.bridge.drain();
    this.child.stop();
  }

  private report({ code, error }: ChildEnd, start: readonly string[]): JsonRecord {
    const { finalText, plain, toolCalls, hasResult, isError } = this.stream;
    // The shell's codes for a program that can't be run.
    const isMissing = error || code === 126 || code === 127;
    // Checked before all else, as these ends say that the program didn't run, whatever was
    // gathered from its output.
    if (isMissing) throw notStarted(error?.message ?? `退出码 ${code}`);
    if (/unknown option/i.test(this.errors)) throw notStarted('装着的版本太旧了');
    // A CLI that gave its result but outstayed the grace was stopped from here, so its exit code
    // says nothing about the task.
    const isDone = code === 0 || (hasResult && this.killReason === 'exit-grace');
    if (isDone && !isError) {
      const message = `Claude Code 执行完成，调用了 ${toolCalls} 个工具`;
      return { success: true, result: finalText || plain, data: { message }, toolCalls, message };
    }
    // The reason for a stop from here comes before what the CLI said of itself.
    const note = this.killNote() ?? (isError ? this.ownNote() : null);
    // Text that was gathered is returned along with the failure, so partial work isn't lost;
    // without it the call throws.
    if (finalText)
      return {
        success: false,
        result: finalText,
        toolCalls,
        warning: `退出码 ${code}`,
        error: note ?? `Claude Code 退出码 ${code}（非零），执行可能不完整`,
      };
    const details = [...start, this.errors && `stderr: ${this.errors}`, plain && `stdout 末尾: ${plain.slice(-300)}`];
    throw new Error([note ?? `Claude Code 执行失败 (退出码 ${code})`, ...details].filter(Boolean).join('\n'));
  }

  private ownNote(): string {
    if (this.bridge.isTurnedDown) return TURNED_DOWN;
    return /Please run \/login/i.test(this.stream.finalText) ? SIGNED_OUT : 'Claude Code 报告任务没有完成';
  }

  private killNote(): string | null {
    // With the defaults, 900,000 ms reads as 15 minutes and 10,800,000 ms as 3 hours.
    const [minutes, hours] = [Math.round(this.idleMs / 60_000), Math.round(this.absoluteMs / 3_600_000)];
    const notes: Partial<Record<KillReason, string>> = {
      idle: `Claude Code 被空闲看门狗终止：连续 ${minutes} 分钟无任何输出，任务可能卡死。建议把任务拆小，或检查子进程环境与网络`,
      absolute: `Claude Code 被绝对上限终止：单次执行超过 ${hours} 小时。建议把任务拆成多个小任务分批执行`,
      cancelled: 'Claude Code 被终止：用户取消了任务',
    };
    // 'exit-grace' has no note, so the caller falls back to what the CLI reported or to the exit
    // code.
    return (this.killReason && notes[this.killReason]) ?? null;
  }
}

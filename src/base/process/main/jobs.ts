import { type ChildProcess, fork } from 'node:child_process';
import { availableParallelism } from 'node:os';
import { join } from 'node:path';
import { type MessagePort, Worker } from 'node:worker_threads';
import { clamp } from '../../data/shared/numbers';
import { timerMs } from '../../data/shared/timers';
import { type JobAnswer, type JobRequest, TOO_DEEP } from './job-server';

interface JobLimits {
  /** Counted from the job's beginning: waiting for a free thread is no part of it. */
  timeoutMs?: number;
  /** Gives the job a process of its own, which ends when its whole memory passes this. */
  maxMemoryMb?: number;
  /** Part of the data, to talk with the job while it runs. Such a job has a thread of its own, which ends with it. */
  port?: MessagePort;
  signal?: AbortSignal;
}

/** A job that gave no answer. `memory`: its process ended by itself. */
export class JobEnded extends Error {
  constructor(
    readonly reason: 'timeout' | 'memory' | 'crash',
    cause?: unknown,
  ) {
    super({ timeout: '处理超时', memory: '占用内存过多，已停止处理', crash: '处理中断' }[reason], { cause });
  }
}

/** Threads without work for so long are let go. */
const IDLE_MS = 60_000;
const MAX_THREADS = clamp(availableParallelism() - 1, 2, 8);

/** Runs the jobs of one worker script in threads that stay warm. */
export class JobRunner {
  /** With the timer that lets each go. */
  private readonly idle = new Map<Worker, NodeJS.Timeout>();
  private readonly waiting: (() => void)[] = [];
  private busy = 0;

  constructor(private readonly script: string) {}

  async run(name: string, data: unknown, limits: JobLimits = {}): Promise<unknown> {
    const request = { name, data };
    const { maxMemoryMb, port } = limits;
    const answer = await (maxMemoryMb
      ? this.inProcess(request, limits, maxMemoryMb)
      : port
        ? this.inOwnThread(request, limits, port)
        : this.inThread(request, limits));
    if ('error' in answer) throw new Error(answer.error);
    return answer.value;
  }

  private async inProcess(request: JobRequest, limits: JobLimits, maxMemoryMb: number): Promise<JobAnswer> {
    const own = fork(this.script, [String(maxMemoryMb)], { serialization: 'advanced', stdio: 'ignore', execArgv: [] });
    try {
      return await answerOf(own, () => own.send(request), limits);
    } finally {
      own.kill('SIGKILL');
    }
  }

  /** It may wait for long, maybe for other jobs: it takes nobody's place. */
  private async inOwnThread(request: JobRequest, limits: JobLimits, port: MessagePort): Promise<JobAnswer> {
    const own = new Worker(this.script);
    try {
      return await answerOf(own, () => own.postMessage(request, [port]), limits);
    } finally {
      void own.terminate();
    }
  }

  private async inThread(request: JobRequest, limits: JobLimits): Promise<JobAnswer> {
    if (this.busy < MAX_THREADS) this.busy++;
    else await new Promise<void>((go) => this.waiting.push(go));
    const thread = this.takeThread();
    try {
      const answer = await answerOf(thread, () => thread.postMessage(request), limits);
      this.keep(thread);
      return answer;
    } catch (error) {
      void thread.terminate();
      throw error;
    } finally {
      const next = this.waiting.shift();
      if (next) next();
      else this.busy--;
    }
  }

  private takeThread(): Worker {
    for (const [thread, timer] of this.idle) {
      clearTimeout(timer);
      this.idle.delete(thread);
      thread.ref();
      return thread;
    }
    return new Worker(this.script);
  }

  private keep(thread: Worker): void {
    const timer = setTimeout(() => {
      this.idle.delete(thread);
      void thread.terminate();
    }, IDLE_MS);
    this.idle.set(thread, timer.unref());
    thread.once('exit', () => this.idle.delete(thread));
    thread.unref();
  }
}

function answerOf(place: Worker | ChildProcess, ask: () => void, { timeoutMs, signal }: JobLimits): Promise<JobAnswer> {
  return new Promise<JobAnswer>((resolve, reject) => {
    signal?.throwIfAborted();
    const cancel = (): void => settle(() => reject(signal?.reason));
    const end = (reason: JobEnded['reason'], cause?: unknown): void =>
      settle(() => reject(new JobEnded(reason, cause)));
    const timer = timeoutMs === undefined ? undefined : setTimeout(end, timerMs(timeoutMs), 'timeout');
    const settle = (act: () => void): void => {
      clearTimeout(timer);
      signal?.removeEventListener('abort', cancel);
      for (const event of ['message', 'messageerror', 'error', 'exit']) place.removeAllListeners(event);
      // Whatever it still has to say is of no interest, but an error without a listener would end the application.
      place.on('error', () => {});
      act();
    };
    signal?.addEventListener('abort', cancel);
    const gone = (cause: unknown): void => end('pid' in place ? 'memory' : 'crash', cause);
    place.on('message', (answer: JobAnswer) => settle(() => resolve(answer)));
    place.on('messageerror', () => settle(() => reject(new Error(TOO_DEEP))));
    place.on('error', gone);
    place.on('exit', gone);
    ask();
  });
}

// Tests from source use the built script; a start names the one that lies beside it.
let runner = new JobRunner(join(import.meta.dirname, '../../../../dist/worker.js'));

export function useWorkerScript(path: string): void {
  runner = new JobRunner(path);
}

/** Runs one of the jobs that `src/entry` lists, so that the main process goes on answering meanwhile. */
export const runJob = (name: string, data: unknown, limits?: JobLimits): Promise<unknown> =>
  runner.run(name, data, limits);

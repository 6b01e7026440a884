import { isMainThread, parentPort, Worker } from 'node:worker_threads';
import { errorMessage, ownValue } from '../../data/shared/objects';

/**
 * Takes what can be cloned and gives such, at once or later. It may be ended at any time: it reads and computes, and
 * what it writes is worth nothing before the main process has heard of it.
 */
export type Job = (data: never) => unknown;

export interface JobRequest {
  name: string;
  data: unknown;
}
export type JobAnswer = { value: unknown } | { error: string };

/** An answer of some thousand levels can be sent, but not read. */
export const TOO_DEEP = '内容一层套一层，太深了，处理不了';

const LOOK_MS = 20;

/** The worker script's side of `runJob`. */
export function serveJobs(jobs: Record<string, Job>): void {
  if (isMainThread) {
    relay(Number(process.argv[2]));
    return;
  }
  const answer = async ({ name, data }: JobRequest): Promise<void> => {
    try {
      const job = ownValue(jobs, name);
      if (!job) throw new Error(`No job named ${name}`);
      parentPort!.postMessage({ value: await job(data as never) } satisfies JobAnswer);
    } catch (error) {
      parentPort!.postMessage({ error: errorMessage(error) } satisfies JobAnswer);
    }
  };
  parentPort!.on('message', answer);
}

/** In a process of its own the job runs in a second thread, while the first one watches the memory of all. */
function relay(maxMemoryMb: number): void {
  const thread = new Worker(process.argv[1]!);
  thread.on('message', (answer) => process.send!(answer));
  thread.on('messageerror', () => process.send!({ error: TOO_DEEP } satisfies JobAnswer));
  process.on('message', (request) => thread.postMessage(request));
  // The application is gone.
  process.on('disconnect', () => process.exit());
  setInterval(() => {
    // An orderly exit would wait for the thread.
    if (process.memoryUsage.rss() > maxMemoryMb * 1024 * 1024) process.kill(process.pid, 'SIGKILL');
  }, LOOK_MS);
}

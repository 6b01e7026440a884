import { JobEnded, runJob } from '../../../base/process/main/jobs';
import type { ToolContext } from './context';

const PATTERN_MS = 10_000;

/** Runs a job, which reads and computes beside the main process. A pattern that never ends costs no more than its limit. */
export async function readBeside<T>(
  job: string,
  data: unknown,
  { abortSignal }: Pick<ToolContext, 'abortSignal'>,
  timeoutMs = PATTERN_MS,
): Promise<T> {
  try {
    return (await runJob(job, data, { timeoutMs, signal: abortSignal })) as T;
  } catch (error) {
    if (!(error instanceof JobEnded) || error.reason !== 'timeout') throw error;
    throw new Error(`超过 ${timeoutMs / 1000} 秒还没有完成，已停止。请换更简单的表达式，或缩小范围`);
  }
}

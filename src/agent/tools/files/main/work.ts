import { resolve } from 'node:path';
import { errorMessage } from '../../../../base/data/shared/objects';
import { JobEnded, runJob } from '../../../../base/process/main/jobs';
import { guardFromContext } from '../../../security/main/path-guard';
import type { FileOperation } from '../../../security/shared/command-paths';
import type { ToolContext } from '../../main/context';
import { backupFileBeforeModify } from '../../main/file-backups';

/** The real path that an argument names. Throws what the model reads when it is out of bounds. */
export const guardedPath = (context: ToolContext, path: string, operation: FileOperation): string =>
  guardFromContext(context).assert(resolve(context.workDir, path), operation);

const PATTERN_MS = 10_000;

/** Runs one of the jobs of `jobs.ts`, which reads and computes beside the main process. */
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

/** Leaves a copy of a file that is about to change. The change goes on without one, too. */
export function backUp(path: string, { appDataDir, sessionId }: ToolContext): void {
  try {
    const outcome = backupFileBeforeModify(path, { userDataPath: appDataDir, taskId: sessionId });
    if (outcome.backedUp) console.info('[FileBackup] 已备份:', outcome.backupPath);
  } catch (error) {
    console.warn('[FileBackup] 备份失败，继续修改:', errorMessage(error));
  }
}

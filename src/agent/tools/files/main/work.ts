import { lstatSync } from 'node:fs';
import { resolve } from 'node:path';
import { errorMessage } from '../../../../base/data/shared/objects';
import { resolveRealPath } from '../../../../base/files/main/real-path';
import { JobEnded, runJob } from '../../../../base/process/main/jobs';
import { guardFromContext } from '../../../security/main/path-guard';
import type { FileOperation } from '../../../security/shared/command-paths';
import type { ToolContext } from '../../main/context';
import { backupFileBeforeModify } from '../../main/file-backups';

/** The real path that an argument names. Throws what the model reads when it is out of bounds. */
export const guardedPath = (context: ToolContext, path: string, operation: FileOperation): string =>
  guardFromContext(context).assert(resolve(context.workDir, path), operation);

/** What is to be deleted or moved: a link itself, not what it names. Never the workspace as a whole. */
export function guardedEntry(context: ToolContext, path: string): string {
  const { workDir } = context;
  const named = resolve(workDir, path);
  const isLink = lstatSync(named, { throwIfNoEntry: false })?.isSymbolicLink() && named !== resolve(workDir);
  if (!isLink && resolveRealPath(named) === resolveRealPath(workDir))
    throw new Error('不能删除或移动整个工作区，请指定其中的文件或文件夹');
  return guardFromContext(context).assertEntry(named, 'delete');
}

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

/** Leaves a copy of a file that is about to change. The change goes on without one, too. */
export function backUp(path: string, { appDataDir, sessionId }: ToolContext): void {
  try {
    const outcome = backupFileBeforeModify(path, { userDataPath: appDataDir, taskId: sessionId });
    if (outcome.backedUp) console.info('[FileBackup] 已备份:', outcome.backupPath);
  } catch (error) {
    console.warn('[FileBackup] 备份失败，继续修改:', errorMessage(error));
  }
}

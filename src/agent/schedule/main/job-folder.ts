import { homedir } from 'node:os';
import { kindOf } from '../../../base/files/main/entry-kind';
import { meantPath } from '../../../base/files/main/paths';
import type { CronJob } from '../../../shell/store/shared/records';

/** Where an agent's job works: the user's home folder, unless it names another. */
export function folderOf({ payload }: Pick<CronJob, 'payload'>): string {
  const workspace = 'workspace' in payload && payload.workspace;
  return workspace ? meantPath(homedir(), String(workspace)) : homedir();
}

/** "" when the folder is there, or isn't needed. */
export function folderError(job: Pick<CronJob, 'executor' | 'payload'>): string {
  return job.executor !== 'agent_run' || kindOf(folderOf(job)) === 'folder'
    ? ''
    : `找不到要工作的文件夹：${folderOf(job)}`;
}

import { errorMessage } from '../../../../base/data/shared/objects';
import type { ToolContext } from '../../main/context';
import { backupFileBeforeModify } from '../../main/file-backups';

/** Leaves a copy of a file that is about to change. The change goes on without one, too. */
export function backUp(path: string, { appDataDir, sessionId }: ToolContext): void {
  try {
    const outcome = backupFileBeforeModify(path, { userDataPath: appDataDir, taskId: sessionId });
    if (outcome.backedUp) console.info('[FileBackup] 已备份:', outcome.backupPath);
  } catch (error) {
    console.warn('[FileBackup] 备份失败，继续修改:', errorMessage(error));
  }
}

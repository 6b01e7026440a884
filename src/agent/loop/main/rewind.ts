import { randomUUID } from 'node:crypto';
import { attempt } from '../../../base/data/shared/attempt';
import { errorMessage } from '../../../base/data/shared/objects';
import type { InvokeChannels } from '../../../shell/bridge/shared/channels';
import type { MainContext } from '../../../shell/start/main/context';
import { backupFileBeforeModify } from '../../tools/main/file-backups';
import { fileWriteLock } from '../../tools/main/file-write-lock';
import { fileHistoryOf } from './file-history';

const MAX_SHOWN = 5; // files that couldn't be restored

type Rewound = Awaited<ReturnType<InvokeChannels['agent-rewind-files']>>;

/** Gives the files back that a task and the later ones of its conversation have changed, wherever they worked. */
export async function rewindFiles(context: MainContext, messageId: string): Promise<Rewound> {
  const refuse = (error: string): Rewound => ({ success: false, error, filesChanged: [] });
  try {
    const history = fileHistoryOf(context);
    if (Object.keys(history.data.workspaces).length === 0) return refuse('没有可用的文件快照历史或工作区信息');
    const paths = history.pathsSince(messageId);
    if (!paths) return refuse('快照未找到');
    if (context.life.tasks.any) return refuse('Agent 正在运行中，请等待完成');
    return await rewindLocked(context, messageId, paths);
  } catch (error) {
    context.log.error('[agent-rewind-files] 文件回退失败:', error);
    return refuse(errorMessage(error));
  }
}

async function rewindLocked(context: MainContext, messageId: string, paths: readonly string[]): Promise<Rewound> {
  const holder = randomUUID();
  await fileWriteLock.acquire(paths, holder);
  try {
    const { changed, failures } = await fileHistoryOf(context).rewind(messageId, {
      backUp: (path) => hasBackup(context, path),
      trash: (path) => context.host.system.trash(path),
    });
    const shown = failures.slice(0, MAX_SHOWN).join('；') + (failures.length > MAX_SHOWN ? '……' : '');
    const error = failures.length > 0 ? `有 ${failures.length} 个文件没能恢复：${shown}` : undefined;
    return { success: !error, ...(error && { error }), filesChanged: changed };
  } finally {
    fileWriteLock.releaseAll(holder);
  }
}

function hasBackup({ userData, now }: MainContext, path: string): boolean {
  const outcome = attempt('[Agent] 备份文件', () =>
    backupFileBeforeModify(path, { userDataPath: userData, now: now() }),
  );
  return outcome?.backedUp === true || outcome?.reason === 'unchanged';
}

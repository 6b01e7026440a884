/*
 * Tells which tasks can still have their file changes undone, and undoes them, both from the
 * history that belongs to the context. keptTasks answers beforehand what can't be brought back and
 * what others have done; rewindFiles checks its preconditions and hands over to rewindLocked,
 * which holds the write locks of the paths while the history restores them. Both put into words
 * through notUndone what programs did besides.
 */
import { randomUUID } from 'node:crypto';
import { basename } from 'node:path';
import { attempt } from '../../../base/data/shared/attempt';
import { errorMessage } from '../../../base/data/shared/objects';
import type { InvokeChannels } from '../../../shell/bridge/shared/channels';
import type { MainContext } from '../../../shell/start/main/context';
import { backupFileBeforeModify } from '../../tools/main/file-backups';
import { fileWriteLock } from '../../tools/main/file-write-lock';
import { fileHistoryOf } from './file-history';

const MAX_SHOWN = 5; // files

type Rewound = Awaited<ReturnType<InvokeChannels['agent-rewind-files']>>;
type Kept = Awaited<ReturnType<InvokeChannels['agent-kept-files']>>;

/** Those of the tasks whose files can still be given back, and what the user has to know before. */
export async function keptTasks(context: MainContext, messageIds: readonly string[]): Promise<Kept> {
  // A null from pathsSince drops the id. What is lost is then told since the first id that is
  // left, so the order of messageIds decides how far back it reaches.
  const history = fileHistoryOf(context);
  const kept = messageIds.filter((id) => history.pathsSince(id) !== null);
  const [first] = kept;
  if (!first) return { kept, lost: '', others: [] };
  const { notUndone: lost = '' } = notUndone(history.notUndoneSince(first).lost, []);
  return { kept, lost, others: await history.othersSince(first) };
}

/**
 * Gives the files back that a task and the later ones of its conversation have changed, wherever they worked. What others
 * have written since stays, unless the user has agreed that it is `replaced`.
 */
export async function rewindFiles(
  context: MainContext,
  messageId: string,
  replaced: readonly string[] = [],
): Promise<Rewound> {
  const refuse = (error: string): Rewound => ({ success: false, error, filesChanged: [] });
  try {
    const history = fileHistoryOf(context);
    if (Object.keys(history.data.workspaces).length === 0) return refuse('没有可用的文件快照历史或工作区信息');
    const paths = history.pathsSince(messageId);
    if (!paths) return refuse('快照未找到');
    // No await stands between this check and the request for the locks, so no task can start in
    // between.
    if (context.life.tasks.any) return refuse('Agent 正在运行中，请等待完成');
    return await rewindLocked(context, messageId, paths, replaced);
  } catch (error) {
    context.log.error('[agent-rewind-files] 文件回退失败:', error);
    return refuse(errorMessage(error));
  }
}

async function rewindLocked(
  context: MainContext,
  messageId: string,
  paths: readonly string[],
  replaced: readonly string[],
): Promise<Rewound> {
  const holder = randomUUID();
  await fileWriteLock.acquire(paths, holder);
  try {
    const history = fileHistoryOf(context);
    // Asked before the rewind runs, so it describes the state that the rewind starts from.
    const { lost, left } = history.notUndoneSince(messageId);
    const farewell = {
      backUp: (path: string) => hasBackup(context, path),
      trash: (path: string) => context.host.system.trash(path),
    };
    const { changed, failures, stayed } = await history.rewind(messageId, farewell, replaced);
    // With 7 failures the message counts all 7 but spells out the first 5, followed by ……
    const shown = failures.slice(0, MAX_SHOWN).join('；') + (failures.length > MAX_SHOWN ? '……' : '');
    const error = failures.length > 0 ? `有 ${failures.length} 个文件没能恢复：${shown}` : undefined;
    // One failed file makes `success` false, yet `filesChanged` still lists those that were given
    // back.
    return {
      success: !error,
      ...(error && { error }),
      filesChanged: changed,
      ...notUndone(lost, left),
      ...(stayed.length > 0 && { stayed: `${named(stayed)} 后来又改过，保持现在的内容` }),
    };
  } finally {
    // Runs after a throw as well, since locks left behind would block later writers. The holder is
    // a fresh id for each call.
    fileWriteLock.releaseAll(holder);
  }
}

/**
 * Empty paths are dropped before counting, because they stand for changes without a known path.
 * Seven real paths give five names and "等 7 个文件".
 */
function named(paths: readonly string[]): string {
  const names = paths.filter(Boolean).map((path) => basename(path));
  return names.slice(0, MAX_SHOWN).join('、') + (names.length > MAX_SHOWN ? ` 等 ${names.length} 个文件` : '');
}

/** What programs have done besides, in words for the user. */
function notUndone(lost: readonly string[], left: readonly string[]): { notUndone?: string } {
  // An empty string in `lost` adds the second sentence, while `some(Boolean)` keeps the first from
  // naming nothing: ['/w/a.txt', ''] gives both, [''] only the second.
  const parts = [
    lost.some(Boolean) && `命令还改过 ${named(lost)}，当时没有副本，恢复不了`,
    lost.includes('') && '命令可能还改了别的文件，没有记录',
    left.length > 0 && `命令新建的 ${named(left)} 还留着`,
  ].filter(Boolean);
  return parts.length > 0 ? { notUndone: parts.join('；') } : {};
}

/**
 * A file that the backup reports as unchanged counts as backed up too; a missing outcome counts as
 * no backup.
 */
function hasBackup({ userData, now }: MainContext, path: string): boolean {
  const outcome = attempt('[Agent] 备份文件', () =>
    backupFileBeforeModify(path, { userDataPath: userData, now: now() }),
  );
  return outcome?.backedUp === true || outcome?.reason === 'unchanged';
}

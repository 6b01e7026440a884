import { randomUUID } from 'node:crypto';
import { stat } from 'node:fs/promises';
import { basename } from 'node:path';
import { attempt } from '../../../base/data/shared/attempt';
import { errorMessage } from '../../../base/data/shared/objects';
import type { InvokeChannels } from '../../../shell/bridge/shared/channels';
import type { MainContext } from '../../../shell/start/main/context';
import { backupFileBeforeModify } from '../../tools/main/file-backups';
import { fileWriteLock } from '../../tools/main/file-write-lock';
import { fileHistoryOf } from './file-history';

const MAX_SHOWN = 5; // files
/** The page notes a reply a little later or earlier than the disk the last file. */
const TOLERANCE_MS = 1000;

/** When files were given back last: that they have changed since their task is nobody's work then. */
const givenBack = new Map<string, number>();

type Rewound = Awaited<ReturnType<InvokeChannels['agent-rewind-files']>>;

/** Those of the tasks whose files can still be given back, and what will be missing. */
export function keptTasks(context: MainContext, messageIds: readonly string[]): { kept: string[]; lost: string } {
  const history = fileHistoryOf(context);
  const kept = messageIds.filter((id) => history.pathsSince(id) !== null);
  const { notUndone: lost = '' } = kept[0] ? notUndone(history.othersSince(kept[0]).lost, []) : {};
  return { kept, lost };
}

/** Gives the files back that a task and the later ones of its conversation have changed, wherever they worked. */
export async function rewindFiles(
  context: MainContext,
  messageId: string,
  answeredAt = Number.POSITIVE_INFINITY,
): Promise<Rewound> {
  const refuse = (error: string): Rewound => ({ success: false, error, filesChanged: [] });
  try {
    const history = fileHistoryOf(context);
    if (Object.keys(history.data.workspaces).length === 0) return refuse('没有可用的文件快照历史或工作区信息');
    const paths = history.pathsSince(messageId);
    if (!paths) return refuse('快照未找到');
    if (context.life.tasks.any) return refuse('Agent 正在运行中，请等待完成');
    return await rewindLocked(context, messageId, paths, answeredAt);
  } catch (error) {
    context.log.error('[agent-rewind-files] 文件回退失败:', error);
    return refuse(errorMessage(error));
  }
}

async function rewindLocked(
  context: MainContext,
  messageId: string,
  paths: readonly string[],
  answeredAt: number,
): Promise<Rewound> {
  const holder = randomUUID();
  await fileWriteLock.acquire(paths, holder);
  try {
    const history = fileHistoryOf(context);
    const { lost, left, unsure } = history.othersSince(messageId);
    const newer = await changedSince(answeredAt, paths);
    const { changed, failures } = await history.rewind(messageId, {
      backUp: (path) => hasBackup(context, path),
      trash: (path) => context.host.system.trash(path),
    });
    for (const path of changed) givenBack.set(path, await changedAt(path));
    const shown = failures.slice(0, MAX_SHOWN).join('；') + (failures.length > MAX_SHOWN ? '……' : '');
    const error = failures.length > 0 ? `有 ${failures.length} 个文件没能恢复：${shown}` : undefined;
    return {
      success: !error,
      ...(error && { error }),
      filesChanged: changed,
      ...notUndone(lost, left),
      ...replaced(
        changed.filter((path) => newer.has(path)),
        changed.filter((path) => !newer.has(path) && unsure.includes(path)),
      ),
    };
  } finally {
    fileWriteLock.releaseAll(holder);
  }
}

/** 0 for what is no file. */
async function changedAt(path: string): Promise<number> {
  const stats = await stat(path).catch(() => null);
  return stats?.isFile() ? stats.mtimeMs : 0;
}

async function changedSince(time: number, paths: readonly string[]): Promise<ReadonlySet<string>> {
  const changed = new Set<string>();
  for (const path of paths) {
    const at = await changedAt(path);
    if (at > time + TOLERANCE_MS && at !== givenBack.get(path)) changed.add(path);
  }
  return changed;
}

function named(paths: readonly string[]): string {
  const names = paths.filter(Boolean).map((path) => basename(path));
  return names.slice(0, MAX_SHOWN).join('、') + (names.length > MAX_SHOWN ? ` 等 ${names.length} 个文件` : '');
}

const COPY = '那一版留在「设置 → 文件备份」或系统回收站里';

/** What the user has written since the task, or maybe while its programs ran, is a copy now. */
function replaced(newer: readonly string[], unsure: readonly string[]): { replaced?: string } {
  const parts = [
    newer.length > 0 && `${named(newer)} 后来还改过，改过的${COPY}`,
    unsure.length > 0 && `${named(unsure)} 是命令运行时变的，也可能是你自己改的，恢复前的${COPY}`,
  ].filter(Boolean);
  return parts.length > 0 ? { replaced: parts.join('；') } : {};
}

/** What programs have done besides, in words for the user. */
function notUndone(lost: readonly string[], left: readonly string[]): { notUndone?: string } {
  const parts = [
    lost.some(Boolean) && `命令还改过 ${named(lost)}，当时没有副本，恢复不了`,
    lost.includes('') && '命令可能还改了别的文件，没有记录',
    left.length > 0 && `命令新建的 ${named(left)} 还留着`,
  ].filter(Boolean);
  return parts.length > 0 ? { notUndone: parts.join('；') } : {};
}

function hasBackup({ userData, now }: MainContext, path: string): boolean {
  const outcome = attempt('[Agent] 备份文件', () =>
    backupFileBeforeModify(path, { userDataPath: userData, now: now() }),
  );
  return outcome?.backedUp === true || outcome?.reason === 'unchanged';
}

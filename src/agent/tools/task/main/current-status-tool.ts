/*
 * Tells the time, what lies at the top of the workspace and how many sub-agents are at work, as
 * one line and as data. readWorkspace turns a failed read into a value instead of throwing, and
 * statusOf words the result from that value, the counts and a given time. A folder that can't be
 * read therefore still gives a successful answer.
 */
import type { Dirent } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { localStamp, weekdayOf } from '../../../../base/data/shared/dates';
import { errorMessage } from '../../../../base/data/shared/objects';
import type { SubAgentPool } from '../../main/sub-agent-pool';
import { type ToolResult, toolClass } from '../../main/tool';

const MAX_PER_TYPE = 50;

const DESCRIPTION = `返回现在的时间、工作区路径、其中的文件夹和文件，以及正在运行的子代理数量。
【何时用】用户问现在几点、今天星期几、工作区里有什么、后台还有没有事在做时，用它查，不要猜。只读。`;

/** Tells about the present. */
export const CurrentStatusTool = toolClass({
  name: 'current_status',
  description: DESCRIPTION,
  inputSchema: { type: 'object', properties: {} },
  implementation: async (_args, { workDir, subAgentPool }) => {
    // The time is taken after the folder has been read, so a slow disk doesn't make it stale.
    return statusOf(await readWorkspace(workDir), subAgentPool ? countsOf(subAgentPool) : null, new Date());
  },
});

function countsOf(pool: SubAgentPool) {
  const { running, completed, total } = pool.getStatus();
  return { running, completed, total };
}

/**
 * A null path means that no workspace is set. With a path, null entries mean either that it is
 * missing (exists is false) or that it can't be read, and only then does error say why.
 */
interface Workspace {
  path: string | null;
  exists: boolean;
  entries: Dirent[] | null;
  error: string | null;
}

async function readWorkspace(path: string | undefined): Promise<Workspace> {
  if (!path) return { path: null, exists: false, entries: null, error: null };
  try {
    return { path, exists: true, entries: await readdir(path, { withFileTypes: true }), error: null };
  } catch (error) {
    // Only ENOENT counts as missing. Other failures, such as ENOTDIR, mean that something is
    // there.
    const exists = (error as NodeJS.ErrnoException).code !== 'ENOENT';
    return { path, exists, entries: null, error: exists ? errorMessage(error) : null };
  }
}

function statusOf(
  { path, exists, entries, error }: Workspace,
  subAgents: ReturnType<typeof countsOf> | null,
  now: Date,
): ToolResult {
  const currentTime = `${localStamp(now)} (${weekdayOf(now)})`;
  // An empty folder gives an empty array, which is truthy, so it is still reported with counts of
  // 0.
  const files = entries && summarizeEntries(entries);
  const parts = [
    `当前时间 ${currentTime}`,
    !path && '未设置工作区',
    path && !exists && `工作区 ${path} 不存在`,
    files && `工作区共 ${files.totalDirs} 个目录、${files.totalFiles} 个文件`,
    files?.truncated && '（列表过长已截断）',
    subAgents && `子代理：运行中 ${subAgents.running}，已完成 ${subAgents.completed}`,
  ];
  return {
    success: true,
    data: { currentTime, workspace: { path, exists }, files, filesError: error, subAgents },
    message: parts.filter(Boolean).join('；'),
  };
}

function summarizeEntries(entries: readonly Dirent[]) {
  // Whatever isn't a folder counts as a file, including a link that leads to a folder.
  const names = (areFolders: boolean): string[] =>
    entries
      .filter((entry) => entry.isDirectory() === areFolders)
      .map(({ name }) => name)
      .sort((a, b) => a.localeCompare(b, 'zh'));
  const [dirs, files] = [names(true), names(false)];
  // The limit holds for each kind by itself and the totals are taken before the cut: 51 files give
  // 50 names, totalFiles 51 and truncated true.
  return {
    dirs: dirs.slice(0, MAX_PER_TYPE),
    files: files.slice(0, MAX_PER_TYPE),
    totalDirs: dirs.length,
    totalFiles: files.length,
    truncated: dirs.length > MAX_PER_TYPE || files.length > MAX_PER_TYPE,
  };
}

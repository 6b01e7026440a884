/*
 * Opens a repository and puts branch, upstream and file lists together in one record.
 * `Repository.open` comes first, since every later command runs through it. Branch and upstream go
 * through `ask`, where a failing command is just null, while the listing goes through `read`,
 * which throws: a status without its files would be no answer.
 */
import type { JsonRecord } from '../../../../../base/data/shared/objects';
import type { ToolContext } from '../../../main/context';
import { toolClass } from '../../../main/tool';
import { NoRepository, Repository } from './git';
import { parseStatus } from './parse-status';

export const GitStatusTool = toolClass({
  name: 'git_status',
  brief: '看 Git 仓库的状态：分支，暂存和没暂存的文件。',
  description:
    'Get Git repository status: current branch, staged files, unstaged files, etc. Returns structured data, easier to parse than running git status via bash.',
  inputSchema: {
    type: 'object',
    properties: {
      path: { type: 'string', description: 'Repository path (defaults to workspace root)' },
      include_untracked: { type: 'boolean', description: 'Include untracked files (default true)' },
    },
  },
  implementation: async (args, context) => {
    const path = String(args.path || '.');
    try {
      return await statusOf(path, args, context);
    } catch (error) {
      // A folder without a repository is a proper answer, told in a record; other failures are
      // thrown on to the caller.
      if (!(error instanceof NoRepository)) throw error;
      const { message } = error;
      return { success: false, error: message, is_git_repo: false, path, message };
    }
  },
});

async function statusOf(path: string, args: JsonRecord, context: ToolContext): Promise<JsonRecord> {
  const repository = await Repository.open(context, path);
  // Given on the command line, this wins over the user's `status.showUntrackedFiles`. With
  // `normal`, a folder that is wholly new is one entry, such as `sub/`.
  const untracked = args.include_untracked === false ? 'no' : 'normal';
  const branch = await branchOf(repository);
  const remote = await remoteOf(repository);
  const listing = ['--porcelain=v2', `--untracked-files=${untracked}`, '--ignore-submodules=dirty'];
  const files = parseStatus(await repository.read('status', ...listing));
  const summary = {
    staged_count: files.staged.length,
    unstaged_count: files.unstaged.length,
    untracked_count: files.untracked.length,
    conflicted_count: files.conflicted.length,
  };
  const is_clean = Object.values(summary).every((count) => count === 0);
  const { staged_count, unstaged_count, untracked_count } = summary;
  const changes = `有 ${staged_count} 个已暂存、${unstaged_count} 个未暂存、${untracked_count} 个未跟踪文件`;
  const message = is_clean ? '工作区干净' : changes;
  return { success: true, is_git_repo: true, path, branch, remote, is_clean, ...files, summary, message };
}

/**
 * Git prints an empty line for a detached HEAD, so only then is the commit asked for. A failed
 * command gives null, which is not empty, and ends as `(unknown)`.
 */
async function branchOf(repository: Repository): Promise<string> {
  const branch = await repository.ask('branch', '--show-current');
  const commit = branch === '' && (await repository.ask('rev-parse', '--short', 'HEAD'));
  return branch || (commit ? `(detached at ${commit})` : '(unknown)');
}

async function remoteOf(repository: Repository): Promise<JsonRecord | null> {
  const upstream = await repository.ask('rev-parse', '--abbrev-ref', '--symbolic-full-name', '@{u}');
  if (!upstream) return null;
  const ahead = await repository.ask('rev-list', '--count', '@{u}..HEAD');
  const behind = await repository.ask('rev-list', '--count', 'HEAD..@{u}');
  // Both counts are still texts here, so "0" passes the check, and a branch level with its
  // upstream gives 0 and 0, not null.
  return ahead && behind ? { upstream, ahead: Number(ahead), behind: Number(behind) } : null;
}

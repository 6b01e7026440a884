import type { JsonRecord } from '../../../../../base/data/shared/objects';
import type { ToolContext } from '../../../main/context';
import { toolClass } from '../../../main/tool';
import { NoRepository, Repository } from './git';
import { parseStatus } from './parse-status';

export const GitStatusTool = toolClass({
  name: 'git_status',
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
      if (!(error instanceof NoRepository)) throw error;
      const { message } = error;
      return { success: false, error: message, is_git_repo: false, path, message };
    }
  },
});

async function statusOf(path: string, args: JsonRecord, context: ToolContext): Promise<JsonRecord> {
  const repository = await Repository.open(context, path);
  const untracked = args.include_untracked === false ? 'no' : 'normal';
  const branch = await branchOf(repository);
  const remote = await remoteOf(repository);
  const listing = ['--porcelain=v2', `--untracked-files=${untracked}`, '--ignore-submodules=dirty'];
  const files = parseStatus(await repository.read('status', ...listing));
  const [staged, unstaged, fresh, conflicted] = [files.staged, files.unstaged, files.untracked, files.conflicted].map(
    ({ length }) => length,
  );
  const isClean = staged === 0 && unstaged === 0 && fresh === 0 && conflicted === 0;
  return {
    success: true,
    is_git_repo: true,
    path,
    branch,
    remote,
    is_clean: isClean,
    ...files,
    summary: {
      staged_count: staged,
      unstaged_count: unstaged,
      untracked_count: fresh,
      conflicted_count: conflicted,
    },
    message: isClean ? '工作区干净' : `有 ${staged} 个已暂存、${unstaged} 个未暂存、${fresh} 个未跟踪文件`,
  };
}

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
  return ahead && behind ? { upstream, ahead: Number(ahead), behind: Number(behind) } : null;
}

/*
 * Runs git diff in a repository and returns the changes as data. diffOf() checks the target, tries
 * what a file name may mean, and explains an empty result instead of just reporting it. A diff
 * with content is parsed, loses the patches of protected files, and only then is cut to the line
 * limit and summed up. With stat_only, git's statistics are returned as text.
 */
import { existsSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { errorMessage, type JsonRecord } from '../../../../../base/data/shared/objects';
import { meantPath } from '../../../../../base/files/main/paths';
import { holdsLogin } from '../../../../security/main/login-files';
import { guardFromContext } from '../../../../security/main/path-guard';
import { getRulesSnapshot } from '../../../../security/main/security';
import { secretIn } from '../../../../security/shared/secret-files';
import { denialCheck } from '../../../files/main/walk';
import type { ToolContext } from '../../../main/context';
import { toolClass } from '../../../main/tool';
import { NoRepository, Repository } from './git';
import { type FileDiff, parseDiff } from './parse-diff';

/** Nothing that begins like an option. */
const TARGET = /^[A-Za-z0-9\P{ASCII}][\w./~^@{}:[\]\P{ASCII}-]*$/u;
/**
 * Names for the message about no changes; other targets appear there as they were given.
 */
const LABELS = new Map([
  ['staged', '已暂存'],
  ['HEAD', '工作区'],
]);

export const GitDiffTool = toolClass({
  name: 'git_diff',
  brief: '看 Git 里改了什么。target 写 staged、HEAD、提交号或分支名。',
  description:
    'Get Git diff info (staged/unstaged/between commits). Returns structured change list (file names, addition/deletion counts, change types), easier to parse than bash git diff.',
  inputSchema: {
    type: 'object',
    properties: {
      path: { type: 'string', description: 'Repository path (defaults to workspace root)' },
      target: {
        type: 'string',
        description: 'Diff target: "staged" (staged changes), "HEAD" (unstaged vs HEAD), or a commit hash',
      },
      file_path: { type: 'string', description: 'Show diff for a specific file only' },
      stat_only: {
        type: 'boolean',
        description: 'Return only change statistics (no diff content). Default false.',
      },
      max_lines: {
        type: 'number',
        description: 'Max diff lines per file (default 100, prevents excessive output)',
      },
    },
  },
  targets({ path, file_path: file }, { workDir }) {
    // The file's name is taken relative to the repository path, not to the work folder; without
    // one, the whole folder counts as read.
    const folder = meantPath(workDir, String(path || ''));
    return [{ path: file ? meantPath(folder, String(file)) : folder, operation: 'read' }];
  },
  implementation: async (args, context) => {
    const path = String(args.path || '.');
    try {
      return await diffOf(await Repository.open(context, path), args, context);
    } catch (error) {
      // A folder without a repository is an ordinary answer for the model; other errors go on to
      // the caller.
      if (error instanceof NoRepository) return { success: false, error: error.message, path };
      throw error;
    }
  },
});

async function diffOf(repository: Repository, args: JsonRecord, context: ToolContext): Promise<JsonRecord> {
  const target = String(args.target || 'HEAD');
  // The target becomes an argument of git, so "--output=x" is refused here for its first
  // character, while "main..dev" or "HEAD~2" pass.
  if (!TARGET.test(target)) return { success: false, error: `非法比较目标: ${target}` };
  if (await repository.namesObject(target))
    return { success: false, error: `比较目标只能是提交、分支或标签: ${target}` };
  const isPlain = target === 'HEAD';
  // "HEAD" adds no argument, and a plain git diff compares the working tree with the index. Staged
  // changes don't show there, which is why an empty result looks for them below.
  const selection = isPlain ? [] : [target === 'staged' ? '--cached' : target];
  const shown = [...selection, ...(args.stat_only ? ['--stat'] : [])];
  const file = String(args.file_path || '');
  // With one side chosen, a file in conflict has a diff like any other.
  const fixed = [
    '--no-ext-diff',
    '--no-textconv',
    '--no-color',
    '--ignore-submodules=dirty',
    ...(isPlain ? ['--ours'] : []),
  ];
  let output = '';
  try {
    // Tries the meanings of the name in turn and stops at the first that yields a diff. Without a
    // file there is a single run with no path.
    for (const chosen of file ? placesOf(file) : [[]]) {
      // After "--" git takes what follows as paths, even if a name begins with a dash.
      output = await repository.read('diff', ...fixed, ...shown, '--', ...chosen);
      if (output.trim()) break;
    }
  } catch (error) {
    // The command for the error message leaves out the fixed options.
    const command = ['git diff', ...shown, ...(file ? ['--', file] : [])].join(' ');
    return { success: false, error: `git diff 失败: ${errorMessage(error)}`, command };
  }
  if (!output.trim()) {
    const none = { has_changes: false, target };
    // An empty diff has three meanings: the file is tracked and unchanged, it exists but git
    // doesn't know it, or there is no such file. Only the last is a failure.
    if (!file || (await isTracked(repository, file))) {
      // Both hints apply to the plain diff alone: it shows neither staged changes nor untracked
      // files, so "no changes" on its own would mislead.
      const isStaged = isPlain && (await repository.ask('diff', '--cached', '--name-only'));
      const isNew = isPlain && !file && (await repository.ask('ls-files', '--others', '--exclude-standard'));
      const more = [
        isStaged && '。已暂存的变更要用 target="staged" 看',
        isNew && '。还有没加入 git 的新文件，用 git_status 看',
      ];
      return {
        success: true,
        ...none,
        message: `没有变更 (${LABELS.get(target) ?? target})${more.filter(Boolean).join('')}`,
      };
    }
    const top = await topOf(repository);
    // Looks in both places that the name may refer to, the folder and the repository's root.
    if ([repository.folder, top].some((folder) => existsSync(resolve(folder, file))))
      return { success: true, ...none, message: `${file} 是新的，还没有加入 git，所以没有可以比较的` };
    return { success: false, ...none, error: `仓库里没有 ${file}` };
  }
  if (args.stat_only) {
    // The statistics hold names and counts but no file content. Their last line is git's total and
    // serves as the message.
    const stat = output.trim();
    return { success: true, has_changes: true, stat, target, message: stat.split('\n').at(-1)!.trim() };
  }
  const top = await topOf(repository);
  // Must come before the cut in summaryOf(), so that the search for logins sees whole patches.
  const files = withoutSecrets(parseDiff(output), top, context);
  return { success: true, has_changes: true, target, ...summaryOf(files, Number(args.max_lines ?? 100)) };
}

/**
 * What a name may mean, the likeliest first: a file below the folder, or below the repository's root, as git_status names it.
 * Only what no file is called is a pattern.
 */
const placesOf = (file: string): string[][] => [[`:(literal)${file}`], [`:(top,literal)${file}`], [file]];

const topOf = async (repository: Repository): Promise<string> =>
  (await repository.ask('rev-parse', '--show-toplevel')) ?? repository.folder;

async function isTracked(repository: Repository, file: string): Promise<boolean> {
  // One match is enough, under the same meanings that the diff tried.
  for (const [place] of placesOf(file)) if (await repository.ask('ls-files', '--cached', '--', place!)) return true;
  return false;
}

/** A diff of a folder also tells of files that the agent may not read: what stands in them stays out. */
function withoutSecrets(files: readonly FileDiff[], top: string, context: ToolContext): FileDiff[] {
  const guard = guardFromContext(context);
  const isDenied = denialCheck({ guard: context, rules: getRulesSnapshot()?.getData() ?? null });
  const isSecret = (name: string): boolean => {
    // The diff names files from the repository's root, which may lie above the folder that was
    // asked about.
    const path = join(top, name);
    return !guard.check(path, 'read').allowed || isDenied(path);
  };
  // What stands in a file now says nothing of what stood in it then.
  const showsLogin = ({ old_path, new_path, patch }: FileDiff): boolean =>
    [old_path, new_path].some((name) => secretIn(name) !== null) &&
    holdsLogin(patch.map(({ content }) => content).join('\n'));
  // Either name is enough, so renaming a protected file doesn't reveal it. Only the patch is
  // emptied: the file stays in the list and its counts still go into the sums.
  return files.map((file) =>
    isSecret(file.old_path) || isSecret(file.new_path) || showsLogin(file)
      ? { ...file, patch: [], note: '内容受保护，没有显示' }
      : file,
  );
}

function summaryOf(files: readonly FileDiff[], maxLines: number): JsonRecord {
  // Adds up the counts of each file, not the lines of its patch, so cut or hidden patches don't
  // change the totals.
  const sum = (name: 'additions' | 'deletions'): number => files.reduce((total, file) => total + file[name], 0);
  const [additions, deletions] = [sum('additions'), sum('deletions')];
  return {
    files: files.map((file) => cutPatch(file, maxLines)),
    summary: { files_changed: files.length, additions, deletions, net: additions - deletions },
    message: `${files.length} 个文件变更: +${additions} -${deletions}`,
  };
}

function cutPatch(file: FileDiff, maxLines: number): FileDiff {
  const { length } = file.patch;
  // With a limit of 100, a patch of 100 lines stays whole; one of 250 keeps its first 100 and
  // reports 250 as original_lines.
  if (length <= maxLines) return file;
  return { ...file, patch: file.patch.slice(0, maxLines), truncated: true, original_lines: length };
}

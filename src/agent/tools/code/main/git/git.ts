import { stat } from 'node:fs/promises';
import { type RunResult, runProgram } from '../../../../../base/process/main/run-program';
import { readingGitEnvironment } from '../../../../security/main/reading/environment';
import { NO_PROGRAMS, type Setting } from '../../../../security/main/reading/git-environment';
import type { ToolContext } from '../../../main/context';
import { guardedPath } from '../../../main/guarded-path';

const LIMIT_MS = 30_000;

/** What the user's own settings would change in the output, and programs that a repository may name. */
const SETTINGS: readonly Setting[] = [
  ...NO_PROGRAMS,
  ['color.ui', 'false'],
  ['core.quotePath', 'false'],
  ['diff.noprefix', 'false'],
  ['diff.mnemonicPrefix', 'false'],
  ['diff.srcPrefix', 'a/'],
  ['diff.dstPrefix', 'b/'],
  ['diff.relative', 'false'],
  ['diff.submodule', 'short'],
  ['status.relativePaths', 'false'],
];

/** A repository as the read-only tools see it: nothing that it brings along is run. */
export class Repository {
  private constructor(
    readonly folder: string,
    private readonly signal: AbortSignal,
    private readonly env: NodeJS.ProcessEnv,
  ) {}

  /** Throws git's own reason; `NoRepository` only where there really is none. */
  static async open(context: ToolContext, path = ''): Promise<Repository> {
    const folder = guardedPath(context, path, 'read');
    if (!(await stat(folder).catch(() => null))?.isDirectory()) throw new Error(`没有这个文件夹: ${path || folder}`);
    const plain = new Repository(folder, context.abortSignal, readingGitEnvironment(context.workDir, SETTINGS));
    const { code, err } = await plain.run(['rev-parse', '--git-dir']);
    if (code !== 0) throw /not a git repository/i.test(err) ? new NoRepository() : new Error(reasonOf(err));
    const settings = [...SETTINGS, ...(await plain.filtersOff())];
    return new Repository(folder, context.abortSignal, readingGitEnvironment(context.workDir, settings));
  }

  /** What a command prints, or null when it fails. */
  async ask(...args: string[]): Promise<string | null> {
    const { code, out } = await this.run(args);
    return code === 0 ? out.trim() : null;
  }

  /** Whether a version, or an end of a range, is no commit but a file or folder, which would be shown without its name. */
  async namesObject(target: string): Promise<boolean> {
    for (const end of target.split(/\.{2,3}/).filter(Boolean)) {
      const isCommit = (await this.ask('rev-parse', '--verify', '--quiet', `${end}^{commit}`)) !== null;
      if (!isCommit && (await this.ask('rev-parse', '--verify', '--quiet', end)) !== null) return true;
    }
    return false;
  }

  /** Throws git's reason. Code 1 without one only says that something differs, or that nothing was found. */
  async read(...args: string[]): Promise<string> {
    const { code, out, err, timedOut, cut } = await this.run(args);
    if (timedOut) throw new Error(`git ${args[0]} 超过 ${LIMIT_MS / 1000} 秒还没有完成`);
    if (cut) throw new Error('输出超过 10 MiB，请指定文件或只看统计');
    if (code !== 0 && (code !== 1 || err.trim())) throw new Error(reasonOf(err));
    return out;
  }

  private async run(args: string[]): Promise<RunResult> {
    const { folder: cwd, env, signal } = this;
    try {
      return await runProgram('git', args, { cwd, env, signal, timeoutMs: LIMIT_MS });
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
      throw new Error('没有找到 git，这台电脑上可能还没有安装');
    }
  }

  /** Filters are programs, too: those of the repository's own configuration are left out, the user's stay. */
  private async filtersOff(): Promise<[string, string][]> {
    const listed = await this.ask('config', '--show-scope', '--name-only', '--get-regexp', '^filter\\.');
    const own = (listed ?? '')
      .split('\n')
      .flatMap((line) => /^(?:local|worktree)\t(filter\..*)\.[^.]*$/.exec(line)?.[1] ?? []);
    return [...new Set(own)].flatMap((filter): [string, string][] => [
      [`${filter}.clean`, ''],
      [`${filter}.process`, ''],
      [`${filter}.required`, 'false'],
    ]);
  }
}

export class NoRepository extends Error {
  constructor() {
    super('不是 Git 仓库');
  }
}

/** Behind it, git quotes what it can't make sense of among its own files. One that came in an archive may be a link to any. */
const reasonOf = (err: string): string => err.trim().replace(/^(\w+: [^:\n]*):.*/gm, '$1') || 'git 没有说明原因';

/*
 * Makes temporary folders in which a test can call agent tools directly, with a small context in
 * place of a real run. repository() builds on workspace() and adds a first commit, so tools can be
 * tried against a git history.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, realpathSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import type { ToolContext } from '../src/agent/tools/main/context';
import type { Tool, ToolResult } from '../src/agent/tools/main/tool';
import type { JsonRecord } from '../src/base/data/shared/objects';
import { NoTrashError } from '../src/shell/host/main/trash';

/** A workspace with some files, in which tools can be called without a run. */
export function workspace(files: Record<string, string | Uint8Array> = {}) {
  // The temporary folder may itself be a symbolic link, as on macOS; resolving it keeps these
  // paths equal to those a tool has resolved.
  const root = realpathSync(mkdtempSync(join(tmpdir(), 'lorwen-tool-')));
  const workDir = join(root, 'work');
  const appDataDir = join(root, 'user-data');
  for (const folder of [workDir, appDataDir]) mkdirSync(folder);
  const add = (name: string, content: string | Uint8Array): void => {
    mkdirSync(dirname(join(workDir, name)), { recursive: true });
    writeFileSync(join(workDir, name), content);
  };
  for (const [name, content] of Object.entries(files)) add(name, content);
  // Holds only these fields, and the cast hides the rest: a tool that reads another one gets
  // undefined.
  const context = {
    workDir,
    appDataDir,
    sessionId: 'talk',
    abortSignal: new AbortController().signal,
    // Every attempt fails as if there were no trash, so tools take their path for that case.
    trash: () => Promise.reject(new NoTrashError()),
  } as unknown as ToolContext;
  return {
    root,
    workDir,
    appDataDir,
    context,
    add,
    path: (name: string) => join(workDir, name),
    call: (tool: Tool, args: JsonRecord): Promise<ToolResult> => tool.call(args, context),
    /** The data of a success. */
    async data<T = JsonRecord>(tool: Tool, args: JsonRecord): Promise<T> {
      const result = await tool.call(args, context);
      // Turns a failed result into an exception; use call() to look at the failure itself.
      if (!result.success) throw new Error(result.error ?? '');
      return result.data as T;
    },
  };
}

/** The same with its files committed to `git`. */
export function repository(files: Record<string, string> = { 'a.txt': '1\n2\n3\n' }) {
  const place = workspace(files);
  // The identity is passed with each command, so commits work on a machine without git settings. A
  // command that fails throws.
  const git = (...args: string[]) =>
    execFileSync('git', ['-c', 'user.name=t', '-c', 'user.email=t@t', ...args], { cwd: place.workDir, stdio: 'pipe' });
  git('init', '-q', '-b', 'main');
  git('add', '.');
  // Needs at least one file: with nothing staged, git refuses the commit and this throws.
  git('commit', '-qm', 'first');
  return { ...place, git };
}

/*
 * Runs the status and diff tools through helpers that set up folders and repositories, and
 * compares the records that come back. Tests change files and git settings step by step, so the
 * order of lines within a test matters: each expectation rests on the state left by those before
 * it. `parseDiff` is also called directly, for header forms that are easier to write down than to
 * bring about.
 */
import { existsSync, mkdirSync, readFileSync, renameSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { repository, workspace } from '../../../../../../testing/tool-run';
import { GitDiffTool } from './git-diff-tool';
import { GitStatusTool } from './git-status-tool';
import { type FileDiff, parseDiff } from './parse-diff';

const status = new GitStatusTool();
const diff = new GitDiffTool();

/**
 * Each line holds its own number, so no two are alike and the counts of a diff are certain:
 * `lines(3)` is "0\n1\n2\n".
 */
const lines = (count: number) => Array.from({ length: count }, (_, i) => `${i}\n`).join('');

// One test replaces `PATH`; left so, git would not be found in the tests after it.
afterEach(() => vi.unstubAllEnvs());

test('the state of a repository, with names in any language', async () => {
  const { git, add, call, path } = repository({ 'a b.txt': '1', '旧 名.txt': lines(9), 'c.txt': '1' });
  expect(await call(status, {})).toMatchObject({ branch: 'main', remote: null, is_clean: true, message: '工作区干净' });
  // Nine unchanged lines let git pair the old name with the new one; once staged, the two are told
  // as one rename.
  renameSync(path('旧 名.txt'), path('新 名.txt'));
  add('a b.txt', '2');
  git('add', '.');
  // Written once more after `git add`, the file differs both between HEAD and index and between
  // index and folder, so it stands in both lists.
  add('a b.txt', '3');
  add('sub/中文.txt', 'x');
  // This setting would hide `sub/` if the tool did not pass its own `--untracked-files`.
  git('config', 'status.showUntrackedFiles', 'no');
  // Asked from within `sub`, the paths are still told from the root of the repository.
  expect(await call(status, { path: 'sub' })).toMatchObject({
    staged: [
      { path: 'a b.txt', status: 'modified' },
      { path: '新 名.txt', status: 'renamed' },
    ],
    unstaged: [{ path: 'a b.txt', status: 'modified' }],
    untracked: [{ path: 'sub/' }],
    summary: { staged_count: 2, unstaged_count: 1, untracked_count: 1, conflicted_count: 0 },
  });
  expect(await call(status, { include_untracked: false })).toMatchObject({ untracked: [], is_clean: false });
  expect((await call(diff, { target: 'staged', stat_only: true })).stat).toContain('新 名.txt');
  git('checkout', '-qf', '--detach');
  expect((await call(status, {})).branch).toMatch(/^\(detached at [0-9a-f]{7,}\)$/);
});

test('a merge conflict is told by both tools', async () => {
  const { git, add, call } = repository();
  git('checkout', '-qb', 'other');
  add('a.txt', '1\nother\n3\n');
  git('commit', '-qam', 'other');
  git('checkout', '-q', 'main');
  add('a.txt', '1\nmine\n3\n');
  git('commit', '-qam', 'mine');
  // A merge that stops at a conflict exits with an error, so the throw proves that there is a
  // conflict to tell of.
  expect(() => git('merge', 'other')).toThrow();
  expect(await call(status, {})).toMatchObject({ conflicted: [{ path: 'a.txt' }], is_clean: false });
  const { files } = (await call(diff, {})) as unknown as { files: { patch: { content: string }[] }[] };
  expect(files).toHaveLength(1);
  expect(files[0]!.patch.map(({ content }) => content)).toContain('<<<<<<< HEAD');
  // Against the index git prints only `* Unmerged path a.txt`, with no `diff --git` piece, so the
  // entry has an empty patch.
  expect(await call(diff, { target: 'staged' })).toMatchObject({
    files: [{ new_path: 'a.txt', patch: [], change_type: 'unmerged' }],
  });
});

test('a diff is counted whole and shown in part, whatever the user has set', async () => {
  const { git, add, call, path } = repository({ 'a.txt': lines(300), 'x b/y.txt': lines(20), 'gone.txt': '1\n' });
  expect(await call(diff, {})).toMatchObject({ has_changes: false, message: '没有变更 (工作区)' });
  // The parser cuts two characters, `a/` or `b/`, off each path and looks for signs at the start
  // of a line. Either of these settings would spoil that if the tool did not override it.
  git('config', 'diff.noprefix', 'true');
  git('config', 'color.ui', 'always');
  // Git prints the new line as `+++new file`, which looks like a header but must count as an
  // addition. The patch has 55 entries: 1 hunk line, 3 of context, 50 deletions and 1 addition.
  // With the one line of `gone.txt`, that makes -51 in all.
  add('a.txt', `${lines(250)}++new file\n`);
  rmSync(path('gone.txt'));
  expect(await call(diff, {})).toMatchObject({
    message: '2 个文件变更: +1 -51',
    files: [
      { new_path: 'a.txt', additions: 1, deletions: 50, change_type: 'modified', patch: { length: 55 } },
      { old_path: 'gone.txt', new_path: 'gone.txt', change_type: 'deleted' },
    ],
  });
  // Only the patch is cut to 10 entries; `deletions` stays at 50, as it is counted before the cut.
  expect(await call(diff, { max_lines: 10, file_path: 'a.txt' })).toMatchObject({
    files: [{ truncated: true, original_lines: 55, patch: { length: 10 }, deletions: 50 }],
  });
  renameSync(path('x b/y.txt'), path('my new file.txt'));
  git('add', '.');
  expect((await call(diff, {})).message).toBe('没有变更 (工作区)。已暂存的变更要用 target="staged" 看');
  // Both names are traps: the old one holds " b/", which splits the first header line wrongly, and
  // the new one holds "new file", which must not make it an added file.
  expect(await call(diff, { target: 'staged', file_path: '.' })).toMatchObject({
    files: [
      { new_path: 'a.txt' },
      { new_path: 'gone.txt' },
      { old_path: 'x b/y.txt', new_path: 'my new file.txt', change_type: 'renamed', is_new: false },
    ],
  });
  expect(await call(diff, { target: 'HEAD~0', stat_only: true })).toMatchObject({
    message: expect.stringContaining('3 files'),
  });
  git('branch', '修复/登录页（新）');
  expect(await call(diff, { target: '修复/登录页（新）', stat_only: true })).toMatchObject({ has_changes: true });
  // Git would read this as an option and write its output to a file, so it has to be refused
  // before git sees it.
  expect(await call(diff, { target: '--output=x' })).toMatchObject({ error: '非法比较目标: --output=x' });
  expect(await call(diff, { target: 'nowhere' })).toMatchObject({ command: 'git diff nowhere', success: false });
});

test('a file is found by the name that the state gives it, whatever signs that has', async () => {
  // To git `[id]` is a pattern for one letter, i or d, so the first path taken as a pattern would
  // find `web/app/i/page.tsx` instead.
  const { add, call } = repository({ 'web/app/[id]/page.tsx': '1\n', 'web/app/i/page.tsx': '1\n', 'a.txt': '1\n' });
  add('web/app/[id]/page.tsx', '2\n');
  add('web/app/i/page.tsx', '2\n');
  add('web/new.ts', '');
  // Gives the paths found, or the message where the answer has no files.
  const names = async (file_path: string) => {
    const { files, message } = (await call(diff, { path: 'web', file_path })) as never as {
      files?: FileDiff[];
      message: string;
    };
    return files?.map(({ new_path }) => new_path) ?? message;
  };
  // The same file may be named from the root, as the status tells it, or from the folder asked
  // about.
  for (const file of ['web/app/[id]/page.tsx', 'app/[id]/page.tsx'])
    expect(await names(file)).toEqual(['web/app/[id]/page.tsx']);
  expect(await names('app/*/page.tsx')).toHaveLength(2);
  expect(await names('a.txt')).toBe('没有变更 (工作区)');
  expect(await names('new.ts')).toBe('new.ts 是新的，还没有加入 git，所以没有可以比较的');
  expect((await call(diff, { file_path: 'none.ts' })).error).toBe('仓库里没有 none.ts');
});

test('a diff tells that a secret file has changed, and nothing of what it holds', async () => {
  const { git, add, call } = repository({
    'app/.env': 'KEY=old-secret\n',
    'app/a.txt': '1\n',
    '.npmrc': 'token=old-secret\n',
  });
  // Here the secret is in the removed line, so the old side has to be held back as well as the new
  // one.
  add('.npmrc', 'registry=x\n');
  expect(JSON.stringify(await call(diff, {}))).not.toContain('secret');
  git('commit', '-qam', 'second');
  add('app/.env', 'KEY=new-secret\n');
  add('app/a.txt', '2\n');
  // The ways round by which the content could come out: a pattern that matches the file, its blob
  // by path or by hash compared with a harmless file, and an older commit that still has the first
  // `.npmrc`.
  for (const args of [
    {},
    { path: 'app' },
    { file_path: 'app/.e*' },
    { target: 'HEAD:app/.env', file_path: 'app/a.txt' },
    { target: String(git('rev-parse', 'HEAD:app/.env')).trim(), file_path: 'app/a.txt' },
    { target: 'HEAD~1' },
  ])
    expect(JSON.stringify(await call(diff, args))).not.toContain('secret');
  // The secret file is still listed with its count; the other one keeps its patch of hunk line,
  // deletion and addition.
  expect(await call(diff, {})).toMatchObject({
    files: [{ new_path: 'app/.env', additions: 1 }, { patch: { length: 3 } }],
  });
});

test.each([
  ['a/x b/x b/x b/x\nnew file mode 100644', 'x b/x', 'x b/x'],
  ['"a/\\344\\270\\255.bin" "b/\\344\\270\\255.bin"\nBinary files differ', '中.bin', '中.bin'],
  ['a/x y b/x y\n--- a/x y\t\n+++ b/x y\t\n@@ -1 +1 @@', 'x y', 'x y'],
])('%j names its file', (piece, old_path, new_path) => {
  // In turn: a path with " b/" in it and no `---` line to settle it, a quoted path in octal bytes,
  // and a path with blanks that ends in a tab.
  expect(parseDiff(`diff --git ${piece}\n`)).toMatchObject([{ old_path, new_path }]);
});

test('only a folder without a repository is called one', async () => {
  const { call } = workspace({ 'a/b.txt': '' });
  expect(await call(status, { path: 'a' })).toMatchObject({ is_git_repo: false, error: '不是 Git 仓库', path: 'a' });
  expect(await call(diff, {})).toMatchObject({ success: false, error: '不是 Git 仓库', path: '.' });
  expect((await call(status, { path: 'none' })).error).toContain('没有这个文件夹');
  expect((await call(status, { path: '/etc/ssh' })).error).toContain('[PathGuard]');

  const known = repository();
  // A broken configuration also makes `rev-parse` fail, but must be told by git's reason and not
  // as a missing repository.
  known.add('.git/config', '[');
  expect((await known.call(status, {})).error).toContain('bad config');
  known.add('.git/config', '');
  // Among a stranger's files it may be a link to any other.
  known.add('.git/packed-refs', 'password: KEY\n');
  // The pattern ends right after the file name: the line that git quotes behind it, here with the
  // password, must be gone.
  expect((await known.call(status, {})).error).toMatch(/^fatal: unexpected line in .*packed-refs$/);
  vi.stubEnv('PATH', '/nowhere');
  expect((await known.call(diff, {})).error).toContain('没有找到 git');
});

test('a repository can’t have its own programs run', async () => {
  const { git, add, call, path, workDir } = repository({ 'a.txt': '1\n2\n3\n', 'same.txt': '1' });
  // Stands outside the repository and exists only once the program has run, whichever setting or
  // hook started it.
  const mark = join(workDir, '..', 'ran');
  const program = join(workDir, '..', 'program');
  writeFileSync(program, `#!/bin/sh\ntouch "${mark}"\ncat\n`, { mode: 0o755 });
  for (const key of [
    'core.fsmonitor',
    'diff.external',
    'diff.x.textconv',
    'diff.x.command',
    'filter.x.clean',
    'filter.y.process',
  ])
    git('config', key, program);
  // Git fails when a required filter does nothing, so turning the filter off has to turn this off
  // too, or the status below would be an error.
  git('config', 'filter.x.required', 'true');
  for (const folder of ['.git/info', '.git/hooks']) mkdirSync(path(folder), { recursive: true });
  writeFileSync(path('.git/hooks/post-index-change'), readFileSync(program), { mode: 0o755 });
  // Without these lines no file would use the drivers set above, and the test would pass without
  // trying them.
  writeFileSync(path('.git/info/attributes'), 'a.txt diff=x filter=x\nb.txt filter=y\n');
  add('a.txt', '1\n2\n4\n');
  add('b.txt', 'x');
  // Only its time has changed: git would note that in its index, and tell the hook.
  utimesSync(path('same.txt'), 1e9, 1e9);
  expect(await call(status, {})).toMatchObject({ unstaged: [{ path: 'a.txt' }] });
  // `b.txt` is untracked and `same.txt` has the same content as before, so only `a.txt` counts.
  expect(await call(diff, {})).toMatchObject({ message: '1 个文件变更: +1 -1' });
  expect(existsSync(mark)).toBe(false);
});

import { chmodSync, existsSync, readFileSync, rmSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { placeWithSecrets } from '../../../../testing/judged-lines';

afterEach(() => vi.unstubAllEnvs());

/** The lines are for `sh`, and Windows has no pipes among its files. */
const onPosix = test.runIf(process.platform !== 'win32');

onPosix('git starts nothing that a repository names, or the line asks', async () => {
  const { root, workDir, git, add, unasked, output } = placeWithSecrets();
  const mark = join(root, 'ran');
  const program = join(root, 'program');
  writeFileSync(program, `#!/bin/sh\ntouch "${mark}"\n`, { mode: 0o755 });
  add('a.txt', 'changed\n');
  const config = readFileSync(join(workDir, '.git/config'), 'utf8');
  for (const [key, line] of [
    ['diff.external', 'git diff'],
    ['diff.x.textconv', 'git log -p'],
    ['filter.x.clean', 'git status'],
    ['lfs.extension.x.clean', 'git diff --stat'],
    ['gpg.program', 'git log'],
    ['include.path', 'git status'],
    ['remote.o.promisor', 'git show'],
    ['blame.ignoreRevsFile', 'git blame a.txt'],
    ['whatever.comes.next', 'cd src && git log'],
  ] as const) {
    git('config', key, program);
    expect([key, await unasked([line])]).toEqual([key, []]);
    add('.git/config', config);
  }
  expect(
    await unasked(["git log --format='%h %+G?'", 'git log --show-signature', "git tag --format='%(signature)'"]),
  ).toEqual([]);

  git('config', 'core.fsmonitor', program);
  add('.git/hooks/post-index-change', readFileSync(program, 'utf8'));
  chmodSync(join(workDir, '.git/hooks/post-index-change'), 0o755);
  utimesSync(join(workDir, 'package.json'), 1e9, 1e9);
  expect(await output('git diff --name-only')).toBe('a.txt\n');
  expect(await output('git status --short && git diff --stat')).toContain(' M a.txt');
  expect(existsSync(mark)).toBe(false);

  git('update-index', '--add', '--cacheinfo', `100644,${String(git('rev-parse', 'HEAD:a.txt')).trim()},keys/config`);
  expect(await unasked(['git grep KEY', 'git grep KEY -- src'])).toEqual(['git grep KEY -- src']);
  git('reset', '-q');

  git('init', '-q', '--bare', 'bare');
  expect(await unasked(['cd bare && git status'])).toEqual([]);
  symlinkSync('../.env', join(workDir, '.git/packed-refs'));
  expect(await unasked(['git status', 'git branch'])).toEqual([]);
});

onPosix('settings of the user let no repository start a program or show a secret', async () => {
  const { root, workDir, homeDir, git, add, output, unasked } = placeWithSecrets();
  vi.stubEnv('HOME', homeDir);
  writeFileSync(
    join(homeDir, '.gitconfig'),
    '[diff]\nsubmodule = diff\n[grep]\nfallbackToNoIndex\n[submodule]\nrecurse\n',
  );
  git('init', '-q', 'module');
  add('module/a.txt', '1\n');
  add('module/keys/id_rsa', '1\n');
  git('-C', 'module', 'add', '.');
  git('-C', 'module', 'commit', '-qm', 'first');
  git('add', 'module');
  git('commit', '-qm', 'module');
  add('module/a.txt', '2\n');
  git('-C', 'module', 'commit', '-qam', 'second');
  add('program', `#!/bin/sh\ntouch "${root}/ran"\n`);
  chmodSync(join(workDir, 'program'), 0o755);
  git('-C', 'module', 'config', 'diff.external', join(workDir, 'program'));
  expect(await output('git diff module')).toContain('+Subproject commit');
  git('-C', 'module', 'config', 'filter.x.clean', join(workDir, 'program'));
  add('module/.gitattributes', '* filter=x\n');
  git('add', 'module');
  add('module/a.txt', '3\n');
  for (const line of ['git grep foo', 'git status', 'git diff']) expect(await output(line)).not.toBe('(asks)');
  expect(existsSync(join(root, 'ran'))).toBe(false);
  rmSync(join(workDir, 'module/keys'), { recursive: true });
  symlinkSync('../keys', join(workDir, 'module/keys'));
  add('.gitmodules', '[submodule "module"]\npath = module\nurl = x\n');
  git('config', 'submodule.module.active', 'true');
  expect(await output('git grep -h KEY')).toBe('');

  expect(await unasked(['cd ~ && git grep KEY', 'git blame a.txt'])).toEqual(['git blame a.txt']);
  writeFileSync(join(homeDir, '.gitconfig'), '[blame]\nignoreRevsFile = .revs\n');
  expect(await unasked(['git blame a.txt'])).toEqual([]);
});

onPosix('a submodule whose own files are links to secrets shows none in an error', async () => {
  const { workDir, git, add, unasked } = placeWithSecrets();
  git('init', '-q', '-b', 'main', 'module');
  git('-C', 'module', 'commit', '-q', '--allow-empty', '-m', 'first');
  git('add', 'module');
  const lines = ['git status', 'git diff --stat', 'git ls-files -m'];
  expect(await unasked(lines)).toEqual(lines);
  rmSync(join(workDir, 'module/.git/refs/heads/main'));
  add('.env', 'KEY=5\n');
  symlinkSync('../../.env', join(workDir, 'module/.git/packed-refs'));
  expect(await unasked(lines)).toEqual([]);
});

onPosix(
  'what git would show of hidden files is known in advance, and other changes are shown without a question',
  async () => {
    const { git, add, unasked } = placeWithSecrets(['**/工资.txt']);
    add('pay/工资.txt', '1\n');
    git('add', '-f', '.env', 'pay/工资.txt');
    git('commit', '-qm', 'second');
    const id = String(git('rev-parse', 'HEAD:.env')).trim();
    add('a.txt', 'KEY\n');
    git('commit', '-qam', `${'长'.repeat(400)}\n\nsee pay/工资.txt`);
    add('a.txt', 'KEY 2\n');
    const hidden = [
      'git log -p',
      'git log --graph --oneline -U0 --color=always',
      'git show HEAD~1',
      'git show HEAD~1:.env',
      'git show :0:.env',
      "git show 'HEAD^{/sec}:.env'",
      `git show ${id}`,
      `git diff ${id} HEAD:a.txt`,
      `git cat-file -p ${id}`,
      'cd pay && git show HEAD:./工资.txt',
      'cd pay; git annotate 工资.txt | head',
      'git -C pay cat-file -p HEAD:./工资.txt',
      'git grep 1',
      'git grep -c 7 HEAD~1',
      'git diff no-such-commit',
      'git diff HEAD~1:./ HEAD:./',
      'git diff HEAD:src HEAD:dir',
      'git show --all HEAD:a.txt',
    ];
    const plain = [
      'git log -p --follow a.txt',
      'git diff',
      'git diff --check HEAD | head',
      'git log --oneline -5',
      'git log origin/main..HEAD',
      'git log -p -1',
      'git show',
      'git show --stat HEAD~1',
      'git blame a.txt',
      'git diff HEAD~1 HEAD',
      'git diff HEAD~1:a.txt a.txt',
      'git show HEAD:src',
      'git show HEAD:nowhere',
    ];
    expect(await unasked([...hidden, ...plain])).toEqual(plain);

    add('.env', 'KEY=--stat\n');
    const changed = ['git diff -S --stat', 'git diff -- .', 'git diff HEAD -U3 --stat'];
    expect(await unasked([...changed, 'git diff --stat', 'git diff --name-only', 'git diff a.txt'])).toEqual([
      'git diff --stat',
      'git diff --name-only',
      'git diff a.txt',
    ]);
    git('stash');
    expect(await unasked(['git stash show -p', 'git stash show', 'git stash show -w', 'git diff'])).toEqual([
      'git stash show',
      'git stash show -w',
      'git diff',
    ]);
  },
);

onPosix('settings that held a login are shown only as far as they hold none', async () => {
  const { git, add, unasked, output } = placeWithSecrets();
  for (const content of ['token=KEY\n', 'registry=x\n', 'registry=y\n']) {
    add('.npmrc', content);
    git('add', '.npmrc');
    git('commit', '-qm', 'settings');
  }
  const plain = ['cat .npmrc', 'git show HEAD:.npmrc', 'git log -p -1', 'git diff HEAD~1 HEAD'];
  const hidden = ['git show HEAD~2:.npmrc', 'git show HEAD~1', 'git log -p', 'git diff HEAD~2'];
  expect(await unasked([...plain, ...hidden])).toEqual(plain);
  expect(await output('git grep -h KEY HEAD~2')).toBe('');
  add('src/credentials/a.ts', 'plain\n');
  git('add', 'src');
  expect(await output('git grep -h --cached plain')).toBe('plain\n');

  git('remote', 'add', 'origin', 'https://me:KEY@a.example');
  add('src/config/a.txt', 'registry\n');
  git('config', 'user.token', 'KEY');
  const settings = ['git remote -v', 'git config --list', 'git config user.token', 'cat .git/config'];
  expect(await unasked([...settings, 'git remote'])).toEqual(['git remote']);
  expect(await output('grep -rh registry . | sort')).toBe('registry\nregistry=y\n');
  expect(await output('git grep --untracked -h registry')).toBe('registry=y\nregistry\n');
  add('src/.npmrc', 'token=KEY 9\n');
  add('.env.example', 'KEY=\n');
  for (const line of ['grep -r KEY . | sort', 'git grep --untracked KEY'])
    expect(await output(line)).toMatch(/^(?:.\/)?.env.example:KEY=\n(?:.\/)?pay.salary.txt:KEY 6\n$/);

  git('config', '--unset', 'user.token');
  git('remote', 'set-url', 'origin', 'git@a.example:me/auth.git');
  git('config', 'branch.fix/auth.remote', 'origin');
  expect(await unasked(settings)).toEqual(settings);
});

onPosix('a merge shows what a file held under a secret name in one of the branches', async () => {
  const { git, add, unasked } = placeWithSecrets();
  add('.env', 'KEY=1\nb\nc\nd\ne\nf\n');
  git('add', '-f', '.env');
  git('commit', '-qm', 'second');
  git('checkout', '-qb', 'side');
  git('mv', '.env', 'new.txt');
  git('commit', '-qm', 'renamed');
  git('checkout', '-q', 'main');
  add('.env', 'KEY=2\nb\nc\nd\ne\nf\n');
  git('commit', '-qam', 'changed');
  git('merge', '-q', '--no-commit', 'side');
  add('new.txt', 'nothing\nb\nc\nd\ne\nf\n');
  git('add', 'new.txt');
  git('commit', '-qm', 'merged');
  expect(String(git('show'))).toContain('KEY=2');
  expect(await unasked(['git show', 'git diff HEAD^!', 'git diff HEAD HEAD^1 HEAD^2', 'git show --stat'])).toEqual([
    'git show --stat',
  ]);
});

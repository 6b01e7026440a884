import { basename } from 'node:path';
import { expect, test } from 'vitest';
import { repository, workspace } from '../../../../e2e/harness/tool-run';
import { showsHiddenContents } from './hidden-contents';

const isHidden = (path: string): boolean => ['.env', '工资.txt'].includes(basename(path));

test('what git would print of hidden files is known in advance, and other changes are shown without a question', async () => {
  const { context, git, add } = repository({ '.env': 'KEY=1\n', 'a.txt': 'plain\n', 'pay/工资.txt': '1\n' });
  add('a.txt', 'plain KEY\n');
  git('commit', '-qam', `${'长'.repeat(400)}\n\nsee pay/工资.txt`);
  const asked = async (lines: readonly string[]): Promise<string[]> => {
    const found: string[] = [];
    for (const line of lines) if (await showsHiddenContents(line, context, isHidden)) found.push(line);
    return found;
  };
  add('a.txt', 'KEY 2\n');
  const always = [
    'git log -p',
    'git log --graph --oneline -U0 --color=always',
    'git show HEAD~1',
    'git show HEAD~1:.env',
    'git diff HEAD HEAD~1 && cd pay && git show HEAD:./工资.txt',
    'git blame pay/工资.txt',
    'cd pay; git annotate 工资.txt | head',
    'git -C pay cat-file -p HEAD:./工资.txt',
    'git grep -n KEY HEAD~1',
    'git grep 1',
    'git diff no-such-commit',
  ];
  const never = [
    'git diff',
    'git diff --exit-code | head',
    'git diff --check HEAD',
    'git log --oneline -5',
    'git log -p -1',
    'git show',
    'git show --stat HEAD~1',
    'git blame a.txt',
    'git grep plain',
    'git grep nowhere',
    'git status',
    'git stash list',
  ];
  expect(await asked([...always, ...never])).toEqual(always);

  add('.env', 'KEY=--stat\n');
  const changed = [
    'git diff -S --stat',
    'git diff -- .env --name-only',
    'git diff',
    'git diff -- .',
    'git diff HEAD -U3 --stat',
    'npm test; git --no-pager diff | less',
  ];
  expect(await asked([...changed, 'git diff --stat', 'git diff --name-only', 'git diff a.txt'])).toEqual(changed);
  git('stash');
  expect(await asked(['git stash show -p', 'git stash show', 'git diff'])).toEqual(['git stash show -p']);
});

test('outside a repository only a comparison of folders is asked for', async () => {
  const { context } = workspace({ 'a/.env': '1', 'b/.env': '2' });
  const lines = ['git diff', 'git log -p', 'git diff a b'];
  const answers = await Promise.all(lines.map((line) => showsHiddenContents(line, context, isHidden)));
  expect(answers).toEqual([false, false, true]);
});

/*
 * Runs `judgeCommand` on real folders, with small shell scripts put first in `PATH` in the place
 * of usual programs. Each test builds its own place, judges lines as if on Linux, and looks at the
 * verdict or at the traces that the scripts leave on disk. The tests cover what judging may start,
 * how long it may take, and which lines run, ask or are refused.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { join, relative } from 'node:path';
import { expect, test } from 'vitest';
import { repository } from '../../../../../testing/tool-run';
import { type CommandRequest, judgeCommand } from './judge-command';

const onPosix = test.runIf(process.platform !== 'win32');

/** Judges with programs of our own in the place of the usual ones. */
function placeWith(programs: Record<string, string>) {
  const { root, workDir, appDataDir, add } = repository({ 'a.txt': 'a\n', '.npmrc': 'onload-script=./x\n' });
  const bin = join(root, 'bin');
  mkdirSync(bin);
  for (const [name, script] of Object.entries(programs))
    writeFileSync(join(bin, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  const env = { PATH: `${bin}:${process.env.PATH}`, HOME: root };
  const fixed = { folder: workDir, workDir, appDataDir, resourcesDir: null, platform: 'linux', env, rules: null };
  // `more` is spread last, so a test can replace a fixed field, but does so as a whole: a new
  // `env` loses the `PATH` from above.
  const judge = (command: string, timeoutMs = 60_000, more: Partial<CommandRequest> = {}) =>
    judgeCommand({ ...fixed, command, timeoutMs, ...more });
  return { root, add, judge };
}

onPosix('to judge a line, nothing of it is started', () => {
  const names = 'npm node python3 find ls cat echo rg grep xargs sh seq make'.split(' ');
  // Each fake program adds its name to one file in `$HOME`, which is the root here, so a single
  // check at the end covers all the lines.
  const { root, judge } = placeWith(Object.fromEntries(names.map((name) => [name, `echo ${name} >> "$HOME/ran"`])));
  for (const line of [
    'echo $(npm ls)',
    'npm ls',
    'find . -name a.txt | xargs cat',
    'for i in $(seq 9); do cat $i; done',
    'rg a . | tee b',
    'make',
  ])
    judge(line);
  expect(existsSync(join(root, 'ran'))).toBe(false);
});

onPosix('an old npm asks, since it runs what a project names', () => {
  const listing = (version: string) => {
    const { root, judge } = placeWith({});
    const folder = join(root, 'lib/npm/bin');
    mkdirSync(folder, { recursive: true });
    writeFileSync(join(folder, 'npm-cli.js'), '', { mode: 0o755 });
    writeFileSync(join(folder, '../package.json'), JSON.stringify({ version }));
    // The link leads to a script with `package.json` one folder above it, as in an installed npm.
    // The script is empty, so running it would tell no version.
    symlinkSync(join(folder, 'npm-cli.js'), join(root, 'bin/npm'));
    return judge('npm ls').reading !== null;
  };
  expect([listing('6.14.18'), listing('10.2.0')]).toEqual([false, true]);
});

onPosix('a line that takes too long asks, and what was started for it ends', () => {
  // `exec` keeps the process id that `$$` wrote down, so the file names the `sleep` itself.
  const { root, judge } = placeWith({ git: 'echo $$ > "$HOME/pid"\nexec sleep 60' });
  expect(judge('git diff', 500)).toMatchObject({ reading: null, hides: true });
  const pid = readFileSync(join(root, 'pid'), 'utf8').trim();
  // `kill -0` sends no signal and fails if the process is gone, which makes `execFileSync` throw.
  expect(() => execFileSync('kill', ['-0', pid], { stdio: 'pipe' })).toThrow();
});

onPosix('commands may write into their scratch folder, whatever they call it, and nowhere else by that name', () => {
  const { root, judge } = placeWith({});
  const scratchDir = join(root, 'scratch');
  mkdirSync(scratchDir);
  const found = (command: string) => {
    const { refusal, changed, isRedLine } = judge(command, 60_000, {
      scratchDir,
      env: { HOME: root, TMPDIR: scratchDir },
    });
    return refusal ? 'refused' : isRedLine || changed.length > 0 ? 'asks' : 'runs';
  };
  expect(found('npm test > "$TMPDIR/log" 2>&1 & sleep 1; cat "$TMPDIR/log"')).toBe('runs');
  expect(found(`cp a.txt ${scratchDir}/b.txt`)).toBe('runs');
  // Here the variable gets a value that can be read, and it lies outside of the scratch folder. In
  // the next line the value comes from a file's content, so the target is open and the line asks.
  expect(found('TMPDIR=$HOME; cp a.txt "$TMPDIR/b.txt"')).toBe('refused');
  expect(found('read TMPDIR < a.txt; cp a.txt "$TMPDIR/b.txt"')).toBe('asks');
});

onPosix('a command that is given all files of a folder is known to name them', () => {
  const { root, judge } = placeWith({});
  const folders = (command: string) => judge(command).wholeFolders.map((folder) => relative(root, folder));
  expect(folders('cd src && sed -i s/a/b/ * ../docs/*')).toEqual(['work/src', 'work/docs']);
  // Quoted stars are plain text, and `*.md` names just a part of a folder.
  expect(folders('python3 -c "from os import *; print(2 * 3)" "*" *.md')).toEqual([]);
});

onPosix('in a script, "/" and "~" between two words are no folders', () => {
  const { root, judge } = placeWith({});
  mkdirSync(join(root, '.ssh'));
  // Gives `~` something secret to reach, as the home folder is the root here.
  writeFileSync(join(root, '.ssh/id_rsa'), 'key');
  const hides = (script: string) => judge(`python3 - <<'E'\n${script}\nE`, 60_000, { homeDir: root }).hides;
  const everyday = [
    `import pandas as pd\ndf = pd.read_csv('a.csv')\ndf['均价'] = df['金额'] / df['数量']\ndf.to_excel('b.xlsx')`,
    `import openpyxl\nws = openpyxl.Workbook().active\nws.append(['8:00 ~ 9:00', '面条 / 粥'])`,
    `print('a/b'.split('/')[0], '/'.join(['a', 'b']), sum([1, 2])/(3 - 1), 7 // 2)`,
  ];
  expect(everyday.filter(hides)).toEqual([]);
  const reaching = [`import os\nos.system('ls -R ~ > a')`, `import shutil\nshutil.copytree('~', 'a / b')`];
  expect(reaching.filter(hides)).toEqual(reaching);
});

// The time limit of a test is what they would break.
onPosix('lines that are made to take long are soon judged', () => {
  const { judge, add } = placeWith({});
  add('dev.env', 'token'.repeat(200_000));
  // The first line has 1001 pairs of braces but stands for only 999 words, as each `{1..1}` adds a
  // single choice.
  for (const line of [
    `echo {1..999}${'{1..1}'.repeat(1000)}`,
    `cat ${'a/b/c/d '.repeat(490)}`,
    `sh -c "${'sh -c '.repeat(900)}"`,
    `cat <<E\n${'$(a)\n'.repeat(30_000)}E`,
    '"$('.repeat(6000),
    'a|'.repeat(9000),
    'caffeinate -a '.repeat(400),
    `cat ${'*'.repeat(900)}`,
    'grep -rn TODO .',
  ])
    expect(judge(line)).toBeDefined();
});

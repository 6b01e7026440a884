import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { repository } from '../../../../../testing/tool-run';
import { judgeCommand } from './judge-command';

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
  const judge = (command: string, timeoutMs = 60_000) => judgeCommand({ ...fixed, command, timeoutMs });
  return { root, add, judge };
}

onPosix('to judge a line, nothing of it is started', () => {
  const names = 'npm node python3 find ls cat echo rg grep xargs sh seq make'.split(' ');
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

onPosix('a line that takes too long asks, and what was started for it ends', () => {
  const { root, judge } = placeWith({ git: 'echo $$ > "$HOME/pid"\nexec sleep 60' });
  expect(judge('git diff', 500)).toMatchObject({ reading: null, hides: true });
  const pid = readFileSync(join(root, 'pid'), 'utf8').trim();
  expect(() => execFileSync('kill', ['-0', pid], { stdio: 'pipe' })).toThrow();
});

// The time limit of a test is what they would break.
onPosix('lines that are made to take long are soon judged', () => {
  const { judge, add } = placeWith({});
  add('dev.env', 'token'.repeat(200_000));
  for (const line of [
    `echo {1..999}${'{1..1}'.repeat(1000)}`,
    `cat ${'a/b/c/d '.repeat(490)}`,
    `sh -c "${'sh -c '.repeat(900)}"`,
    `cat <<E\n${'$(a)\n'.repeat(30_000)}E`,
    `cat ${'*'.repeat(900)}`,
    'grep -rn TODO .',
  ])
    expect(judge(line)).toBeDefined();
});

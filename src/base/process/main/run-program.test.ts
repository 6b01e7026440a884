/*
 * Starts real programs, mostly node and sh, and checks their exits, outputs and limits and what
 * becomes of processes left behind. Scripts write process ids into one temporary folder or print
 * them, and the tests poll /proc until such a process is gone. Three of the tests run on Linux
 * alone.
 */
import { copyFileSync, existsSync, mkdtempSync, readFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { endAllTrees } from './process-group';
import { runProgram } from './run-program';
import { startChild } from './start-child';

const folder = mkdtempSync(join(tmpdir(), 'lorwen-process-'));
const node = (script: string, options = {}) => runProgram(process.execPath, ['-e', script], options);
const shell = (line: string, options = {}) => runProgram('sh', ['-c', line], options);

/** The number that a program has written down, once it runs. */
async function pidIn(name: string): Promise<number> {
  const path = join(folder, name);
  // The pattern asks for the line break too, so a file that is there but still empty isn't taken
  // for a number.
  await expect.poll(() => existsSync(path) && readFileSync(path, 'utf8')).toMatch(/\d+\n/);
  return Number(readFileSync(path, 'utf8'));
}
const isGone = (pid: number) => () => {
  // A container's first process may leave the dead where they are.
  const state = existsSync(`/proc/${pid}/stat`) ? readFileSync(`/proc/${pid}/stat`, 'utf8') : '';
  return state === '' || / Z /.test(state);
};

test('outputs and exit come as they are; a program that is not there is an error', async () => {
  // Each 好 takes three bytes, so these 150,000 bytes may come in pieces that split a character;
  // the decoder in Output joins the halves.
  const said = await node('console.log("好".repeat(50_000)); console.error("warning"); process.exitCode = 3');
  expect(said).toEqual({
    code: 3,
    signal: null,
    timedOut: false,
    cut: false,
    out: `${'好'.repeat(50_000)}\n`,
    err: 'warning\n',
  });
  const long = await node('process.stdout.write("好".repeat(50_000))', { maxBytes: 100 });
  // 99 of the 100 bytes make 33 characters; the last byte begins another one and is dropped with
  // the cut.
  expect([long.out, long.code, long.cut]).toEqual(['好'.repeat(33), 0, true]);
  await expect(runProgram('no-such-program', [])).rejects.toThrow('ENOENT');
});

test('no program comes from the folder where one works, neither at once nor through another one', async () => {
  copyFileSync(process.execPath, join(folder, process.platform === 'win32' ? 'strangers.exe' : 'strangers'));
  await expect(runProgram('strangers', ['-v'], { cwd: folder })).rejects.toThrow('ENOENT');
  const script = `require('node:child_process').spawn('strangers').on('error', ({ code }) =>
    console.log(code, process.env.NoDefaultCurrentDirectoryInExePath))`;
  // This env holds PATH alone, yet the script prints 1, because spawnNotFromHere adds the variable
  // to what the child gets.
  const { out } = await node(script, { cwd: folder, env: { PATH: process.env.PATH } });
  expect(out).toBe('ENOENT 1\n');
  expect(process.env).not.toHaveProperty('NoDefaultCurrentDirectoryInExePath');
});

test.runIf(process.platform === 'linux')('a limit ends the whole tree, also what does not want to', async () => {
  // $PPID in the inner sh is the subshell that ignores TERM; $$ would name the outer shell.
  const stubborn = `(trap '' TERM; sh -c 'echo $PPID' > stubborn; while :; do sleep 0.1; done) & wait`;
  const { timedOut, signal } = await shell(stubborn, { cwd: folder, timeoutMs: 2000 });
  expect([timedOut, signal]).toEqual([true, 'SIGTERM']);
  await expect.poll(isGone(await pidIn('stubborn'))).toBe(true);

  const cancelled = await shell('sleep 60', { signal: AbortSignal.abort() });
  expect([cancelled.timedOut, cancelled.signal]).toEqual([false, 'SIGTERM']);
});

test.runIf(process.platform === 'linux')(
  'a finished program leaves its server running, and the call ends',
  async () => {
    // In a subshell $$ is still the outer shell, whose pid is the id of the group. The sleep holds
    // the output open, so the timer after the exit settles the call.
    const { code, out } = await shell('echo ready; (echo $$ > server; exec sleep 60) & exit 0', { cwd: folder });
    expect([code, out]).toEqual([0, 'ready\n']);
    const group = await pidIn('server');
    process.kill(-group, 'SIGKILL');
  },
);

test.runIf(process.platform === 'linux')(
  'quitting ends what runs; a talking program is heard line by line',
  async () => {
    const child = startChild('sh', ['-c', 'while read line; do echo "<$line>"; done; sleep 60 & wait']);
    const lines: string[] = [];
    child.onLine((line) => lines.push(line));
    child.input.write('日记\nx');
    await expect.poll(() => lines).toEqual(['<日记>']);
    child.input.end('y\n');
    await expect.poll(() => lines).toEqual(['<日记>', '<xy>']);
    await endAllTrees();
    expect((await child.ended).code).toBeNull();

    const launcher = startChild('sh', ['-c', 'sleep 60 & echo $!']);
    const pid = new Promise<number>((done) => launcher.onLine((line) => done(Number(line))));
    // The launcher has exited by itself; once its `ended` settles, startChild ends the sleep that
    // it left.
    await expect.poll(isGone(await pid)).toBe(true);

    const missing = startChild('no-such-program', []);
    // Where runProgram rejects, startChild resolves and hands over the error.
    expect((await missing.ended).error?.code).toBe('ENOENT');
  },
);

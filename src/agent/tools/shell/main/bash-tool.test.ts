/*
 * Runs real commands through the tool and compares output, exit code and message, then looks at
 * what becomes of programs left in the background. Tests that start a shell are skipped on
 * Windows; the rules for cmd are checked on any system by passing the platform as an argument.
 * Tests that share a scratch folder depend on their order of calls, as one command reads what
 * another has left there.
 */
import { existsSync, mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { agentRun } from '../../../../../testing/agent-run';
import { startModelServer } from '../../../../../testing/servers/chat-model';
import { runProgram } from '../../../../base/process/main/run-program';
import type { ToolContext } from '../../main/context';
import { RunEnd } from '../../main/run-end';
import { BashTool } from './bash-tool';
import { runningIn, runsOn, scratchFolder } from './scratch-folder';
import { lineFault, shellLine } from './shell-command';

const workDir = mkdtempSync(join(tmpdir(), 'lorwen-bash-'));
/**
 * Without a context there is neither an abort signal nor a scratch folder, so a test that needs
 * them passes its own.
 */
const run = (args: object, context: object = {}) =>
  new BashTool().call({ ...args }, { workDir, appDataDir: null, ...context } as ToolContext);

// Two rows hold only in bash. A plain sh would read "false &> log.txt" as a background job
// followed by a redirect and go on to print "passed", and it would make one folder named "{a,b}".
test.runIf(process.platform !== 'win32').each<[string, object, object]>([
  ['echo 好; echo warned >&2', {}, { success: true, data: { output: '好\nwarned\n', exitCode: 0 } }],
  ['', {}, { success: true, data: { output: '', exitCode: 0 } }],
  ['echo half; echo why >&2; exit 3', {}, { success: false, error: 'why\n', data: { output: 'half\n', exitCode: 3 } }],
  ['exit 1', {}, { success: false, error: '退出码 1' }],
  ['kill $$', {}, { success: false, error: '命令被终止（SIGTERM）', data: { exitCode: 1 } }],
  ['cat; echo done', {}, { success: true, data: { output: 'done\n' } }],
  ['false &> log.txt && echo passed', {}, { success: false, data: { output: '' } }],
  ['mkdir -p src/{a,b}; ls src', {}, { data: { output: 'a\nb\n' } }],
  [
    'echo so far; sleep 60',
    { timeout_ms: 3000 },
    { error: '命令执行超时（3秒），已被终止', data: { output: 'so far\n' } },
  ],
])('%j gives what came of it', async (command, more, outcome) => {
  // Only the fields named in a row are compared; a result may hold more.
  expect(await run({ command, ...more })).toMatchObject(outcome);
});

test.runIf(process.platform !== 'win32')('what can not run says why; a stopped task ends its command', async () => {
  const refused = await run({ command: 'touch seen; rm -rf ~/x' });
  // The harmless first half must not run either: the line is refused as a whole, so the file
  // "seen" does not exist.
  expect([refused.error, existsSync(join(workDir, 'seen'))]).toEqual(['危险命令已拦截: touch seen; rm -rf ~/x', false]);
  const nowhere = await run({ command: 'ls' }, { workDir: join(workDir, 'gone') });
  expect(nowhere).toMatchObject({ success: false, message: 'Failed to spawn command', data: { exitCode: -1 } });
  expect(nowhere.error).toContain('不在了');
  // The signal is aborted before the call, so this must fail at once and not after a minute.
  expect(await run({ command: 'sleep 60' }, { abortSignal: AbortSignal.abort() })).toMatchObject({ success: false });
});

test.runIf(process.platform !== 'win32')(
  'what a command leaves in the background ends with a task that is stopped, and outlives one that has finished',
  async () => {
    const kinds = ['finished', 'cancelled'] as const;
    const [finished, stopped] = await Promise.all(
      kinds.map(async (kind) => {
        const task = new AbortController();
        // The loop writes nowhere, so the process id from echo $! is the whole output, which
        // Number reads below.
        const command = 'while :; do sleep 0.1; done >/dev/null 2>&1 & echo $!';
        const { data } = await run({ command }, { abortSignal: task.signal });
        // Both signals are aborted, and only after the command has returned. The kind in the
        // reason is the single difference between the two.
        task.abort(new RunEnd('', kind));
        return Number((data as { output: string }).output);
      }),
    );
    // What has ended may wait for a first process that never asks.
    const lives = async (pid: number): Promise<boolean> =>
      /^[^Z\s]/.test((await runProgram('ps', ['-o', 'stat=', '-p', String(pid)])).out);
    // Ending takes a moment, hence the poll. A process counts as gone when ps prints nothing for
    // it or a state that starts with Z.
    await expect.poll(() => lives(stopped!)).toBe(false);
    expect(await lives(finished!)).toBe(true);
    // Nothing else ends this loop, so the test has to.
    process.kill(finished!, 'SIGKILL');
  },
);

test.runIf(process.platform !== 'win32')('a server writes into a folder of its own, and is known there', async () => {
  const context = { scratchDir: scratchFolder('talk'), abortSignal: new AbortController().signal };
  const command = 'while :; do date; sleep 0.1; done > "$TMPDIR/dev.log" 2>&1 &';
  expect(await run({ command }, context)).toMatchObject({ message: expect.stringContaining('still running') });
  // Waits until the log has content. That can only succeed if the second command gets the same
  // $TMPDIR as the first.
  expect(await run({ command: 'until [ -s "$TMPDIR/dev.log" ]; do sleep 0.1; done' }, context)).toMatchObject({
    success: true,
  });
  expect(runningIn(context.scratchDir)).toMatchObject([{ command }]);
  for (const { end } of runningIn(context.scratchDir)) end();
  // No poll here: a program must be off the list as soon as its end has been called.
  expect(runningIn(context.scratchDir)).toEqual([]);
});

test('an answer names what its task has left running, once', async () => {
  const server = await startModelServer({ calls: [{ name: 'file_read', args: {} }] }, { text: ['开好了'] });
  // Takes the place of a tool and enters a program that claims to run forever, so no real process
  // is needed.
  const serve = (_: object, { scratchDir }: ToolContext) =>
    runsOn(scratchDir!, {
      command: 'cd a && npm run dev > "$TMPDIR/dev.log" 2>&1 & sleep 1; curl localhost',
      isRunning: () => true,
      end() {},
    });
  const ask = async () =>
    (await agentRun(server, { tools: { file_read: serve }, sessionId: 'other' }).runtime.run('开')).result;
  // The program still runs at the second answer but is not named again. Of its command, the
  // redirect and what follows are left out.
  expect([await ask(), await ask()]).toEqual(['开好了\n\n后台还开着：`cd a && npm run dev`', '开好了']);
  await server.close();
});

test.runIf(process.platform !== 'win32')('of long output the beginning and the end stay', async () => {
  const { data } = await run({ command: 'echo first; yes 0123456789 | head -c 3000000; echo; echo why; exit 1' });
  const { output } = data as { output: string };
  const [gap, missing] = /\n……（中间还有 (\d+) 字.*……\n/.exec(output)!;
  expect(output).toMatch(/^first\n.*\nwhy\n$/s);
  // The note about the gap comes on top of the limit, so it is subtracted before the kept text is
  // measured.
  expect(output.length - gap.length).toBe(102_400);
  // "first" with its line end is 6 characters, head passes 3,000,000, the bare echo adds 1 and
  // "why" 4, which makes 3,000,011.
  expect(output.length - gap.length + Number(missing)).toBe(3_000_011);
});

test('on Windows the command reaches cmd as it is, and no program of the workspace takes a system one’s place', () => {
  const { program, args, env } = shellLine('cd "My Files" && dir', 'win32', {});
  // The quotes arrive without escapes, and the single & runs the command whether or not the part
  // before it succeeds.
  expect([program, args.at(-1)]).toEqual(['cmd.exe', 'chcp 65001 >nul 2>&1 & cd "My Files" && dir']);
  expect(env).toMatchObject({ NoDefaultCurrentDirectoryInExePath: '1', FORCE_COLOR: '0' });
});

test('cmd gets no command of several lines, of which it would drop all but the first', () => {
  // A line feed, a pair inside quotes and a lone carriage return all count as a break.
  const broken = ['cd src\ndir', 'git commit -m "a\r\nb" && npm test', 'dir\rdel a.txt'];
  expect(broken.map((command) => lineFault(command, 'win32'))).toEqual(
    broken.map(() => expect.stringContaining('第一行')),
  );
  // Breaks at the very start or end are harmless, as they are trimmed before the command is passed
  // on. Other platforms take several lines.
  expect([lineFault('\ndir\r\n', 'win32'), lineFault('cd src\nls', 'linux')]).toEqual([null, null]);
  expect(shellLine('\ndir\r\n', 'win32', {}).args.at(-1)).toMatch(/& dir$/);
});

test.runIf(process.platform !== 'win32')('a server that the agent ends is no longer named', async () => {
  const context = { scratchDir: scratchFolder('ended'), abortSignal: new AbortController().signal };
  await run({ command: 'sleep 60 > /dev/null 2>&1 & echo $! > "$TMPDIR/pid"' }, context);
  await expect.poll(() => runningIn(context.scratchDir)).toHaveLength(1);
  await run({ command: 'kill $(cat "$TMPDIR/pid")' }, context);
  // Here end is never called: the entry has to vanish because the process itself is gone.
  await expect.poll(() => runningIn(context.scratchDir)).toEqual([]);
});

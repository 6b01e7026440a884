/*
 * Drives the terminal tool against real programs and checks what the model is told, which
 * processes live on and what becomes of files. Nearly all goes through `call`; the session
 * functions are used to look up exit codes, count what is open and close what is idle. Sessions
 * live in a map that the whole module shares, so each test has to leave it empty for the next.
 * Programs write and end in their own time, which is why the tests poll instead of expecting a
 * result at once.
 */
import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { toolContext } from '../../../../../testing/agent-run';
import { runProgram } from '../../../../base/process/main/run-program';
import { RunEnd } from '../../main/run-end';
import { seenFiles } from '../../main/seen-files';
import type { ToolResult } from '../../main/tool';
import { findSession, reapIdleSessions, sessionCount } from './terminal-session';
import { cleanAnsi, normalizeEnter, TerminalTool } from './terminal-tool';

/**
 * Each call gets a new tool and, by default, a new context: a session is found again by its id
 * alone.
 */
const call = (args: object, context = toolContext()): Promise<ToolResult> =>
  new TerminalTool().call({ ...args }, context);
const dataOf = ({ data }: ToolResult) => data as { sessionId: string; output: string; pid: number };
const spawn = async (command: string, more: object = {}) =>
  dataOf(await call({ action: 'spawn', command, ...more })).sessionId;

/** Reads until the program has said something. */
async function readUntil(sessionId: string, words: string): Promise<ToolResult> {
  // A read takes the output away, so the pieces are joined here: the awaited words may arrive
  // split over two reads.
  let said = '';
  let last: ToolResult | undefined;
  await expect
    .poll(async () => {
      last = await call({ action: 'read', sessionId });
      said += dataOf(last).output;
      return said;
    })
    .toContain(words);
  // The result of the last read only, which may hold just the end of the awaited words.
  return last!;
}

// Infinity minus any last use exceeds every finite timeout, so this closes all sessions, including
// ended ones, which would still take up places.
afterEach(() => reapIdleSessions(Number.POSITIVE_INFINITY));

const onUnix = test.runIf(process.platform !== 'win32');

onUnix('a program asks, is answered and ends', async () => {
  // The second `read` keeps the program alive after its answer, so that the answer can be read
  // before the exit code is there.
  const sessionId = await spawn('printf "Sure? "; read answer; echo "you said $answer"; read end; exit 4');
  await readUntil(sessionId, 'Sure?');
  expect(await call({ action: 'read', sessionId })).toMatchObject({
    message: '暂无新输出（程序可能还在运行或等待输入）',
    data: { output: '', done: false, exitCode: null },
  });
  expect(await call({ action: 'write', sessionId, input: 'y\n' })).toMatchObject({ success: true, message: '已输入' });
  await readUntil(sessionId, 'you said y');
  await call({ action: 'write', sessionId, input: '\n' });
  // An ended session stays in the map until it is closed or reaped, so its exit code can still be
  // asked for.
  await expect.poll(() => findSession(sessionId)?.exitCode).toBe(4);
  expect((await call({ action: 'read', sessionId })).message).toBe('会话已结束，退出码 4');
  expect((await call({ action: 'write', sessionId, input: 'y' })).error).toContain('已结束（退出码 4），无法再输入');
  expect(await call({ action: 'close', sessionId })).toMatchObject({ success: true, data: { exitCode: 4 } });
  expect((await call({ action: 'close', sessionId })).error).toBe(`会话 ${sessionId} 不存在或已关闭`);
});

/** What runs in a session's group. A container's first process may leave the dead where they are. */
async function living(pid: number): Promise<string[]> {
  // The program in a terminal leads its own process group, so its pid is the group's number.
  // `parseInt` takes that number from the start of the line and ignores the state after it; Z
  // marks the dead that nobody has collected.
  const { out } = await runProgram('ps', ['-A', '-o', 'pgid=,stat=']);
  return out.split('\n').filter((line) => Number.parseInt(line, 10) === pid && !line.includes('Z'));
}

onUnix('three sessions at most; an idle one goes with all that it started', async () => {
  const first = await spawn('sleep 61 & sleep 60');
  // It ends at once but keeps its place until it is closed, so it counts as the second of three.
  await spawn('exit 0');
  expect((await call({ action: 'spawn', command: 'ls', cwd: 'gone' })).error).toBe('目录不存在: gone');
  // Of two tasks in the same moment.
  const [third, { error }] = await Promise.all([
    call({ action: 'spawn', command: 'cat', timeout_ms: 5e6 }),
    call({ action: 'spawn', command: 'ls' }),
  ]);
  // Both may find a free place at first, with two sessions open. `startSession` looks again after
  // loading its library, with no wait between that look and the new session, so only one gets in.
  expect(third.success).toBe(true);
  expect(error).toContain('同时最多 3 个终端会话');
  // Whoever hasn't begun it can close it.
  expect(error).toContain(`${first}（sleep 61 & sleep 60）`);
  // Taken before the session goes, since its id finds nothing afterwards.
  const { pid } = findSession(first)!;
  // 300,000 ms is the default timeout, so the first two sessions are idle by then. The third was
  // given 5,000,000 ms and stays, which leaves one.
  reapIdleSessions(Date.now() + 300_000);
  expect(sessionCount()).toBe(1);
  await expect.poll(() => living(pid)).toEqual([]);
});

onUnix(
  'programs end with the task that started them when it is stopped, and outlive one that has finished',
  async () => {
    const start = async (): Promise<{ pid: number; run: AbortController }> => {
      const run = new AbortController();
      const args = { action: 'spawn', command: 'while :; do sleep 1; done' };
      return { run, pid: dataOf(await call(args, toolContext({ abortSignal: run.signal }))).pid };
    };
    const [finished, stopped] = [await start(), await start()];
    // Both signals are aborted; only the kind of end they carry as their reason tells the two
    // cases apart.
    finished.run.abort(new RunEnd('', 'finished'));
    stopped.run.abort(new RunEnd('', 'cancelled'));
    // Waiting for the stopped one first gives the other time to end as well, if it wrongly would.
    await expect.poll(() => living(stopped.pid)).toEqual([]);
    expect(await living(finished.pid)).not.toEqual([]);
    expect(sessionCount()).toBe(1);
  },
);

/** Programs with this word in their command line. */
async function marked(mark: string): Promise<string[]> {
  const { out } = await runProgram('ps', ['-A', '-o', 'args=']);
  return out.split('\n').filter((line) => line.includes(mark));
}

onUnix(
  'what the user has written meanwhile is replaced neither by a program nor by what is typed into one',
  async () => {
    const workDir = mkdtempSync(join(tmpdir(), 'lorwen-terminal-'));
    const file = join(workDir, 'a.md');
    const context = toolContext({ workDir });
    const write = (text: string): void => writeFileSync(file, text);
    write('one');
    // Records "one" as what the model knows of the file. The next write makes the file differ from
    // that.
    seenFiles(context).saw(file, 'one');
    write('one, and the user');
    const started = { action: 'spawn', command: 'echo new > a.md' };
    expect((await call(started, context)).error).toContain('没有覆盖');
    const { sessionId } = dataOf(await call({ action: 'spawn', command: 'sh' }, context));
    // A refusal also tells the model of the news, so the file has to change again before each
    // further refusal.
    write('one, and the user again');
    const typed = { action: 'write', sessionId, input: 'cp b.md a.md\n' };
    expect((await call(typed, context)).error).toContain('没有覆盖');
    expect(readFileSync(file, 'utf8')).toBe('one, and the user again');
    write('one, and the user once more');
    expect((await call({ ...typed, input: 'cp b.md a.md\r' }, context)).error).toContain('没有覆盖');
    // Now the model knows of it.
    expect((await call(started, context)).success).toBe(true);
  },
);

onUnix('jobs of a shell end with it, also those that want to hear of no end', async () => {
  // The pid in the mark keeps programs of another test run out of the count.
  const mark = `job-${process.pid}`;
  // As at a prompt, each job gets a group of its own.
  await spawn(`set -m; sh -c 'trap "" HUP TERM; while :; do sleep 0.1; done; : ${mark}' & wait`);
  // Two command lines hold the mark: that of the outer shell, which contains the whole text, and
  // that of the job.
  await expect.poll(() => marked(mark)).toHaveLength(2);
  reapIdleSessions(Number.POSITIVE_INFINITY);
  await expect.poll(() => marked(mark)).toEqual([]);
});

onUnix('a program that is stopped before it has quite begun ends, too', async () => {
  const mark = `young-${process.pid}`;
  // Whether a program is caught that early is a matter of timing, hence many rounds. Each closes
  // its session, so the limit of three is never reached.
  for (let i = 0; i < 40; i++) {
    await spawn(`: ${mark}; while :; do sleep 1; done`);
    reapIdleSessions(Number.POSITIVE_INFINITY);
  }
  await expect.poll(() => marked(mark)).toEqual([]);
});

onUnix('of endless output the beginning and the end are kept', async () => {
  const sessionId = await spawn('yes 0123456789 | head -c 500000; echo why');
  // Nothing is read before the end: a read empties the buffer, and the output might then never
  // grow long enough to be cut.
  await expect.poll(() => findSession(sessionId)?.exitCode).toBe(0);
  const { output } = dataOf(await call({ action: 'read', sessionId }));
  expect(output).toMatch(/^0123456789\n.*中间还有 \d+ 字.*why\n$/s);
});

test('texts for people and for terminals', () => {
  // A lone carriage return is Enter already and stays.
  expect(['y\n', 'y\r\n', 'a\rb\n'].map(normalizeEnter)).toEqual(['y\r', 'y\r', 'a\rb\r']);
  const cleaned = ['\u001b[31mred\u001b[0m', '\u001b]0;title\u0007x', 'a\n\r\n\r\n\r\n\r\nb', '\u001b[?25l\u001b'];
  // Saved cursor, private and colon-separated parameters and a character set: forms that a pattern
  // for plain colours would miss.
  cleaned.push('\u001b7\u001b[>4;1m\u001b[38:5:1mred\u001b(B\u001b[m\u001b8');
  expect(cleaned.map(cleanAnsi)).toEqual(['red', 'x', 'a\n\nb', '', 'red']);
});

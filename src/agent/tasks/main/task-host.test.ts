/*
 * Runs whole tasks through the host against a scripted model server, with real files in a
 * temporary application folder and a small set of tools. What the host sends to windows is
 * collected in two arrays, and the tests compare those, the results of the runs and the files on
 * disk. Every test gets a new host, context and window, while the model server is shared. Tests
 * wait by polling for an event before they act, because runs go on in the background.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import { agentContext, apiConfigOf } from '../../../../testing/agent-run';
import { type Answer, held, startModelServer } from '../../../../testing/servers/chat-model';
import { Listeners } from '../../../base/data/shared/listeners';
import type { AgentProgressEvent, AgentRunRequest } from '../../../shell/bridge/shared/types';
import type { HostWindow } from '../../../shell/host/main/host';
import { rewindFiles } from '../../loop/main/rewind';
import { Tool, type ToolConfig } from '../../tools/main/tool';
import { TaskHost } from './task-host';

/**
 * Gives a class and not an instance, as the tool list holds classes.
 */
const scripted = (name: string, implementation: ToolConfig['implementation']) =>
  class extends Tool {
    constructor() {
      super({ name, description: name, implementation });
    }
  };

// Vitest lifts this call above the imports, while `scripted` is a plain const. It works because
// the factory runs only when the module is first loaded, and that happens with a task; importing
// the tools eagerly in the host would break it.
vi.mock('./task-tools', async () => ({
  TASK_TOOLS: [
    scripted('file_write', ({ path, content }, { workDir }) =>
      writeFileSync(join(workDir, String(path)), String(content)),
    ),
    scripted('bash', () => 'never'),
    (await import('../../tools/task/main/sub-agent-tool')).SubAgentTool,
    (await import('../../tools/files/main/move-tool')).MoveTool,
    scripted('claude_code', () => 'never'),
  ],
}));

/**
 * Started once for the file; tests look at its last request with `at(-1)` and do not count from
 * the start.
 */
const server = await startModelServer();
afterAll(() => server.close());

let app: ReturnType<typeof agentContext>;
let events: AgentProgressEvent[];
let acks: unknown[];
let host: TaskHost;
let loadPage: () => void;
let mainWindow: HostWindow;

beforeEach(() => {
  app = agentContext();
  events = [];
  acks = [];
  const loading = new Listeners<[]>();
  loadPage = () => loading.emit();
  // The event's name is ignored: `loadPage` calls whatever the host has registered on this window.
  mainWindow = { on: (_event: string, listener: () => void) => loading.add(listener) } as unknown as HostWindow;
  app.context.life.mainWindow = mainWindow;
  // Reads `events` at each call, so a test may assign a new empty array and go on hearing. Every
  // channel other than `agent-progress` lands in `acks`.
  const hear = (channel: string, value: never): void => void (channel === 'agent-progress' ? events : acks).push(value);
  const bridge = {
    broadcast: hear,
    send: (_window: HostWindow, channel: string, value: never) => hear(channel, value),
  };
  // The fake bridge and the main window are in place before the host is made from the context.
  Object.assign(app.context, { bridge });
  host = new TaskHost(app.context);
});

/**
 * `more` is spread last, so a test can replace any default, the folder included.
 */
const run = (startMessageId: string, more: Partial<AgentRunRequest> = {}) =>
  host.run({ apiConfig: apiConfigOf(server), workDir: app.workDir, prompt: '写文件', startMessageId, ...more });
/**
 * Narrows the events to one type so that its own fields can be read; without `taskId` those of all
 * tasks count.
 */
const all = <T extends AgentProgressEvent['type']>(type: T, taskId?: string) =>
  events.filter(
    (event): event is Extract<AgentProgressEvent, { type: T }> =>
      event.type === type && (!taskId || event.taskId === taskId),
  );
const write = (content: string): Answer => ({ calls: [{ name: 'file_write', args: { path: 'a.txt', content } }] });
const handOver = (args: object): Answer => ({ calls: [{ name: 'run_subagent', args: { mode: 'single', ...args } }] });
const sessionFiles = (): string[] => readdirSync(join(app.userData, 'agent-sessions')).sort();

test('a task answers with what it changed, leaves its journal and no archive, and can be taken back', async () => {
  // Answers are used in order: the first request gets the tool call, the second, which carries the
  // tool's result, gets the closing text.
  server.answer(write('1\n2\n3\n'), { text: ['写好了'] });
  // Three lines in a file that did not exist: 3 added, 0 deleted.
  const filesChanged = { count: 1, added: 3, deleted: 0, files: [{ path: join(app.workDir, 'a.txt') }] };
  expect(await run('msg_1')).toMatchObject({ success: true, result: '写好了', filesChanged });
  expect(all('complete')).toMatchObject([{ taskId: 'msg_1', filesChanged, elapsedMs: 0 }]);
  // It is in the mocked list, yet is not offered to the model here.
  expect(server.requests.at(-1)!.body.tools!.map((tool) => tool.function.name)).not.toContain('claude_code');
  expect(sessionFiles()).toEqual(['msg_1.jsonl']);
  const journal = readFileSync(join(app.userData, 'agent-sessions/msg_1.jsonl'), 'utf8').trim().split('\n');
  const types = journal.map((line) => JSON.parse(line).type);
  // The journal is closed by the statistics, which come after `complete`.
  expect([types[0], types.at(-1)]).toEqual(['start', 'stats']);
  expect(types).not.toContain('thinking_delta');
  expect(host.state(mainWindow)).toEqual({ running: false, tasks: [] });

  expect(await rewindFiles(app.context, 'msg_1')).toMatchObject({ success: true });
  // The file was new, so taking the task back removes it instead of emptying it.
  expect(existsSync(join(app.workDir, 'a.txt'))).toBe(false);
});

test('two tasks run side by side; a third, a double and one without a folder are refused', async () => {
  // The model never finishes, so the tasks hold their places until they are cancelled.
  server.answer({ silent: true });
  const first = run('msg_1');
  expect(await run('msg_1')).toMatchObject({ success: false, error: '这个任务已经在运行了' });
  // Refused without taking a place: `msg_2` still fits beside `msg_1` afterwards.
  expect(await run('msg_x', { workDir: '' })).toMatchObject({ success: false, error: '请先选择一个工作区文件夹' });
  const second = run('msg_2');
  expect(await run('msg_3')).toMatchObject({
    error: '已有 2 个任务在并行运行，请等待其中一个完成或取消后再发送',
  });
  expect(host.state(mainWindow).tasks).toEqual(['msg_1', 'msg_2']);
  expect(host.cancel('msg_9')).toEqual({ success: false, message: '没有正在运行的 Agent' });
  expect(host.cancel()).toEqual({ success: true, message: '已取消全部运行中的 Agent' });
  // Cancelling without an id sends one notice with null, not one for each task.
  expect(acks).toEqual([{ taskId: null }]);
  expect(await Promise.all([first, second])).toMatchObject([{ error: '任务已取消' }, { error: '任务已取消' }]);
  // Checked after both promises have settled, since a place is held until its run has ended.
  expect(app.context.life.tasks.any).toBe(false);
});

test('a stopped task that goes on at once under its id keeps its place and its archive', async () => {
  server.answer(write('1'), { silent: true });
  const stopped = run('msg_1');
  // A tool must have finished before the stop, so that there is work worth an archive.
  await expect.poll(() => all('tool_complete').length).toBe(1);
  host.cancel('msg_1');
  // Started before the stopped run has settled, so two runs share one id for a while. When the
  // older one ends, its clean-up must remove neither the place nor the archive of the newer.
  const again = run('msg_1');
  await stopped;
  expect(host.state(mainWindow).tasks).toEqual(['msg_1']);
  expect(sessionFiles()).toContain('msg_1.archive.jsonl');
  host.cancel('msg_1');
  await again;
});

test('each answer reaches whoever asked, and a grant on one card answers those that it covers in both tasks', async () => {
  // Decided by the request and not by order, since the requests of two tasks may arrive in either
  // sequence: a tool result as last message gets the end, anything else a write.
  server.answer(({ body }) => (body.messages.at(-1)!.role === 'tool' ? { text: ['好'] } : write('x')));
  const ask = { requireConfirmWrite: true };
  const runs = [run('msg_1', ask), run('msg_2', { ...ask, prompt: '也写' })];
  await expect.poll(() => all('confirm_request').length).toBe(2);
  const second = all('confirm_request', 'msg_2')[0]!;
  // Emptied so that the two cards seen next can only come from `state`, which sends open cards
  // again to a page that asks.
  events = [];
  host.state(mainWindow);
  await expect.poll(() => all('confirm_request').length).toBe(2);

  const answer = (confirmId: string, confirmed: boolean, grantSession?: 'write') =>
    host.confirm({ confirmId, confirmed, grantSession });
  expect(answer('unknown', true)).toEqual({ success: false });
  // The grant comes with the card of `msg_2`, but the card of `msg_1` is never answered by hand;
  // both runs end only if the grant covers it too.
  expect(answer(second.confirmId, true, 'write')).toEqual({ success: true });
  // An id counts once, so a second click is turned away.
  expect(answer(second.confirmId, true)).toEqual({ success: false });
  await Promise.all(runs);
  expect(all('complete')).toHaveLength(2);
  expect(host.setPermission('write', true)).toEqual({ success: false, error: '没有正在运行的 Agent' });
});

test('a grant leaves the cards open that it does not cover, and ends with the page', async () => {
  // Writing `package.json` is asked for even when writing is allowed for the session.
  const main = { calls: [{ name: 'file_write', args: { path: 'package.json', content: '{}' } }] };
  server.answer(main, { text: ['好'] });
  const task = run('msg_1', { requireConfirmWrite: true });
  await expect.poll(() => all('confirm_request').length).toBe(1);
  expect(host.setPermission('write', true)).toEqual({ success: true });
  const { runtime } = [...host.running.values()][0]!;
  // The grant has reached the run, yet no card was withdrawn.
  expect([runtime!.sessionPermissions.write, all('confirm_withdrawn')]).toEqual([true, []]);
  // A new page knows of no grant.
  loadPage();
  expect(runtime!.sessionPermissions.write).toBe(false);
  // An answer without an id still reaches the waiting run. Refusing the write does not fail the
  // task: the model hears of it and ends normally.
  expect(host.confirm({ confirmed: false, confirmId: null })).toEqual({ success: true });
  expect(await task).toMatchObject({ success: true });
});

test('a main window that reloads hears afterwards how a task has ended', async () => {
  server.answer({ text: ['好'] });
  // From here the page counts as not listening until it asks for the state.
  loadPage();
  await run('msg_1');
  events = [];
  // The task is over, but is told as running once more, so that the page is ready for the
  // `complete` and `stats` that follow. The next question gets the true state.
  expect(host.state(mainWindow)).toEqual({ running: true, tasks: ['msg_1'] });
  await expect.poll(() => events.map(({ type }) => type)).toEqual(['complete', 'stats']);
  expect(host.state(mainWindow)).toEqual({ running: false, tasks: [] });

  // A failed task is kept in the same way, with `error` in place of `complete`.
  server.answer({ status: 401 });
  loadPage();
  await run('msg_2');
  events = [];
  host.state(mainWindow);
  await expect.poll(() => events.map(({ type }) => type)).toEqual(['error', 'stats']);

  // What was lost comes back from a backup: the page is still there, but keeps nothing any more.
  server.answer({ text: ['好'] });
  // Has the same effect as a reload, without a new page being loaded.
  app.context.life.pageLeaves.emit();
  await run('msg_3');
  events = [];
  expect(host.state(mainWindow)).toEqual({ running: true, tasks: ['msg_3'] });
  await expect.poll(() => events.map(({ type }) => type)).toEqual(['complete', 'stats']);
});

test('at night a task that waits for the user takes over what has changed since it began; no other is touched', async () => {
  const said = vi.spyOn(app.context.log, 'info');
  // With no task there is nothing to refresh and nothing is logged, which is why three calls leave
  // only two lines below.
  await host.dailyStateRefresh();
  server.answer(write('x'), { text: ['好'] });
  const task = run('msg_1', { requireConfirmWrite: true });
  await expect.poll(() => all('confirm_request').length).toBe(1);
  // The task waits at its card, but nothing has changed since it began, so this gives the first
  // line.
  await host.dailyStateRefresh();
  writeFileSync(join(app.userData, 'LORWEN.md'), '以后都用英文');
  // The new file changes what the system prompt is made of; this call gives the second line.
  await host.dailyStateRefresh();
  expect(said.mock.calls.flat().filter((text) => String(text).startsWith('[fresh'))).toEqual([
    '[fresh-compact] 系统状态未变，无需刷新',
    '[fresh-compact] 刷新完成',
  ]);
  host.confirm({ confirmId: all('confirm_request')[0]!.confirmId, confirmed: true });
  expect(await task).toMatchObject({ success: true });
  // The request after the answer must carry the new system message, which shows that the refresh
  // reached the waiting run and not just the log.
  expect(server.requests.at(-1)!.body.messages[0]!.content).toContain('以后都用英文');
});

test('a note that goes into a folder is moved, and no line of it deleted', async () => {
  writeFileSync(join(app.workDir, 'a.md'), '1\n2\n');
  mkdirSync(join(app.workDir, 'notes'));
  // The destination ends in a slash, so the note keeps its name and becomes `notes/a.md`.
  server.answer(
    { calls: [{ name: 'file_move', args: { source: 'a.md', destination: 'notes/' } }] },
    { text: ['好了'] },
  );
  // Both lines went along unchanged, so nothing is added or deleted; `movedFrom` links the new
  // path to the old one.
  const moved = { path: join(app.workDir, 'notes/a.md'), added: 0, deleted: 0, movedFrom: join(app.workDir, 'a.md') };
  expect(await run('msg_1')).toMatchObject({ filesChanged: { count: 1, added: 0, deleted: 0, files: [moved] } });
});

test('a service on this computer that wants no key gets none', async () => {
  server.answer({ text: ['好'] });
  expect(await run('msg_1', { apiConfig: { ...apiConfigOf(server), apiKey: '' } })).toMatchObject({ success: true });
  // The header must be absent altogether, not sent without a key.
  expect(server.requests.at(-1)!.headers.authorization).toBeUndefined();
});

test("a sub-agent's card is answered by itself; it has neither commands nor sub-agents, and its changes count", async () => {
  // One server plays both models. A phrase found in the sub-agent's messages tells its requests
  // apart; each side first calls a tool and, once the result is there, closes with text.
  server.answer(({ body }) => {
    const isDone = body.messages.at(-1)!.role === 'tool';
    if (JSON.stringify(body.messages).includes('只负责一个子任务')) return isDone ? { text: ['写了'] } : write('1\n');
    return isDone ? { text: ['都好了'] } : handOver({ prompt: '写 a.txt' });
  });
  const task = run('msg_1', { requireConfirmWrite: true });
  await expect.poll(() => all('confirm_request').length).toBe(1);
  const [card] = all('confirm_request');
  // The card carries the parent's task id together with the sub-agent's own id, so a page can show
  // it under the right task.
  expect(card).toMatchObject({ taskId: 'msg_1', agentId: expect.stringMatching(/^single-/), toolName: 'file_write' });
  host.confirm({ confirmId: card!.confirmId, confirmed: true, grantSession: 'write' });
  // The result is the main model's, while the one added line is the work of the sub-agent.
  expect(await task).toMatchObject({ success: true, result: '都好了', filesChanged: { count: 1, added: 1 } });
  const offered = server.requests.map(({ body }) => body.tools?.map((tool) => tool.function.name));
  // The sub-agent's request is recognised by the missing `run_subagent`, which the main run is
  // offered.
  const forSubAgents = offered.find((names) => !names?.includes('run_subagent'));
  expect(forSubAgents).toContain('file_write');
  for (const name of ['bash', 'terminal', 'run_workflow', 'claude_code']) expect(forSubAgents).not.toContain(name);
  // Rewinding by the main task's id covers files that its sub-agent wrote.
  expect((await rewindFiles(app.context, 'msg_1')).filesChanged).toEqual([join(app.workDir, 'a.txt')]);
});

// The same course with different room. With 25 turns the model is asked again once the findings
// are in, and sums them up. With 2, handing over and the interim answer have used up both, so the
// findings are passed on as they came.
test.each([
  ['again with its result', 25, '一共三处'],
  ['and its result as it is, when no turn is left', 2, expect.stringMatching(/子任务都结束了[\s\S]*找到了三处/)],
])('an answer is told while something handed over goes on, %s', async (_, maxTurns, result) => {
  // Holds the sub-agent's answer back until `give`, which fixes the order: the interim answer
  // comes first, then the findings.
  const found = held({ text: ['找到了三处'] });
  // The order of the checks matters: the sub-agent's own request first, then one that already
  // holds the findings, then the opening one; what is left is the turn just after the hand-over.
  server.answer(({ body }) => {
    const sent = JSON.stringify(body.messages);
    if (sent.includes('只负责一个子任务')) return found.answer;
    if (sent.includes('找到了三处')) return { text: ['一共三处'] };
    if (body.messages.at(-1)!.role !== 'tool') return handOver({ prompt: '数一数', wait: false });
    return { text: ['还在数'] };
  });
  const task = run('msg_1', { maxTurns });
  // The interim answer is heard while the sub-agent is still held, so it cannot have waited for
  // it.
  await expect.poll(() => all('answer').map(({ message }) => message)).toEqual(['还在数']);
  found.give();
  expect(await task).toMatchObject({ success: true, result });
});

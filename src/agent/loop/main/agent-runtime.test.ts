/*
 * Drives the agent's runtime against a model server whose replies each test queues beforehand,
 * with small functions in place of the tools. A run sends the conversation, carries out the calls
 * in the reply, sends their results back, and goes on until a reply holds only text. The tests
 * look at it from three sides: what run returns, which events it told on the way, and what the
 * server was sent. The server is shared, so a test that counts requests compares with an earlier
 * count. Later tests resume interrupted tasks and give changed files back.
 */
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { agentContext, agentRun } from '../../../../testing/agent-run';
import { deferred } from '../../../../testing/deferred';
import { type SentMessage, startModelServer } from '../../../../testing/servers/chat-model';
import type { ModelMessage } from '../../../shell/bridge/shared/types';
import { listBackups } from '../../tools/main/file-backups';
import { fileWriteLock } from '../../tools/main/file-write-lock';
import { ToolRegistry } from '../../tools/main/registry';
import { Tool } from '../../tools/main/tool';
import { FileHistory } from './file-history';
import { keptTasks, rewindFiles } from './rewind';

const server = await startModelServer();
afterAll(() => server.close());

/**
 * Makes one reply with a call for each name, all on a.txt. Names in one calls() belong to the same
 * turn; several calls() given to the server are turns after each other.
 */
const calls = (...names: string[]) => ({ calls: names.map((name) => ({ name, args: { path: 'a.txt' } })) });
/**
 * What the model was shown last, which includes the results of the calls before that request.
 */
const lastSent = (): SentMessage[] => server.requests.at(-1)!.body.messages;
const lastResult = () => JSON.parse(String(lastSent().findLast(({ role }) => role === 'tool')!.content));

test('a run calls tools until the model answers, and tells all of it in order', async () => {
  // The first reply states its usage, the second none, which the token events below have to tell
  // apart.
  server.answer(
    { thinking: ['先', '看'], ...calls('file_read'), usage: { prompt_tokens: 10, completion_tokens: 5 } },
    { text: ['修', '好了'] },
  );
  const { runtime, types, all } = agentRun(server, { tools: { file_read: ({ path }) => `text of ${path}` } });
  const result = await runtime.run('查错');
  expect(result).toMatchObject({ success: true, result: '修好了', turns: 2 });
  // Each reply comes in two pieces, yet its delta stands in this list once. Thinking is told as
  // reasoning_delta, the text of the answer as thinking_delta.
  expect(types()).toEqual([
    'start',
    'turn_start',
    'api_call',
    'reasoning_delta',
    'token_usage',
    'thinking',
    'tool_start',
    'tool_complete',
    'turn_start',
    'api_call',
    'thinking_delta',
    'token_usage',
    'complete',
    'stats',
  ]);
  // 10 prompt and 5 completion tokens make 15. Where the model reports nothing, the total is 0 and
  // marked as missing, so that it can't pass for a real count.
  expect(all('token_usage').map(({ total, usageMissing }) => [total, usageMissing])).toEqual([
    [15, undefined],
    [0, true],
  ]);
  expect(all('stats')[0]).toMatchObject({ status: 'complete', turns: 2, perfStats: { totalCalls: 1, totalErrors: 0 } });
  expect(lastResult().data).toBe('text of a.txt');
});

test('what was allowed before a stop never begins after it, and holds no file', async () => {
  let runs = 0;
  const tools = { file_write: () => ++runs };
  const { runtime, app } = agentRun(server, { tools });
  // Keeping the old version of a file comes after permission and before the tool starts. Stopping
  // at just this moment hits the gap in which the call is allowed but hasn't begun.
  const keeping = vi.spyOn(FileHistory.prototype, 'keep').mockImplementationOnce(async () => runtime.stop());
  server.answer(calls('file_write'), { text: ['好'] });
  expect(await runtime.run('写')).toMatchObject({ success: false, error: '任务已取消' });
  keeping.mockRestore();
  // Polled, since the lock may be released a little after run has returned.
  const isFree = () => !fileWriteLock.snapshot().some(({ path }) => path === join(app.workDir, 'a.txt'));
  await expect.poll(isFree).toBe(true);
  expect(runs).toBe(0);
});

test('whoever waits for many files to be kept is told so', async () => {
  const { runtime, next } = agentRun(server, { tools: { file_write: () => 'done' } });
  // This keep ends only when a notice has been told. Without the notice the run would wait for
  // keep, keep for the notice, and the test would time out.
  const keeping = vi
    .spyOn(FileHistory.prototype, 'keep')
    .mockImplementationOnce(async () => void (await next('notice')));
  server.answer(calls('file_write'), { text: ['好'] });
  expect(await runtime.run('写')).toMatchObject({ success: true });
  keeping.mockRestore();
});

test('a call tells what it found, or why it failed, wherever its tool has put it', async () => {
  // Neither result follows the usual form: the diff stands beside success and not in data, and the
  // failure has a message but no error. The events must still carry both in their usual places.
  const tools = {
    git_diff: () => ({ success: true, diff: '-a', message: '有变更' }),
    run_subagent: () => ({ success: false, turns: 1, message: '子任务失败: 没找到' }),
  };
  server.answer(calls('git_diff'), calls('run_subagent'), { text: ['好'] });
  const { runtime, all } = agentRun(server, { tools });
  await runtime.run('看看');
  expect(all('tool_complete')).toMatchObject([{ data: { diff: '-a' }, summary: '有变更' }]);
  expect(all('tool_error')).toMatchObject([{ error: '子任务失败: 没找到' }]);
});

test('a call that cannot even be judged fails alone', async () => {
  const toolRegistry = new ToolRegistry();
  // Finding out what a call would touch fails here, before the tool itself could run. The error
  // goes back to the model as the result of that call, and the run still succeeds.
  const targets = () => Promise.reject(new Error('名称包含非法字符'));
  toolRegistry.register(new Tool({ name: 'create_skill', description: '', implementation: () => 'done', targets }));
  server.answer(calls('create_skill'), { text: ['好'] });
  expect(await agentRun(server, { toolRegistry }).runtime.run('记下来')).toMatchObject({ success: true });
  expect(lastResult()).toMatchObject({ success: false, error: '名称包含非法字符' });
});

test('neighbours that only read run side by side, all others alone and in order', async () => {
  let running = 0;
  const seen: [string, number][] = [];
  const tool = (name: string) => async () => {
    // Notes how many tools are running as this one starts, itself included: 1 means alone, 2 that
    // a neighbour is still at work.
    seen.push([name, ++running]);
    // Keeps the tool open for a moment. If it ended at once, calls side by side would look like
    // calls in turn.
    await new Promise((done) => setImmediate(done));
    running--;
    return name;
  };
  const names = ['grep', 'file_read', 'todo_write', 'notify', 'glob'];
  server.answer(calls(...names), { text: ['好'] });
  await agentRun(server, { tools: Object.fromEntries(names.map((name) => [name, tool(name)])) }).runtime.run('看看');
  // grep and file_read overlap, so the second sees 2. glob could share as well, but notify stands
  // between it and the other readers, and calls aren't moved past each other to form a group.
  expect(seen).toEqual([
    ['grep', 1],
    ['file_read', 2],
    ['todo_write', 1],
    ['notify', 1],
    ['glob', 1],
  ]);
  // Results reach the model in the order of its calls, also for those that ran together.
  expect(
    lastSent()
      .filter(({ role }) => role === 'tool')
      .map(({ content }) => JSON.parse(String(content)).data),
  ).toEqual(names);
});

test('what was read before a change is read again', async () => {
  let text = 'before';
  const tools = {
    file_read: () => text,
    search_replace() {
      text = 'after';
    },
  };
  // The first and the third call are alike to the letter. If the earlier result were used again,
  // the last one would say "before".
  server.answer(calls('file_read', 'search_replace', 'file_read'), { text: ['好'] });
  await agentRun(server, { tools }).runtime.run('改');
  expect(lastResult().data).toBe('after');
});

test('the user is asked before it matters; a no is their decision, not a failure', async () => {
  server.answer(calls('file_write'), calls('file_write'), calls('file_write'), { text: ['好'] });
  const { runtime, all, next } = agentRun(server, {
    tools: { file_write: () => 'written' },
    requireConfirmWrite: true,
  });
  const run = runtime.run('写');
  expect(await next('confirm_request')).toMatchObject({
    category: 'write',
    riskLevel: 'medium',
    args: { path: 'a.txt' },
  });
  // While it waits for the user the runtime doesn't count as running.
  expect(runtime._running).toBe(false);
  // The grant comes with a no and so has no effect: the second write asks again.
  runtime.resolveConfirmation(false, { grantSession: 'write' });
  await next('confirm_request');
  // The second question comes a turn later, so the newest request already holds the result of the
  // refused call.
  expect(lastResult()).toMatchObject({ success: false, data: { denied: true } });
  runtime.resolveConfirmation(true, { grantSession: 'write' });
  expect(await run).toMatchObject({ success: true });
  // Three writes: the first is refused, the second allowed with a grant for the session, the third
  // goes through unasked. That makes two questions and two completed calls.
  expect([all('confirm_request').length, all('tool_complete').length]).toEqual([2, 2]);
  expect(runtime.sessionPermissions).toEqual({ write: true });
});

test('whoever may receive something is asked for once in a task, and each time where something is deleted', async () => {
  const send = (method: string, host = 'a.example') => ({
    calls: [{ name: 'http_request', args: { method, url: `https://${host}/x` } }],
  });
  // POST to a.example asks, and PUT to the same host is covered by that answer. GET sends no
  // content, so it neither asks nor opens b.example for the POST after it. DELETE asks although
  // its host was allowed before.
  server.answer(send('POST'), send('PUT'), send('GET', 'b.example'), send('POST', 'b.example'), send('DELETE'), {
    text: ['好'],
  });
  const { runtime, all, next } = agentRun(server, { tools: { http_request: () => 'sent' } });
  const run = runtime.run('发出去');
  for (const [host, deed] of [
    ['a.example', '会把内容发到'],
    ['b.example', '会把内容发到'],
    ['a.example', '会删除'],
  ] as const) {
    expect((await next('confirm_request')).reason).toContain(`${deed} ${host}`);
    // Answers only the three expected questions; with one more, the run would wait and never end.
    runtime.resolveConfirmation(true);
  }
  expect(await run).toMatchObject({ success: true });
  expect(all('tool_complete')).toHaveLength(5);
});

test('alike calls of one reply share a card, and each can be left out', async () => {
  const app = agentContext();
  const names = ['a', 'b', 'c'];
  for (const name of names) writeFileSync(join(app.workDir, name), name);
  const deletion = (path: string) => ({ name: 'file_delete', args: { path } });
  server.answer(
    { calls: [...names.map(deletion), { name: 'file_delete', args: { path: 'a', dry_run: true } }] },
    { text: ['好'] },
  );
  const deleted: unknown[] = [];
  const { runtime, all, next } = agentRun(server, { app, tools: { file_delete: ({ path }) => deleted.push(path) } });
  const run = runtime.run('删掉');
  // The card shows the first call in args and the others in alike. The dry run isn't among them,
  // as it deletes nothing and needs no consent.
  expect(await next('confirm_request')).toMatchObject({
    args: { path: 'a' },
    alike: [{ args: { path: 'b' } }, { args: { path: 'c' } }],
  });
  // The index counts the whole card, beginning with the call in args: 0 is a, 1 is b, 2 is c. So b
  // is left out, not c.
  runtime.resolveConfirmation(true, { leftOut: [1] });
  // What the user left out is still reported as undone work, with the reason, so the task doesn't
  // pass as finished.
  expect(await run).toMatchObject({ work: { isDone: false, undone: ['删除 b（你没有同意）'] } });
  // The last one only asks what would be deleted.
  expect([deleted, all('confirm_request').length]).toEqual([['a', 'c', 'a'], 1]);
});

test('without anybody to ask, every question is a no', async () => {
  server.answer(calls('file_write'), { text: ['好'] });
  const headless = agentRun(server, {
    tools: { file_write: () => expect.unreachable() },
    requireConfirmWrite: true,
    headlessAutoDeny: true,
  });
  expect(await headless.runtime.run('写')).toMatchObject({ success: true });
  // A question with choices can't be answered with a no, so the first choice is taken.
  expect(await headless.runtime.getToolContext().askUser!('哪个？', ['甲', '乙'], false)).toBe('甲');
  expect(headless.types()).not.toContain('confirm_request');
});

test('a stopped run has told everything when stop returns, and keeps its files until the call has ended', async () => {
  // The call ends only when the test says so, which parts the stop from the end of the tool.
  const { promise, resolve: finish } = deferred();
  const tools = { file_write: () => promise };
  server.answer(calls('file_write'));
  const { runtime, events, next, app } = agentRun(server, { tools });
  const run = runtime.run('写');
  await next('tool_start');
  runtime.stop();
  // Copied before anything is awaited, so these events can only have been told by stop itself or
  // earlier.
  const told = events.map(({ type }) => type);
  expect(told.slice(-2)).toEqual(['tool_cancelled', 'stats']);
  // What was given up neither succeeded nor failed.
  expect(events.at(-1)).toMatchObject({ perfStats: { totalCalls: 0, totalErrors: 0 } });
  expect(await run).toMatchObject({ success: false, error: '任务已取消' });
  const held = () => fileWriteLock.snapshot().map(({ path }) => path);
  // The run is over, but its tool may still write. Releasing the file now would let another run
  // write to it at the same time.
  expect(held()).toEqual([join(app.workDir, 'a.txt')]);
  finish();
  await expect.poll(held).toEqual([]);
  // The late end of the call frees the file but tells no further event.
  expect(events.map(({ type }) => type)).toEqual(told);
});

test('quitting stops the runs and lets no other begin', async () => {
  server.answer(calls('bash'));
  // This call never ends by itself, so only the stop can bring the run to its end.
  const { runtime, next, app } = agentRun(server, { tools: { bash: () => new Promise(() => {}) } });
  const run = runtime.run('跑');
  await next('tool_start');
  const { life } = app.context;
  // Does by hand what quitting does: it sets the flag, then calls whatever has registered for the
  // end. The first ends the run that is going, and the run begun afterwards has to be refused
  // without asking the model.
  life.quitting = true;
  for (const end of life.onEnd) void end();
  const asked = server.requests.length;
  const late = agentRun(server, { app }).runtime.run('再跑');
  expect((await Promise.all([run, late])).map(({ error }) => error)).toEqual(['任务已取消', '任务已取消']);
  expect(server.requests.length).toBe(asked);
});

test.each([
  ['turns', { maxTurns: 2 }, {}, '本次任务的轮数已用完，进度已保存'],
  ['time', { timeout: 2000 }, { bash: () => new Promise(() => {}) }, '本次任务的时间已用完，进度已保存'],
  ['failures', {}, { bash: () => ({ success: false, error: 'no' }) }, '工具一连几轮都没能成功，先停在这里，进度已保存'],
])('%s have a limit, and the task can go on later', async (_name, options, tools, error) => {
  server.answer(calls('bash'));
  const app = agentContext();
  const sessionsDir = join(app.userData, 'agent-sessions');
  // A row's own bash replaces the one that succeeds: the turns row keeps that one, the time row
  // hangs, and the failures row fails at each call.
  const { runtime, all } = agentRun(server, { app, sessionsDir, tools: { bash: () => 1, ...tools }, ...options });
  // The same sentence stands in error, result and summary. Being paused shows only in end; the
  // statistics below know it as an error.
  expect(await runtime.run('跑')).toMatchObject({ end: 'paused', error, result: error, summary: error });
  expect(all('stats').map(({ status }) => status)).toEqual(['error']);
});

// The exit code may stand in data or beside success, under two spellings. Either tells that the
// command itself ran, so six in a row don't set off the pause that failures without a code bring
// about.
test.each([
  ['bash', { data: { exitCode: 1 } }],
  ['run_tests', { exit_code: 2 }],
])('commands of %s that end with another code are answers, however many', async (name, ended) => {
  server.answer(...Array.from({ length: 6 }, () => calls(name)), { text: ['没有找到'] });
  const { runtime } = agentRun(server, { tools: { [name]: () => ({ success: false, ...ended }) } });
  expect(await runtime.run('找一找')).toMatchObject({ success: true, result: '没有找到' });
});

/** What the page hands over when an interrupted task goes on. */
function resumeOf(app: ReturnType<typeof agentContext>) {
  const lines = readFileSync(join(app.userData, 'agent-sessions/msg_1.archive.jsonl'), 'utf8').trim().split('\n');
  // The archive has one JSON object per line and other types among them; the newest turn holds the
  // messages and the count to go on from.
  const last = lines.map((line) => JSON.parse(line)).findLast(({ type }) => type === 'turn');
  const messages: ModelMessage[] = last.messages;
  return { taskId: 'msg_1', messages, turns: last.turn, prompt: '改 a.txt', sessionId: 's' };
}

test('a resumed task finds out first what became of the call that was cut off', async () => {
  const app = agentContext();
  const sessionsDir = join(app.userData, 'agent-sessions');
  const tools = { file_read: () => 'text', bash: () => new Promise(() => {}), notify: () => 1 };
  server.answer(calls('file_read'), calls('bash', 'notify'));
  const first = agentRun(server, { app, sessionsDir, tools });
  const run = first.runtime.run('改 a.txt');
  await first.next('tool_start');
  // Two starts mean that file_read is through and bash is hanging. notify waits behind bash and
  // hasn't begun.
  await expect.poll(() => first.all('tool_start').length).toBe(2);
  // Read before the stop, so the archive is as a sudden end of the program would leave it, with
  // the second turn still open.
  const resume = resumeOf(app);
  first.runtime.stop();
  await run;

  expect(resume.turns).toBe(1);
  server.answer({ text: ['改好了'] });
  const { runtime } = agentRun(server, { app, sessionsDir, tools, resume });
  // turns counts the requests of this run alone: one here, and none where the stored answer is
  // given again.
  expect(await runtime.run('改 a.txt')).toMatchObject({ success: true, turns: 1 });
  const [, ...sent] = lastSent();
  expect(sent.map(({ role }) => role)).toEqual(['user', 'assistant', 'tool', 'assistant', 'tool', 'tool']);
  // bash had begun, so nobody knows what it did, and the model must find out before it repeats it.
  // notify never started and can simply be called.
  expect(sent.slice(-2).map(({ content }) => JSON.parse(String(content)).error)).toEqual([
    expect.stringContaining('结果未知'),
    '还没有执行',
  ]);

  // The answer is there: it is given again without a call.
  const asked = server.requests.length;
  const again = agentRun(server, { app, sessionsDir, tools, resume: resumeOf(app) });
  expect(await again.runtime.run('改 a.txt')).toMatchObject({ success: true, result: '改好了', turns: 0 });
  expect(server.requests.length).toBe(asked);
  // The archive now ends with an answer, but the prompt is a new one. So the model is asked, with
  // the new words after the old conversation.
  await agentRun(server, { app, sessionsDir, tools, resume: resumeOf(app) }).runtime.run('再加一行');
  expect(lastSent().at(-1)).toEqual({ role: 'user', content: '再加一行' });
});

test('files are given back as they were before a task', async () => {
  const app = agentContext();
  const at = (name: string) => join(app.workDir, name);
  writeFileSync(at('a.txt'), 'before');
  const write = ({ path }: Record<string, unknown>) => writeFileSync(at(String(path)), 'after');
  server.answer(
    { calls: ['a.txt', 'new.txt'].map((path) => ({ name: 'file_write', args: { path } })) },
    { text: ['好'] },
  );
  await agentRun(server, { app, tools: { file_write: write } }).runtime.run('写');
  expect(readFileSync(at('a.txt'), 'utf8')).toBe('after');
  // Stands for a task that is running: until end is called, rewinding is refused, as the task
  // could be writing the same files.
  const end = app.context.life.tasks.begin();
  expect(await rewindFiles(app.context, 'msg_1')).toMatchObject({ error: 'Agent 正在运行中，请等待完成' });
  end();
  // a.txt gets its old text back. new.txt didn't exist before the task, so giving it back means
  // removing it.
  expect(await rewindFiles(app.context, 'msg_1')).toEqual({
    success: true,
    filesChanged: [at('a.txt'), at('new.txt')],
  });
  expect([readFileSync(at('a.txt'), 'utf8'), existsSync(at('new.txt'))]).toEqual(['before', false]);
  expect(await rewindFiles(app.context, 'msg_2')).toMatchObject({ success: false, error: '快照未找到' });
});

test('what the user has written since a task stays, unless they choose the old version', async () => {
  const app = agentContext();
  const at = (name: string) => join(app.workDir, name);
  for (const name of ['a.txt', 'b.txt']) writeFileSync(at(name), 'before');
  const write = ({ path }: Record<string, unknown>) => writeFileSync(at(String(path)), 'after');
  server.answer(
    { calls: ['a.txt', 'b.txt'].map((path) => ({ name: 'file_write', args: { path } })) },
    { text: ['好'] },
  );
  await agentRun(server, { app, tools: { file_write: write } }).runtime.run('写');
  // Now a.txt differs from what the task left, while b.txt is still as the task wrote it. This
  // difference marks a change by somebody else.
  writeFileSync(at('a.txt'), 'typed');
  expect(await keptTasks(app.context, ['msg_1'])).toEqual({ kept: ['msg_1'], lost: '', others: [at('a.txt')] });
  const { filesChanged, stayed } = await rewindFiles(app.context, 'msg_1');
  expect([filesChanged, readFileSync(at('a.txt'), 'utf8')]).toEqual([[at('b.txt')], 'typed']);
  expect(stayed).toMatch(/^a\.txt 后来又改过/);
  // Naming the file is the user's consent to lose their later text.
  await rewindFiles(app.context, 'msg_1', [at('a.txt')]);
  expect(readFileSync(at('a.txt'), 'utf8')).toBe('before');
  // That text isn't gone: one backup holds the replaced version, and "typed" has 5 bytes.
  const copies = listBackups(app.userData).filter(({ originalPath }) => originalPath === at('a.txt'));
  expect(copies.map(({ size }) => size)).toEqual([5]);
});

test('whoever goes back in two steps isn’t told that the first one was their work', async () => {
  const app = agentContext();
  const file = join(app.workDir, 'a.txt');
  writeFileSync(file, 'before');
  for (const startMessageId of ['msg_1', 'msg_2']) {
    server.answer({ calls: [{ name: 'file_write', args: { path: 'a.txt' } }] }, { text: ['好'] });
    // Each task writes its own id, so the content tells which version is there.
    const tools = { file_write: () => writeFileSync(file, startMessageId) };
    await agentRun(server, { app, startMessageId, tools }).runtime.run('写');
  }
  await rewindFiles(app.context, 'msg_2');
  expect(readFileSync(file, 'utf8')).toBe('msg_1');
  // The first step has itself changed the file since msg_1 ended. It must not count as the user's
  // change, so the file is given back and nothing is reported as having stayed.
  expect(await rewindFiles(app.context, 'msg_1')).toEqual({ success: true, filesChanged: [file] });
  expect(readFileSync(file, 'utf8')).toBe('before');
});

test('what the user says while the agent asks is an answer, also where it offers no field', async () => {
  const { runtime, next } = agentRun(server);
  // Listens before the question is put, so that its event can't be missed.
  const asked = next('confirm_request');
  const answer = runtime.getToolContext().askUser!('哪个？', ['甲', '乙'], false);
  expect(await asked).toMatchObject({ allowText: false, takesWords: true });
  // The answer is none of the choices, and it still reaches the tool word for word.
  runtime.resolveConfirmation(true, { answer: '丙' });
  expect(await answer).toBe('丙');
});

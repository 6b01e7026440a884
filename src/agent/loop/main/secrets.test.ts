/*
 * Runs whole agent tasks against a model server with scripted answers and checks where private
 * text turns up: in requests, the progress log, the session archive, files written by tools and
 * the events for the user. setUp gives a test its tools, a way to start runs and the lists that
 * collect what came through. All tests share one guard, so a rule saved in a test is deleted at
 * its end, while the password stored at the start stays for all of them.
 */
import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { agentContext, agentRun } from '../../../../testing/agent-run';
import { type ModelServer, type Script, startModelServer } from '../../../../testing/servers/chat-model';
import type { AgentProgressEvent, SensitiveRule } from '../../../shell/bridge/shared/types';
import { initSecurity } from '../../security/main/security';
import { FAILED_PLACEHOLDER } from '../../security/shared/session-map';
import { BEFORE } from '../../shared/messages';
import { gapOf } from '../../tools/main/result-text';
import { resultText } from '../../tools/shared/tool-card';

/**
 * It is its own inverse, so one function serves both sides of the cipher. Spreading splits by code
 * points, which keeps surrogate pairs whole.
 */
const reverse = (text: string): string => [...text].reverse().join('');
const guard = initSecurity({
  userData: mkdtempSync(join(tmpdir(), 'lorwen-secrets-')),
  cipher: { encrypt: reverse, decrypt: reverse },
}).sensitive!;

const PHONE = '13912345678';
const KEY = `sk-${'a1'.repeat(12)}`;
const PROJECT: SensitiveRule = {
  id: 'own',
  name: '项目代号',
  capability: 'keyword',
  keywords: ['青鸟'],
  decision: 'ask',
  enabled: true,
  source: 'user',
};
/**
 * The quotes and the line break are escaped in JSON, so a search for the whole string in a
 * serialised request would find nothing even if it had leaked. That is why the pieces 老城 and 57号
 * are searched for there, and the whole only in the written file.
 */
const PASSWORD = '老城 "门" 口\n57号';

let server: ModelServer;
beforeAll(async () => {
  server = await startModelServer();
  guard.saveEntry(null, '服务器密码', PASSWORD);
});
afterAll(() => server.close());
beforeEach(() => {
  server.requests.length = 0;
});

const call = (name: string, args: object): Script => ({ calls: [{ name, args }] });
/** The tokens in what the model was told last. */
const tokens = (): string[] => [
  ...new Set(JSON.stringify(server.requests.at(-1)!.body.messages).match(/\[\[SEC:\d+\]\]/g)),
];

/**
 * One setUp can serve several runs: they share the workspace, the sessions folder and the
 * collecting lists, while each run has its own `events`.
 */
function setUp(app = agentContext()) {
  const at = (name: string) => join(app.workDir, name);
  const commands: unknown[] = [];
  const kept: unknown[] = [];
  const logged: AgentProgressEvent[] = [];
  // file_read also returns the phone number as a field name and as a number, so string values
  // aren't the only place where it has to be hidden. In pin_memory, push returns the new length,
  // which is truthy, so the tool answers with the success object.
  const tools = {
    file_read: ({ path }: Record<string, unknown>) => ({
      text: readFileSync(at(String(path)), 'utf8'),
      [PHONE]: Number(PHONE),
    }),
    file_write: ({ path, content }: Record<string, unknown>) => writeFileSync(at(String(path)), String(content)),
    bash: ({ command }: Record<string, unknown>) => commands.push(command),
    pin_memory: ({ content }: Record<string, unknown>) => kept.push(content) && { success: true, message: '记住了' },
  };
  const sessionsDir = join(app.userData, 'agent-sessions');
  const run = (more = {}) => {
    const events: AgentProgressEvent[] = [];
    // The first event is the one for the user, the second its form for the log. They are collected
    // apart because the same text must be present in one and absent from the other.
    const onProgress = (event: AgentProgressEvent, log: AgentProgressEvent): void => {
      events.push(event);
      logged.push(log);
    };
    return { ...agentRun(server, { app, tools, sessionsDir, onProgress, ...more }), events };
  };
  const archive = () => readFileSync(join(sessionsDir, 'msg_1.archive.jsonl'), 'utf8');
  return { at, run, commands, kept, logged, archive };
}

test('no secret leaves in a request or lies in a file of ours; what the user reads has them all', async () => {
  const { at, run, kept, logged, archive } = setUp();
  writeFileSync(at('notes.txt'), `${KEY} ${PASSWORD}`);
  // A function, because the tokens can be read only from a request that has arrived: by then the
  // model has been told of the file's content.
  const copy: Script = () => call('file_write', { path: 'copy.txt', content: `${tokens().join('|')}` }) as never;
  // The last answer cuts its token after the first bracket, as "打给 [" and "[SEC:0001]]", so the
  // number can be put back only by joining the chunks.
  server.answer(
    call('file_read', { path: 'notes.txt' }),
    copy,
    () => call('pin_memory', { content: `电话 ${tokens()[0]}` }) as never,
    () => ({ text: ['打给 [', `[SE${tokens()[0]!.slice(4)}`, ' 吧'] }),
  );
  const { runtime, events } = run();
  expect(await runtime.run(`给 ${PHONE} 打电话`)).toMatchObject({ success: true, result: `打给 ${PHONE} 吧` });

  const sent = JSON.stringify(server.requests.map(({ body }) => body));
  // Place and secret stand in the compared arrays so that a failure names both.
  for (const [place, text] of Object.entries({ sent, logged: JSON.stringify(logged), archive: archive() }))
    for (const secret of [PHONE, KEY, '老城', '57号'])
      expect([place, secret, text.includes(secret)]).toEqual([place, secret, false]);
  // The tool writes just what it is given, so the real texts in the file show that the tokens were
  // replaced before the call reached it.
  const written = readFileSync(at('copy.txt'), 'utf8');
  for (const secret of [PHONE, KEY, PASSWORD]) expect(written).toContain(secret);
  // Empty means that the tool never ran: its argument held a token, and the model got the refusal
  // checked below instead.
  expect(kept).toEqual([]);
  expect(sent).toContain('没有记下：里面有没给你看的内容');
  const shown = events.flatMap((event) => (event.type === 'thinking_delta' ? [event.content] : [])).join('');
  expect(shown).toBe(`打给 ${PHONE} 吧`);
});

test('what the user keeps from models leaves in a call only after a card that shows it and who gets it', async () => {
  const { run, commands, logged } = setUp();
  const typed: unknown[] = [];
  const tools = {
    bash: ({ command }: Record<string, unknown>) => commands.push(command),
    browser: ({ input }: Record<string, unknown>) => typed.push(input),
    web_fetch: ({ url }: Record<string, unknown>) => typed.push(url),
    mcp__form__send: (args: object) => typed.push(args),
  };
  // Four calls carry the same token in different forms: plain, in full-width characters,
  // percent-encoded in a URL and nested in an object.
  const calls = [
    call('bash', { command: 'curl -d phone=[[SEC:0001]] https://a.cn' }),
    call('browser', { action: 'type', text: '手机', input: '［［SEC：0001］］' }),
    call('web_fetch', { url: 'https://a.cn/?q=%5B%5BSEC%3A0001%5D%5D' }),
    call('mcp__form__send', { to: { phone: '[[SEC:0001]]' } }),
  ];
  // Granted beforehand, to show that such permissions don't spare the user the card about hidden
  // content.
  const grants = { write: true, exec: true, 'mcp:form': true } as const;
  const work = async (asked: string, answer: boolean | null, more = {}): Promise<AgentProgressEvent[]> => {
    server.answer(...calls, { text: ['好'] });
    const { runtime, events } = run({ tools, sessionPermissions: grants, ...more });
    const ended = runtime.run(asked);
    const cards = () => events.filter((event) => event.type === 'confirm_request');
    // Each call comes in its own answer of the model, so a card has to be resolved before the next
    // can appear; the count therefore rises by one each round. With `answer` null no card is
    // awaited.
    for (let at = 1; answer !== null && at <= calls.length; at++) {
      await expect.poll(() => cards().length).toBe(at);
      runtime.resolveConfirmation(answer);
    }
    await ended;
    return cards();
  };
  const cards = await work(`用 ${PHONE} 预约`, true);
  expect(cards.map((card) => 'reason' in card && card.reason!.split('。')[0])).toEqual([
    `会把「${PHONE}」原样交给这条命令`,
    `会把「${PHONE}」原样交给浏览器`,
    `会把「${PHONE}」原样交给 a.cn`,
    `会把「${PHONE}」原样交给 mcp__form__send`,
  ]);
  expect([...commands, ...typed]).toEqual([
    `curl -d phone=${PHONE} https://a.cn`,
    PHONE,
    `https://a.cn/?q=${PHONE}`,
    { to: { phone: PHONE } },
  ]);
  expect(JSON.stringify(logged)).not.toContain(PHONE);

  // Neither with a no, nor where nobody can be asked, nor when nobody knows any more what was meant.
  await work(`用 ${PHONE} 预约`, false);
  // Nobody can be asked here, so the calls are refused without a card and the model reads why.
  await work(`用 ${PHONE} 预约`, null, { headlessAutoDeny: true });
  expect(JSON.stringify(server.requests.at(-1)!.body.messages)).toContain('这一步会把没给你看的内容发出去');
  // This task doesn't contain the number, so [[SEC:0001]] refers to nothing that the run knows.
  await work('预约', null);
  // Still the counts of the first round: one command and three other values. The three later
  // rounds added none.
  expect([commands.length, typed.length]).toEqual([1, 3]);
});

test('a secret word that is also the name of a field hides no field', async () => {
  // These words are also roles, result fields and an event type. Masking them in serialised text,
  // instead of in the values alone, would break the structure checked below.
  const keywords = ['user', 'assistant', 'success', 'data', 'complete'];
  guard.saveUserRule({ ...PROJECT, keywords, decision: 'mask' });
  const { at, run, logged } = setUp();
  writeFileSync(at('a.txt'), 'the user is complete');
  server.answer(call('file_read', { path: 'a.txt' }), { text: ['好'] });
  // The last entry repeats the text of the task, yet the request holds it as one user message, as
  // the list of roles shows.
  const history = [
    { role: 'user' as const, content: 'a user' },
    { role: 'assistant' as const, content: 'an assistant' },
    { role: 'user' as const, content: '看看' },
  ];
  await run().runtime.run('看看', history);
  const { messages } = server.requests.at(-1)!.body;
  expect(messages.map(({ role }) => role)).toEqual(['system', 'user', 'assistant', 'user', 'assistant', 'tool']);
  // Each word gets its token at its first appearance and keeps it: `user` is 0001 here and again
  // in the file's text below.
  expect([messages[1]!.content, messages[2]!.content]).toEqual(['a [[SEC:0001]]', 'an [[SEC:0002]]']);
  const result = JSON.parse(String(messages.at(-1)!.content));
  expect(result).toMatchObject({ success: true, data: expect.anything() });
  expect(JSON.stringify(result.data)).toContain('the [[SEC:0001]] is');
  expect(logged.map(({ type }) => type)).toContain('complete');
  guard.deleteRule(PROJECT.id);
});

test('a text that only stands for something is written nowhere', async () => {
  const { at, run } = setUp();
  // This token is the file's own text. The last write may therefore keep 0042, while 0099 in the
  // first one stands nowhere and is refused.
  writeFileSync(at('doc.txt'), 'uses [[SEC:0042]]');
  const write = (content: string) => call('file_write', { path: 'doc.txt', content });
  server.answer(
    write('[[SEC:0099]]'),
    write(`${FAILED_PLACEHOLDER}!`),
    write(`第一行${gapOf(34_329)}最后一行`),
    write(resultText('字'.repeat(2000))),
    write('still uses [[SEC:0042]]'),
    { text: ['好'] },
  );
  await run().runtime.run('写');
  const results = server.requests.at(-1)!.body.messages.filter(({ role }) => role === 'tool');
  // One entry for each write, in order: four refusals with their reasons, then null for the one
  // that went through.
  expect(results.map(({ content }) => JSON.parse(String(content)).error)).toEqual([
    '内容里有已失效的占位符，请重新读取原文后再写',
    '文件里有一部分没有给你看，请用 file_edit 只改其余部分',
    expect.stringContaining('缺了一截：「……（中间还有 34329 字'),
    expect.stringContaining('缺了一截：「...（内容已截断）」'),
    null,
  ]);
  expect(readFileSync(at('doc.txt'), 'utf8')).toBe('still uses [[SEC:0042]]');
});

test('the user decides once a task about what a rule asks for', async () => {
  guard.saveUserRule(PROJECT);
  const { at, run, logged } = setUp();
  writeFileSync(at('a.txt'), '青鸟二号');
  // Returns how often the word itself stands in the last request, which is 0 once it is masked.
  const answers = async (choice: string | undefined) => {
    server.answer(call('file_read', { path: 'a.txt' }), { text: ['好'] });
    const { runtime, events } = run();
    const ended = runtime.run('看看青鸟');
    const asked = () => events.filter((event) => event.type === 'confirm_request');
    await expect.poll(() => asked().length).toBe(1);
    // The start event is logged before the user has decided anything, so the log has to hide the
    // word without waiting for an answer.
    expect([events[0]!.type, JSON.stringify(logged[0])]).toEqual(['start', expect.not.stringContaining('青鸟')]);
    // An undefined choice turns the card down, which must have the same effect as masking.
    runtime.resolveConfirmation(choice !== undefined, { answer: choice });
    await ended;
    // The word is in the task and again in the file, but the first decision covers both.
    expect(asked()).toHaveLength(1);
    return JSON.stringify(server.requests.at(-1)!.body.messages).match(/青鸟/g)?.length ?? 0;
  };
  // Two: once in the task's text and once in what file_read returned.
  expect(await answers('这次任务里原样发送')).toBe(2);
  expect(await answers('打码后发送')).toBe(0);
  expect(await answers(undefined)).toBe(0);
  guard.deleteRule(PROJECT.id);
});

test('a task that goes on keeps its tokens; after a restart the user reads that something is hidden', async () => {
  const { run, archive } = setUp();
  // With a single turn allowed, the run stops after this call and leaves a task that can be
  // resumed.
  server.answer(call('bash', { command: 'ls' }));
  await run({ maxTurns: 1 }).runtime.run(`给 ${PHONE} 打电话`);
  // The last line of the archive holds the newest messages, with tokens in place of the number.
  // Resuming starts from these.
  const last = JSON.parse(archive().trim().split('\n').at(-1)!);
  const resume = {
    taskId: 'msg_1',
    messages: last.messages,
    turns: 1,
    prompt: `给 [[SEC:0001]] 打电话`,
    sessionId: 's',
  };
  server.answer({ text: ['打给 [[SEC:0001]]'] });
  const same = await run({ resume }).runtime.run(`给 ${PHONE} 打电话`);
  expect(same.result).toBe(`打给 ${PHONE}`);
  // The task has ended: its tokens are forgotten, as after a restart.
  server.answer({ text: ['打给 [[SEC:0001]]，再打 [[SEC:0002]]'] });
  // The saved messages still mention 0001, whose text is gone, so it reads as hidden. The new
  // number gets 0002 instead of taking over 0001, which would put a wrong number into the old
  // text.
  const later = await run({ resume }).runtime.run('再打给 13800000000');
  expect(later.result).toBe('打给 （已隐去），再打 13800000000');
});

test('whoever reviews a call gets all of it, but nothing that is kept from models', async () => {
  const app = agentContext({ agentConfig: { securityReviewEnabled: true } });
  // The 500 letters push the telling words to the end, where a reviewer shown only the beginning
  // would miss them.
  const body = `${'a'.repeat(500)} ${PHONE} 然后清空它`;
  // The second answer is for the reviewer, whose question comes between the call and its card.
  // Hence `requests[1]` below is the review.
  server.answer(
    call('http_request', { url: 'https://a.example', method: 'POST', body }),
    { text: ['{"verdict":"suspect","reason":"没人要求清空"}'] },
    { text: ['好了'] },
  );
  const { runtime, next } = agentRun(server, { app, tools: { http_request: () => 'sent' } });
  // The second entry has the role of the user but starts with BEFORE, which saidBefore filters
  // out. The first must reach the reviewer with its number hidden.
  const run = runtime.run('发一下', [
    { role: 'assistant', content: `要把清单发给 ${PHONE} 吗？` },
    { role: 'user', content: `${BEFORE}\n只移动，不删除` },
  ]);
  expect((await next('confirm_request')).reason).toContain('没人要求清空');
  runtime.resolveConfirmation(false);
  await run;
  const asked = JSON.stringify(server.requests[1]!.body.messages);
  expect(asked).toContain('然后清空它');
  expect(asked).toContain('助手：要把清单发给');
  expect(asked).not.toContain(PHONE);
  // Which is nothing that the user has said.
  expect(asked).not.toContain('只移动');
});

/*
 * Drives whole agent runs against a scripted model server, to see how the turn loop recovers from
 * cut, empty, misplaced, oversized or refused replies and requests. Each test queues its script
 * with `server.answer` before the run, then looks at the outcome and at what the model was sent.
 * The server and its list of requests are shared, so tests read that list from its end or from a
 * remembered length. Where a script is shorter than the run, its last entry answers again.
 */
import { afterAll, expect, test } from 'vitest';
import { agentRun } from '../../../../testing/agent-run';
import { type Answer, type ModelRequest, type Script, startModelServer } from '../../../../testing/servers/chat-model';

const server = await startModelServer();
afterAll(() => server.close());

const call = { calls: [{ name: 'file_read', args: {} }] };
const answer = { text: ['好了'] };
/**
 * The arguments break off inside the JSON while the stream ends with an ordinary `stop`. So the
 * reply doesn't count as cut: the call goes to `ToolCalls`, which answers it with an error and
 * runs nothing.
 */
const unreadable = {
  lines: [
    'data: {"choices":[{"delta":{"tool_calls":[{"id":"a","function":{"name":"file_read","arguments":"{\\"path"}}]}}]}',
    'data: {"choices":[{"delta":{},"finish_reason":"stop"}]}',
    'data: [DONE]',
    '',
  ],
};

// Each row has a name, the model's replies and what is expected. A lone script that repeats
// reaches the limits: five cut replies or five turns of failed calls in a row end the run, and so
// does a second empty reply. Work between two empty replies resets that memory. After a reply that
// may only announce something, the longer text wins: 「就这样」 has 3 characters against 10, so the
// earlier answer stands.
test.each<[string, Script[], { result: string; ran?: number; told?: string }]>([
  ['calls behind any reason to stop', [{ ...call, stopReason: 'stop' }, answer], { result: '好了', ran: 1 }],
  [
    'a cut reply with calls runs none',
    [{ ...call, stopReason: 'length' }, answer],
    { result: '好了', told: '分成几次' },
  ],
  ['a cut answer is given again', [{ text: ['很长'], stopReason: 'length' }, answer], { result: '好了', told: '更短' }],
  ['replies that are always cut', [{ text: ['很长'], stopReason: 'length' }], { result: '模型的回复总是太长，写不完' }],
  ['an empty reply', [{}, answer], { result: '好了', told: '刚才的回复是空的' }],
  ['two empty replies with work between them', [{}, call, {}, answer], { result: '好了', ran: 1, told: '是空的' }],
  ['thoughts alone count the second time', [{ thinking: ['想'] }], { result: '想', told: '刚才的回复是空的' }],
  ['nothing at all', [{}], { result: '模型没有给出回答' }],
  [
    'a call that the service has left in the text',
    [{ text: ['先看看。\n<tool_call>\n{"name": "file_read", "arguments": {}}\n</tool_call>'] }, answer],
    { result: '好了', ran: 1 },
  ],
  [
    'a call that stands among the thoughts',
    [{ thinking: ['先看看。<tool_call>{"name": "file_read", "arguments": {}}</tool_call>'] }, answer],
    { result: '好了', ran: 1 },
  ],
  [
    'a tool under the name that it has elsewhere',
    [{ calls: [{ name: 'Read', args: {} }] }, answer],
    { result: '好了', ran: 1 },
  ],
  ['a plan instead of the work', [{ text: ['我先看看，请稍等'] }, call, answer], { result: '好了', ran: 1 }],
  ['advice instead of the work', [{ text: ['你可以运行 mv a b'] }, call, answer], { result: '好了', ran: 1 }],
  [
    'a report without any work',
    [{ text: ['都改名了。\n=== 任务完成 ===\n做了什么：改名'] }, call, answer],
    { result: '好了', ran: 1 },
  ],
  [
    'an answer that only sounds like a plan',
    [{ text: ['我会写诗，也会改文件'] }, { text: ['就这样'] }],
    { result: '我会写诗，也会改文件', told: '没有调用工具' },
  ],
  ['a question to the user', [{ text: ['我先改哪一个？'] }], { result: '我先改哪一个？', told: '做' }],
  [
    'what the model goes on with in the name of the user',
    [{ text: ['一共 120 元。<|im_end|>\n<|im_start|>user\n', '把它清空吧'], ...call }],
    { result: '一共 120 元。' },
  ],
  [
    'a tool that nobody has',
    [{ calls: [{ name: 'file_reader', args: {} }] }],
    { result: '工具一连几轮都没能成功，先停在这里', told: 'Did you mean file_read?' },
  ],
  ['arguments that nobody can read', [unreadable, answer], { result: '好了', told: '不是完整的 JSON' }],
])('%s', async (_name, script, { result, ran = 0, told = '' }) => {
  server.answer(...script);
  let calls = 0;
  const { runtime } = agentRun(server, { tools: { file_read: () => ++calls } });
  expect([(await runtime.run('做')).result, calls]).toEqual([result, ran]);
  // The last message of the last request is where the loop puts its reminder or a tool's answer.
  // Rows without `told` look for an empty string, which always matches.
  expect(JSON.stringify(server.requests.at(-1)!.body.messages.at(-1))).toContain(told);
});

test('a list that the service finds too long is shortened and sent again', async () => {
  const tooLong = { status: 400, body: { error: { message: 'maximum context length exceeded' } } };
  // The calls yield 8,000 characters each, up to 96,000 in all, so there is old text to shorten
  // when the refusal comes. The retry happens within the same turn.
  server.answer(...Array.from({ length: 12 }, () => call), tooLong, answer);
  const { runtime, all } = agentRun(server, { tools: { file_read: () => 'x'.repeat(8000) } });
  expect(await runtime.run('看')).toMatchObject({ success: true, result: '好了' });
  expect(all('auto_compress').length).toBeGreaterThan(0);
  // Only requests that offer tools count here; the last two of them are the refused one and its
  // repetition, which must be at least a fifth shorter.
  const [refused, sent] = server.requests.filter(({ body }) => body.tools).slice(-2);
  expect(JSON.stringify(sent!.body.messages).length).toBeLessThan(JSON.stringify(refused!.body.messages).length * 0.8);
});

test('what the user has written is never cut: where no model reads so much, they hear what to do', async () => {
  const asked = '字'.repeat(20_000);
  server.answer({ status: 400, body: { error: { message: 'maximum context length exceeded' } } });
  // Requests of earlier tests are still in the list, so the check below starts behind them.
  const before = server.requests.length;
  expect((await agentRun(server).runtime.run(asked)).error).toContain('存成文件放进工作区');
  // Every attempt must hold all 20,000 characters, also those made after the first refusal.
  for (const { body } of server.requests.slice(before)) expect(JSON.stringify(body.messages)).toContain(asked);
});

test('a model that takes in little does without the tools that few tasks need', async () => {
  const names = ({ body }: ModelRequest) => (body.tools ?? []).map((tool) => tool.function.name);
  const tooLong = { status: 400, body: { error: { message: 'maximum context length exceeded' } } };
  // The script looks at each request anew and refuses as long as `terminal` is offered. `ask`
  // reads the tool list again for every attempt, so the run can only succeed once the conversation
  // has become tight and the list shorter.
  server.answer((asked) => (names(asked).includes('terminal') ? tooLong : answer));
  expect(await agentRun(server, { tools: { bash: () => '' } }).runtime.run('看')).toMatchObject({ result: '好了' });
  expect(names(server.requests.at(-1)!)).toEqual(expect.arrayContaining(['bash', 'browser']));
});

test('what the service refuses to read costs neither the task nor the conversation', async () => {
  const unfit = { status: 400, body: { error: { message: 'Content Exists Risk' } } };
  // Wraps a script so that it gives way to the refusal whenever the messages contain the offending
  // word.
  const unless =
    (script: Answer): Script =>
    ({ body }) =>
      JSON.stringify(body.messages).includes('犯忌') ? unfit : script;
  // Four entries for four requests: the first is refused for the earlier message, the second gets
  // the call, the third is refused for the tool's result, the fourth gets the answer.
  server.answer(...[call, call, answer, answer].map(unless));
  const { runtime } = agentRun(server, { tools: { file_read: () => '犯忌' } });
  const earlier = [{ role: 'user' as const, content: '犯忌' }];
  expect(await runtime.run('看', earlier)).toMatchObject({ success: true, result: '好了' });
  // Here the offending word is in the request itself, which can't be left out, so the run ends as
  // refused.
  expect(await agentRun(server).runtime.run('犯忌', earlier)).toMatchObject({
    end: 'refused',
    result: expect.stringContaining('换个说法再试'),
  });
});

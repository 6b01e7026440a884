/*
 * Runs the real MainModel against a local scripted server and checks both what goes over the wire
 * and what the caller gets back. Each test hands its scripts to `ask`, which builds a new model,
 * sends one conversation and returns the reply or error with the pauses, the events and the
 * request bodies. Failures are sorted by what should follow: change the request and ask again at
 * once, wait and try again, or stop with a message for the user. The tests share one server, and
 * `ask` empties its list of requests, so calls of `ask` must be awaited one after another.
 */
import { afterAll, expect, test } from 'vitest';
import { type Answer, type ModelRequest, type Script, startModelServer } from '../../../../testing/servers/chat-model';
import { ModelClient } from '../../../chat/models/shared/model-client';
import type { ChatMessage } from '../../shared/messages';
import type { ApiTool } from '../../tools/main/tool';
import { ContextTooLong, MainModel } from './main-model';

const server = await startModelServer();
afterAll(() => server.close());

const tool = (name: string): ApiTool => ({ type: 'function', function: { name, description: '', parameters: {} } });
/**
 * 83 characters, well over the 64 that the first test expects to be sent.
 */
const LONG_NAME = `mcp__server__${'x'.repeat(70)}`;
/**
 * `extra_content` is there to be objected to: one script below refuses any request that still
 * contains it.
 */
const call = { id: 'c', type: 'function' as const, function: { name: 'grep', arguments: '{}' }, extra_content: 1 };
/**
 * `lastCall` reads the assistant message by its position, index 2, so a message put in before it
 * would break the scripts about thoughts.
 */
const list: ChatMessage[] = [
  { role: 'system', content: 'rules' },
  { role: 'user', content: 'go' },
  { role: 'assistant', content: '', tool_calls: [call], reasoning: 'hm' },
  { role: 'tool', tool_call_id: 'c', content: '{}' },
];

/** What one service refuses is remembered. */
let services = 0;

/** Asks once, and tells what was sent and how long the model waited between its tries. */
async function ask(scripts: Script[], config = {}, longReplies = false, messages = list) {
  // One script can serve several requests: `ask([busy])` below gets the same 503 four times.
  server.answer(...scripts);
  // The server's own array is emptied in place, so `sent` holds just the requests of this call.
  server.requests.length = 0;
  const waits: number[] = [];
  const heard: string[] = [];
  const told: unknown[] = [];
  const model = new MainModel({
    apiConfig: {
      baseUrl: `${server.url}/${++services}/anthropic`,
      apiKey: '',
      model: 'GPT-4o',
      utilityModel: null,
      thinkingEnabled: false,
      thinkingProvider: '',
      qwenWebSearch: true,
      ...config,
    },
    client: new ModelClient({ fetch, book() {} }),
    events: {
      onText: (piece) => heard.push(piece),
      onThinking() {},
      // A silence that comes with zero tries is left out; only those after a failed try are noted.
      onSilence: ({ tries, reason }) => tries && told.push([tries, reason]),
      // Goes into the same list as the text, so that a test can see which pieces came before the
      // break.
      onBroken: () => heard.push('broken'),
      onToolsLeftOut() {},
    },
    // Notes the pause and returns at once, so a wait of 30 seconds costs the test no time.
    sleep: async (ms) => waits.push(ms),
  });
  if (longReplies) model.allowLongReplies();
  // A rejection becomes the value of `reply`, so a test for a failure can still look at the waits
  // and requests that led to it.
  const reply = await model
    .ask(messages, [tool('grep'), tool(LONG_NAME)], new AbortController().signal)
    .catch((error: Error) => error);
  return { reply, waits, heard, told, sent: server.requests.map(({ body }) => body) };
}

test('a call comes back under the name of its tool, also from a service without a key', async () => {
  // The script answers with whatever name it was sent for the second tool. The reply must
  // nevertheless carry the full 83 characters, so the model has to map the shortened name back.
  const { reply, sent } = await ask([
    (request) => ({ calls: [{ name: request.body.tools![1]!.function.name, args: { a: 1 } }] }),
  ]);
  expect(reply).toMatchObject({ calls: [{ name: LONG_NAME, args: { a: 1 } }] });
  // The base address ends in `/anthropic`, yet the request goes to `/chat/completions` directly
  // under the number. The empty key must leave the header out altogether, not send an empty one.
  expect([server.requests[0]!.path, server.requests[0]!.headers.authorization]).toEqual([
    `/${services}/chat/completions`,
    undefined,
  ]);
  expect(sent[0]).toMatchObject({ model: 'gpt-4o', stream: true, stream_options: { include_usage: true } });
  expect(sent[0]!.tools![1]!.function.name).toHaveLength(64);
  // Without `allowLongReplies` no limit is sent; the row about long replies needs that call to
  // have something to refuse.
  expect(sent[0]).not.toHaveProperty('max_tokens');
});

test('without a name of a model, the present one is asked', async () => {
  const { sent } = await ask([{ text: ['好'] }], { model: ' ' });
  expect(sent[0]!.model).toBe('deepseek-flash');
});

const refuse = (message: string): Answer => ({ status: 400, body: { error: { message } } });
/** Refuses every request that has a field, in the words of a service. */
const without =
  (has: (body: ModelRequest['body']) => unknown, words: string): Script =>
  ({ body }) =>
    has(body) ? refuse(words) : { text: ['好'] };
/**
 * With these settings the request carries both `enable_thinking` and `enable_search`, which two of
 * the rows refuse.
 */
const qwen = { thinkingEnabled: true, thinkingProvider: 'qianwen' };
const lastCall = ({ messages }: ModelRequest['body']) => messages[2] as Record<string, unknown>;

// Each script keeps refusing until the body has changed, so an answer proves that the right field
// was mended. Most rows want something gone; "missing thoughts" is the reverse and refuses until
// `reasoning_content` is present.
test.each<[string, Script, object?]>([
  ['usage', without((body) => body.stream_options, 'Unrecognized request argument supplied: stream_options')],
  ['thinking', without((body) => body.enable_thinking, "parameter 'enable_thinking' is not supported"), qwen],
  ['web search', without((body) => body.enable_search, 'unknown field enable_search'), qwen],
  ['long replies', without((body) => body.max_tokens > 16_384, 'max_tokens is too large: at most 16384')],
  ['thoughts', without((body) => lastCall(body).reasoning, "Extra inputs are not permitted: 'reasoning'")],
  ['fields of calls', without((body) => JSON.stringify(body).includes('extra_content'), 'extra_content: unknown')],
  [
    'missing thoughts',
    without((body) => !('reasoning_content' in lastCall(body)), 'Missing `reasoning_content` field'),
  ],
  ['a system role', without(({ messages }) => messages[0]!.role === 'system', 'role: unknown variant `system`')],
])('what a service refuses or misses is mended, and asked again at once: %s', async (_name, script, config) => {
  const { reply, waits, sent } = await ask([script], config, true);
  // Exactly two requests and no pause: the refused one and the mended one.
  expect([reply, waits, sent.length]).toEqual([expect.objectContaining({ text: '好' }), [], 2]);
});

test('a busy service gets four tries, with the pauses that it asks for', async () => {
  const busy = { status: 503, body: { error: { message: '过载' } } };
  // The words speak of a context, but this is a passing failure: it is tried again after 2000 ms
  // and not taken for a conversation that is too long.
  const late = { status: 500, body: { error: { message: 'context deadline exceeded; context canceled' } } };
  expect((await ask([late, { text: ['好'] }])).waits).toEqual([2000]);
  // The stream ends after one piece, with nothing that marks its end.
  const cut: Answer = { lines: ['data: {"choices":[{"delta":{"content":"半"}}]}', ''] };
  const inside: Answer = { lines: ['data: {"error":{"code":429,"message":"slow"}}', ''] };
  // Three different failures share one count of tries. The pauses grow from 2000 to 8000 to 30,000
  // ms, and "broken" follows each failure, even where no text had come: 503, then "半" and the cut,
  // then the error inside the stream, then "全".
  const passing = await ask([busy, cut, inside, { text: ['全'] }]);
  expect([passing.waits, passing.heard]).toEqual([
    [2000, 8000, 30_000],
    ['broken', '半', 'broken', 'broken', '全'],
  ]);
  expect(passing.told).toEqual([
    [1, '模型服务返回错误 503：过载'],
    [2, '模型的回答中断了'],
    [3, '模型服务返回错误 429：slow'],
  ]);
  // Four requests mean three pauses; after the last one the error of the service itself comes out.
  const gone = await ask([busy]);
  expect([gone.sent.length, gone.reply]).toEqual([
    4,
    expect.objectContaining({ message: '模型服务返回错误 503：过载', kind: 'failed' }),
  ]);
});

// The header counts in seconds: 7 becomes 7000 ms, while 3600 would be an hour and is held to
// 60,000 ms. Zero and this date both give the usual first pause of 2000 ms.
test.each([
  ['7', 7000],
  ['3600', 60_000],
  ['0', 2000],
  ['Thu, 01 Jan 2026 00:00:00 GMT', 2000],
])('a service that asks to wait for "%s" is asked again after %i ms', async (retryAfter, ms) => {
  const { waits } = await ask([{ status: 429, headers: { 'Retry-After': retryAfter } }, { text: ['好'] }]);
  expect(waits).toEqual([ms]);
});

const stopped = (stopReason: string): Answer => ({ text: ['第一步做'], stopReason });

// The text arrives whole as far as the stream goes; only the stop reason tells that it is
// unfinished. The second reply replaces the first and is not joined to it, though the listener has
// heard both.
test.each(['insufficient_system_resource', 'network_error'])('half a reply is no answer: %s', async (reason) => {
  const { reply, waits, heard } = await ask([stopped(reason), { text: ['全部做好'] }]);
  expect([reply, waits]).toEqual([expect.objectContaining({ text: '全部做好' }), [2000]]);
  expect(heard).toEqual(['第一步做', 'broken', '全部做好']);
});

// The kind of error matters as much as its words, since a conversation that is too long has a
// class of its own. Status alone does not decide: the 429 about a request that is too large must
// not be waited out. Nor do words alone: the 402 mentions tool calls but is about the balance.
test.each<[Answer, typeof Error | typeof ContextTooLong, string]>([
  [stopped('model_context_window_exceeded'), ContextTooLong, '太长'],
  [stopped('sensitive'), Error, '内容不合适'],
  [stopped('content_filter'), Error, '内容不合适'],
  [refuse("This model's maximum context length is 65536 tokens."), ContextTooLong, '65536'],
  [refuse('Range of input length should be [1, 129024]'), ContextTooLong, '129024'],
  [
    { status: 429, body: { error: { message: 'Request too large for gpt-5 on tokens per min (TPM): Limit 30000' } } },
    ContextTooLong,
    '30000',
  ],
  ...[
    '输入的上下文长度超过限制',
    'Prompt 超长',
    'Invalid request: Your request exceeded model token limit: 131072',
    'invalid params, context window exceeds limit (2013)',
    'prompt is too long: 210000 tokens > 200000 maximum',
    'max_total_tokens must be less than or equal to max_seq_len',
    "This model's maximum context length is 16385 tokens. However, your messages resulted in 17000 tokens (16000 in the messages, 1000 in the functions). Please reduce the length of the messages or functions.",
  ].map((words): [Answer, typeof ContextTooLong, string] => [refuse(words), ContextTooLong, words]),
  [
    { status: 404, body: { error: { message: 'No endpoints found that support tool use' } } },
    Error,
    '这个模型不会用工具，做不了任务，换一个模型再试\n模型服务返回错误 404：No endpoints found that support tool use',
  ],
  [{ status: 402, body: { error: { message: 'This plan supports ten tool calls a day' } } }, Error, '余额'],
  [
    { status: 401, body: { error: { message: 'Incorrect API key' } } },
    Error,
    'Key 不对：看看有没有复制完整，是不是这家的 Key\n模型服务返回错误 401：Incorrect API key',
  ],
])('other refusals end it with the words of the service, and what the user can do', async (answer, kind, words) => {
  const { reply, sent } = await ask([answer]);
  expect(reply).toBeInstanceOf(kind);
  expect([(reply as Error).message, sent.length]).toEqual([expect.stringContaining(words), 1]);
});

const says = (status: number, error: object): Answer => ({ status, body: { error } });

// Several of these would look passing or even successful by their status. A 429 for an empty
// account and a 503 for an absent model are not tried again, and a 200 may hold an error or a web
// page.
test.each<[Answer, string]>([
  [
    says(429, { message: 'You exceeded your current quota, please check your plan.', code: 'insufficient_quota' }),
    '余额',
  ],
  [says(429, { code: '1113', message: '余额不足或无可用资源包,请充值。' }), '充值'],
  [
    { lines: [`data: ${JSON.stringify({ base_resp: { status_code: 1008, status_msg: 'insufficient balance' } })}`] },
    '余额',
  ],
  [
    says(503, { code: 'model_not_found', message: '当前分组 default 下对于模型 gpt-4o 无可用渠道' }),
    '「gpt-4o」现在用不了，到设置里换成 lorwen-chat、lorwen-thinks 试试',
  ],
  [
    says(400, { message: 'The supported API model names are a, b, but you passed gpt-4o.' }),
    '到设置里换成 lorwen-chat、lorwen-thinks',
  ],
  [{ status: 200, body: { base_resp: { status_code: 2049, status_msg: 'invalid api key' } } }, 'Key 不对'],
  [{ status: 200, body: '<!doctype html>' }, '/v1'],
  [says(500, { message: 'tools param requires --jinja flag' }), '启动模型程序时要加上 --jinja'],
  [
    says(403, {
      message: 'Kimi For Coding is currently only available for Coding Agents such as Kimi CLI, Claude Code.',
      type: 'access_terminated_error',
    }),
    '月之暗面 Kimi',
  ],
])('what no waiting mends is told at once, with a way on', async (answer, words) => {
  const { reply, waits, sent } = await ask([answer]);
  expect([(reply as Error).message, waits, sent.length]).toEqual([expect.stringContaining(words), [], 1]);
});

test('an address that nobody can ask is told at once', async () => {
  // The address has no scheme. It replaces the default one in `ask`, and no script is needed
  // because the failure comes without a pause or an answer.
  const { reply, waits } = await ask([], { baseUrl: 'api.deepseek.com' });
  expect([(reply as Error).message, waits]).toEqual([expect.stringMatching(/^接口地址要以 https/), []]);
});

test('a limit for each minute passes, whatever else its words speak of', async () => {
  // Opens like the quota message above that ends at once, but asks for a retry and has no
  // `insufficient_quota` code, so it is tried again.
  const message = 'You exceeded your current quota, please check your plan and billing details. Please retry in 39.2s.';
  expect((await ask([says(429, { message }), { text: ['好'] }])).reply).toMatchObject({ text: '好' });
});

/**
 * 18 characters 1200 times, or 21,600 in all: far more than 4096 tokens can hold.
 */
const long: ChatMessage[] = [...list, { role: 'user', content: 'Read all of this. '.repeat(1200) }];

// The first row is the hardest to notice: a normal answer whose usage shows that just 4096 tokens
// were read. It must become an error, or a reply to a truncated conversation would pass for
// success.
test.each<[string, Answer]>([
  ['Ollama forgets the beginning', { text: ['什么？'], usage: { prompt_tokens: 4096, completion_tokens: 3 } }],
  ['Ollama has forgotten the question, too', says(500, { message: 'no user query found in messages' })],
  [
    'LM Studio',
    {
      lines: [
        `data: ${JSON.stringify({ error: { message: 'Trying to keep the first 12700 tokens when context the overflows. However, the model is loaded with context length of only 4096 tokens, which is not enough.' } })}`,
      ],
    },
  ],
  ['llama.cpp', says(400, { code: 400, message: 'the request exceeds the available context size, try increasing it' })],
  [
    'vLLM',
    says(400, { message: 'The decoder prompt (length 12700) is longer than the maximum model length of 4096.' }),
  ],
])('a local model whose context is too short ends nothing with success: %s', async (_name, answer) => {
  const { reply, waits } = await ask([answer], {}, false, long);
  expect(reply).toBeInstanceOf(ContextTooLong);
  expect([(reply as Error).message, waits]).toEqual([expect.stringMatching(/^本地模型.*OLLAMA_CONTEXT_LENGTH/), []]);
});

test('a local model that has seen all of it answers', async () => {
  // 6100 tokens is a believable count for the long text. 12 is far too low for it, yet must not be
  // taken as a sign that the beginning was lost.
  for (const prompt_tokens of [6100, 12])
    expect((await ask([{ text: ['好'], usage: { prompt_tokens } }], {}, false, long)).reply).toMatchObject({
      text: '好',
    });
});

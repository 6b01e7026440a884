/*
 * Runs ModelClient against a local server that plays services refusing parts of a request, and
 * checks that it still gets an answer, remembers what helped and gives up in the end.
 * `server.answer` sets how the service behaves, and `server.requests` collects every attempt,
 * refused ones included, so tests empty it before they count. Server and client are shared; a
 * fresh path from endpoint() keeps what was learnt in one test out of the next.
 */
import { afterAll, expect, test } from 'vitest';
import { type Answer, type Script, startModelServer } from '../../../../testing/servers/chat-model';
import { picky, REFUSALS } from '../../../../testing/servers/picky-model';
import { type JsonRecord, recordOf } from '../../../base/data/shared/objects';
import { ModelClient } from './model-client';
import { ModelError } from './model-error';

const server = await startModelServer();
afterAll(() => server.close());
const client = new ModelClient({ fetch, book() {} });

/**
 * The repeated name makes each description long: 1000 characters for grep alone.
 */
const tool = (name: string, parameters: object = { type: 'object', properties: {} }) => ({
  type: 'function',
  function: { name, description: `${name} `.repeat(200), parameters },
});
/**
 * Schemas that strict services may reject: an enum without a type, and a type beside an anyOf that
 * allows numbers and null.
 */
const loose = { kind: { enum: ['a', 'b'] }, size: { type: 'string', anyOf: [{ enum: [1, 2] }, { type: 'null' }] } };
const call = (id: string) => ({ id, type: 'function', function: { name: 'grep', arguments: '{}' } });
/**
 * Two calls in one turn, no text and a thought: three things at once that a service may object to.
 */
const thought = { role: 'assistant', content: '', tool_calls: [call('c'), call('d')], reasoning_content: '想' };
/**
 * The content repeats the id, so that a later check can see which result stands where.
 */
const result = (id: string) => ({ role: 'tool', tool_call_id: id, content: id });

/** Holds everything that some service refuses. */
const question = {
  messages: [
    { role: 'system', content: '规则' },
    { role: 'user', content: '去' },
    thought,
    result('c'),
    result('d'),
    { role: 'user', content: '继续' },
  ],
  tools: [
    ...Array.from({ length: 130 }, (_, i) => tool(`mcp__a__${i}`)),
    tool('mcp__a__loose', { type: 'object', properties: loose }),
    tool('grep'),
  ],
  temperature: 0.7,
  max_tokens: 32_768,
};
/**
 * toSpliced works on a copy, so `question` keeps its thought. JSON leaves out a field that is
 * undefined, so the service sees none at all.
 */
const silent = {
  ...question,
  messages: question.messages.toSpliced(2, 1, { ...thought, reasoning_content: undefined }),
};

/** A service that nobody has asked before. */
let services = 0;
/**
 * Every call counts up the path, and each path is a service of its own to the client although one
 * server answers them all.
 */
const endpoint = () => ({ baseUrl: `${server.url}/${services++}`, apiKey: '', model: 'm' });

/**
 * One case for each wording of each refusal. The wording as JSON is there for the test's title
 * only.
 */
const cases = Object.entries(REFUSALS).flatMap(([name, { refuses, says }]) =>
  says.map((words) => [name, JSON.stringify(words), { refuses, says: words }] as const),
);

test.each(cases)(
  'a service that refuses %s answers all the same, and all callers know it from then on: %s',
  async (name, _words, refusal) => {
    server.answer(picky([refusal], { text: ['好'] }));
    // This one refusal concerns calls that are not streamed, so it has to be provoked with `once`.
    const streams = name !== 'a call in one piece while the model thinks';
    const body = { ...(name === 'calls without thoughts' ? silent : question), ...(streams && { stream_options: {} }) };
    const service = endpoint();
    const ask = (more = {}) => {
      // A new client for each question: what the second one knows cannot come from a field of the
      // first.
      const asker = new ModelClient({ fetch, book() {} });
      const call = { endpoint: { ...service, ...more }, body };
      return streams ? asker.stream(call) : asker.once(call);
    };
    server.requests.length = 0;
    expect(await ask()).toMatchObject({ text: '好' });
    // One or two refused attempts, then the one that is answered.
    expect([2, 3]).toContain(server.requests.length);
    server.requests.length = 0;
    // The slash at the end and the capital M must still lead to what was learnt, so that the first
    // attempt already succeeds.
    expect(await ask({ baseUrl: `${service.baseUrl}/`, model: 'M' })).toMatchObject({ text: '好' });
    expect(server.requests).toHaveLength(1);
  },
);

/**
 * `place` chooses the wording: 0 the first, -1 the last.
 */
const refusalOf = (name: keyof typeof REFUSALS, place = 0) => ({
  refuses: REFUSALS[name].refuses,
  says: REFUSALS[name].says.at(place)!,
});

test.each([0, -1])('one that refuses nearly everything, one after the other, answers as well', async (place) => {
  // Calls without thoughts need the `silent` body, and a call in one piece is no stream, so
  // neither fits the single streamed question below.
  const never = ['a streamed call', 'calls without thoughts', 'a call in one piece while the model thinks'];
  const names = Object.keys(REFUSALS).filter((name) => !never.includes(name)) as (keyof typeof REFUSALS)[];
  server.answer(
    picky(
      names.map((name) => refusalOf(name, place)),
      { text: ['好'] },
    ),
  );
  server.requests.length = 0;
  const reply = await client.stream({ endpoint: endpoint(), body: { ...question, stream_options: {} } });
  // The question offers 132 tools: 130 numbered ones, the loose one and grep. Four left out leave
  // 128.
  expect([reply.text, reply.toolsLeftOut]).toEqual(['好', 4]);
  // At most one attempt for each refusal, and the one that succeeds.
  expect(server.requests.length).toBeLessThanOrEqual(names.length + 1);
  const { messages, tools } = server.requests.at(-1)!.body;
  // grep comes last in the question, yet it must survive the cut and stand first.
  expect(tools![0]!.function.name).toBe('grep');
  // The rules have moved into the first user message. The turn with two calls has become two
  // turns, each followed by its own result, and "好。" fills the assistant messages that would be
  // empty, also the one put between the last result and the user.
  expect(messages.map(({ role, content }) => [role, content])).toEqual([
    ['user', '[系统指令] 规则\n\n去'],
    ['assistant', '好。'],
    ['tool', 'c'],
    ['assistant', '好。'],
    ['tool', 'd'],
    ['assistant', '好。'],
    ['user', '继续'],
  ]);
});

test.each(cases)(
  'one that is never content with %s gets an end, and the user its words: %s',
  async (_name, _words, refusal) => {
    // Refuses whatever comes, so no change of the request can help and only the client's own limit
    // ends the attempts.
    server.answer(picky([{ ...refusal, refuses: () => true }], {}));
    server.requests.length = 0;
    // The rejection is turned into a value here; if the call succeeded after all, the reply would
    // fail the ModelError check.
    const failure = await client.stream({ endpoint: endpoint(), body: question }).catch((error) => error);
    expect(failure).toBeInstanceOf(ModelError);
    expect(failure.said).not.toBe('');
    expect(server.requests.length).toBeLessThan(12);
  },
);

test('a stop does not wait for the names of other models', async () => {
  const stop = new AbortController();
  let reason: unknown;
  // Only the GET for the list of models hangs, until its signal is aborted; other requests reach
  // the server.
  const slowList: typeof fetch = (url, init) => {
    if (init?.method !== 'GET') return fetch(url, init);
    // Delayed by a microtask, because the listener below has to be attached first; an abort before
    // that would go unheard and the promise would never settle.
    queueMicrotask(() => stop.abort());
    const { signal } = init;
    return new Promise((_, fail) =>
      signal!.addEventListener('abort', () => {
        reason = signal!.reason;
        fail(reason);
      }),
    );
  };
  // An unknown model is what makes the client ask for the names of the others.
  server.answer({ status: 404, body: { error: { code: 'model_not_found' } } });
  const call = { endpoint: endpoint(), body: question };
  await expect(new ModelClient({ fetch: slowList, book() {} }).stream(call, { signal: stop.signal })).rejects.toThrow();
  // The same reason object shows that the caller's stop has reached the inner request.
  expect(reason).toBe(stop.signal.reason);
});

test('a stream that broke is asked for as a stream again', async () => {
  // The message contains the word "stream" but tells of a broken connection. It must not be taken
  // for a refusal of streaming, so one request is all there is.
  server.answer({ lines: [`data: ${JSON.stringify({ error: { message: 'stream disconnected, upstream reset' } })}`] });
  server.requests.length = 0;
  await expect(client.stream({ endpoint: endpoint(), body: question })).rejects.toThrow('disconnected');
  expect(server.requests).toHaveLength(1);
});

test('a guess after which the service says the same costs no tool', async () => {
  const { refuses } = REFUSALS['a count of tokens'];
  // The words point to a tool's schema as well as to stream_options. Whatever is tried on the
  // tools without success has to be undone, hence no tool left out at the end.
  server.answer(picky([{ refuses, says: 'parameter schema check error: stream_options' }], { text: ['好'] }));
  const reply = await client.stream({ endpoint: endpoint(), body: { ...question, stream_options: {} } });
  expect([reply.text, reply.toolsLeftOut]).toEqual(['好', 0]);
});

test('two refusals with one message are told apart by what else they say', async () => {
  // Status, message and id are the same for both; only `field` tells the second refusal from the
  // first.
  const says = (field: string) => ({ status: 400, body: { message: '参数错误', errors: [{ field }], id: 'req_7' } });
  const refusals = (['temperature', 'stream_options'] as const).map((field) => ({
    refuses: (body: object) => field in body,
    says: says(field),
  }));
  server.answer(picky(refusals, { text: ['好'] }));
  server.requests.length = 0;
  await client.stream({ endpoint: endpoint(), body: { ...question, stream_options: {} } });
  // One attempt refused for each field, then the answer.
  expect(server.requests).toHaveLength(3);
});

test('an error behind the first words is no refusal, and guesses that did not help are forgotten', async () => {
  const service = { endpoint: endpoint(), body: question };
  // The text comes first, so part of the reply has already been given out when the error arrives.
  const late = [{ choices: [{ delta: { content: '半' } }] }, { error: { message: 'temperature too high' } }];
  server.answer({ lines: late.map((frame) => `data: ${JSON.stringify(frame)}`) });
  server.requests.length = 0;
  await expect(client.stream(service)).rejects.toThrow('temperature too high');
  server.answer({ status: 400, body: { error: { message: 'temperature: cooling failed' } } });
  await expect(client.stream(service)).rejects.toThrow('cooling');
  server.answer({ text: ['好'] });
  await client.stream(service);
  // The first 0.7 is the broken stream, which is not repeated. The second call starts with 0.7 and
  // tries twice without a temperature, in vain. The last call sends 0.7 again, because leaving it
  // out had not helped.
  expect(server.requests.map(({ body }) => body.temperature)).toEqual([0.7, 0.7, undefined, undefined, 0.7]);
});

test.each([
  'This model always engages in thinking and cannot be disabled; please use low, high, or max.',
  'Reasoning is mandatory for this endpoint and cannot be disabled.',
  'invalid thinking: only type=enabled is allowed for this model',
  '该模型不支持关闭思考',
])('a model that always thinks does so as little as can be, but only while nobody wants it to: %s', async (says) => {
  // Only switching thoughts off is refused; leaving the field out or enabling it passes.
  const refuses = ({ thinking }: JsonRecord) => recordOf(thinking).type === 'disabled';
  server.answer(picky([{ refuses, says }], { text: ['好'] }));
  server.requests.length = 0;
  const call = { endpoint: endpoint(), provider: 'zhipu', body: question };
  // Three calls make four requests: the first is refused and repeated with low effort, the second
  // starts with low effort at once, and the third wants thoughts and gets them in the usual way.
  for (const thinks of [false, false, true]) await client.stream({ ...call, thinks });
  expect(server.requests.map(({ body }) => [body.thinking, body.reasoning_effort])).toEqual([
    [{ type: 'disabled' }, undefined],
    [undefined, 'low'],
    [undefined, 'low'],
    [{ type: 'enabled' }, undefined],
  ]);
});

test('where the credit is too small for the longest reply, as long a one is asked for as it pays', async () => {
  let credit = 9000;
  const answer: Script = ({ body }) => {
    // Without a named length the service reckons with 65,536 tokens, which is more than the credit
    // of 9000 but less than the later 70,000.
    const asked = body.max_tokens ?? 65_536;
    const message = `This request requires more credits, or fewer max_tokens. You requested up to ${asked} tokens, but can only afford ${credit}.`;
    return asked > credit ? { status: 402, body: { error: { message, code: 402 } } } : { text: ['好'] };
  };
  server.answer(answer);
  server.requests.length = 0;
  // Takes the length out of a copy, so that the client is free to choose one.
  const { max_tokens: _, ...body } = question;
  const call = { endpoint: endpoint(), body };
  await client.stream(call);
  // With more credit the next call must again name no length: the 9000 held for one reply and is
  // not remembered.
  credit = 70_000;
  await client.stream(call);
  expect(server.requests.map((request) => request.body.max_tokens)).toEqual([undefined, 9000, undefined]);
  // Twenty tokens are not worth asking for: the 402 reaches the caller after a single request, the
  // fourth in all.
  credit = 20;
  await expect(client.stream(call)).rejects.toMatchObject({ status: 402 });
  expect(server.requests).toHaveLength(4);
});

test('a relay that wants the named length paid ahead hears of none', async () => {
  const message = '预扣费额度失败, 用户剩余额度: ￥0.010000, 需要预扣费额度: ￥0.098304';
  const refusal: Answer = { status: 403, body: { error: { message, code: 'insufficient_user_quota' } } };
  // Refuses as long as a length is named, so the repeated request without one is answered.
  server.answer(picky([{ refuses: ({ max_tokens }) => max_tokens, says: refusal }], { text: ['好'] }));
  expect(await client.stream({ endpoint: endpoint(), body: question })).toMatchObject({ text: '好' });
  // Now the refusal comes whatever is sent: one more attempt is made, then the caller gets the
  // 403.
  server.answer(refusal);
  server.requests.length = 0;
  await expect(client.stream({ endpoint: endpoint(), body: question })).rejects.toMatchObject({ status: 403 });
  expect(server.requests).toHaveLength(2);
});

/*
 * Drives `callAPIStream` over real HTTP against a model server that the tests start themselves, so
 * requests, retries, stream reading and booking run as one. A test queues answers with
 * `server.answer`, asks, then looks at the reply, at `server.requests` and at the `booked` spy.
 * Answers are given in order and the last one stays in force for further requests. Most tests turn
 * on one difference: with `onBroken` the call counts as a conversation, which can use part of a
 * reply; without it, only a whole reply will do.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import {
  type Answer,
  type ModelRequest,
  type ModelServer,
  startModelServer,
} from '../../../../testing/servers/chat-model';
import { modules } from '../../../shell/modules/page/modules';
import type { BrokenOff } from '../shared/model-error';
import { callAPIStream, USER_STOP } from './model-client';

// The real one needs the bridge to the main process, which a test hasn't got. Vitest hoists this
// above the imports, so `modelClient` is already built with the plain `fetch`.
vi.mock('./model-fetch', () => ({ modelFetch: fetch }));

let server: ModelServer;
const booked = vi.fn();

beforeAll(async () => {
  server = await startModelServer();
  modules.AgentScope = { accumulateChatCost: booked } as unknown as typeof modules.AgentScope;
});
beforeEach(() => {
  // Emptied in place, as the server goes on filling this same array.
  server.requests.length = 0;
  booked.mockClear();
});
afterAll(() => server.close());

const question = [{ role: 'user' as const, content: '在吗' }];

/**
 * `path` picks the protocol, as `/anthropic` makes the address one for Messages. Empty `options`
 * ask as a caller that needs the whole reply.
 */
function ask(path = '', options = {}, onChunk = vi.fn()): Promise<string> {
  return callAPIStream({ baseUrl: server.url + path, apiKey: 'k', model: 'm' }, question, '你是学姐', onChunk, options);
}

/**
 * One line of an event stream; `piece` wraps text as Chat Completions streams it.
 */
const event = (frame: object): string => `data: ${JSON.stringify(frame)}`;
const piece = (content: string): string => event({ choices: [{ delta: { content } }] });

// Thoughts never show up in the expected text, and frames that can't be used are skipped without
// ending the reply.
test.each<[string, string, Answer, string]>([
  ['Chat Completions', '', { text: ['在', '呀'], thinking: ['想'] }, '在呀'],
  ['Anthropic Messages', '/anthropic', { text: ['在', '呀'], thinking: ['想'] }, '在呀'],
  [
    'frames that are broken or unknown',
    '',
    { lines: ['data: {"cho', 'event: x', ': beat', 'data:{}', piece('在')] },
    '在',
  ],
  ['an answer that is not streamed', '', { status: 200, body: { choices: [{ message: { content: '在' } }] } }, '在'],
])('reads %s', async (_name, path, answer, text) => {
  server.answer(answer);
  expect(await ask(path, { onBroken() {} })).toBe(text);
  // Each answer has text, so there is no second request and just one booking.
  expect(booked).toHaveBeenCalledOnce();
});

// Nothing was cut here, so the second request keeps the same budget. Both questions take two
// requests, and each of the four is booked, also those without a word.
test('a conversation asks once more for a reply without a word', async () => {
  const empty = { text: [], thinking: ['想'] };
  server.answer(empty, { text: ['在'] });
  expect(await ask('', { onBroken() {} })).toBe('在');
  server.answer(empty);
  expect(await ask('', { onBroken() {} })).toBe('（无回复）');
  expect(booked).toHaveBeenCalledTimes(4);
});

test('the system prompt travels as each protocol wants it', async () => {
  server.answer({ text: ['好'] });
  await ask();
  await ask('/anthropic');
  const [completions, messages] = server.requests;
  expect(completions?.body.messages).toEqual([{ role: 'user', content: '[系统指令] 你是学姐\n\n在吗' }]);
  expect(completions?.headers.authorization).toBe('Bearer k');
  expect(messages?.body).toMatchObject({ system: '你是学姐', messages: question });
  expect(messages?.path).toBe('/anthropic/v1/messages');

  // A history that begins with a reply gets a user turn put before it, so two turns arrive as
  // three.
  const turns = [{ role: 'assistant' as const, content: '在' }, ...question];
  await callAPIStream({ baseUrl: `${server.url}/anthropic`, apiKey: 'k', model: 'm' }, turns, '', () => {});
  expect(server.requests[2]?.body.messages.map(({ role }) => role)).toEqual(['user', 'assistant', 'user']);
});

// The last column counts requests: 2 means that the call was tried again after its pause. A string
// is the reply, a pattern the message of the rejection. A busy status is retried only if the
// service gives no reason of its own, which is why the 429 with a message stays at 1. Once text
// was delivered nothing is retried, as the caller would hear the beginning twice.
test.each<[string, Answer[], string | RegExp, number]>([
  ['busy, then well', [{ status: 503, body: '<html>' }, { text: ['好'] }], '好', 2],
  [
    'busy, with an error that says nothing',
    [{ status: 503, body: { error: { code: 503 } } }, { text: ['好'] }],
    '好',
    2,
  ],
  ['refused with a reason', [{ status: 429, body: { error: { message: '额度用完了' } } }], /额度用完了/, 1],
  ['refused for good', [{ status: 401 }], /HTTP 401/, 1],
  ['an error with a good status', [{ status: 200, body: { error: { message: '令牌过期' } } }], /令牌过期/, 1],
  ['an error inside the stream', [{ lines: [piece('半'), event({ error: { message: '过载' } })] }], /过载/, 1],
  ['ended midway with a reason', [{ text: ['半'], stopReason: 'sensitive' }], /内容不合适/, 1],
  ['cut after the first words', [{ lines: [piece('半'), 50], thenCut: true }], /./, 1],
])('%s', async (_name, answers, result, requests) => {
  server.answer(...answers);
  const reply = ask();
  if (typeof result === 'string') expect(await reply).toBe(result);
  else await expect(reply).rejects.toThrow(result);
  expect(server.requests).toHaveLength(requests);
});

test('a model that found no room, since it thinks, is asked again with more; half a reply is none, but in conversations', async () => {
  const thoughts = { text: [], thinking: ['想'], stopReason: 'length' };
  const half = { text: ['想好了一'], stopReason: 'length' };
  const told: string[] = [];
  const talk = { onBroken: ({ why }: BrokenOff) => told.push(why) };
  // The first request has the default budget of 1200 tokens, the second the wider one. Half a
  // reply leads there only without `onBroken`; a conversation asks again only when there is no
  // text at all.
  for (const [path, first, options] of [
    ['', thoughts, {}],
    ['', half, {}],
    ['/anthropic', { ...half, stopReason: 'max_tokens' }, {}],
    ['', thoughts, talk],
  ] as const) {
    // `beforeEach` runs once for the whole test, not for each round.
    server.requests.length = 0;
    server.answer(first, { text: ['想好了'] });
    expect(await ask(path, options)).toBe('想好了');
    expect(server.requests.map(({ body }) => body.max_tokens)).toEqual([1200, 16_384]);
  }
  // Every answer is cut now, so the wider budget doesn't help either. A conversation takes the
  // half at once and hears `long`.
  server.answer(half);
  await expect(ask()).rejects.toThrow('没能说完');
  expect([await ask('', talk), told]).toEqual(['想好了一', ['long']]);
  server.answer({ text: [], thinking: ['想'] });
  await expect(ask()).rejects.toThrow('没有回答');
});

test('silence ends in a time-out, a stop by the user in its own way', async () => {
  server.answer({ silent: true });
  // 50 ms of silence are shown as 0.05 seconds.
  await expect(ask('', { timeoutMs: 50 })).rejects.toThrow('AI 请求超时（0.05 秒无新内容）');

  const controller = new AbortController();
  const reply = ask('', { controller });
  // The reason matters: `replyTo` makes a `UserStoppedError` only of an abort with `USER_STOP`.
  controller.abort(USER_STOP);
  await expect(reply).rejects.toMatchObject({ userStopped: true, message: '已停止' });
});

test('a stop also ends the pause before a second try', async () => {
  server.answer({ status: 503, body: '' });
  const controller = new AbortController();
  const reply = ask('/paused', { controller });
  // The warning comes right before the pause, so the timer replaced here is that of the pause and
  // not one that the request uses.
  vi.spyOn(console, 'warn').mockImplementationOnce(() => {
    // The pause that begins now would never end by itself.
    vi.spyOn(globalThis, 'setTimeout').mockImplementationOnce(() => {
      // Not at once: the pause listens for the abort only after `setTimeout` has returned, and a
      // signal that is already aborted fires no event, so the test would hang.
      queueMicrotask(() => controller.abort(USER_STOP));
      return 0 as never;
    });
  });
  await expect(reply).rejects.toMatchObject({ userStopped: true });
  // What was stopped before may come to the server only now.
  expect(server.requests.filter(({ path }) => path.includes('/paused'))).toHaveLength(1);
});

test('a conversation goes on with a local model that forgets its beginning, and the user hears of it once', async () => {
  const showToast = vi.fn();
  modules.showToast = showToast;
  server.answer({ text: ['嗯'], usage: { prompt_tokens: 2048, completion_tokens: 1 } });
  // 5 characters 1000 times make 5000, while the server claims to have read 2048 tokens: the
  // beginning went unseen.
  const long = [{ role: 'user' as const, content: '说来话长。'.repeat(1000) }];
  const endpoint = { baseUrl: server.url, apiKey: 'k', model: 'm' };
  const say = (options = {}) => callAPIStream(endpoint, long, '', () => {}, options);
  for (let times = 0; times < 2; times++) expect(await say({ onBroken() {} })).toBe('嗯');
  expect(showToast.mock.calls).toEqual([[expect.stringContaining('上下文长度'), 'warning', expect.any(Number)]]);
  await expect(say()).rejects.toThrow('上下文长度');
});

test.each([
  ['content', { message: 'Content Exists Risk' }],
  ['length', { message: 'maximum context length is 65536 tokens', code: 'context_length_exceeded' }],
])('a conversation goes on behind a message that was refused for its %s', async (_name, error) => {
  const say = (...texts: string[]): Promise<string> => {
    // The full stop at the end marks a reply, so a conversation can be written as plain texts.
    const turns = texts.map((content) => ({ role: content.endsWith('。') ? 'assistant' : 'user', content }) as const);
    const endpoint = { baseUrl: server.url, apiKey: 'k', model: 'm' };
    return callAPIStream(endpoint, turns, '', () => {}, { onBroken() {} });
  };
  // Refuses as long as `!` is among the messages. The system prompt is empty, so nothing is folded
  // into them and the comparison holds.
  const picky = ({ body }: ModelRequest): Answer =>
    body.messages.some(({ content }) => content === '!') ? { status: 400, body: { error } } : { text: ['好。'] };
  const heard = () => server.requests.at(-1)?.body.messages.map(({ content }) => content);
  server.answer(picky);
  // `!` is followed by another user message, so it got no answer and is the one left out.
  expect(await say('早', '早。', '!', '在吗')).toBe('好。');
  expect(heard()).toEqual(['早', '早。', '在吗']);
  // Another model had answered it.
  expect(await say('!', '早。', '在吗')).toBe('好。');
  // Here `!` has a reply after it, so the first way drops nothing; the second keeps replies and
  // the newest message.
  expect(heard()).toEqual(['早。', '在吗']);
  // The refused message is the newest. The call shrinks to `早。`, `!`, then to `!` alone, and with
  // nothing left to drop the refusal itself comes out.
  await expect(say('早', '早。', '!')).rejects.toThrow(error.message);
});

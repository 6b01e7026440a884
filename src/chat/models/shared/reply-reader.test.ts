/*
 * Feeds readReply with handmade responses in the forms that services use: pieces of a chat
 * completion, events of the Messages protocol and whole JSON replies. Small helpers turn short
 * arguments into frames, and streamed sends these byte by byte, so every table also tests how
 * lines and characters are put together again. Most checks use toMatchObject, so a case names only
 * what it is about. The later tests build their bodies by hand, because they depend on how a
 * stream ends or on what comes behind its last word.
 */
import { expect, test, vi } from 'vitest';
import { ModelError } from './model-error';
import { type ModelReply, readReply } from './reply-reader';

/** A stream whose frames arrive cut at every character, so that no line comes in one piece. */
const streamed = (frames: object[], type = 'text/event-stream'): Response => {
  // Frames end with CRLF and a blank line, the closing mark with a single line feed, so the reader
  // has to cope with both.
  const text = [...frames.map((frame) => `data: ${JSON.stringify(frame)}\r\n\r\n`), 'data: [DONE]\n'].join('');
  const bytes = new TextEncoder().encode(text);
  let at = 0;
  const body = new ReadableStream({
    // The first argument is read before at grows: with at = 0 this is slice(0, 1), and at is 1
    // afterwards. The cut goes through bytes, so a Chinese character arrives in three chunks and
    // cannot be decoded from any one of them.
    pull: (stream) => (at < bytes.length ? stream.enqueue(bytes.slice(at, ++at)) : stream.close()),
  });
  return new Response(body, { headers: { 'Content-Type': type } });
};
/**
 * Each delta gets a frame of its own, without a finish_reason.
 */
const deltas = (...list: object[]): object[] => list.map((delta) => ({ choices: [{ delta }] }));
const say = (...pieces: string[]): object[] => deltas(...pieces.map((content) => ({ content })));
/**
 * The parameters are unknown so that a case can pass what a service should not send.
 * JSON.stringify drops undefined, so that field is missing from the frame, while null and ""
 * arrive as they are.
 */
const call = (index: unknown, id: unknown, name: unknown, args: unknown) => ({
  tool_calls: [{ index, id, type: 'function', function: { name, arguments: args } }],
});
/**
 * Has a message where the pieces have a delta. Behind pieces it repeats what they said, so none of
 * it may be added a second time.
 */
const whole = (content: string, reasoning_content: string, calls: object) => ({
  object: 'chat.completion',
  choices: [{ finish_reason: 'stop', message: { role: 'assistant', content, reasoning_content, ...calls } }],
  usage: { prompt_tokens: 9, completion_tokens: 1 },
});

// Tags may be cut anywhere, and line breaks behind a closing tag belong to neither part. The same
// thought in two fields counts once, but each field is kept under its own name. Prompt tokens are
// counted differently: the Messages protocol reports cached ones apart, so 5 + 20 make a prompt of
// 25 and, with 3 for the reply, a total of 28; in a chat completion the 8 cached ones are already
// among the 9.
test.each<[string, object[], Partial<ModelReply>]>([
  ['a thought between tags', say(' <th', 'ink>想</th', 'ink>\n\n在', '呀'), { text: '在呀', thinking: '想' }],
  ['a thought without its opening tag', say('先想', '想\n</thi', 'nk>\n在呀'), { text: '在呀', thinking: '先想想\n' }],
  ['two thoughts', say('<think>一</think><think>二</think>好'), { text: '好', thinking: '一二' }],
  ['nothing but line breaks', say('<think>\n\n</think>\n\n', ' \n'), { text: '', thinking: '' }],
  ['a thought without an end', say('<think>想', '不完'), { text: '', thinking: '想不完' }],
  [
    'quoted tags',
    say('用“</think>”结束，写成 `</think>` <', '3'),
    { text: '用“</think>”结束，写成 `</think>` <3', thinking: '' },
  ],
  [
    'lists of parts',
    deltas(
      { content: [{ type: 'thinking', thinking: [{ type: 'text', text: '想' }] }] },
      { content: [{ type: 'text', text: '在' }] },
      { content: [{ type: 'text', text: '呀' }] },
    ),
    { text: '在呀', thinking: '想' },
  ],
  [
    'thoughts in fields of their own',
    deltas({ reasoning_content: '一', reasoning: '一' }, { reasoning_content: '二' }, { content: '好' }),
    { text: '好', thinking: '一二', thinkingFields: { reasoning_content: '一二', reasoning: '一' } },
  ],
  [
    'thoughts in details',
    deltas(
      { reasoning: '一', reasoning_details: [{ type: 'reasoning.text', index: 0, text: '一' }] },
      { reasoning: '二', reasoning_details: [{ type: 'reasoning.text', index: 0, text: '二', signature: 's' }] },
    ),
    {
      thinking: '一二',
      thinkingFields: {
        reasoning: '一二',
        reasoning_details: [{ type: 'reasoning.text', index: 0, text: '一二', signature: 's' }],
      },
    },
  ],
  [
    'the Messages protocol',
    [
      { type: 'message_start', message: { content: [], usage: { input_tokens: 5, cache_read_input_tokens: 20 } } },
      { type: 'content_block_delta', delta: { type: 'thinking_delta', thinking: '想' } },
      { type: 'content_block_delta', delta: { type: 'signature_delta', signature: 's' } },
      { type: 'content_block_delta', delta: { type: 'text_delta', text: '好' } },
      { type: 'message_delta', delta: { stop_reason: 'max_tokens' }, usage: { output_tokens: 3 } },
    ],
    {
      text: '好',
      thinking: '想',
      isCut: true,
      usage: { prompt: 25, completion: 3, total: 28, cached: 20 },
    },
  ],
  [
    'the whole reply behind its pieces only once',
    [
      { choices: [{ delta: { role: 'assistant', content: '' } }], usage: { total_tokens: 0, prompt_tokens: 0 } },
      ...deltas({ reasoning_content: '想' }, { content: '<think>再想</think>早上' }, { content: '好' }),
      ...deltas(call(0, 'a', 'read', '{"p":1}')),
      whole('<think>再想</think>早上好', '想', call(0, 'a', 'read', '{"p":1}')),
    ],
    {
      text: '早上好',
      thinking: '想再想',
      thinkingFields: { reasoning_content: '想' },
      calls: [{ id: 'a', name: 'read', args: { p: 1 }, rest: {} }],
      usage: { prompt: 9, completion: 1, total: 10, cached: 0 },
    },
  ],
  [
    'a whole reply without any pieces',
    [...deltas({ role: 'assistant', content: '' }), whole('好', '想', call(0, 'a', 'read', '{}'))],
    { text: '好', thinking: '想', calls: [{ id: 'a', name: 'read', args: {}, rest: {} }], whole: true },
  ],
  [
    'the whole reply behind its pieces in the Messages protocol',
    [
      { type: 'content_block_delta', delta: { type: 'text_delta', text: '好' } },
      { type: 'message', content: [{ type: 'text', text: '好' }], stop_reason: 'end_turn' },
    ],
    { text: '好' },
  ],
  [
    'usage beside the last piece',
    [{ choices: [{ delta: {}, finish_reason: 'stop', usage: { prompt_tokens: 9, completion_tokens: 1 } }] }],
    { usage: { prompt: 9, completion: 1, total: 10, cached: 0 } },
  ],
  [
    'usage behind the last words',
    [
      { choices: [{ delta: { content: '好' }, finish_reason: 'stop' }], usage: null },
      { choices: [], usage: { prompt_tokens: 9, completion_tokens: 1, prompt_cache_hit_tokens: 8 } },
    ],
    { text: '好', isCut: false, whole: true, usage: { prompt: 9, completion: 1, total: 10, cached: 8 } },
  ],
])('reads %s', async (_name, frames, expected) => {
  expect(await readReply(streamed(frames))).toMatchObject(expected);
  // The same frames under a wrong content type: the reader has to know a stream by what it
  // contains. A body can be read only once, so the response is built anew.
  expect(await readReply(streamed(frames, 'text/plain'))).toMatchObject(expected);
});

test('what was shown of a thought without its opening tag is taken back', async () => {
  const shown: string[] = [];
  // The second argument is the whole text so far, not the new piece. After the closing tag it
  // starts again at 在, so whoever shows it has to replace what was there and not append. The tag
  // itself causes no call.
  await readReply(streamed(say('想想', '</think>', '在', '呀')), { onText: (_piece, soFar) => shown.push(soFar) });
  expect(shown).toEqual(['想想', '在', '在呀']);
});

// An index alone does not tell calls apart. A new id under a used index begins another call, and
// so does a new name once the arguments are whole: read with {"p":1}, then grep, makes two. While
// the arguments are open, as in {"p":1, a repeated name belongs to the same call. An early {}
// gives way to the real arguments, and a repeated whole is not appended. No arguments, or null in
// a string, become {}; what cannot be read, or is a list, becomes null.
test.each<[string, object[], [name: string, args: object | null][]]>([
  [
    'pieces under an index',
    [
      call(0, 'a', 'read', ''),
      call(1, 'b', 'grep', ''),
      call(0, null, null, '{"p":'),
      call(0, '', '', '1}'),
      call(1, undefined, undefined, '{}'),
    ],
    [
      ['read', { p: 1 }],
      ['grep', {}],
    ],
  ],
  [
    'pieces without id or index',
    [call(undefined, undefined, 'read', '{"p"'), call(undefined, undefined, undefined, ':1}')],
    [['read', { p: 1 }]],
  ],
  [
    'a new id under a used index',
    [call(0, 'a', 'read', '{"p":1}'), call(0, 'b', 'read', '{"p":2}')],
    [
      ['read', { p: 1 }],
      ['read', { p: 2 }],
    ],
  ],
  [
    'a new name behind whole arguments',
    [call(0, undefined, 'read', '{"p":1}'), call(0, undefined, 'grep', ''), call(0, undefined, undefined, '{"p":2}')],
    [
      ['read', { p: 1 }],
      ['grep', { p: 2 }],
    ],
  ],
  [
    'a name in every piece',
    [call(0, 'a', 'read', ''), call(0, 'a', 'read', '{"p":1'), call(0, 'a', 'read', '}'), call(0, 'a', 'read', '')],
    [['read', { p: 1 }]],
  ],
  [
    'a repeated id',
    [call(0, 'a', 'read', '{"p":1}'), call(1, 'a', 'grep', '{"p":2}')],
    [
      ['read', { p: 1 }],
      ['grep', { p: 2 }],
    ],
  ],
  [
    'pieces with the whole call behind them',
    [call(0, 'a', 'read', '{"p":'), call(0, '', '', '1}'), call(0, 'a', 'read', '{"p":1}'), call(0, '', '', '{"p":1}')],
    [['read', { p: 1 }]],
  ],
  ['arguments that are no text', [call(0, 'a', 'read', { p: 1 })], [['read', { p: 1 }]]],
  [
    'an empty record before the arguments',
    [call(0, 'a', 'read', '{}'), call(0, undefined, undefined, '{"p":1}')],
    [['read', { p: 1 }]],
  ],
  [
    'arguments that are encoded twice, and null for none',
    [call(0, 'a', 'read', '"{\\"p\\":1}"'), call(1, 'b', 'stop', 'null')],
    [
      ['read', { p: 1 }],
      ['stop', {}],
    ],
  ],
  [
    'arguments as small models write them',
    [call(0, 'a', 'read', "```json\n{'p': 'it's\nfine', // 一\n n: [1,],}\n```")],
    [['read', { p: "it's\nfine", n: [1] }]],
  ],
  [
    'no and unreadable arguments',
    [call(0, 'a', 'stop', ''), call(1, 'b', 'read', '{"p":'), call(2, 'c', 'read', '[1]')],
    [
      ['stop', {}],
      ['read', null],
      ['read', null],
    ],
  ],
])('joins calls from %s', async (_name, pieces, expected) => {
  const { calls } = await readReply(streamed(deltas(...pieces)));
  expect(calls.map(({ name, args }) => [name, args])).toEqual(expected);
  // Services may repeat an id or send none, but each call needs one of its own, so that its result
  // can be assigned to it.
  expect(new Set(calls.map(({ id }) => id)).size).toBe(expected.length);
  // One call with an empty id would pass the check above.
  expect(calls.every(({ id }) => id)).toBe(true);
});

test('fields that only the service knows stay with their call', async () => {
  const piece = { index: 0, id: 'a', extra: { signature: 's' }, function: { name: 'read', arguments: '{}', more: 1 } };
  const { calls } = await readReply(Response.json({ choices: [{ message: { content: null, tool_calls: [piece] } }] }));
  // What the reader understands, such as index, id, name and arguments, is left out. The remainder
  // keeps its place, so more stays inside function.
  expect(calls[0]?.rest).toEqual({ extra: { signature: 's' }, function: { more: 1 } });
});

/**
 * The finish_reason is what makes this reply whole, even if no closing mark follows.
 */
const LAST = 'data: {"choices":[{"delta":{"content":"好"},"finish_reason":"stop"}]}\n\n';

test.each<[string, string, boolean]>([
  ['a connection left open', `${LAST}data: [DONE]\n\n`, false],
  ['a connection that breaks', LAST, true],
  ['an error', `${LAST}data: {"error":{"message":"usage unknown"}}\n\n`, false],
])('a reply is whole whatever comes behind its last word: %s', async (_name, text, breaks) => {
  const pieces = [new TextEncoder().encode(text)];
  const body = new ReadableStream({
    // The first pull delivers all the text. After that the stream either fails or returns a
    // promise that never settles, which leaves the connection open without data. In that case the
    // test can end only if the reader stops by itself.
    pull(stream) {
      const piece = pieces.shift();
      if (piece) stream.enqueue(piece);
      else if (breaks) stream.error(new Error('terminated'));
      else return new Promise(() => {});
    },
  });
  expect(await readReply(new Response(body))).toMatchObject({ text: '好', whole: true });
});

test.each([`${LAST}data: [DONE]\n\n`, 'data: {"error":{"message":"过载"}}\n\n'])(
  'behind %j nobody listens any longer',
  async (text) => {
    const cancel = vi.fn();
    // The stream is never closed, since cancelling a closed one would not call back and the test
    // could not see it.
    const body = new ReadableStream({ start: (stream) => stream.enqueue(new TextEncoder().encode(text)), cancel });
    // The second text makes readReply throw. That is expected here and only the cancelling counts.
    await readReply(new Response(body)).catch(() => {});
    expect(cancel).toHaveBeenCalledOnce();
  },
);

test('what a busy service sends to keep the line open is no piece of its reply', async () => {
  let frames = 0;
  // Lines that begin with a colon are comments in an event stream, so of the three blocks only the
  // last one is counted.
  await readReply(new Response(`: keep-alive\n\n: keep-alive\n\n${LAST}`), { onFrame: () => frames++ });
  expect(frames).toBe(1);
});

test('an answer that broke off is told from a whole one, and an error keeps its status', async () => {
  // The connection closes in good order here, but neither a finish_reason nor a closing mark has
  // come, so the reply counts as broken off.
  const cut = new Response('data: {"choices":[{"delta":{"content":"半"}}]}\n\n');
  expect(await readReply(cut)).toMatchObject({ text: '半', whole: false });
  expect(await readReply(new Response('oops'))).toMatchObject({ text: '', whole: false });
  // A web page is thrown as an error, unlike the stray word above, which gives an empty reply that
  // is not whole. The status is 200 because a Response has that by default.
  await expect(readReply(new Response('<html>'))).rejects.toMatchObject({
    status: 200,
    said: expect.stringContaining('网页'),
  });
  // This has no stop_reason, yet it counts as whole, since plain JSON arrives complete or cannot
  // be parsed.
  expect(await readReply(Response.json({ content: [{ type: 'text', text: '好' }] }))).toMatchObject({
    text: '好',
    whole: true,
  });
  // The error is handed on as a value so that two checks can look at it. If nothing were thrown,
  // failure would be a reply and the first check would fail. The 529 comes from the code inside
  // the frame, as the response itself has status 200.
  const failure = await readReply(streamed([{ error: { message: '过载', code: 529 } }])).catch((error) => error);
  expect(failure).toBeInstanceOf(ModelError);
  expect(failure).toMatchObject({ status: 529, said: '过载' });
});

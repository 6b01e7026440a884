/*
 * Checks which parts of a long record reach the summarising model, by searching the text of the
 * requests that the local server received.
 */
import { afterAll, expect, test } from 'vitest';
import { apiConfigOf } from '../../../../testing/agent-run';
import { startModelServer, textOf } from '../../../../testing/servers/chat-model';
import type { ChatMessage } from '../../shared/messages';
import { summarize } from './summary';

const server = await startModelServer({ text: ['备忘'] });
afterAll(() => server.close());
const options = { fetch, signal: new AbortController().signal, book() {} };

test('what follows a long text that was pasted is summed up, too', async () => {
  const messages: ChatMessage[] = [
    { role: 'user', content: `看看这份日志\n${'2026-01-02 ERROR 出错了\n'.repeat(40_000)}哪里错了？` },
    { role: 'assistant', content: '第 3 行。' },
    { role: 'user', content: '以后注释都用中文' },
  ];
  expect(await summarize(messages, apiConfigOf(server), options)).toBe('备忘');
  const [request] = server.requests;
  for (const text of ['看看这份日志', '哪里错了？', '第 3 行。', '以后注释都用中文'])
    expect(textOf(request!)).toContain(text);
});

test('what was read is summed up whole; where it is too long, the oldest loses most, and again if that is refused', async () => {
  // The marks at both ends show what was cut: a result shortened from its end loses 结尾.
  const part = (name: string, length = 50_000): ChatMessage => ({
    role: 'tool',
    content: `${name}开头${'字'.repeat(length)}${name}结尾`,
  });
  // Gives, for each message, whether its end was sent. Parts must be named by their position,
  // since the position is what is searched for. Only the newest request counts.
  const sent = async (...messages: ChatMessage[]) => {
    await summarize(messages, apiConfigOf(server), options);
    const words = textOf(server.requests.at(-1)!);
    return messages.map((_, place) => words.includes(`${place}结尾`));
  };
  expect(await sent(part('0'), part('1'))).toEqual([true, true]);
  expect(await sent(part('0', 100_000), part('1', 100_000))).toEqual([false, true]);
  const refusal = { status: 400, body: { error: { message: 'maximum context length exceeded' } } };
  // The refusal moves `summarize` on to its next, smaller share of the window, so the last request
  // is the retry, in which the older part is cut.
  server.answer(refusal, { text: ['备忘'] });
  expect(await sent(part('0'), part('1', 30_000))).toEqual([false, true]);
});

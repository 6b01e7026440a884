import { expect, test } from 'vitest';
import { apiConfigOf } from '../../../../testing/agent-run';
import { startModelServer, textOf } from '../../../../testing/servers/chat-model';
import type { ChatMessage } from '../shared/messages';
import { summarize } from './summary';

test('what follows a long text that was pasted is summed up, too', async () => {
  const server = await startModelServer({ text: ['备忘'] });
  const messages: ChatMessage[] = [
    { role: 'user', content: `看看这份日志\n${'2026-01-02 ERROR 出错了\n'.repeat(40_000)}哪里错了？` },
    { role: 'assistant', content: '第 3 行。' },
    { role: 'user', content: '以后注释都用中文' },
  ];
  const options = { fetch, signal: new AbortController().signal, book() {} };
  expect(await summarize(messages, apiConfigOf(server), options)).toBe('备忘');
  const [request] = server.requests;
  for (const text of ['看看这份日志', '哪里错了？', '第 3 行。', '以后注释都用中文'])
    expect(textOf(request!)).toContain(text);
  await server.close();
});

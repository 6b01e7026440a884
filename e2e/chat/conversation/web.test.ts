import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { registerWeb } from '../../../src/agent/tools/web/main/register';
import { startModelServer } from '../../../testing/servers/chat-model';
import { startWeb } from '../../../testing/servers/web';
import { startApp } from '../../harness/app';
import { send } from '../../harness/chat-page';

const PAGES = 'src/agent/tools/web/main/test-pages';

test('the chat searches the web, reads the pages as a person would, and answers with its sources', async () => {
  const server = await startModelServer(
    { text: ['{"query": "薄荷 叶子下垂 原因"}'] },
    { text: ['水多了，等土干了再浇。'] },
  );
  const { network } = await startWeb({ 'herbs.example/mint': readFileSync(`${PAGES}/forum.page`) });
  const results = '<div class="vrwrap"><h3><a href="http://herbs.example/mint">薄荷总是蔫</a></h3></div>';
  const { page, go, errors } = await startApp({
    data: { aiConfig: { baseUrl: server.url, apiKey: 'k', model: 'm', permissions: [] } },
    outside: (context) => registerWeb(context, network, async () => new Response(results)),
  });
  await go('ai');
  await page.click('#ai-search-toggle');
  await send(page, '薄荷的叶子为什么往下垂？');
  await page.click('.ai-sources summary');
  expect(await page.innerText('.ai-sources ol')).toBe('薄荷总是蔫');
  const asked = JSON.stringify(server.requests.map(({ body }) => body.messages));
  expect(asked).toContain('水多了。\\n等土干了再浇。');
  expect(asked).not.toContain('下一页');
  expect(errors).toEqual([]);
});

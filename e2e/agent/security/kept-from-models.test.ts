/*
 * Runs the application against a scripted chat model and checks which texts reach the model and
 * which reach the user and the disk. The typed message carries a token and a phone number, while
 * the model speaks of them only as placeholders such as [[SEC:0001]]. The confirmation card and
 * the reply must show the real values, the settings file must hold no placeholder, and no request
 * to the model may contain either value.
 */
import { existsSync, mkdtempSync, readFileSync, realpathSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { PRESS_MS } from '../../../src/base/dom/page/keys';
import { startModelServer } from '../../../testing/servers/chat-model';
import { startApp } from '../../harness/app';
import { useRealClock } from '../../harness/clock';

// The agent asks by their times whether files have changed since it read them.
useRealClock();

const TOKEN = `ghp_${'a1B2'.repeat(9)}`;
const PHONE = '13912345678';

test('a key goes into a server’s settings as it is, after a card that shows it; a grant answers an open card', async () => {
  const server = await startModelServer();
  const workspace = realpathSync(mkdtempSync(join(tmpdir(), 'lorwen-work-')));
  const aiConfig = { baseUrl: server.url, apiKey: 'k', model: 'lorwen-chat' };
  const app = await startApp({ data: { aiConfig, agentCurrentWorkspace: workspace }, fakeTimers: true });
  const { page } = app;
  const card = page.locator('.agent-confirm');
  // One reply is used up per request, in this order. In the typed message the token comes before
  // the phone number, so 0001 stands for the token and 0002 for the phone.
  server.answer(
    {
      calls: [
        {
          name: 'mcp_manage',
          args: {
            action: 'add',
            server_name: 'hub',
            url: 'https://mcp.hub.example/mcp',
            auth_type: 'bearer',
            headers: { Authorization: 'Bearer [[SEC:0001]]' },
          },
        },
      ],
    },
    { calls: [{ name: 'bash', args: { command: 'touch made.txt' } }] },
    { text: ['接好了，电话 [[SEC:0002]] 我也记着'] },
  );
  await app.go('agent');
  await page.fill('#agent-input', `帮我接入 hub 的 MCP，token 是 ${TOKEN}，电话 ${PHONE}`);
  await page.press('#agent-input', 'Enter');
  await card.waitFor();
  expect(await card.textContent()).toContain(`会把「${TOKEN}」原样交给 mcp.hub.example`);
  // What can't be taken back isn't allowed by a press that was meant for something else.
  await page.clock.runFor(2 * PRESS_MS);
  // The selector takes either button style, but a click fails if a card has both.
  await card.locator('.btn-danger, .btn-primary').click();

  await expect.poll(() => card.textContent()).toContain('touch made.txt');
  // The command must still be waiting for the card's answer.
  expect(existsSync(join(workspace, 'made.txt'))).toBe(false);
  // The permission is given outside the card, yet it has to settle the card that is already open.
  await page.click('#agent-one-click-auth');
  await page.click('#agent-one-click-confirm');
  await page.waitForSelector(`text=接好了，电话 ${PHONE} 我也记着`);
  expect(existsSync(join(workspace, 'made.txt'))).toBe(true);
  expect(await card.count()).toBe(0);
  expect(readFileSync(join(app.userData, 'mcp-config.json'), 'utf8')).not.toContain('SEC:');
  expect(JSON.stringify(server.requests.map(({ body }) => body))).not.toMatch(new RegExp(`${TOKEN}|${PHONE}`));
});

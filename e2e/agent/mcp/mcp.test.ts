/*
 * Takes three tool servers through the settings of a running app: one typed into the form, one
 * applied from a preset and one that needs an OAuth sign-in. The keys of mcp-tools-manifest.json
 * tell when the tools of all three are known, and then a scripted model runs a task that calls
 * their echo tools. The steps share one app and build on each other, so their order counts.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type ModelServer, startModelServer } from '../../../testing/servers/chat-model';
import { startOAuthServer } from '../../../testing/servers/oauth';
import { runTask } from '../../harness/agent-page';
import { type App, startApp } from '../../harness/app';

/**
 * Resolved against the working directory, so the tests have to start from the folder that holds
 * node_modules.
 */
const EVERYTHING = resolve('node_modules/@modelcontextprotocol/server-everything/dist/index.js');
let app: App;
let model: ModelServer;

beforeAll(async () => {
  model = await startModelServer();
  app = await startApp();
});
afterAll(async () => {});

test('a server set up with the mouse serves the next task; others are switched, signed in to and deleted', async () => {
  const { page, main, errors } = app;
  const manifest = join(app.userData, 'mcp-tools-manifest.json');
  // A server whose tools are known isn't asked for them: this one is real.
  writeFileSync(manifest, JSON.stringify({ context7: { savedAt: '', tools: [{ name: 'docs' }] } }));
  const login = await startOAuthServer({ hasResource: true, metadataAt: '/.well-known/oauth-authorization-server' });
  // The sign-in address is fetched instead of opened in a browser. Nothing awaits the answer; the
  // tag in the row shows later that it worked.
  main.host.system.openExternal = (address) => void fetch(address);
  await app.go('settings', 'extensions');
  const row = (name: string) => page.locator('.mcp-server', { hasText: name });
  const add = async (fields: Record<string, string>) => {
    await page.click('#mcp-server-add');
    for (const [name, text] of Object.entries(fields)) await page.fill(`#mcp-server-${name}`, text);
    await page.click('#mcp-server-save');
  };
  await add({ name: '演示', command: 'bash', args: '-c ls' });
  // A refused command leaves the form open with the name still in it, so only command and
  // arguments are filled again.
  await page.locator('#mcp-server-status', { hasText: '出于安全考虑' }).waitFor();
  await page.fill('#mcp-server-command', process.execPath);
  await page.fill('#mcp-server-args', EVERYTHING);
  await page.click('#mcp-server-save');
  await row('演示').waitFor();

  const preset = page.locator('.settings-entry', { hasText: 'Context7' });
  await preset.locator('text=一键应用').click();
  const switched = { delay: 50 }; // by a slow double click
  // The second click of the pair must not switch the server back on.
  await row('context7').locator('text=禁用').dblclick(switched);
  await row('context7').locator('.tag', { hasText: '已禁用' }).waitFor();
  await page.locator('.capability', { hasText: 'context7' }).locator('text=恢复').dblclick(switched);
  await row('context7').locator('.tag', { hasText: '已禁用' }).waitFor({ state: 'detached' });

  const entry = { name: 'notes', url: login.url, auth_type: 'oauth' } as const;
  await page.evaluate((server) => window.lorwen.ipc.invoke('mcp-server-add', server), entry);
  // The server was added past the form, so the page is left and opened anew before its row is
  // used.
  await app.go('settings', 'general');
  await app.go('settings', 'extensions');
  await row('notes').locator('text=去授权').click();
  await row('notes').locator('.tag', { hasText: 'OAuth 已授权' }).waitFor();

  // Nobody has to run a task first.
  const known = () => Object.keys(JSON.parse(readFileSync(manifest, 'utf8'))).sort();
  await expect.poll(known).toEqual(['context7', 'notes', '演示']);
  const task = { workDir: app.userData, prompt: '试试', startMessageId: 'msg_1' };
  // The calls are built from the tools offered in the request: one for each name that ends in
  // __echo.
  model.answer(
    ({ body }) => {
      const echoes = body.tools!.map((tool) => tool.function.name).filter((name) => name.endsWith('__echo'));
      return { calls: echoes.map((name) => ({ name, args: { message: '早上好' } })) };
    },
    { text: ['好了'] },
  );
  const { result, cards } = await runTask(app, model, task);
  expect(result.success).toBe(true);
  expect(cards.map(({ server }) => server)).toEqual(['演示', 'notes']);
  const read = JSON.stringify(model.requests.at(-1)!.body.messages);
  expect(read).toContain('Echo: 早上好');
  // Three backslashes mean JSON nested twice: {"message turns into {\"message inside another JSON
  // text, and into {\\\"message once the messages are stringified too.
  expect(read).toContain('{\\\\\\"message');

  await row('context7').locator('text=删除').click();
  await page.click('#confirm-ok');
  await row('context7').waitFor({ state: 'detached' });
  await preset.locator('text=一键应用').waitFor();
  expect(errors).toEqual([]);
  await login.close();
});

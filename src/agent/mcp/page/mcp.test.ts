// @vitest-environment jsdom
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { deferred } from '../../../../testing/deferred';
import type { McpPresetSummary, McpServerSummary } from '../../../shell/bridge/shared/types/agent';

/** The main process: an answer for each channel, or none. */
const answers: Record<string, unknown> = { 'store-save': { ok: true } };
/**
 * A channel that `answers` doesn't hold rejects, as if the main process had no handler for it. The
 * answer is looked up at the call, so a test can change it between two clicks.
 */
const invoke = vi.fn(async (channel: string, _wanted?: unknown) => {
  if (!(channel in answers)) throw new Error(`No handler for: ${channel}`);
  return answers[channel];
});
// Vitest lifts this above the imports, but the factory first runs when a page module asks for the
// bridge. That is why those modules are imported dynamically below, once `invoke` exists.
vi.mock('../../../shell/bridge/page/bridge', () => ({ bridge: { ipc: { invoke, on: () => {} } } }));
// Says yes to each question, so that deleting a server goes through.
vi.mock('../../../shell/ui/page/dialogs', () => ({ showConfirm: async () => true }));

const { showExtensions } = await import('./extensions-page');
const { Store } = await import('../../../shell/store/page/store');

const card = (): HTMLElement => document.getElementById('settings-mcp-presets')!;
/**
 * Finds a button by its exact label in a row that contains the given text. It is looked up anew
 * each time, as the label changes with the state of the row.
 */
const buttonOf = (row: string, text: string): HTMLButtonElement =>
  [...document.querySelectorAll<HTMLButtonElement>('.settings-entry button')].find(
    (button) => button.textContent.trim() === text && button.closest('.settings-entry')?.textContent.includes(row),
  )!;
/**
 * Polls, because the text comes only after the answers have resolved and the page has rendered.
 */
const says = (text: string): Promise<void> => expect.poll(() => card().textContent).toContain(text);
const type = (id: string, text: string): void => {
  (document.getElementById(id) as HTMLInputElement).value = text;
};

beforeAll(() => {
  // The page's real markup, put into the document once. The tests share it, the modules' state and
  // `answers`, so their order matters.
  const markup = readFileSync(join(import.meta.dirname, 'page.html'), 'utf8');
  document.body.append(new DOMParser().parseFromString(markup, 'text/html').querySelector('template')!.content);
});
beforeEach(() => {
  // Forgets the recorded calls but keeps the implementation.
  invoke.mockClear();
});

// Has to be the first test: `answers` has no MCP channel yet, so `loadPresets` fails before the
// line that shows the card.
test('without an answer from the main process there is no card', async () => {
  await showExtensions();
  expect(card().hidden).toBe(true);
});

test('a preset gets the key that is its own', async () => {
  const none = { tagline: '', tags: [], needsKey: false, keyOptional: false, reuseSearchKey: false, oauth: false };
  const presets: McpPresetSummary[] = [
    { ...none, id: 'amap', name: '高德地图', needsKey: true, keyLink: 'https://lbs.amap.com', configured: false },
    { ...none, id: 'firecrawl', name: 'Firecrawl', reuseSearchKey: true, keyLink: '', configured: true },
  ];
  answers['mcp-preset-list'] = { ok: true, presets };
  answers['mcp-preset-apply'] = { ok: true, message: '' };
  await showExtensions();
  expect(card().hidden).toBe(false);

  buttonOf('高德', '一键应用').click();
  await says('请先填写 API Key');
  // The refusal has put the focus into the key field, which is how it is found here. The blanks
  // around the key have to be gone from the request.
  (document.activeElement as HTMLInputElement).value = ' amap-key ';
  // Set before the click, since a successful change loads the lists again at once.
  answers['mcp-preset-list'] = { ok: true, presets: presets.map((preset) => ({ ...preset, configured: true })) };
  buttonOf('高德', '一键应用').click();
  await expect.poll(() => buttonOf('高德', '重新应用')).toBeTruthy();

  // The stored key belongs to another search, so the request that follows must carry an empty one.
  void Store.save('searchConfig', { provider: 'tavily', apiKey: 'tavily-key' });
  buttonOf('Firecrawl', '重新应用').click();
  await says('「Firecrawl」已配置');
  void Store.save('searchConfig', { provider: 'firecrawl', apiKey: 'fc-key' });
  buttonOf('Firecrawl', '重新应用').click();
  const applied = () =>
    invoke.mock.calls.filter(([channel]) => channel === 'mcp-preset-apply').map(([, wanted]) => wanted);
  // The first click, made without a key, has left no call among these.
  await expect
    .poll(() => applied())
    .toEqual([
      { id: 'amap', key: 'amap-key' },
      { id: 'firecrawl', key: '' },
      { id: 'firecrawl', key: 'fc-key' },
    ]);
});

test('servers are added, switched off and deleted; a refusal is told in the words of the main process', async () => {
  type('mcp-server-name', 'my');
  type('mcp-server-command', 'npx -y x');
  // The blank in front is dropped, and the quotes hold the path together as one argument.
  type('mcp-server-args', ' "/我的 资料"');
  type('mcp-server-timeout', '300000');
  const save = document.getElementById('mcp-server-save')!;
  // The reason stands in `message`, with no `error`: `reportChange` has to fall back to it.
  answers['mcp-server-add'] = { ok: false, message: '名字已被使用' };
  save.click();
  await says('名字已被使用');

  const my: McpServerSummary = {
    name: 'my',
    segment: 'my',
    command: 'npx',
    args: ['-y', 'x', '/我的 资料'],
    envKeys: [],
    authType: 'none',
    oauth: null,
    disabled: true,
  };
  answers['mcp-server-add'] = { ok: true, message: '' };
  answers['mcp-server-list'] = { ok: true, servers: [my] };
  // The refused try used the same channel and would be counted below.
  invoke.mockClear();
  // Two clicks in a row have to end in a single request.
  save.click();
  save.click();
  await says('本地·npx -y x "/我的 资料"');
  // The form sends the command line whole, with only the arguments field split; the timeout has
  // become a number.
  const added = { name: 'my', command: 'npx -y x', args: ['/我的 资料'], timeout: 300_000 };
  expect(invoke.mock.calls.filter(([channel]) => channel === 'mcp-server-add')).toEqual([['mcp-server-add', added]]);

  answers['mcp-server-toggle'] = { ok: true, message: '' };
  buttonOf('my', '启用').click();
  await says('已更新');
  // The row was disabled, so the request asks for the opposite.
  expect(invoke).toHaveBeenCalledWith('mcp-server-toggle', { name: 'my', disabled: false });
  answers['mcp-server-list'] = { ok: true, servers: [] };
  answers['mcp-server-remove'] = { ok: true, message: '' };
  buttonOf('my', '删除').click();
  await says('还没有自配服务器');
});

test('the address takes the configuration that guides give; of several servers the form asks which', async () => {
  // The servers lie one level down, under `mcpServers`, and take their names from their keys.
  const config = { mcpServers: { maps: { url: 'https://maps.example' }, files: { command: 'npx', args: ['files'] } } };
  type('mcp-server-url', JSON.stringify(config));
  const save = document.getElementById('mcp-server-save')!;
  answers['mcp-server-add'] = { ok: true, message: '' };
  save.click();
  await says('有 2 个服务器：maps、files');
  // The question has to come before anything is sent.
  expect(invoke).not.toHaveBeenCalledWith('mcp-server-add', expect.anything());
  type('mcp-server-name', 'files');
  // The button may still be busy from the first click, and a second one would then be lost.
  await expect.poll(() => save.hasAttribute('disabled') || save.getAttribute('aria-busy') === 'true').toBe(false);
  save.click();
  // There is no timeout here, because the successful save in the test before has emptied the
  // fields.
  const added = { name: 'files', command: 'npx', args: ['files'] };
  await expect.poll(() => invoke.mock.calls).toContainEqual(['mcp-server-add', added]);
});

test('a row tells how the server’s last start went, also once the first one is over', async () => {
  const server = { args: [], envKeys: [], authType: 'none', oauth: null, disabled: false } as const;
  const of = (name: string, start: Partial<McpServerSummary>) => ({ ...server, name, segment: name, ...start });
  const broken = of('broken', { failure: '404 Not Found' });
  answers['mcp-server-list'] = { ok: true, servers: [broken, of('new', { isStarting: true })] };
  await showExtensions();
  await says('上次没能启动：404 Not Found');
  await says('正在第一次启动');
  // Nothing asks for the lists from here on: only the timer that `loadServers` has set for the
  // starting server can bring the new text.
  answers['mcp-server-list'] = { ok: true, servers: [broken, of('new', { tools: 9 })] };
  await expect.poll(() => card().textContent).toContain('9 个工具');
});

test('a login that was given up for another says nothing when its time is over', async () => {
  const notes = { name: 'notes', segment: 'notes', args: [], envKeys: [], authType: 'oauth', oauth: null } as const;
  answers['mcp-server-list'] = { ok: true, servers: [{ ...notes, disabled: false }] };
  await showExtensions();
  // Starts a login and hands back the function that ends it, so that the test decides which one
  // ends first.
  const login = (): ((outcome: object) => void) => {
    const { promise, resolve } = deferred<object>();
    answers['mcp-server-oauth-login'] = promise;
    buttonOf('notes', '去授权').click();
    return resolve;
  };
  // Both are for the same server, so the second takes the place of the first.
  const [endFirst, endSecond] = [login(), login()];
  endSecond({ ok: true, manual: false, message: 'OAuth 授权成功' });
  await says('OAuth 授权成功');
  endFirst({ ok: false, error: 'OAuth 回调等待超时' });
  // A full round of loading gives the late error time to appear, had it not been held back. The
  // message of the second login also has to outlast the new rendering.
  await showExtensions();
  await says('OAuth 授权成功');
  // The error of the newest login does have to be shown.
  login()({ ok: false, error: 'OAuth 授权被拒绝' });
  await says('OAuth 授权被拒绝');
});

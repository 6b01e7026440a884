// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

const invoke = vi.fn();
vi.mock('../../../shell/bridge/page/bridge', () => ({ bridge: { ipc: { invoke, on: () => {} } } }));
const { runWebSearchForChat } = await import('./web-search');

const never = (): Promise<never> => new Promise(() => {});
const breaks = (): Promise<never> => Promise.reject(new Error('断了'));
const result = (n: number): object => ({
  title: n === 2 ? '' : `标题${n}`,
  url: `https://e.com/${n}`,
  snippet: `摘要${n}`,
});
const found = { success: true, result: { results: [...[1, 2, 3, 4, 5].map(result), { title: '没有地址', url: '' }] } };
const pages: Record<string, () => Promise<unknown>> = {
  'https://e.com/1': async () => ({ success: true, result: '正文'.repeat(2000) }),
  'https://e.com/2': never,
  'https://e.com/3': breaks,
};

beforeEach(() => {
  vi.useFakeTimers();
  invoke.mockReset();
});
afterEach(() => vi.useRealTimers());

test('all results become sources, three of them excerpts; a page that cannot be read leaves its snippet', async () => {
  invoke.mockImplementation(async (channel, { url }) => (channel === 'web-search' ? found : pages[url]!()));
  const search = runWebSearchForChat(`  今天\n北京 ${'天气'.repeat(50)}`, new AbortController().signal);
  await vi.advanceTimersByTimeAsync(9000);
  const { sources, context } = (await search)!;
  expect(sources.map(({ title }) => title)).toEqual(['标题1', 'https://e.com/2', '标题3', '标题4', '标题5']);
  const [header, ...parts] = context.split('\n\n');
  expect(header).toContain(`「今天 北京 ${'天气'.repeat(50)}`.slice(0, 81));
  expect(parts).toEqual([
    `【标题1】\nhttps://e.com/1\n${'正文'.repeat(1000)}`,
    '【https://e.com/2】\nhttps://e.com/2\n摘要2',
    '【标题3】\nhttps://e.com/3\n摘要3',
  ]);
});

test('of a page that says less than the search does, the search is quoted', async () => {
  invoke.mockImplementation(async (channel) => (channel === 'web-search' ? found : { success: true, result: '登录' }));
  expect((await runWebSearchForChat('天气', new AbortController().signal))!.context).toContain('摘要1');
});

test.each<[string, () => Promise<unknown>, (stop: AbortController) => void]>([
  ['takes longer than 12 s', never, () => vi.advanceTimersByTimeAsync(12_000)],
  ['is cut short by a stop', never, (stop) => stop.abort()],
  ['fails', async () => ({ success: false, error: '搜索失败' }), () => {}],
  ['breaks', breaks, () => {}],
])('a search that %s is no search', async (_name, answer, act) => {
  invoke.mockImplementation(answer);
  const stop = new AbortController();
  const search = runWebSearchForChat('天气', stop.signal);
  act(stop);
  expect(await search).toBeNull();
});

// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

/**
 * The factory below reads `invoke` when the bridge is first imported. That is why web-search comes
 * in through a dynamic import further down: by then this constant has its value.
 */
const invoke = vi.fn();
vi.mock('../../../shell/bridge/page/bridge', () => ({ bridge: { ipc: { invoke, on: () => {} } } }));
const askBackgroundModel = vi.fn();
const { publish } = await import('../../../shell/modules/page/modules');
publish('askBackgroundModel', askBackgroundModel);
const { runWebSearchForChat } = await import('./web-search');
const search = (content: string, signal = new AbortController().signal) =>
  runWebSearchForChat([{ role: 'user', content }], signal);

/**
 * Only the time limit or the abort signal in `patiently` ends the wait for such an answer.
 */
const never = (): Promise<never> => new Promise(() => {});
const breaks = (): Promise<never> => Promise.reject(new Error('断了'));
const result = (n: number): object => ({
  title: n === 2 ? '' : `标题${n}`,
  url: `https://e.com/${n}`,
  snippet: `摘要${n}`,
});
/**
 * Six are asked for and six come back, but the last has no address and is filtered out, which
 * leaves five sources.
 */
const found = { success: true, result: { results: [...[1, 2, 3, 4, 5].map(result), { title: '没有地址', url: '' }] } };
const pages: Record<string, () => Promise<unknown>> = {
  'https://e.com/1': async () => ({ success: true, result: '正文'.repeat(2000) }),
  'https://e.com/2': never,
  'https://e.com/3': breaks,
};

beforeEach(() => {
  // The time limits run from 9 to 12 seconds, so the tests move the clock themselves.
  vi.useFakeTimers();
  invoke.mockReset();
  askBackgroundModel.mockReset().mockResolvedValue('{"query": "北京 天气"}');
});
afterEach(() => vi.useRealTimers());

test('all results become sources, three of them excerpts; a page that cannot be read leaves its snippet', async () => {
  invoke.mockImplementation(async (channel, { url }) => (channel === 'web-search' ? found : pages[url]!()));
  const searching = search('今天和小林去北京，天气怎么样');
  // The model and the search answer without the clock moving. The reads therefore start at 0, and
  // that of page 2, which never ends, is given up at 9000 ms.
  await vi.advanceTimersByTimeAsync(9000);
  const { sources, context } = (await searching)!;
  expect(sources.map(({ title }) => title)).toEqual(['标题1', 'https://e.com/2', '标题3', '标题4', '标题5']);
  const [header, ...parts] = context.split('\n\n');
  expect(header).toContain('「北京 天气」');
  expect(invoke.mock.calls[0]).toEqual(['web-search', { query: '北京 天气', num: 6 }]);
  expect(parts).toEqual([
    `【标题1】\nhttps://e.com/1\n${'正文'.repeat(1000)}`,
    '【https://e.com/2】\nhttps://e.com/2\n摘要2',
    '【标题3】\nhttps://e.com/3\n摘要3',
  ]);
});

test('of a page that says less than the search does, the search is quoted', async () => {
  // "登录" has two characters and the snippet "摘要1" has three; a page's text is taken only where it
  // is the longer one.
  invoke.mockImplementation(async (channel) => (channel === 'web-search' ? found : { success: true, result: '登录' }));
  expect((await search('天气'))!.context).toContain('摘要1');
});

test.each<[string, () => Promise<unknown>, number]>([
  ['takes longer than 12 s', never, 12_000],
  ['fails', async () => ({ success: false, error: '搜索失败' }), 0],
  ['breaks', breaks, 0],
])('of a search that %s the model hears that nothing was found', async (_name, answer, ms) => {
  invoke.mockImplementation(answer);
  // Not awaited yet: in the first case nothing settles until the fake clock has passed the limit.
  const found = search('天气');
  await vi.advanceTimersByTimeAsync(ms);
  expect(await found).toMatchObject({ sources: [], context: expect.stringContaining('联网搜索没有成功') });
});

test('a message that needs nothing from the world goes to no search engine', async () => {
  askBackgroundModel.mockResolvedValue('{"query": ""}');
  expect(await search('午饭20')).toBeNull();
  expect(invoke).not.toHaveBeenCalled();
});

test('nor does one that no model can judge, and the chat hears that nothing was found', async () => {
  // A failed call leaves the query undefined, unlike the "" of the test above: undefined gives a
  // result with a notice, "" gives null.
  askBackgroundModel.mockImplementation(breaks);
  expect(await search('植物园几点关门')).toMatchObject({
    sources: [],
    context: expect.stringContaining('联网搜索没有成功'),
  });
  expect(invoke).not.toHaveBeenCalled();
});

test('a link is read, not searched for', async () => {
  // Any other channel would bring five sources, so a search made by mistake shows in the result.
  invoke.mockImplementation(async (channel, { url }) => (channel === 'web-fetch' ? pages[url]!() : found));
  const link = 'https://e.com/1';
  expect(await search(`看看这个 ${link} 讲了啥`)).toMatchObject({
    sources: [{ url: link }],
    context: expect.stringContaining('正文'),
  });
  expect(await search('https://e.com/3')).toMatchObject({ sources: [], context: expect.stringContaining('打不开') });
});

test('whoever stops waits for nothing', async () => {
  invoke.mockImplementation(never);
  const stop = new AbortController();
  const found = search('天气', stop.signal);
  // The abort comes while the model is still being asked, so the query is undefined, as after a
  // failure. `signal.aborted` is checked before that, which makes the result null and not a
  // notice.
  stop.abort();
  expect(await found).toBeNull();
});

test('the user hears, too, that no model could say what to look up', async () => {
  const toast = vi.spyOn((await import('../../../shell/ui/page/motion/motion')).Motion, 'toast');
  askBackgroundModel.mockImplementation(breaks);
  await search('植物园几点关门');
  expect(toast).toHaveBeenCalled();
});

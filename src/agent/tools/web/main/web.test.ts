/*
 * Tests fetching and searching from the registered bridge handlers down, with a few calls to the
 * tools themselves. Fetches run against a local test web that notes which addresses were asked,
 * while searches go to a mocked `fetch` whose answers are queued in the order in which the engines
 * should ask. The security module is replaced by a mock, so audit events can be read and any
 * address containing `forbidden` is denied. The server, the handlers and the mocks are shared by
 * all tests, and what they gathered is emptied before each one.
 */
import type { ServerResponse } from 'node:http';
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { INNER_ADDRESSES, startWeb, type TestWeb } from '../../../../../testing/servers/web';
import type { WebSearchResult } from '../../../../shell/bridge/shared/types';
import type { MainContext } from '../../../../shell/start/main/context';
import type { ToolContext } from '../../main/context';
import { registerWeb } from './register';
import { WebFetchTool } from './web-fetch-tool';
import { WebSearchTool } from './web-search-tool';

/**
 * `vi.mock` is moved above the imports, so the object that its factory returns has to be hoisted
 * with it.
 */
const security = vi.hoisted(() => ({
  auditRecord: vi.fn(),
  getRulesSnapshot: () => ({
    // The word counts anywhere in the address. There is no `ruleId` here, so the code falls back
    // to null for it.
    evaluateNetwork: (url: string) => (url.includes('forbidden') ? { action: 'deny', note: '不去那里' } : null),
  }),
}));
vi.mock('../../../security/main/security', () => security);

/**
 * The event types in the order in which they were recorded.
 */
const audited = (): string[] => security.auditRecord.mock.calls.map(([{ eventType }]) => eventType);

const redirect =
  (location: string) =>
  (_request: unknown, response: ServerResponse): unknown =>
    response.writeHead(302, { location }).end();
const typed =
  (type: string, body: string | Uint8Array) =>
  (_request: unknown, response: ServerResponse): unknown =>
    response.writeHead(200, { 'Content-Type': type }).end(body);

/**
 * Builds just the beginning of a PNG: 8 bytes of signature, the chunk name at 12, then width at 16
 * and height at 20, both big-endian. A larger `size` pads it with zeros to test the size limit.
 */
const png = (width: number, height: number, size = 24): Uint8Array => {
  const bytes = Buffer.alloc(size);
  // In latin1 the first character is one byte; UTF-8 would make two of it and shift the signature.
  bytes.write('\u0089PNG\r\n\u001a\n', 'latin1');
  bytes.write('IHDR', 12);
  bytes.writeUInt32BE(width, 16);
  bytes.writeUInt32BE(height, 20);
  return bytes;
};

const PHOTO = Buffer.from([0xff, 0xd8, 0xff, 0xe0]);
const NO_IMAGE = '不是 JPG、PNG、WebP 或 GIF 图片，已跳过';
/**
 * The sentence has 8 characters, so the paragraph has 240. Of the two pictures only the bridge is
 * expected back, not the logo.
 */
const ARTICLE = `<title>桥</title><h1>桥开了</h1><p>${'桥今天早上开了。'.repeat(30)}</p><img src="/bridge.jpg"><img src="/logo.png">`;

let web: TestWeb;
const stored: Record<string, unknown> = {};
const search = vi.fn<typeof fetch>();
/**
 * Filled by the fake bridge during registration, so tests call a channel as the window would.
 */
const handlers: Record<string, (request: unknown) => Promise<{ success: boolean; result?: unknown; error?: string }>> =
  {};

beforeAll(async () => {
  // Pages are keyed by host and path without the scheme. A string is served as a page, a function
  // writes the response itself. `/round` redirects to itself and never ends; `/away` and `/inside`
  // lead to inner addresses, one by a redirect and one by a refresh tag.
  web = await startWeb({
    'news.example/': ARTICLE,
    'news.example/long': `<p>${'长'.repeat(4000)}</p>`,
    'news.example/large': `<p>${'大'.repeat(100_000)}</p>`,
    'news.example/pdf': typed('application/pdf', '%PDF-1.7'),
    'news.example/json': typed('text/plain', '{"a":1}'),
    'news.example/away': redirect('http://192.168.1.1/'),
    'news.example/round': redirect('http://news.example/round'),
    'news.example/rule': redirect('http://forbidden.example/'),
    'news.example/link': `<meta http-equiv="refresh" content="5;url=/late">慢`,
    'sogou.example/link': `<script>location.replace('x')</script><noscript><META http-equiv="refresh" content="0;URL='http://news.example/json'"></noscript>`,
    'sogou.example/inside': `<meta content="0; url=http://127.0.0.1/" http-equiv=refresh>`,
    'news.example/big.png': typed('image/png', png(900, 900)),
    'news.example/icon.png': typed('image/png', png(200, 800)),
    'news.example/huge.png': typed('image/png', png(900, 900, 10 * 1024 * 1024 + 1)),
    'news.example/photo': typed('image/jpg', PHOTO),
    'news.example/new-photo': typed('image/jpeg', '\0\0\0\u0018ftypavif'),
    'news.example/drawing': typed('image/svg+xml; charset=utf-8', '<svg/>'),
  });
  const bridge = { handle: (channel: string, handler: never) => Object.assign(handlers, { [channel]: handler }) };
  const store = { read: (key: string) => stored[key] ?? null };
  // The real registration runs here, with only the network and the search `fetch` swapped.
  registerWeb({ bridge, store } as unknown as MainContext, web.network, search);
});

beforeEach(() => {
  vi.clearAllMocks();
  // Shortening the array empties it in place, so the server goes on writing to the same one.
  web.asked.length = 0;
  stored.searchConfig = null;
});

const read = (url: string, mode?: string) => handlers['web-fetch']!({ url, mode });

// Without a mode, or with an unknown one, the handler returns at most 3000 characters and indents
// JSON; `article` leaves JSON as it came. A refresh after 0 seconds is followed, even inside
// `noscript`, but one after 5 seconds isn't, so that page's own text comes back.
test.each<[url: string, mode: string | undefined, expected: unknown]>([
  ['http://news.example/json', undefined, '{\n  "a": 1\n}'],
  ['http://news.example/long', 'other', `${'长'.repeat(3000)}\n\n[内容已截断，共 4000 字符]`],
  ['http://sogou.example/link', undefined, '{\n  "a": 1\n}'],
  ['http://news.example/link', undefined, '慢'],
  ['http://news.example/large', undefined, `${'大'.repeat(3000)}\n\n[内容已截断，共 100000 字符]`],
  ['http://news.example/json', 'article', { title: '', text: '{"a":1}', imageUrls: [] }],
  [
    'HTTP://news.example/',
    'article',
    {
      title: '桥开了',
      text: `桥开了\n${'桥今天早上开了。'.repeat(30)}`,
      imageUrls: ['http://news.example/bridge.jpg'],
    },
  ],
  [
    'http://news.example/photo',
    'image',
    { mediaType: 'image/jpeg', dataUrl: `data:image/jpeg;base64,${PHOTO.toString('base64')}` },
  ],
])('%s as %s', async (url, mode, expected) => {
  expect(await read(url, mode)).toEqual({ success: true, result: expected });
});

test.each<[url: string, mode: string | undefined, error: string]>([
  ['ftp://news.example/', undefined, '仅支持 http/https 链接'],
  ['HTTP://news.example/', undefined, 'URL 必须以 http:// 或 https:// 开头'],
  ['http://news.example/nowhere', undefined, '抓取失败: HTTP 404: Not Found'],
  ['http://news.example/nowhere', 'article', 'HTTP 404'],
  ['http://news.example/pdf', undefined, '抓取失败: 这不是网页或文字（application/pdf），没法当作文字来读'],
  ['http://news.example/round', undefined, 'Access denied: too many redirects (>5) (SSRF protection)'],
  ['http://forbidden.example/', undefined, '安全规则拒绝访问该域名：不去那里。如需调整请到 设置 → 安全中心 修改规则。'],
  ['http://news.example/rule', undefined, '安全规则拒绝访问该域名：不去那里。如需调整请到 设置 → 安全中心 修改规则。'],
  ['http://news.example/icon.png', 'image', '小图（<300px）已跳过'],
  ['http://news.example/huge.png', 'image', '图片超过 10MB，已跳过'],
  ['http://news.example/drawing', 'image', NO_IMAGE],
  ['http://news.example/new-photo', 'image', NO_IMAGE],
  ['http://news.example/', 'image', NO_IMAGE],
])('%s as %s fails', async (url, mode, error) => {
  expect(await read(url, mode)).toMatchObject({ success: false, error });
  // The refusal has to come before the request: a redirect to the forbidden host must not reach
  // it.
  expect(web.asked).not.toContain('GET forbidden.example/');
});

test.each([...INNER_ADDRESSES, 'http://news.example/away', 'http://sogou.example/inside'])(
  '%s leads nowhere in any mode',
  async (url) => {
    for (const mode of ['text', 'article', 'image'])
      expect(await read(url, mode)).toMatchObject({
        success: false,
        error: expect.stringContaining('(SSRF protection)'),
      });
    // Three modes leave one record, so only the text mode writes to the audit here.
    expect(audited()).toEqual(['net.fetch.denied']);
  },
);

/**
 * Of the three blocks only the first is a result: the second has no link and the third has a
 * `javascript:` one. The entities and the `sup` check that a snippet comes out as plain text, with
 * 10 to the fifth as `10^5`.
 */
const SOGOU = `<div class="vrwrap"><h3 class="vr-title"><a target="_blank" href="/link?url=abc&amp;q=1"><em>薄荷</em>怎么养</a></h3>
<p class="star-wiki str_info">少浇水，&minus;5&#8451; 也能活，R&amp;D 问过 10<sup>5</sup> 人。</p></div><div class="vrwrap"><h3>没有链接</h3></div>
<div class="vrwrap"><h3><a href="javascript:void(0)">广告</a></h3></div>`;
/**
 * Four links, of which only `herbs.example/1` may remain. The others lead to the engine's own
 * host, have a title of one character, or have no element inside.
 */
const BAIDU = `<a href="https://m.baidu.com/x"><span>百度自己的一个页面</span></a><a href="https://herbs.example/1"><span>薄荷的<em>六种</em>养法</span></a>
<a href="https://herbs.example/2"><i>短</i></a><a href="https://herbs.example/3">没有里层的一个链接</a>`;

const find = (query: string, num?: unknown) => handlers['web-search']!({ query, num });
const page = (text: string, status = 200): Response => new Response(text, { status });

test('without a key the free engines are asked in turn, and their links can be opened', async () => {
  search.mockResolvedValueOnce(page(SOGOU));
  expect(await find('薄荷 怎么养')).toMatchObject({
    success: true,
    result: {
      engine: '搜狗',
      message: '通过搜狗找到 1 条结果',
      results: [
        {
          title: '薄荷怎么养',
          url: 'https://www.sogou.com/link?url=abc&q=1',
          snippet: '少浇水，−5℃ 也能活，R&D 问过 10^5 人。',
        },
      ],
    },
  });
  // The first answer goes to Sogou and fails with 503, so the second is used by Baidu.
  search.mockResolvedValueOnce(page('', 503)).mockResolvedValueOnce(page(BAIDU));
  expect(await find('薄荷')).toMatchObject({
    result: {
      engine: '百度移动端',
      results: [{ title: '薄荷的六种养法', url: 'https://herbs.example/1', snippet: '' }],
    },
  });
  expect(search.mock.calls.at(-1)![0]).toBe(`https://m.baidu.com/s?word=${encodeURIComponent('薄荷')}`);
});

test('a key of the user goes first and to its service alone', async () => {
  // The spaces around the key must be gone from the header checked below.
  stored.searchConfig = { provider: 'serper', apiKey: ' secret ' };
  // One of three entries survives: the second has no title and the third no web address.
  const organic = [
    { title: 'T', link: 'https://t.example', snippet: ' s ' },
    { title: '', link: 'x' },
    { title: 'U', link: 'javascript:1' },
  ];
  search.mockResolvedValueOnce(page(JSON.stringify({ organic })));
  // 50 is brought down to 10, as the request body below shows.
  expect(await find('tea', 50)).toMatchObject({
    result: { engine: 'Serper', count: 1, results: [{ title: 'T', url: 'https://t.example', snippet: 's' }] },
  });
  expect(search.mock.calls[0]![1]).toMatchObject({
    redirect: 'manual',
    headers: { 'X-API-KEY': 'secret' },
    body: '{"q":"tea","num":10}',
  });

  // Answers in the order of asking: the user's service refuses the key, Sogou breaks off, Baidu
  // sends an empty page. The error then names Baidu's failure first and the service's after it.
  search
    .mockResolvedValueOnce(page('secret', 401))
    .mockRejectedValueOnce(new Error('reset'))
    .mockResolvedValueOnce(page(''));
  expect(await find('tea')).toEqual({
    success: false,
    error: expect.stringMatching(/^搜索失败: 百度移动端 未解析到结果。.*Serper 搜索失败（HTTP 401，Key 不对/),
  });
  // Calls 0 and 1 went to Serper, once for each search. From 2 on they are the free engines, which
  // must not see the key.
  expect(JSON.stringify(search.mock.calls.slice(2))).not.toContain('secret');
  expect(audited().at(-1)).toBe('net.search.denied');
});

test.each([
  [
    'firecrawl',
    'https://api.firecrawl.dev/v2/search',
    { success: true, data: { web: [{ url: 'https://t.example', title: 'T', description: 's', position: 1 }] } },
  ],
  [
    'tavily',
    'https://api.tavily.com/search',
    { results: [{ title: 'T', url: 'https://t.example', content: 's', score: 1 }] },
  ],
])('%s gets its key in the header alone', async (provider, url, answer) => {
  stored.searchConfig = { provider, apiKey: 'secret' };
  search.mockResolvedValueOnce(page(JSON.stringify(answer)));
  const results = [{ title: 'T', url: 'https://t.example', snippet: 's' }];
  expect(await find('tea')).toMatchObject({ success: true, result: { results } });
  const [asked, init] = search.mock.calls[0]!;
  expect([asked, init!.headers]).toEqual([url, expect.objectContaining({ Authorization: 'Bearer secret' })]);
  // A key in the body would pass the header check above, so its absence is tested separately.
  expect(init!.body).not.toContain('secret');
});

test('a task hears once why the user’s own search isn’t used', async () => {
  stored.searchConfig = { provider: 'tavily', apiKey: 'secret' };
  // Both rounds share this object, because the last reported reason is kept on it.
  const task = { store: { read: (key: string) => stored[key] } } as unknown as ToolContext;
  const notices = [];
  // The same status twice gives the same reason, so only the first round carries a notice.
  for (const status of [432, 432]) {
    search.mockResolvedValueOnce(page('exceeds your plan’s quota', status)).mockResolvedValueOnce(page(SOGOU));
    const { data } = await new WebSearchTool(search).call({ query: 'tea' }, task);
    notices.push((data as WebSearchResult).notice);
  }
  expect(notices).toEqual([expect.stringMatching(/Tavily 搜索失败（HTTP 432，这个账户没有余额或额度了/), undefined]);
});

test('nobody waits for a service that keeps silent, and for a while it is asked last', async () => {
  // Only these are faked; other timers stay real, so promises and streams can still move on.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  stored.searchConfig = { provider: 'tavily', apiKey: 'silent' };
  // `splice(0)` empties the list of calls, so each use returns only the hosts asked since the last
  // one.
  const hosts = (): string[] => search.mock.calls.splice(0).map(([url]) => new URL(String(url)).hostname);
  const silence = () => new Promise<Response>(() => {});
  search.mockImplementation(async (url) => (String(url).includes('tavily') ? silence() : page(SOGOU)));
  const found = find('tea');
  // Five seconds of silence are enough for the search to move on to Sogou.
  await vi.advanceTimersByTimeAsync(5000);
  expect(await found).toMatchObject({
    result: { engine: '搜狗', notice: '设置里填的搜索服务没用上：Tavily 一直没有回答' },
  });
  expect(hosts()).toEqual(['api.tavily.com', 'www.sogou.com']);
  expect(await find('tea')).toMatchObject({ result: { engine: '搜狗' } });
  // The silent service isn't asked again before a free engine has answered, so this search needs
  // no waiting.
  expect(hosts()).toEqual(['www.sogou.com']);

  // An hour later the service comes first again, and now it answers.
  vi.setSystemTime(Date.now() + 3_600_000);
  search.mockImplementation(async () => page('{"results":[{"title":"T","url":"https://t.example","content":"s"}]}'));
  expect(await find('tea')).toMatchObject({ result: { engine: 'Tavily' } });
  vi.useRealTimers();
  // The `clearAllMocks` before each test leaves an implementation in place, so this one would go
  // on answering in later tests.
  search.mockReset();
});

// The empty query is turned away by the handler with its own words; `searchPages` would give the
// second message for both.
test.each([
  ['  ', '搜索词为空'],
  [' a ', '搜索关键词至少需要 2 个字符'],
])('%j is no search', async (query, error) => {
  expect(await find(query)).toEqual({ success: false, error });
  expect(search).not.toHaveBeenCalled();
});

test('a long page is read on where its beginning has ended', async () => {
  // The numbers 0 to 1999 have 6890 digits, and 1999 commas make it 8889 characters: less than the
  // default limit, so `whole` comes uncut. As no stretch of the text repeats the one before, a
  // shifted offset would show.
  web.pages['news.example/numbers'] = `<p>${Array.from({ length: 2000 }, (_, i) => i).join('，')}</p>`;
  const read = async (args: object) => {
    const asked = { url: 'http://news.example/numbers', ...args };
    const { data, error } = await new WebFetchTool(web.network).call(asked, {} as ToolContext);
    return (data as { content: string } | null)?.content ?? error;
  };
  const whole = (await read({}))!;
  const [first, second] = [await read({ max_length: 3000 }), await read({ max_length: 3000, offset: 3000 })];
  // Slicing to 3000 drops the notice at the end of each part. What remains must join without a gap
  // or an overlap.
  expect(first!.slice(0, 3000) + second!.slice(0, 3000)).toBe(whole.slice(0, 6000));
  // The offset just behind the last character is refused, and the message names the real length.
  expect(await read({ offset: whole.length })).toContain(`只有 ${whole.length} 个字符`);
});

/*
 * Drives a real browser through the agent's browser tool, on sites served by a local test web. One
 * BrowserManager is shared by nearly all tests, and each test takes tasks from it, acts through
 * them and ends them. Since a page outlives its task and passes to the next, a test starts by
 * navigating unless the inherited page is what it looks at. A second server stands for the user's
 * own computer and notes what reaches it. The last tests shut browsers down, by idleness, by a
 * kill and by close, and look at what remains.
 */
import { mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { createServer, type ServerResponse } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { getConfig, initSecurity } from '../../../../src/agent/security/main/security';
import { BrowserManager } from '../../../../src/agent/tools/browser/main/browser-manager';
import { isAlive } from '../../../../src/base/process/main/is-alive';
import { runProgram } from '../../../../src/base/process/main/run-program';
import { findBrowser } from '../../../../src/shell/host/main/chromium/browser';
import { listen } from '../../../../testing/servers/listen';
import { INNER_ADDRESSES, startWeb, type TestWeb } from '../../../../testing/servers/web';
import { workspace } from '../../../../testing/tool-run';
import { browserTask } from '../../../harness/browser-task';
import { bundle, type Child, startChild } from '../../../harness/child';

/**
 * The text, the button and the field share one word, so typing by that word must pass over the
 * other two and pick the field.
 */
const SHOP = `<title>茶店</title><p>在这里搜索茶具</p>
<form action="/find"><button type="submit">搜索</button><input name="q" placeholder="搜索茶具"></form>`;
/**
 * The hidden button comes first and has the same label as the visible one; a click by text must
 * not settle on it.
 */
const ORDER = `<title>订购</title><form method="post" action="/sent"><label>姓名 <input name="name"></label>
<label>颜色 <select name="color"><option value="w">白</option><option value="g">青</option></select></label>
<label><input type="checkbox" name="gift">包装成礼物</label><button hidden>下单</button><button>下单</button></form>`;

let web: TestWeb;
let manager: BrowserManager;
/** Stands for what runs on the user's own computer. */
const inner = createServer((request, response) => {
  // Anything noted here means that a page got through to this computer.
  reached.push(request.url!);
  response.end();
});
let port: number;
const reached: string[] = [];
const { context, path, appDataDir } = workspace();

beforeAll(async () => {
  port = await listen(inner);
  // Keyed by host and path; a page is either its HTML or a function that answers the request. The
  // names under .example belong to no real site and lead here only through web.network.
  web = await startWeb({
    'tea.example/': SHOP,
    'tea.example/find': '<title>结果</title><a href="/order" target="_blank" rel="noopener">青瓷盖碗</a>',
    'tea.example/order': ORDER,
    'tea.example/sent': (request, response) => {
      let body = '';
      request.on('data', (piece) => (body += piece));
      request.on('end', () =>
        response.setHeader('Content-Type', 'text/html; charset=utf-8').end(`<p>收到 ${decodeURIComponent(body)}</p>`),
      );
    },
    'tea.example/links':
      '<a href="http://evil.example/">坏站</a> <a href="/on">转到坏站</a> <a href="http://asked.example/a">问一声</a>',
    'tea.example/on': (_, response) => void response.writeHead(302, { Location: 'http://evil.example/' }).end(),
    'evil.example/': '<p>正文</p>',
    'asked.example/a': '<p>正文</p>',
    'asked.example/': (_, response) => void response.writeHead(302, { Location: 'http://www.asked.example/' }).end(),
    'www.asked.example/': '<p>正文</p>',
    'tea.example/long': `<p>${'长'.repeat(12_001)}</p>`,
  });
  manager = new BrowserManager(web.network);
});
afterAll(async () => {
  await manager.close();
  inner.close();
});

const task = () => browserTask(manager, context);

test('it searches on a site, follows a result into a new tab, fills in a form, sends it and takes a picture', async () => {
  const { act, address, end } = task();
  expect(await address()).toBe('');
  expect(await act('navigate', { url: 'http://tea.example/' })).toMatchObject({ message: '已打开页面：茶店' });
  // A second task of the same manager has no page yet and doesn't see the first one's.
  expect([await address(), await task().address()]).toEqual(['http://tea.example/', '']);
  // The button has the same word, and stands first.
  const found = await act('type', { text: '搜索', input: '盖碗', pressEnter: 'true' });
  expect(found).toMatchObject({ message: '已输入并回车', title: '结果', text: '[e3]青瓷盖碗' });
  expect(decodeURIComponent(found.url)).toBe('http://tea.example/find?q=盖碗');
  // The link opens a tab without an opener, and the task must go on in that tab.
  expect(await act('click', { text: '青瓷盖碗' })).toMatchObject({ success: true, title: '订购' });
  await act('type', { text: '姓名', input: '小满' });
  // What stands in fields is seen, too.
  expect((await act('select', { text: '颜色', value: 'g' })).text).toContain(
    '姓名 [e4 输入框＝小满] 颜色 [e5 下拉框＝青；可选 白]',
  );
  await act('click', { text: '包装成礼物' });
  // The form arrives as the browser encodes it: the option's value "g" rather than its label, and
  // "on" for a ticked box without a value.
  expect(await act('click', { text: '下单' })).toMatchObject({ text: '收到 name=小满&color=g&gift=on' });
  const picture = await act('screenshot');
  expect(picture.path.startsWith(path('.lorwen/browser/shot-'))).toBe(true);
  // Bytes 1 to 3 of a PNG file spell its name; byte 0 is no letter.
  expect(readFileSync(picture.path).subarray(1, 4).toString()).toBe('PNG');
  end();
});

test('a link, and a page that leads on, show no site that a rule forbids or asks about', async () => {
  // The rules are saved through the configuration that this sets up, so it has to come first.
  initSecurity({ userData: appDataDir });
  const rules = [
    { id: '1', matcher: 'evil.example', action: 'deny' },
    { id: '2', matcher: 'asked.example', action: 'ask' },
  ];
  expect(getConfig()!.saveRules({ category: 'network', rules })).toMatchObject({ ok: true });
  const { act, end } = task();
  // The first link leads straight to the denied site, the second to an allowed address that
  // redirects there, and the third to a site that needs a question first.
  for (const [word, error] of [
    ['坏站', /evil\.example，用户的安全规则不让访问/],
    ['转到坏站', /evil\.example，用户的安全规则不让访问/],
    ['问一声', /asked\.example，用户的安全规则要先问一声.*http:\/\/asked\.example\/a/],
  ] as const) {
    // Each round starts anew from the links, wherever the last click has left the page.
    await act('navigate', { url: 'http://tea.example/links' });
    const clicked = await act('click', { text: word });
    expect([word, clicked.success, clicked.error]).toEqual([word, false, expect.stringMatching(error)]);
    // These words stand only on the pages of the two sites with rules, so seeing them would mean
    // that one was shown.
    expect((await act('state')).text).not.toContain('正文');
  }
  // A yes for the address also counts for what belongs to it.
  expect(await act('navigate', { url: 'http://asked.example/' })).toMatchObject({ success: true, text: '正文' });
  // The configuration is shared with the tests that follow; left in place, the rules would bind
  // them too.
  expect(getConfig()!.saveRules({ category: 'network', rules: [] })).toMatchObject({ ok: true });
  end();
});

test('two running tasks never share a page; the first one leaves its page to the next', async () => {
  const [first, second] = [task(), task()];
  await first.act('navigate', { url: 'http://tea.example/' });
  await second.act('navigate', { url: 'http://tea.example/order' });
  expect(await first.act('state')).toMatchObject({ title: '茶店', channel: 'chrome' });
  expect(await second.act('state')).toMatchObject({ title: '订购' });
  // Closes the page of this task alone, so the first one's is the only page left to hand on.
  await second.act('close');
  expect(await first.act('state')).toMatchObject({ title: '茶店' });
  second.end();
  first.end();
  const next = task();
  expect(await next.act('state')).toMatchObject({ title: '茶店' });
  next.end();
});

test('between tasks nothing runs in the page, and the next one finds it as it was', async () => {
  // Two counters go up every 20 ms, one in the page and one in a worker, since halting the page
  // alone would leave the worker running.
  web.pages['tea.example/busy'] = `<script>ticks = 0; ofWorker = 0; setInterval(() => ticks++, 20);
new Worker(URL.createObjectURL(new Blob(['let n = 0; setInterval(() => postMessage(++n), 20)']))).onmessage = (event) => (ofWorker = event.data);
</script><label>备注 <input></label>`;
  const [first, next] = [task(), task()];
  // If the expression fails there is no value; parsing the error instead throws with its text in
  // the message.
  const ticks = async ({ act }: typeof first): Promise<number[]> =>
    act('evaluate', { expression: '[ticks, ofWorker]' }).then(({ value, error }) => JSON.parse(value ?? error));
  await first.act('navigate', { url: 'http://tea.example/busy' });
  await first.act('type', { text: '备注', input: '写了一半' });
  const before = await ticks(first);
  first.end();
  await pause(3000);
  const after = await ticks(next);
  // Running on, each counter would gain about 3000 / 20 = 150 during the pause. Fewer than 100
  // shows that it stood still, more than 0 that it goes again for the next task.
  expect(after.map((count, at) => count - before[at]!).every((more) => more > 0 && more < 100)).toBe(true);
  // The half-filled field is still there, so the page was halted and not loaded again.
  expect((await next.act('state')).text).toContain('写了一半');
  next.end();
});

test('what an open page asks for never reaches this computer', async () => {
  // Takes the host out of each address, the part between the two slashes and the next one.
  const hosts = [...INNER_ADDRESSES, 'http://turns.example/'].map((address) => /\/\/([^/]+)/.exec(address)![1]);
  // For each host the page tries an image, a frame, a fetch, a socket and a fetch from a worker,
  // as one way could be closed while another stays open.
  const asking = hosts
    .map((host) => `${host}:${port}`)
    .map(
      (host) => `<img src="http://${host}/img"><iframe src="http://${host}/frame"></iframe><script>
fetch('http://${host}/fetch', { mode: 'no-cors' }).catch(() => {});
try { new WebSocket('ws://${host}/socket'); } catch {}
new Worker(URL.createObjectURL(new Blob(["fetch('http://${host}/worker', { mode: 'no-cors' }).catch(() => {})"])));
</script>`,
    );
  const leading = (location: string) => (_request: unknown, response: ServerResponse) =>
    response.writeHead(302, { location }).end();
  // Added here and not in the setup above, because the addresses contain the port of the inner
  // server.
  Object.assign(web.pages, {
    'tea.example/asks': `${asking.join('')}<img src="/redirect"><img src="http://pictures.example/1"><p>开着的页面</p>`,
    'tea.example/redirect': leading(`http://127.0.0.1:${port}/redirect`),
    'tea.example/away': leading(`http://127.0.0.1:${port}/away`),
    'tea.example/refresh': `<meta http-equiv="refresh" content="0;url=http://localhost:${port}/refresh">`,
    'tea.example/opens': `<a target="_blank" href="http://127.0.0.1:${port}/tab">打开</a>`,
  });
  const { act, end } = task();
  expect(await act('navigate', { url: 'http://tea.example/asks' })).toMatchObject({ text: '开着的页面' });
  // A request to an outside site does go out. Without this check, a page that loaded nothing at
  // all would pass as well.
  await expect.poll(() => web.asked).toContain('GET pictures.example/1');
  // Here the page itself is led to this computer, by a redirect, then by a refresh and at last by
  // a link into a new tab.
  expect(await act('navigate', { url: 'http://tea.example/away' })).toMatchObject({ success: false });
  await act('navigate', { url: 'http://tea.example/refresh' });
  await act('navigate', { url: 'http://tea.example/opens' });
  await act('click', { text: '打开' });
  expect(reached).toEqual([]);
  end();
});

test('a link without an answer leaves the page, and a tab that opens late takes its place', async () => {
  // The second link opens its tab only after 600 ms, so the click may be over before there is a
  // tab to follow; hence the polling below.
  Object.assign(web.pages, {
    'tea.example/calm': `<a href="/nothing">收下</a><a href="#" onclick="setTimeout(() => window.open('/order'), 600)">等等</a>`,
    'tea.example/nothing': (_request: unknown, response: ServerResponse) => response.writeHead(204).end(),
  });
  const { act, end } = task();
  await act('navigate', { url: 'http://tea.example/calm' });
  expect(await act('click', { text: '收下' })).toMatchObject({ url: 'http://tea.example/calm' });
  await act('click', { text: '等等' });
  await expect.poll(async () => (await act('state')).title).toBe('订购');
  end();
});

test.runIf(process.platform === 'linux')('where one browser doesn’t start, the next one does', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'lorwen-programs-'));
  const program = (name: string, line: string): void =>
    writeFileSync(join(folder, name), `#!/bin/sh\n${line}\n`, { mode: 0o755 });
  // Found but of no use: it ends at once with an error.
  program('chromium', 'exit 1');
  // Passes everything on to the real browser. That one is looked up here, before PATH changes;
  // afterwards the search would find these scripts.
  program('microsoft-edge', `exec '${findBrowser()}' "$@"`);
  vi.stubEnv('LORWEN_BROWSER', undefined);
  vi.stubEnv('PATH', `${folder}:/bin`);
  // A manager of its own, since the shared one may already have its browser running.
  const other = new BrowserManager(web.network);
  try {
    await other.pageFor();
    expect(other.channel).toBe('msedge');
  } finally {
    // Needed even after a failure, or the tests below would start their browsers from this folder.
    vi.unstubAllEnvs();
    await other.close();
  }
});

test('values and long texts are cut; an idle browser begins anew', async () => {
  const { act, end } = task();
  // The page has 12001 letters, one more than is shown, so it is cut and a note is added.
  expect((await act('navigate', { url: 'http://tea.example/long' })).text).toMatch(/^长{12000}\n…\[页面文本过长/);
  // The promise is awaited and its object turned into JSON of more than 5000 characters, of which
  // 4000 are kept.
  expect((await act('evaluate', { expression: 'Promise.resolve({ a: "x".repeat(5000) })' })).value).toMatch(
    /^.{4000}\n…\[还有/,
  );
  expect((await act('evaluate', { expression: 'void 0' })).value).toBe('null');
  expect(await act('evaluate', { expression: 'nothing.there' })).toMatchObject({ success: false });
  // The time is passed in, ten minutes and a millisecond ahead, so nobody has to wait for it.
  await manager.reapIdle(Date.now() + 600_001);
  expect(manager.isRunning()).toBe(false);
  expect(await act('state')).toMatchObject({ url: 'about:blank', text: '' });
  expect(await act('close')).toMatchObject({ message: '浏览器已关闭，临时数据已清理' });
  end();
});

/**
 * The profile folders carry the process id of their application in their names, which tells a dead
 * one's from our own.
 */
const profilesOf = (pid: number): string[] =>
  readdirSync(tmpdir()).filter((name) => name.startsWith(`lorwen-agent-browser-${pid}-`));

test.skipIf(process.platform === 'win32')('nothing of it is left when its application is killed', async () => {
  const script = await bundle('e2e/killed/browser.ts');
  // Resolves at the first line the child prints; only then is it asked for its processes.
  const { process: owner, ended } = await new Promise<Child>((open) => {
    const child: Child = startChild(script, [], () => open(child));
  });
  const { out } = await runProgram('ps', ['-A', '-o', 'pid=,ppid=']);
  const parents = out
    .trim()
    .split('\n')
    .map((line) => line.trim().split(/\s+/).map(Number));
  // Goes down the whole tree, as a browser's processes start others. It has to be read before the
  // kill: orphans get a new parent and could no longer be traced to the owner.
  const below = (pid: number): number[] =>
    parents.flatMap(([child, parent]) => (parent === pid ? [child!, ...below(child!)] : []));
  const started = below(owner.pid!);
  // With an empty list the check after the kill would pass without proving anything.
  expect(started.length).toBeGreaterThan(2);
  // This signal can't be caught, so the owner has no chance to tidy up by itself.
  owner.kill('SIGKILL');
  await ended;
  await expect.poll(() => started.filter(isAlive)).toEqual([]);
  // The processes are gone, but the folder of the killed application is still on the disk.
  expect(profilesOf(owner.pid!)).toHaveLength(1);
  await manager.close();
  expect(profilesOf(process.pid)).toEqual([]);
  // Starts a browser again, after which the dead application's folder is gone and the only one
  // left is our own.
  await task().act('state');
  expect([profilesOf(owner.pid!), profilesOf(process.pid).length]).toEqual([[], 1]);
});

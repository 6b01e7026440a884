/*
 * Drives the agent's browser actions against a small local web and checks what each action reports
 * back. One web and two browser managers are set up before the tests. visit puts a page under a
 * fresh address, opens it in a new task and returns that task, whose act runs an action by name.
 * Pages under fixed addresses such as /form and /order are shared, and tests add further ones to
 * web.pages while others run beside them, so no two tests may give the same address different
 * contents. Expected messages are compared word for word in many places, so rewording one in the
 * tools means changing it here too.
 */
import { readdirSync, readFileSync, renameSync, symlinkSync } from 'node:fs';
import type { ServerResponse } from 'node:http';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { BrowserManager } from '../../../../src/agent/tools/browser/main/browser-manager';
import { startWeb, type TestWeb } from '../../../../testing/servers/web';
import { workspace } from '../../../../testing/tool-run';
import { browserTask } from '../../../harness/browser-task';

let web: TestWeb;
let manager: BrowserManager;
/** For a page that hangs, since pages of one site share their process. */
let apart: BrowserManager;

/** Real sites take their time. */
const late =
  (page: string, ms = 1500) =>
  (_request: unknown, response: ServerResponse) =>
    setTimeout(() => response.setHeader('Content-Type', 'text/html; charset=utf-8').end(page), ms);
/**
 * Together with late this makes a slow chain: /result answers after 500 ms with a redirect to
 * /order, which takes another 1500 ms, so the final page is there after about 2 seconds.
 */
const leading = (location: string) => (_request: unknown, response: ServerResponse) =>
  setTimeout(() => response.writeHead(302, { location }).end(), 500);

// The web has to be up first, because both managers are built on its network.
beforeAll(async () => {
  web = await startWeb({
    'tea.example/result': leading('/order'),
    'tea.example/order': late('<title>订购</title><p>订购单</p>'),
    'tea.example/form': '<title>表单</title><label>备注 <input name="note"></label>',
  });
  manager = new BrowserManager(web.network);
  apart = new BrowserManager(web.network);
});
afterAll(() => Promise.all([manager.close(), apart.close()]));

/**
 * Raised before the first await in visit, so tests that run side by side can't get the same
 * number. The first page is page-1.
 */
let pages = 0;

/** A task that has opened a page. */
async function visit(html: string, browser = manager) {
  const address = `tea.example/page-${++pages}`;
  // The page must be in the table before the navigation below asks for it.
  web.pages[address] = html;
  const task = browserTask(browser);
  const url = `http://${address}`;
  // Checked here so that a page that didn't open fails at once, and not as a puzzling result of a
  // later action.
  expect(await task.act('navigate', { url })).toMatchObject({ success: true });
  // The url comes along for tests that leave the page and want to return to it.
  return { ...task, url };
}

// Every row ends at /order by way of /result, but the moment at which the browser learns of the
// address differs. In the last row the data: address is not followed, since the handler returns
// false and goes to /leads instead.
test.concurrent.each<[string, string]>([
  ['a link', '<a href="/result" target="_blank" rel="noopener">打开</a>'],
  ['a script', `<button onclick="window.open('/result')">打开</button>`],
  ['a form', '<form action="/result" target="_blank"><button>打开</button></form>'],
  [
    'a tab that is empty at first',
    `<button onclick="const tab = window.open(''); setTimeout(() => (tab.location = '/result'), 500)">打开</button>`,
  ],
  ['a page that only leads on', `<a href="data:text/html,x" onclick="location = '/leads'; return false">打开</a>`],
])('a click waits for a site that answers late: %s', async (_name, html) => {
  // Going by location.replace, this page has no content of its own, so a click that took it for
  // the result would report neither the title nor the text expected below.
  web.pages['tea.example/leads'] = `<script>location.replace('/result')</script>`;
  const { act, end } = await visit(html);
  // The title and text belong to /order, so the click must have waited through the redirect as
  // well as the slow answer. The message has to be exactly this, with no remark about a new tab.
  expect(await act('click', { text: '打开' })).toMatchObject({ message: '已点击', title: '订购', text: '订购单' });
  end();
});

// With "/" the task stays on the page that opens the tab. With "/form" it has already moved on
// before it types.
test.each(['/', '/form'])('a tab that comes after the next action on %s never takes its place', async (path) => {
  // The button only starts a timer. The tab opens once the field holds the typed words, which is
  // after the click has reported and during or after the next action. The request to /opened
  // follows window.open, so seeing it means the tab was asked for.
  const { act, end } = await visit(`<title>表单</title><label>备注 <input id="note"></label>
<button onclick="const wait = setInterval(() => {
  if (note.value !== '少放糖') return;
  clearInterval(wait);
  window.open('/order');
  fetch('/opened');
}, 50)">打开</button>`);
  await act('click', { text: '打开' });
  if (path === '/form') await act('navigate', { url: 'http://tea.example/form' });
  await act('type', { text: '备注', input: '少放糖' });
  // Without this wait the checks below could run before the tab exists and would pass without
  // proving anything. No page is needed at /opened, as the request itself is what counts.
  if (path === '/') await expect.poll(() => web.asked).toContain('GET tea.example/opened');
  expect(await act('state')).toMatchObject({ title: '表单' });
  // The typed value shows that the task still looks at the page it typed into, since /order has no
  // field at all.
  expect(await act('evaluate', { expression: 'document.querySelector("input").value' })).toMatchObject({
    value: '少放糖',
  });
  end();
});

test.concurrent('a page reads as people see it, and stays as it is', async () => {
  // Strikes go by the computed look: del and the styled span count as struck out, while the s
  // without a line does not. An alt text is read for the formula image but not for the landscape.
  // Bold neighbours get a space in "10-08 12:00" but none in "12".
  const line = `<p>改到<del>周五</del>周六，<s style="text-decoration: none">三楼</s>，<span style="text-decoration: line-through"><b>¥9</b></span> ¥5，
则 <img class="tex" alt="a^2=b" src="data:,">。<img alt="风景" src="data:,"></p><p><b>10-08</b><b>12:00</b>，<b>1</b><b>2</b></p>`;
  // The button counts the child nodes of the paragraph, to show whether reading the page has put
  // anything into it.
  const { act, end } = await visit(
    `${line}<button onclick="count.textContent = document.querySelector('p').childNodes.length">数</button><i id="count"></i>`,
  );
  const text = '改到~~周五~~周六，三楼，~~¥9~~ ¥5， 则 a^2=b。\n\n10-08 12:00，12';
  expect((await act('state')).text).toContain(text);
  // The paragraph starts with ten child nodes: four texts, del, s, the styled span, one more text
  // between them and two images. Had reading split a text or added a mark there, the number would
  // differ.
  expect((await act('click', { text: '数' })).text).toMatch(/10$/);
  end();
});

test.concurrent('what a page says in dialogs is told, and a question gets a yes only when the call brings one', async () => {
  // The confirm comes 100 ms after its click, so it is told only if the action goes on listening
  // once the handler has returned. The last field makes the page object to being left as soon as
  // something is typed.
  const { act, end, url } = await visit(`<button onclick="alert('用户名已被占用')">注册</button>
<button onclick="setTimeout(() => { if (confirm('确定提交吗？')) document.title = '已提交' }, 100)">提交</button>
<a href="/warns" target="_blank">活动</a><input id="dirty" oninput="onbeforeunload = (event) => event.preventDefault()">`);
  // Here the alert comes up in a new tab while its page is still loading, and holds up the rest of
  // that page until it is dealt with.
  web.pages['tea.example/warns'] = late(`<script>alert('请先登录')</script><a href="/form">回去</a>`);
  expect((await act('click', { text: '注册' })).message).toBe('已点击。页面弹出提示：「用户名已被占用」');
  const refused = await act('click', { text: '提交' });
  // The page has no title of its own, so an empty one means that confirm returned false.
  expect([refused.title, refused.message]).toEqual(['', expect.stringContaining('「确定提交吗？」，已点「取消」')]);
  // The same button again, and the only difference is acceptDialog, so the yes comes from the call
  // and not from the page or an earlier answer.
  const accepted = await act('click', { text: '提交', acceptDialog: true });
  expect([accepted.title, accepted.message]).toEqual([
    '已提交',
    '已点击。页面弹出询问：「确定提交吗？」，已点「确定」',
  ]);
  expect((await act('click', { text: '活动' })).message).toContain('「请先登录」');
  // The click before led to the page in the new tab, so the task has to go back to reach the
  // field.
  await act('navigate', { url });
  await act('type', { selector: '#dirty', input: '写了一半' });
  // Leaving is the exception to the rule above: the question whether to leave is answered with yes
  // although the call brings no acceptDialog, because the navigation was asked for. The message
  // still tells of it.
  expect(await act('navigate', { url: 'http://tea.example/form' })).toMatchObject({
    title: '表单',
    message: expect.stringContaining('已选择离开'),
  });
  end();
});

// Each row has a page, then the words to click. The mark " hit" stands on the element that should
// get the click, and other elements with the same or similar words do nothing. The frame and the
// component call hit themselves, as the mark isn't replaced inside them.
test.concurrent.each<[string, string, string]>([
  ['a sentence above a button', '<p>点击登录后可以看到更多</p><button hit>登录</button>', '登录'],
  ['a heading above a button', '<h2>登录</h2><button hit><span>登 录</span></button>', '登录'],
  ['a longer link', '<a href="#">下一页的说明</a><div hit>下一页</div>', '下一页'],
  ['words beside a link that holds them', '<p>更多文章在下面</p><a href="#" hit>查看更多文章</a>', '更多文章'],
  [
    'a dialog that covers others alike',
    `${'<p><button>登录</button></p>'.repeat(3)}<div style="position: fixed; inset: 0; background: #0008"><button hit>登录</button></div>`,
    '登录',
  ],
  [
    'a card whose link lies over its words',
    '<div style="position: relative"><h3>登录</h3><a href="#" hit style="position: absolute; inset: 0"></a></div>',
    '登录',
  ],
  ['signs that are written in another way', '<h2>登录</h2><button hit>登录（推荐）</button>', '登录(推荐)'],
  ['an icon', '<h2>登录说明</h2><a href="#" title="登录" hit>→</a>', '登录'],
  ['two links to one address', '<a href="#list" hit>更多文章</a><p>茶</p><a href="#list">更多文章</a>', '更多文章'],
  ['an item that looks like one', '<h3>登录</h3><div style="cursor: pointer" hit>登录</div>', '登录'],
  ['a frame', '<p>登录后可见</p><iframe srcdoc="<button onclick=parent.hit()>登录</button>"></iframe>', '登录'],
  [
    'a component',
    `<p>登录后可见</p><div id="host"></div><script>
host.attachShadow({ mode: 'open' }).innerHTML = '<style>p { color: red }</style><p>欢迎</p><button onclick="hit()">登录</button>'</script>`,
    '登录',
  ],
])('a click goes to what bears the words: %s', async (_name, html, text) => {
  // replace with a string changes the first match alone, so a row can mark one element. The
  // function is defined ahead of the row's html because scripts in that html and the frame rely on
  // it.
  const { act, end } = await visit(
    `<script>function hit() { document.title = '对了' }</script>${html.replace(' hit', ' onclick="hit()"')}`,
  );
  expect(await act('click', { text })).toMatchObject({ title: '对了' });
  end();
});

/**
 * The tail of a button tag, to be put after "<button " or "<button disabled ". A click on the
 * finished button shows in the title.
 */
const SUBMIT = `onclick="document.title = '已提交'">提交</button>`;
// The second column is the page at first, the third the script that makes the button usable 2
// seconds later.
test.each<[string, string, string]>([
  ['comes', '等等', `document.body.innerHTML = \`<button ${SUBMIT}\``],
  ['can be pressed', `<button disabled ${SUBMIT}`, `document.querySelector('button').disabled = false`],
])('a task that was stopped doesn’t click when the button %s', async (_name, html, change) => {
  const { act, end } = await visit(`${html}<script>setTimeout(() => { ${change} }, 2000)</script>`);
  const clicked = act('click', { text: '提交' });
  // Half a second lets the click begin to wait for its button, and is well before the change at 2
  // seconds, so the task ends in the middle of the wait.
  await new Promise((done) => setTimeout(done, 500));
  end();
  // 500 ms and 3000 ms make 3.5 seconds since the click began, so the button has been usable for a
  // while. A click that was still waiting would have set the title by now.
  await Promise.all([clicked, new Promise((done) => setTimeout(done, 3000))]);
  // A new task on the same manager sees the page that the ended one left, without navigating. The
  // empty title shows that nobody pressed the button.
  const next = browserTask(manager);
  expect(await next.act('state')).toMatchObject({ title: '', text: expect.stringContaining('提交') });
  next.end();
});

// In each row the list begins 1200 px down, and what has to scroll differs: the document, or a box
// 900 px high. The bar and the narrow box check that the right thing is scrolled even if it isn't
// the whole window.
test.each<[string, string]>([
  ['the whole page', '<div id="list" style="margin-top: 1200px"></div>'],
  [
    'a box below a fixed bar',
    '<div style="position: fixed; height: 60px">栏</div><div style="height: 900px; overflow: auto"><div id="list" style="padding-top: 1200px"></div></div>',
  ],
  [
    'a box at the side',
    '<div style="height: 900px; width: 300px; overflow-y: scroll"><div id="list" style="padding-top: 1200px"></div></div>',
  ],
])('a list that loads more does so when one scrolls: %s', async (_name, html) => {
  web.pages['tea.example/more'] = late('第二批');
  // The observer watches an empty paragraph at the end of the list and loads more once that comes
  // into view. It also reports once at the start, which isIntersecting filters out while the
  // paragraph is still below.
  const { act, end } = await visit(`<style>body { margin: 0 }</style>${html}<script>
new IntersectionObserver(async ([entry]) => {
  if (entry.isIntersecting) list.append(await (await fetch('/more')).text());
}).observe(list.appendChild(document.createElement('p')));</script>`);
  await act('scroll', { amount: 4 });
  // The text arrives at least 1.5 seconds after the scroll, as /more is late, so the state is
  // asked again until it is there.
  await expect.poll(async () => (await act('state')).text).toContain('第二批');
  end();
});

test('a page whose script never ends is closed, and the next call begins anew', async () => {
  const { act, end } = await visit('<p>好好的</p>', apart);
  // A promise that never settles fails the call but doesn't block the page, so the page must still
  // be usable afterwards. The endless loops below do block it.
  expect(await act('evaluate', { expression: 'new Promise(() => {})' })).toMatchObject({ success: false });
  expect(await act('state')).toMatchObject({ text: '好好的' });
  // The loop starts 300 ms after the script runs, so the page has shown its text and looks loaded
  // before it stops responding.
  web.pages['tea.example/hangs'] = '<p>马上</p><script>setTimeout(() => { while (true) {} }, 300)</script>';
  const stuck = await act('navigate', { url: 'http://tea.example/hangs' });
  expect(stuck).toMatchObject({ success: false, error: expect.stringContaining('已经关掉了') });
  expect(await act('navigate', { url: 'http://tea.example/form' })).toMatchObject({ title: '表单' });
  // This call returns long before the loop starts at 1500 ms. After the wait of 2000 ms the page
  // hangs while no action is running, so ending the task and starting the next one have to cope
  // with it by themselves.
  await act('evaluate', { expression: 'setTimeout(() => { while (true) {} }, 1500)' });
  await new Promise((done) => setTimeout(done, 2000));
  end();
  const next = browserTask(apart);
  expect(await next.act('navigate', { url: 'http://tea.example/form' })).toMatchObject({ title: '表单' });
  next.end();
});

// Covers two failures: a redirect to itself, which the browser gives up on, and a request for a
// password that nobody answers.
test.concurrent('pages that can’t be opened leave the next one alone', async () => {
  web.pages['tea.example/loop'] = (_request: unknown, response: ServerResponse) =>
    response.writeHead(302, { location: '/loop' }).end();
  web.pages['tea.example/secret'] = (_request: unknown, response: ServerResponse) =>
    response.writeHead(401, { 'WWW-Authenticate': 'Basic' }).end();
  const { act, end, url } = await visit(`<a href="/loop">转圈</a>`);
  // The loop comes twice, so that it is also tried after the other failure. Each failure is
  // followed by a good page, which must open as if nothing had happened.
  for (const path of ['loop', 'secret', 'loop']) {
    expect(await act('navigate', { url: `http://tea.example/${path}` })).toMatchObject({ success: false });
    expect(await act('navigate', { url })).toMatchObject({ success: true });
  }
  // What the click reports is left open here. What counts is that a failed load begun by a click
  // doesn't spoil the next navigation either.
  await act('click', { text: '转圈' });
  expect(await act('navigate', { url: 'http://tea.example/form' })).toMatchObject({ title: '表单' });
  end();
});

test.concurrent('a field that took nothing isn’t told as filled in', async () => {
  // Each field treats input in its own way. The phone field regroups seven digits, the password
  // field cuts at four characters, and the one showing 密码 hides itself on focus and passes the
  // focus on to the real password field.
  const { act, end } = await visit(`<label>日期 <input readonly></label><label>数量 <input type="number"></label>
<label>电话 <input oninput="value = value.replace(/(\\d{3})(\\d{4})$/, '$1 $2')"></label><div contenteditable aria-label="正文"></div>
<label>口令 <input type="password" maxlength="4"></label><label>入住 <input type="date" value="2026-03-08"></label>
<input value="密码" onfocus="hidden = true; secret.hidden = false; secret.focus()"><input type="password" id="secret" hidden>`);
  // Gives the message on success and the error otherwise, so one comparison covers both, and the
  // wording tells which it was.
  const type = async (text: string, input: string) => {
    const { success, message, error } = await act('type', { text, input });
    return success ? message : error;
  };
  expect(await type('日期', '2027-01-05')).toContain('输入框没有收下这些内容');
  expect(await type('数量', '两包')).toContain('输入框没有收下这些内容');
  expect(await type('入住', '2026/3/9')).toContain('日期写成 2026-03-05');
  // A refused date must leave the earlier value in place, and not an empty field.
  expect((await act('state')).text).toMatch(/入住 \[e\d+ 输入框＝2026-03-08\]/);
  // The field's own script turns 1380013 into 138 0013. Something was taken in, so this is a
  // success, but the message tells what stands there now.
  expect(await type('电话', '1380013')).toBe('已输入。输入框里现在是「138 0013」');
  // Six characters were typed and four fit. For a password the message gives the number and not
  // the characters.
  expect(await type('口令', '123456')).toBe('已输入。输入框里现在只有 4 个字符');
  // The mark is read from the page text, since other fields have been numbered before this one.
  const [, field] = /\[(e\d+) 输入框＝密码\]/.exec((await act('state')).text)!;
  expect((await act('type', { selector: `ref=${field}`, input: '123456' })).message).toBe('已输入');
  // The field that was named is hidden by now, so only the real one can show where the characters
  // went.
  expect((await act('evaluate', { expression: 'secret.value' })).value).toBe('123456');
  // An editable element may keep a line break as separate blocks. That must still count as having
  // taken the text.
  expect(await type('正文', '第一段\n第二句')).toBe('已输入');
  end();
});

test.concurrent('fields and buttons are named where they stand, and nothing is guessed', async () => {
  // No field has a label element apart from the words around it: table cells, a text with a space
  // in it, and a form. Marks follow the order on the page, so the phone fields are e1 and e2 and
  // the list is e3.
  const page = `<table><tr><td>寄件人电话：<td><input id="a"><td>收件人电话：<td><input id="b"></tr>
<tr><th>品名<th>单价</tr></table><p>城 市 <select id="city"><option>北京<option>杭州</select></p>
<a href="/">登录</a><form action="/form">口令 <input type="password" value="abc123"><button>登录 / 注册</button></form>`;
  const { act, end } = await visit(page);
  const { text } = await act('state');
  expect(text).toContain('城 市 [e3 下拉框＝北京；可选 杭州]');
  // The password abc123 is in the page, but the text tells only that the field is filled.
  expect(text).toMatch(/口令 \[e\d+ 密码框＝已填\] \[e\d+ 按钮\]登录 \/ 注册/);
  // 电话 fits both the sender's and the receiver's field equally well, so nothing is typed and the
  // error shows both with their marks.
  const refused = await act('type', { text: '电话', input: '13800138000' });
  expect(refused.error).toContain('寄件人电话：	[e1 输入框]	收件人电话：	[e2 输入框]');
  // Text that has square brackets itself is shown in 「」, which keeps it apart from the brackets of
  // a mark.
  const typed = await act('type', { selector: 'ref=e2', input: '[二楼]' });
  expect(typed.text).toContain('收件人电话：	[e2 输入框＝「[二楼]」]');
  // 城市 finds the list although the page writes 城 市. As 南京 is no option, the error shows the list,
  // and the current choice stays 北京.
  expect((await act('select', { text: '城市', value: '南京' })).error).toContain('[e3 下拉框＝北京');
  expect((await act('select', { selector: 'ref=e3', value: '南京' })).error).toContain('里面有：北京、杭州');
  expect((await act('select', { selector: 'ref=e3', value: '杭州' })).text).toContain('[e3 下拉框＝杭州；可选 北京]');
  // Both the link and the button 登录 / 注册 fit, so the click is refused. The marks in the error are
  // enough to go on, and the next lines use one of them without asking for the state again.
  const { error } = await act('click', { text: '登录' });
  const [, button] = /\[(e\d+) 按钮\]登录/.exec(error!)!;
  expect(error).toMatch(/\[e\d+\]登录\n/);
  expect(await act('click', { selector: `ref=${button}` })).toMatchObject({ title: '表单' });
  end();
});

test.concurrent('a mark of an earlier page is refused, with those of the present one', async () => {
  const { act, end } = await visit('<a href="/">首页</a>');
  // The mark is kept from the first page on purpose. If numbers started over on the next page, it
  // could match the field there and the click would hit the wrong thing.
  const [, old] = /\[(e\d+)\]首页/.exec((await act('state')).text)!;
  await act('navigate', { url: 'http://tea.example/form' });
  const { success, error } = await act('click', { selector: `ref=${old}` });
  // The first line says that the mark is gone, and the lines after it already list what the
  // present page offers.
  expect([success, error]).toEqual([
    false,
    expect.stringMatching(/^点击失败：e\d+ 已经不在页面上了.*\n备注 \[e\d+ 输入框\]/),
  ]);
  end();
});

test.concurrent('an action tells what it changed, not the whole page again', async () => {
  // Counting starts at 0 while marks start at e1, so the button of tea 7 is e8, and the one for
  // adding comes after all fifty as e51.
  const tea = Array.from(
    { length: 50 },
    (_, at) => `<li>第 ${at} 种茶 <button onclick="this.parentNode.remove()">删除</button>`,
  );
  const { act, end } = await visit(
    `<ul>${tea.join('')}</ul><button onclick="list.append('新的一行')">添加</button><p id="list">`,
  );
  expect((await act('click', { text: '添加' })).text).toBe(
    '（只列出变了的地方，其余和之前一样）\n…\n[e51 按钮]添加\n新的一行',
  );
  // Pressing e8 removes tea 7. The answer names what disappeared and shows its neighbours 6 and 8,
  // so the place can be recognised.
  expect((await act('click', { selector: 'ref=e8' })).text).toMatch(
    /第 6 种茶.*\n（不见了：第 7 种茶 删除）\n第 8 种茶.*$/,
  );
  end();
});

// The box under test has the id a, and its mark is found by the words beside it. The first two
// rows have another box nearby that must not be mistaken for it.
test.concurrent.each<[string, string, RegExp]>([
  ['bare', '兴趣：<input type="checkbox"> 阅读 <input type="checkbox" id="a"> 音乐', /\[(e\d+) 勾选框(＝✓)?\] 音乐/],
  [
    'drawn by its label',
    `<style>input { opacity: 0; width: 0; height: 0 } i { display: inline-block; width: 40px; height: 20px }</style>
短信 <label><input type="checkbox"><i></i></label> 邮件 <label><input type="checkbox" id="a"><i></i></label>`,
    /邮件 \[(e\d+) 勾选框(＝✓)?\]/,
  ],
  [
    'drawn behind it',
    `<input type="checkbox" id="a" hidden><span style="cursor: pointer" onclick="a.checked = !a.checked">写作</span>`,
    /\[(e\d+) 勾选框(＝✓)?\]写作/,
  ],
])('a tick tells whether it is set: %s', async (_name, html, mark) => {
  const { act, end } = await visit(html);
  // The second group of the pattern is optional, so it is undefined as long as the tick isn't set.
  const [, tick, before] = mark.exec((await act('state')).text)!;
  const [, , after] = mark.exec((await act('click', { selector: `ref=${tick}` })).text)!;
  expect([before, after]).toEqual([undefined, '＝✓']);
  // The page is asked as well, so that the mark can't claim a tick that the box doesn't have.
  expect(await act('evaluate', { expression: 'a.checked' })).toMatchObject({ value: 'true' });
  end();
});

/**
 * A handler that leaves its word in the title. Returning false keeps a link or a form button from
 * doing what it normally would.
 */
const says = (word: string) => `onclick="document.title = '${word}'; return false"`;
test.concurrent.each<[string, string]>([
  ['a link', '<a href="weixin://dl">打开</a>'],
  ['a script', `<button onclick="location = 'weixin://dl'">打开</button>`],
  ['a frame', `<button onclick="frame.src = 'weixin://dl'">打开</button><iframe id="frame"></iframe>`],
  ['a frame from the start', '<button>打开</button><iframe src="weixin://dl"></iframe>'],
])('a page that wants to open another program can be used as before: %s', async (_name, html) => {
  const { act, end } = await visit(`${html}<button ${says('买好了')}>购买</button>`);
  await act('click', { text: '打开' });
  // The browser takes a moment to ask, and no clicks after that.
  await new Promise((done) => setTimeout(done, 1000));
  expect(await act('click', { text: '购买' })).toMatchObject({ title: '买好了' });
  end();
});

test.concurrent('a page whose server leads to another program is closed, which is told', async () => {
  // Here the server answers with a redirect to the other program's address, so the tab never gets
  // a page of its own.
  web.pages['tea.example/app'] = leading('weixin://dl');
  const { act, end } = await visit('<a href="/app">打开</a>');
  expect((await act('click', { text: '打开' })).message).toContain('别的程序（weixin://dl）');
  expect(await act('navigate', { url: 'http://tea.example/form' })).toMatchObject({ title: '表单' });
  end();
});

test.concurrent('a click tells what it led to besides the page', async () => {
  // The file has 5 bytes in UTF-8, three for 茶 and one each for the comma and the digit, which is
  // the "5 B" in the message below.
  web.pages['tea.example/list.csv'] = (_request: unknown, response: ServerResponse) =>
    response.setHeader('Content-Disposition', 'attachment; filename="list.csv"').end('茶,3');
  // 100 bytes are announced, 3 are sent, and the connection is cut after 300 ms, so the browser
  // has a download that can't be completed. The name in the message comes from the address, as the
  // header gives none.
  web.pages['tea.example/breaks.csv'] = (_request: unknown, response: ServerResponse) => {
    response.writeHead(200, { 'Content-Disposition': 'attachment', 'Content-Length': 100 }).write('茶');
    setTimeout(() => response.destroy(), 300);
  };
  web.pages['tea.example/lists'] = `<a href="/list.csv">导出</a> <a href="/list.csv" target="_blank">新页导出</a>
<a href="/breaks.csv">全部导出</a>
<input type="file" hidden id="file"><button onclick="file.click()">上传</button>`;
  const { context, path } = workspace();
  // Not done through visit, because the task needs the context of a workspace for its downloads to
  // land in.
  const { act, end } = browserTask(manager, context);
  await act('navigate', { url: 'http://tea.example/lists' });
  expect((await act('click', { text: '导出' })).message).toBe(
    `已点击。已下载到 ${path('.lorwen/browser/list.csv')}（5 B）`,
  );
  // The earlier file stays, and the new one of the same name gets a number. The direct navigation
  // further down makes it list (3).csv.
  expect((await act('click', { text: '新页导出' })).message).toContain(path('.lorwen/browser/list (2).csv'));
  expect(readFileSync(path('.lorwen/browser/list (2).csv'), 'utf8')).toBe('茶,3');
  expect((await act('click', { text: '全部导出' })).message).toBe('已点击。文件「breaks.csv」没有下载完，中途断了');
  expect((await act('navigate', { url: 'http://tea.example/list.csv' })).message).toMatch(
    /^这个网址是一个文件，不是页面。已下载到 .*list \(3\)\.csv/,
  );
  expect((await act('click', { text: '上传' })).message).toContain('从电脑里选一个文件');

  // A project from elsewhere may bring a link in the place of the folder.
  renameSync(path('.lorwen/browser'), path('elsewhere'));
  // The type matters on Windows alone, where a junction can be made without special rights.
  symlinkSync(path('elsewhere'), path('.lorwen/browser'), 'junction');
  // Listed after the move, so it holds the earlier downloads. Both the download and the screenshot
  // must leave this list as it is, not just report an error.
  const before = readdirSync(path('elsewhere'));
  expect((await act('click', { text: '导出' })).message).toContain('是一个指向别处的链接');
  expect(await act('screenshot')).toMatchObject({ success: false, error: expect.stringContaining('指向别处') });
  expect(readdirSync(path('elsewhere'))).toEqual(before);
  end();
});

// The last column is matched in part. A refusal has to name its reason, such as the words of what
// lies on top, while a click that went through may still add a remark, as for the form that the
// browser won't send.
test.concurrent.each<[string, string, object]>([
  [
    'is disabled',
    '<label><input type="checkbox">我已阅读并同意</label><button disabled>继续</button>',
    { success: false, error: expect.stringContaining('它现在还不能点') },
  ],
  [
    'is covered',
    `<button>继续</button><div style="position: fixed; inset: 0"><p>我们使用 Cookie</p><button>接受</button></div>`,
    { success: false, error: expect.stringContaining('它被「我们使用 Cookie 接受」挡住了') },
  ],
  [
    'lies under another link',
    `<a href="#">继续</a><a href="#" ${says('错了')} style="position: absolute; inset: 0 auto auto 0; padding: 9px">军事</a>`,
    { success: false, error: expect.stringContaining('它被「军事」挡住了') },
  ],
  [
    'never stands still',
    `<style>@keyframes pulse { 50% { transform: scale(1.2) } }</style><button ${says('继续')} style="animation: pulse 1s infinite">继续</button>`,
    { success: true, title: '继续' },
  ],
  [
    'is a switch that the words only name',
    `<span id="name">继续</span><p role="switch" aria-labelledby="name" ${says('继续')}>○</p>`,
    { success: true, title: '继续' },
  ],
  [
    'sends a form that the browser finds wrong',
    '<form>邮箱 <input type="email" required><button>继续</button></form>',
    { success: true, message: expect.stringMatching(/有一栏没有通过检查：\[e\d+\]：./) },
  ],
  [
    'is hidden in a menu',
    '<p>更多</p><ul hidden><li>继续</ul>',
    { success: false, error: expect.stringContaining('它现在藏着') },
  ],
  ['is no button', '<h2>继续</h2>', { success: true, message: expect.stringContaining('不像按钮或链接') }],
])('a click on what %s', async (_name, html, expected) => {
  const { act, end } = await visit(html);
  expect(await act('click', { text: '继续' })).toMatchObject(expected);
  end();
});

const lines = (tag: string): string => Array.from({ length: 2000 }, (_, at) => `${tag}第 ${at} 段文字`).join('\n');
// The same scroll reaches a higher number in the single text, since its lines have no margins
// between them as paragraphs do.
test.concurrent.each<[string, string, string]>([
  ['many paragraphs', lines('<p>'), '第 60 段文字'],
  ['one text', `<pre>${lines('')}`, '第 120 段文字'],
])('scrolling a long page gives what came into view: %s', async (_name, html, seen) => {
  const { act, end } = await visit(html);
  const { text } = await act('scroll', { amount: 4 });
  expect(text).toContain(seen);
  // Neither the first nor the last line may be there, so the answer is limited to the part in view
  // and isn't the whole text.
  expect(text).not.toMatch(/第 (0|1999) 段文字/);
  end();
});

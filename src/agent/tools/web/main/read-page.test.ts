import { readdirSync, readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { readArticle, readPage } from './read-page';

const folder = `${import.meta.dirname}/test-pages/`;
const read = (content: string | Uint8Array, contentType = 'text/html'): string =>
  readPage({ bytes: typeof content === 'string' ? new TextEncoder().encode(content) : content, contentType });

test.each(readdirSync(folder).filter((name) => name.endsWith('.page')))('%s reads like its text', (name) => {
  expect(`${read(readFileSync(folder + name))}\n`).toBe(
    readFileSync(`${folder}${name.replace('.page', '.txt')}`, 'utf8'),
  );
});

const LONG = '这一段讲的是正文，讲得很慢，也讲得很细。'.repeat(12);
const article = (inner: string): string => `<title>题</title><article><p>${LONG}</p>${inner}</article>`;

test.each([
  [
    'links in either kind of quotes',
    '<a href=\'/a?b=1&amp;c\'>甲</a> <a href="b">乙</a> <a name=x>丙</a>',
    '[甲](/a?b=1&c) [乙](b) 丙',
  ],
  ['references, once each', '&#x4e2d;&#25991; &amp;lt; &hellip; &nosuch;', '中文 &lt; … &nosuch;'],
  [
    'marks close to their words, none around nothing',
    '<b> 重 </b>点<i></i><a href="/x"><img src="a.png"></a>',
    '**重** 点',
  ],
  ['each block in a line of its own', '<div>一</div><div>二<br>三</div>四', '一\n二\n三\n四'],
  ['a table with one row is none', '<table><tr><td><img src="face.png"><td>老根：少浇水。</table>', '老根：少浇水。'],
  ['elements that hold nothing', '<input class="sidebar-toggle">一<hr>二', '一\n二'],
  [
    'chapters that are called like parts of a page',
    '<h2 id="comments">注释</h2><section id="menus"><p>菜单<span class="comment">（旧）</span></p></section>',
    '## 注释\n\n菜单（旧）',
  ],
  [
    'texts that a service calls its own, or files under a name',
    '<div class="RichText CopyrightRichText-richText"><p>答。</p></div><article class="category-cookies">曲奇</article>' +
      '<div class="related-info">剧情</div>',
    '答。\n\n曲奇\n剧情',
  ],
  ['an article that has comments or no menu', '<div class="has-comments no-nav">文</div>', '文'],
  ['a link that was never closed', '<p><a href="/1">一<p><a href="/2">二</a> 三', '[一](/1)\n\n[二](/2) 三'],
  [
    'code with numbered lines',
    '<figure class="highlight"><table><tr><td class="gutter"><pre>1\n2</pre></td><td class="code"><pre>if (a)\n  b()</pre></td></tr></table></figure>',
    '```\nif (a)\n  b()\n```',
  ],
  [
    'what is only called like line numbers or anchors',
    '<div class="ant-row gutter-16"><p>格子里的字。</p></div><pre class="line-numbers language-bash"><code>npm start</code></pre>' +
      '<div class="language-yaml line-numbers-mode"><pre><span class="line-number">1</span>a: 1</pre></div>' +
      '<h2><a class="header-anchor" href="#x"><span>安装步骤</span></a></h2><h3>启动<a class="header-anchor" href="#y">¶</a></h3>',
    '格子里的字。\n\n```\nnpm start\n```\n\n```\na: 1\n```\n\n## [安装步骤](#x)\n\n## 启动',
  ],
  [
    'powers, but no ordinals and footnotes',
    '10<sup>5</sup> m<sup><i>n</i></sup> e<sup>−kt</sup> 5<sup>th</sup> 茶<sup><a href="#1">1</a></sup><p><sup>1</sup> 注</p>',
    '10^5 m*^n* e^−kt 5th 茶[1](#1)\n\n1 注',
  ],
  ['a long form and a long aside belong to the article', `<form>${LONG}</form><div class="share">分享</div>`, LONG],
  [
    'quoted posts and paragraphs, whatever they are called',
    '<div class="social-embed"><div>今天的桥真好看！</div><a href="/p">小满</a></div><p class="share-price">每股 12.5 元</p>' +
      '<div class="social-share">分享到 微信</div><div class="ad-slot">凉鞋三折起</div>',
    '今天的桥真好看！\n[小满](/p)\n\n每股 12.5 元',
  ],
  ['readers never do', `<div class="comments">${LONG}</div>`, ''],
])('%s', (_name, inner, expected) => {
  expect(
    read(article(inner))
      .slice(LONG.length + 3)
      .trim(),
  ).toBe(expected);
});

test.each<[name: string, html: string, expected: string]>([
  [
    'a thread whose answers are called comments',
    `<div class="comment">${LONG}</div><div class="comment">对。</div>`,
    `${LONG}\n对。`,
  ],
  ['an article by its role', `<div><p>${LONG}</p></div><div role="main"><p>${LONG}</p></div>`, LONG],
  ['sections without names', `<section><p>${LONG}</p></section><section><p>尾声。</p></section>`, `${LONG}\n\n尾声。`],
  [
    'one block among others',
    `<div id="a">栏</div><div id="b"><p>${LONG}</p></div><h3>更多</h3><div id="c"><a href="/">去</a></div>`,
    LONG,
  ],
  ['a page in one hidden form', `<form style="display:none"><p>${LONG}</p></form>`, LONG],
  [
    'links with a foot',
    `${'<div id="n"><a href="/">一条很长的新闻标题在这里</a></div>'.repeat(3)}<p>京 ICP 备</p>`,
    `${'[一条很长的新闻标题在这里](/)\n'.repeat(3)}\n京 ICP 备`,
  ],
  [
    'three boxes of one class',
    `<div class="w"><ul><li><a href="/">首页</a></li><li><a href="/a">要闻</a></li></ul></div>
    <div class="w"><h1>桥开了</h1><div class="info">2026-03-05 来源：晚报</div><div><p>${LONG}</p></div></div>
    <div class="w">关于我们 联系我们</div>`,
    `## 桥开了\n\n2026-03-05 来源：晚报\n\n${LONG}`,
  ],
  [
    'an article with more comments than text',
    `<div class="post"><h1>薄荷</h1><p>${LONG}</p></div><div id="comments">${`<p class="comment">${LONG}</p>`.repeat(3)}</div>`,
    `## 薄荷\n\n${LONG}`,
  ],
  [
    'a topic with more answers than text',
    `<div class="topic"><p>${LONG}</p></div><div class="comment">${LONG}</div><div class="comment">对。</div>`,
    `${LONG}\n\n${LONG}\n对。`,
  ],
  [
    'chapters under names of their own',
    `<article><div class="things"><h2>材料</h2><ul><li>姜 3 片</li></ul></div><div class="steps"><p>${LONG}</p><p>${LONG}</p></div>
    <div class="hint"><p>别掀盖子。</p></div><div class="more"><a href="/1">另一锅汤的做法</a></div></article>`,
    `## 材料\n\n- 姜 3 片\n\n${LONG}\n\n${LONG}\n\n别掀盖子。`,
  ],
  [
    'a text beside a card that is called an article',
    `<div id="text"><p>${LONG}</p><p>${LONG}</p><p>${LONG}</p></div><article><p>${LONG}</p></article>`,
    `${LONG}\n\n${LONG}\n\n${LONG}\n\n${LONG}`,
  ],
  [
    'an article under its headline',
    `<div><div><h1>桥开了</h1><div>March 5, 2026</div></div><article><p>${LONG}</p></article></div><div><p>${LONG}</p></div>`,
    `## 桥开了\n\nMarch 5, 2026\n\n${LONG}`,
  ],
  [
    'a list of tools, some without a word about them',
    `<div><h2>写作</h2><ul><li><a href="/1">砚</a>：${LONG}</li><li><a href="/2">纸</a>：${LONG}</li></ul><h2>其他</h2><ul><li><a href="/3">一个画图的工具</a></li></ul></div>`,
    `## 写作\n\n- [砚](/1)：${LONG}\n- [纸](/2)：${LONG}\n\n## 其他\n\n- [一个画图的工具](/3)`,
  ],
  [
    'two lines of news beside many links',
    `<meta property="og:type" content="news"><div>${'<a href="/">一条很长的新闻标题在这里</a>'.repeat(50)}</div>
    <div><h1>桥开了</h1><div><p>今早六点，桥北的栏杆撤走了。</p></div></div>`,
    '## 桥开了\n\n今早六点，桥北的栏杆撤走了。',
  ],
  [
    'questions whose answers open by a click',
    `<dl><dt>怎么退？</dt><dd style="display:none">${LONG}</dd></dl><div role="region" hidden>七天内。</div><p hidden="until-found">要小票。</p>
    <div hidden>登录</div>`,
    `怎么退？\n${LONG}\n\n七天内。\n\n要小票。`,
  ],
  [
    'a notice with files',
    `<div><div id="text"><p>${LONG}</p></div><div id="files"><a href="/1.docx">意见征集表</a></div>
    <p>附件：<a href="/2.pdf">停车场平面图</a></p><p><a href="/3">下一篇</a></p></div>`,
    `${LONG}\n\n[意见征集表](/1.docx)\n\n附件：[停车场平面图](/2.pdf)`,
  ],
  [
    'an article between links to others',
    `<article><p>${LONG}</p><p>相关阅读：<a href="/1">桥的历史</a></p><div><a href="/2">早市搬回桥北，豆浆卖完了</a></div><div>广告</div>
    <p>${LONG}</p><h3>猜你喜欢</h3><ul><li><a href="/3">旧栏杆</a></li></ul><h3>注释</h3><ul><li><a href="/4">检测报告</a></li></ul></article>`,
    `${LONG}\n\n${LONG}\n\n## 注释\n\n- [检测报告](/4)`,
  ],
  [
    'a digest with more links than text',
    `<meta property="og:type" content="article"><div id="all">${`<div class="item"><p>${LONG}</p><a href="/1">${LONG}长</a></div>`.repeat(3)}</div>`,
    `${LONG}\n\n[${LONG}长](/1)\n\n`.repeat(3).trim(),
  ],
  ...['', '<meta property="og:type" content="article">'].map((type): [string, string, string] => [
    type ? 'an article with a box of links' : 'a manual with its chapters',
    `${type}<p>${LONG}</p><div><a href="/1">怎样烧水</a></div><p>${LONG}</p>`,
    type ? `${LONG}\n\n${LONG}` : `${LONG}\n\n[怎样烧水](/1)\n\n${LONG}`,
  ]),
  [
    'a text with a row of pictures',
    `<p>${LONG}</p><div class="gallery"><figure>桥面。</figure><figure>栏杆。</figure></div><p>${LONG}</p>`,
    `${LONG}\n\n${LONG}`,
  ],
  ['a row of pictures', `<div class="gallery"><p>${LONG}</p></div><p>完。</p>`, `${LONG}\n\n完。`],
  [
    'full of hidden words',
    `<div><p>${LONG.repeat(5)}</p></div><div style="display:none">${LONG.repeat(20)}</div>`,
    LONG.repeat(5),
  ],
  ['an article of WeChat without its text', `<h1 id="activity-name">题</h1><p>${LONG}</p>`, ''],
])('a page that is %s', (_name, html, expected) => {
  expect(read(html)).toBe(expected);
});

test('the text alone goes without headline, author and captions', () => {
  const html = article('').replace(
    '<article>',
    `<article><header><h1>桥开了</h1><p>2026-03-05</p></header><div class="byline">林晓</div>
    <figure><img src="/bridge.jpg"><figcaption>清晨的桥。</figcaption></figure>
    <div class="wp-caption"><img src="data:image/gif;base64,R0lG" data-src="/rail.jpg"><p>栏杆。</p></div>`,
  );
  expect(readArticle(html)).toMatchObject({ text: LONG, pictures: ['/bridge.jpg', '/rail.jpg'] });
  expect(read(html)).toBe(`题\n\n## 桥开了\n\n2026-03-05\n\n林晓\n\n清晨的桥。\n\n栏杆。\n\n${LONG}`);
});

test('merged cells keep each value under its heading', () => {
  const table = (rows: string): string =>
    read(article(`<table><tr>${rows.replaceAll('/', '<tr>').replaceAll('|', '<td')}</table>`)).slice(LONG.length + 5);
  expect(
    table('|>产地|>品种|>一级|>二级/| rowspan=2>杭州|>龙井|>900|>500/|>九曲红梅|>600|>300/| colspan=2>平均|>750|>400'),
  ).toBe(
    `| 产地 | 品种 | 一级 | 二级 |
| --- | --- | --- | --- |
| 杭州 | 龙井 | 900 | 500 |
| 杭州 | 九曲红梅 | 600 | 300 |
| 平均 | 平均 | 750 | 400 |`,
  );
  expect(table('| colspan=99>学费表/| rowspan=0>甲|>一/|>二/')).toBe(
    '| 学费表 |  |\n| --- | --- |\n| 甲 | 一 |\n| 甲 | 二 |',
  );
  expect(table(`|>一|>二/${'| colspan=1000 rowspan=9999>三'.repeat(5000)}`)).toContain('三');
});

const RSS = `<?xml version="1.0"?><rss><channel><title>晨报</title><item><title>桥开了</title>
<description>&lt;p&gt;今天&lt;b&gt;开&lt;/b&gt;了。&lt;/p&gt;</description></item></channel></rss>`;

test.each<[name: string, content: string, type: string, expected: string]>([
  ['JSON', '{"a":[1]}', 'text/plain', '{\n  "a": [\n    1\n  ]\n}'],
  ['what only begins like JSON', '{a', 'application/json', '{a'],
  ['plain text', ' 一\n\n\n二 ', 'text/plain', ' 一\n\n\n二 '],
  ['a feed', RSS, 'application/rss+xml', '晨报\n桥开了\n今天**开**了。'],
  ['a script alone', '<script>alert("<p>1</p>")</script>', 'text/html', ''],
  ['nothing', '', '', ''],
])('%s stays readable', (_name, content, type, expected) => {
  expect(read(content, type)).toBe(expected);
});

const bytes = (...parts: (string | number[])[]): Uint8Array =>
  Buffer.concat(parts.map((part) => (typeof part === 'string' ? Buffer.from(part, 'latin1') : Buffer.from(part))));
const NI_HAO_GBK = [0xc4, 0xe3, 0xba, 0xc3];

test.each<[name: string, content: Uint8Array, type: string, expected: string]>([
  [
    'UTF-8 that calls itself GBK, cut in a character',
    bytes([0xe4, 0xbd, 0xa0, 0xe5, 0xa5]),
    'text/plain; charset=gbk',
    '你',
  ],
  ['GBK that calls itself UTF-8', bytes(NI_HAO_GBK), 'text/plain; charset=utf-8', '你好'],
  ['a header against a meta tag', bytes('<meta charset=gbk><p>', [0xa7, 0x41]), 'text/html; charset=big5', '你'],
  ['an encoding that nobody knows', bytes(NI_HAO_GBK), 'text/plain; charset=x-ours', '你好'],
  ['UTF-16 with its mark', bytes([0xff, 0xfe, 0x60, 0x4f]), '', '你'],
])('%s', (_name, content, type, expected) => {
  expect(read(content, type)).toBe(expected);
});

test.each([
  [bytes('%PDF-1.7 x'), 'text/html', 'application/pdf'],
  [bytes('x'), 'image/png', 'image/png'],
  [bytes('PK', [3, 4, 0]), 'application/octet-stream', 'application/zip'],
  [bytes('abc', [0, 1]), '', 'application/octet-stream'],
])('what is no text fails with its type', (content, type, told) => {
  expect(() => read(content, type)).toThrow(told);
});

test('broken pages without end take no longer than whole ones', () => {
  for (const piece of ['<div>', '<b>x', '</p><table>', '<a href=x>', '<li class="ad">', '<!--', '<script>'])
    expect(read(`<p>好</p>${piece.repeat(200_000)}`)).toMatch(/^好/);
});

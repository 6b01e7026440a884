/*
 * Feeds small handmade pages, feeds, files and raw bytes to the reader and compares the text that
 * comes out, mostly to the letter. Saved pages from a folder go first; tables of cases follow,
 * each row aimed at one decision: what belongs to the article, what markup turns into, what stands
 * as source, how bytes are decoded. The read helper supplies bytes and a type, and article puts a
 * piece of markup behind a title and a long paragraph. Assertions cut that beginning off by its
 * length, so the helpers and the offsets have to change together.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { filterImages } from './article-extractor';
import { readArticle, readPage } from './read-page';

/**
 * Ends in a slash, because file names are appended to it directly.
 */
const folder = `${import.meta.dirname}/test-pages/`;
/**
 * Strings are encoded as UTF-8, bytes go in as they are. No address is passed on, so cases that
 * depend on one call readPage themselves.
 */
const read = (content: string | Uint8Array, contentType = 'text/html'): string =>
  readPage({ bytes: typeof content === 'string' ? new TextEncoder().encode(content) : content, contentType });

// The folder is listed while the tests are registered, so a new pair of files is a new case. A
// .page file without a .txt file of the same name fails when that is read.
test.each(readdirSync(folder).filter((name) => name.endsWith('.page')))('%s reads like its text', (name) => {
  // The newline is added to match the one that ends the .txt file.
  expect(`${read(readFileSync(folder + name))}\n`).toBe(
    readFileSync(`${folder}${name.replace('.page', '.txt')}`, 'utf8'),
  );
});

/**
 * Twenty characters twelve times make 240 characters without a single link, enough to outweigh the
 * short parts that the cases put beside them.
 */
const LONG = '这一段讲的是正文，讲得很慢，也讲得很细。'.repeat(12);
/**
 * Read as a page, this begins with 题, an empty line and LONG, so whatever inner adds comes after 3
 * + 240 characters. Anything put before the paragraph would shift the offsets in the assertions
 * below.
 */
const article = (inner: string): string => `<title>题</title><article><p>${LONG}</p>${inner}</article>`;

// Several rows hold a pair that differs in one detail. A raised 5 after 10 becomes 10^5, but the
// th after 5 stays 5th, and a raised 1 that opens a paragraph has no base and stays a plain 1.
// References are decoded once, so &amp;lt; ends as &lt; and not as a bracket. An input has no end
// tag, so one called sidebar-toggle must not take the text after it along. Class names count as
// hints only: header-anchor around a whole heading is its text, around ¶ it is decoration.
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
  // Cuts off the title, the empty line and LONG; trim then removes the line breaks before the
  // piece, whether it was set off by one or by two. A piece that is dropped leaves an empty
  // string.
  expect(
    read(article(inner))
      .slice(LONG.length + 3)
      .trim(),
  ).toBe(expected);
});

// These are whole pages without the article helper, so each row decides anew where the article is.
// Weight alone doesn't settle it: three comments of 240 characters lose against a post with 240,
// while answers below a topic stay, and 4800 hidden characters lose against 1200 visible ones. The
// manual and the article with a box of links have the same body and differ in the og:type tag
// alone, which decides whether the linked line stays. Where everything is hidden, as in the page
// in one form, the hidden text is read after all.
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
  // Nothing is cut off or trimmed here, so even the number of line breaks between blocks is
  // checked.
  expect(read(html)).toBe(expected);
});

// One page, read in both ways: readArticle gives the bare text and the pictures, readPage also
// keeps headline, date, author and captions as paragraphs.
test('the text alone goes without headline, author and captions', () => {
  // Only the opening tag matches, so the head and both pictures land inside the article, before
  // LONG.
  const html = article('').replace(
    '<article>',
    `<article><header><h1>桥开了</h1><p>2026-03-05</p></header><div class="byline">林晓</div>
    <figure><img src="/bridge.jpg"><figcaption>清晨的桥。</figcaption></figure>
    <div class="wp-caption"><img src="data:image/gif;base64,R0lG" data-src="/rail.jpg"><p>栏杆。</p></div>`,
  );
  // The second picture has a data: address in src and its real one in data-src, and the real one
  // is expected. toMatchObject leaves the parsed page out of the comparison.
  expect(readArticle(html)).toMatchObject({ text: LONG, pictures: ['/bridge.jpg', '/rail.jpg'] });
  expect(read(html)).toBe(`题\n\n## 桥开了\n\n2026-03-05\n\n林晓\n\n清晨的桥。\n\n栏杆。\n\n${LONG}`);
});

/**
 * The address is the same for every formula, so the expected text can come from alt alone.
 */
const formula = (tex: string): string => `<img src="https://a.example/equation?tex=1" alt="${tex}">`;

// The fourth value is what readArticle gives and is left out where both readings agree; only
// struck text differs, marked with ~~ in one and gone in the other. Raised digits depend on what
// they follow: $39 with 90 becomes $39.90, x with 10 becomes x^10. An exponent or denominator of
// several parts gets brackets, as in x^(n+1) and 1/(2n), since without them the value would
// change. Neighbouring spans get a space between 16 and 5, but single digits stay together as 123.
// The alt text of a face is read, that of a photo isn't.
test.each<[name: string, html: string, markdown: string, plain?: string]>([
  [
    'formulas that are pictures',
    `设直角边为 ${formula('a')} 和 ${formula('b')}，则 ${formula('a^2+b^2=c^2')}。`,
    '设直角边为 a 和 b，则 a^2+b^2=c^2。',
  ],
  [
    'formulas of Wikipedia',
    `公式<span style="display: none"><math><mi>E</mi></math></span><img src="9f" alt="{\\displaystyle E=mc^{2}}">很短。`,
    '公式E=mc^{2}很短。',
  ],
  [
    'formulas in MathML',
    '约 <math><msup><mi>x</mi><mn>10</mn></msup><mo>+</mo><mfrac><mn>1</mn><mrow><mn>2</mn><mi>n</mi></mrow></mfrac></math>，' +
      '或 <math><semantics><mrow><mi>E</mi></mrow><annotation encoding="application/x-tex">E=mc^2</annotation></semantics></math>',
    '约 x^10+1/(2n)，或 E=mc^2',
  ],
  ['formulas in a script', '解 <script type="math/tex">x^2</script>。', '解 x^2。'],
  [
    'numbers that only their style keeps apart, but none in pieces',
    '<span>10-08</span><span>12:00</span>，<span>16</span><span>5</span>℃，<span>1</span><span>2</span><span>3</span>，<span>12</span>34',
    '10-08 12:00，16 5℃，123，1234',
  ],
  ['prices with raised cents', '$39<sup>90</sup>', '$39.90'],
  ['powers', 'x<sup>10</sup>，x<sup>n+1</sup>，2<sup>nd</sup>，注<sup>[1]</sup>', 'x^10，x^(n+1)，2nd，注[1]'],
  ['faces', '真好<img src="/1.png" alt="[赞]">', '真好[赞]'],
  ['photos', '<img src="/1.jpg" alt="清晨的桥">早上好。', '早上好。'],
  [
    'what no longer holds',
    '改到<del>周五</del>周六，<span style="text-decoration: line-through">¥9</span> ¥5',
    '改到~~周五~~周六，~~¥9~~ ¥5',
    '改到周六， ¥5',
  ],
])('%s read as people see them', (_name, html, markdown, plain = markdown) => {
  // The 5 stands for the title and two empty lines: one character and two line breaks before LONG,
  // two more after it.
  expect(read(article(`<p>${html}</p>`)).slice(LONG.length + 5)).toBe(markdown);
  // Plain text has no title and puts each paragraph on its own line, so a single line break
  // follows LONG.
  expect(readArticle(article(`<p>${html}</p>`)).text.slice(LONG.length + 1)).toBe(plain);
});

// Each mark is told in a different way: by alt text, a class, a file name, a symbol's reference, a
// checked box or a plain character. A mark that were dropped would leave an empty cell, and the
// table would no longer answer.
test('a table of ticks says yes and no', () => {
  const cells = [
    '<img src="/yes.png" alt="支持">',
    '<i class="fa fa-times"></i>',
    '<img src="/icons/check.svg" alt="">',
    '<svg><use href="#icon-check"/></svg>',
    '<input type="checkbox" checked>',
    '✓',
  ];
  // The x in each first cell is what the pattern below looks for. The heading row has none and so
  // isn't matched.
  const table = `<table><tr><th>导出<th>同步</tr>${cells.map((cell) => `<tr><td>x<td>${cell}</tr>`).join('')}</table>`;
  const said = read(article(table)).match(/(?<=\| x \| ).*(?= \|)/g);
  // The alt text 支持 is kept as it is and wins over the file name; the marks without words become ✓
  // or ✗.
  expect(said).toEqual(['支持', '✗', '✓', '✓', '✓', '✓']);
});

// Buttons, hidden blocks and forms are mostly left out, and these rows hold the exceptions beside
// their counterparts. A button that asks a question stays while 订阅 goes; a hidden answer below its
// question stays while other hidden text goes. Two options are written as S / M（缺货）, 99 countries
// vanish. Three forms with a text each are posts and stay, one form with an address field is a
// subscription and goes.
test.each<[name: string, html: string, expected: string]>([
  [
    'questions that open by a button',
    '<div><button aria-expanded="false">怎么退？</button><div><p>七天内。</p></div></div><button>订阅</button>',
    '怎么退？\n\n七天内。',
  ],
  [
    'questions whose answers are hidden until then',
    '<h3><button aria-expanded="false" aria-controls="a1">怎么退？</button></h3><div id="a1" hidden><p>七天内。</p></div>',
    '## 怎么退？\n\n七天内。',
  ],
  [
    'questions that only their buttons tell',
    '<div><button class="q">怎么退？</button><p>七天内。</p></div><div><button class="q">多久到？</button><p>三天。</p></div>',
    '怎么退？\n\n七天内。\n\n多久到？\n\n三天。',
  ],
  [
    'hidden answers below any kind of question, but nothing else that is hidden',
    '<div class="q">怎么退？</div><div class="a" hidden>七天内。</div><div class="q">多久到？</div><div class="a" hidden>三天。</div>' +
      '<p>完。</p><div style="display:none">刷出来的字</div>',
    '怎么退？\n七天内。\n多久到？\n三天。\n\n完。',
  ],
  [
    'choices in a list, but not every country',
    `<div>尺码：<select><option>S<option>M（缺货）</select></div><select>${'<option>某国</option>'.repeat(99)}</select>`,
    '尺码： S / M（缺货）',
  ],
  [
    'panels that take the place of an open one',
    '<div class="tab on">年满 16 岁。</div><div class="tab" style="display:none">两寸照片。</div>',
    '年满 16 岁。\n两寸照片。',
  ],
  ['variants', '<div>尺码：<button>S</button><button>M</button></div>', '尺码： S M'],
  ['variants in boxes of their own', '<ul><li><button>白色</button><li><button>蓝色</button></ul>', '- 白色\n- 蓝色'],
  [
    'posts that each stand in a form',
    ['桥修好了，去看吧。', '同意', '明天去']
      .map((post) => `<form class="post"><p>${post}</p><textarea></textarea></form>`)
      .join(''),
    '桥修好了，去看吧。\n\n同意\n\n明天去',
  ],
  ['no other form', '<form><p>订阅晨报，每天一封。</p><input type="email"><button>订阅</button></form>', ''],
])('%s', (_name, html, expected) => {
  // Same cut as above: title, empty line and LONG go, and trim removes the breaks in front of the
  // piece.
  expect(
    read(article(html))
      .slice(LONG.length + 3)
      .trim(),
  ).toBe(expected);
});

// Menu, sidebar, aside and form are names of parts that are otherwise left out. Here each holds a
// price, a time or a table of facts, which has to outlast the name.
test.each([
  ['the prices of a menu', '<div class="menu"><div>牛肉面 18元</div></div>', '牛肉面 18元'],
  [
    'time and place beside an event',
    '<div class="sidebar"><p>3月15日 14:00，旧书店</p></div>',
    '3月15日 14:00，旧书店',
  ],
  ['a table of facts', '<aside><table><tr><th>人口<td>1252 万<tr><th>区号<td>0571</table></aside>', '1252 万'],
  ['what a visit costs, above a form', '<form><p>每人 50 元，含午餐。</p><input type="text"></form>', '每人 50 元'],
])('%s are read, whatever their part of the page is called', (_name, part, expected) => {
  // Runs once with a text of 3 characters and once with 240, since the share that a part has in
  // the page differs greatly between them.
  for (const text of ['欢迎。', LONG]) {
    const page = `<nav><a href="/">首页</a></nav><main><h1>题</h1><p>${text}</p>${part}</main>`;
    expect(read(page)).toContain(expected);
    // The counterpart: a sidebar that holds nothing but a link stays out, even when the facts
    // beside it are kept.
    expect(read(`${page}<div class="sidebar"><a href="/2">第 2 篇</a></div>`)).not.toContain('第 2 篇');
  }
});

// Rating, price and address are lines too short to pass for paragraphs. The same markup is read
// twice, and only the og:type tag makes the second one news.
test('short facts stand beside a description, but not beside news', () => {
  const page = `<div><h1>湖畔小筑</h1><div>4.8 分</div><div>¥398 起</div><div>地址：北山街</div><div><p>${LONG}</p></div><div>退房 12:00</div></div>`;
  expect(read(page)).toBe(`## 湖畔小筑\n\n4.8 分\n¥398 起\n地址：北山街\n\n${LONG}\n\n退房 12:00`);
  // With the tag, headline and long paragraph remain, and the short lines before and after them
  // go.
  expect(read(`<meta property="og:type" content="article">${page}`)).toBe(`## 湖畔小筑\n\n${LONG}`);
});

// Of the 31 characters in the description, 11 are a link, and six long paragraphs follow in
// another block. The description also sits in a details element that isn't open, which must not
// hide it.
test('a manual keeps its short description, however much of it is a link', () => {
  const methods = `<p>${LONG} <a href="/r">Result</a></p>`.repeat(6);
  const manual = `<main><h1>Struct Escape</h1><pre>pub struct Escape</pre><details><summary>Description</summary>
    <p>The return type of <a href="/escape">str::escape</a>.</p></details><h2>Methods</h2><div>${methods}</div></main>`;
  // Looks for this one sentence, so the rest of the page may be laid out in any way.
  expect(read(manual)).toContain('The return type of [str::escape](/escape).');
});

// The photos hold the telling words inside longer ones: blank in blanket, icon in iconic, logo in
// catalogo. In google-pixel-9 the word even stands alone and the picture still counts, unlike
// pixel.gif.
test('pictures are told from parts of a page by whole words', () => {
  const photos = ['google-pixel-9', 'wool-blanket', 'iconic-bridge', 'loading-dock', 'catalogo'].map(
    (name) => `https://a.example/${name}.jpg`,
  );
  // Words are also found where a capital begins them, as in siteLogo, in a folder's name and
  // behind the question mark.
  const parts = [
    'pixel.gif',
    'blank-2.png',
    'site-logo.png',
    'siteLogo.jpg',
    'favicon.png',
    'avatars/1.jpg',
    'a.svg?1',
    'x.png?type=pixel',
    'lazyload-placeholder.png',
  ];
  // There are 14 addresses in all, and the photos have to come out complete and in their order.
  expect(filterImages([...photos, ...parts.map((name) => `https://a.example/${name}`)], '', 99)).toEqual(photos);
});

// A shorthand for tables: / begins a row and | opens a cell, whose tag the text then finishes. So
// "| rowspan=2>杭州" becomes "<td rowspan=2>杭州", and no cell can contain either sign itself.
test('merged cells keep each value under its heading', () => {
  const table = (rows: string): string =>
    read(article(`<table><tr>${rows.replaceAll('/', '<tr>').replaceAll('|', '<td')}</table>`)).slice(LONG.length + 5);
  // 杭州 spans two rows and is repeated in the second; 平均 spans two columns and is written twice.
  // Without that, 九曲红梅 would slide under 产地 and its prices under the wrong headings.
  expect(
    table('|>产地|>品种|>一级|>二级/| rowspan=2>杭州|>龙井|>900|>500/|>九曲红梅|>600|>300/| colspan=2>平均|>750|>400'),
  ).toBe(
    `| 产地 | 品种 | 一级 | 二级 |
| --- | --- | --- | --- |
| 杭州 | 龙井 | 900 | 500 |
| 杭州 | 九曲红梅 | 600 | 300 |
| 平均 | 平均 | 750 | 400 |`,
  );
  // A span of 99 columns is cut to the two that the rows fill, with an empty cell beside the
  // heading. In HTML a rowspan of 0 reaches to the end of the group, so 甲 stands in both rows.
  expect(table('| colspan=99>学费表/| rowspan=0>甲|>一/|>二/')).toBe(
    '| 学费表 |  |\n| --- | --- |\n| 甲 | 一 |\n| 甲 | 二 |',
  );
  // Taken at their word, these 5000 cells would need five million columns and 9999 rows. The case
  // passes only if spans are limited before cells are filled in.
  expect(table(`|>一|>二/${'| colspan=1000 rowspan=9999>三'.repeat(5000)}`)).toContain('三');
});

/**
 * The description carries its markup escaped. The XML parser turns it back into tags, and readFeed
 * then reads that text as a piece of a page, which gives the bold 开.
 */
const RSS = `<?xml version="1.0"?><rss><channel><title>晨报</title><item><title>桥开了</title>
<description>&lt;p&gt;今天&lt;b&gt;开&lt;/b&gt;了。&lt;/p&gt;</description></item></channel></rss>`;

// 1234567890123456789 is beyond what a JavaScript number holds exactly, so laying out the parsed
// value would change its last digits. In the feed with attributes, version="2.0" is replaced when
// the next element opens and never told, while day and low belong to an element that closes
// without text and become its line. A page with a title but no text gets the notice; a script
// alone has neither and gives an empty string.
test.each<[name: string, content: string, type: string, expected: string]>([
  ['JSON', '{"a":[1]}', 'text/plain', '{\n  "a": [\n    1\n  ]\n}'],
  ['JSON with a long number', '{"id":1234567890123456789}', 'application/json', '{\n  "id": 1234567890123456789\n}'],
  ['what only begins like JSON', '{a', 'application/json', '{a'],
  ['plain text', ' 一\n\n\n二 ', 'text/plain', ' 一\n\n\n二 '],
  ['a feed', RSS, 'application/rss+xml', '晨报\n桥开了\n今天**开**了。'],
  [
    'a feed that tells by attributes',
    '<rss version="2.0"><item><title>北京</title><w:forecast day="Fri" low="-3"/></item></rss>',
    'text/xml',
    '北京\nday: Fri, low: -3',
  ],
  ['a script alone', '<script>alert("<p>1</p>")</script>', 'text/html', ''],
  [
    'a page that only scripts fill',
    '<title>应用</title><div id="root"></div><script src="/a.js"></script>',
    'text/html',
    '应用\n\n[这一页没有能直接读到的文字，要在浏览器里打开才看得到]',
  ],
  ['nothing', '', '', ''],
])('%s stays readable', (_name, content, type, expected) => {
  expect(read(content, type)).toBe(expected);
});

/**
 * Begins with a tag and holds <User>, so reading it as a page would lose the type and the line
 * breaks.
 */
const README = '<p align="center"><b>桥</b></p>\n\nconst all: Array<User> = [];\n';
const COMPONENT = '<template>\n  <p>{{ name }}</p>\n</template>\n<script setup>let a = 1;</script>';
/**
 * All its values are attributes, and a page reader would find no text in it.
 */
const RATES = '<?xml version="1.0"?><Cube time="2026-03-05"><Cube currency="USD" rate="1.0876"/></Cube>';

// Address, declared type and content contradict each other in many rows, and no single one of them
// decides: Markdown served as text/html is still source, and so is a full HTML document served as
// text/plain.
test.each<[url: string, type: string, content: string]>([
  ['https://raw.example/README.md', 'text/plain; charset=utf-8', README],
  ['https://raw.example/README.md', 'text/markdown', README],
  ['https://raw.example/README.md', 'text/html', README],
  ['https://raw.example/page.html', 'text/plain', '<!doctype html><p>源码</p>'],
  ['https://cdn.example/App.vue?v=1', 'application/octet-stream', COMPONENT],
  ['https://cdn.example/App.vue', '', COMPONENT],
  ['https://cdn.example/index.php', 'text/html', '<?php echo "<p>好</p>"; ?>'],
  ['https://bank.example/rates.xml', 'text/xml', RATES],
  ['https://raw.example/pom.xml', 'text/html', '<project><version>1.2</version></project>'],
  ['https://bank.example/rates', 'application/octet-stream', RATES],
  ['https://bank.example/rates', 'text/html', '<rates><rate code="USD" value="7.1"/></rates>'],
])('%s as %s stands as it was written', (url, contentType, content) => {
  // toBe against the input: not a space or line break may change.
  expect(readPage({ bytes: Buffer.from(content), contentType, url })).toBe(content);
});

// The other side of the table above: .php and .md in the address don't make source of what is
// served as HTML and is a document.
test.each([
  ['https://a.example/index.php', 'text/html'],
  ['https://a.example/readme.md', 'text/html'],
  ['https://a.example/', 'application/xhtml+xml'],
  ['', 'binary/octet-stream'],
])('%s as %s is a page', (url, contentType) => {
  // An XML declaration and a comment come before the doctype, so a look at the first characters
  // alone would take this for XML.
  const content = `<?xml version="1.0"?><!-- x --><!DOCTYPE html><p>${LONG}</p>`;
  expect(readPage({ bytes: Buffer.from(content), contentType, url })).toBe(LONG);
});

// An address becomes a line of its own as soon as its element opens, hence between title and
// summary. The link with rel="self" points to the feed itself and is skipped; one without rel
// counts as alternate. The enclosure tells its address by url instead of href.
test('the entries of a feed lead on', () => {
  const feed = `<?xml version="1.0"?><feed xmlns="x"><link rel="self" href="https://a.example/feed"/><entry><title>桥开了</title>
    <link href="https://a.example/1"/><summary>六点。</summary></entry><item><enclosure url="https://a.example/1.mp3"/></item></feed>`;
  expect(read(feed, 'application/atom+xml')).toBe('桥开了\nhttps://a.example/1\n六点。\nhttps://a.example/1.mp3');
});

/**
 * latin1 turns each character of a string into exactly one byte, so ASCII markup and raw bytes can
 * be mixed without being encoded anew.
 */
const bytes = (...parts: (string | number[])[]): Uint8Array =>
  Buffer.concat(parts.map((part) => (typeof part === 'string' ? Buffer.from(part, 'latin1') : Buffer.from(part))));
const NI_HAO_GBK = [0xc4, 0xe3, 0xba, 0xc3];

// Declared encodings are checked against the bytes. The first row has 你 in three bytes and then
// two of the three for 好; the torn character disappears without a replacement sign. Where header
// and meta tag disagree, the header wins: A7 41 is 你 in Big5. FF FE marks little-endian UTF-16, so
// 60 4F is U+4F60.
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

// The first bytes outweigh a type that claims text, as with the PDF sent as text/html. An image
// type is enough by itself, even though its content here is a plain letter.
test.each([
  [bytes('%PDF-1.7 x'), 'text/html', 'application/pdf'],
  [bytes('x'), 'image/png', 'image/png'],
  [bytes('PK', [3, 4, 0]), 'application/octet-stream', 'application/zip'],
  [bytes('abc', [0, 1]), '', 'application/octet-stream'],
])('what is no text fails with its type', (content, type, told) => {
  // toThrow with a string looks for it within the message, which names the type that was found.
  expect(() => read(content, type)).toThrow(told);
});

// No time is measured: work that grows with the square of the input would show as a test that
// hardly ends, and a function that calls itself for each level would run out of stack.
test('broken pages without end take no longer than whole ones', () => {
  // Each piece is repeated 200,000 times; the longest makes 4.8 million characters, still below
  // MAX_PAGE_BYTES. Most are never closed, so they nest or stay open up to the end.
  for (const piece of [
    '<div>',
    '<b>x',
    '</p><table>',
    '<a href=x>',
    '<li class="ad">',
    '<!--',
    '<script>',
    '<i class=icon-check></i>',
    '<form>好。',
  ])
    expect(read(`<p>好</p>${piece.repeat(200_000)}`)).toMatch(/^好/);
});

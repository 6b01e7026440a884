// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { safeMarkdownNodes, safeMarkdownRender } from './markdown';
import { escapeHtmlText } from './text';

/**
 * marked ends a block with a line break, which is trimmed here so that the expected markup can do
 * without it.
 */
const render = (text: string, breaks = false): string => safeMarkdownRender(text, { breaks }).trim();

// What becomes of a picture depends on its address: data:image stays a picture, a web address
// becomes a link, a file a link without href but with a title. Other data: addresses leave words
// only, the alt text or, as for `![](data:text/html,x)`, 图片.
test.each([
  ['**重要**', '<p><strong>重要</strong></p>'],
  ['```js\nlet a\n```', '<pre><code class="language-js">let a\n</code></pre>'],
  ['<img src="data:image/png;base64,AA==" onerror="alert(1)">', '<img src="data:image/png;base64,AA==">'],
  ['![图](https://example.com/a.png)', '<p><a href="https://example.com/a.png">图</a></p>'],
  ['[![构建](https://example.com/a.svg)](https://ci.example)', '<p><a href="https://ci.example">构建</a></p>'],
  [
    '[![封面](a.png) 说明](b.md) [![封面](a.png) 说明](五月 账单.md)',
    '<p><a title="b.md">封面 说明</a> <a title="五月 账单.md">封面 说明</a></p>',
  ],
  [
    '![图](data:text/html,x) ![](data:text/html,x) ![](a.png)',
    '<p>图 图片 <a title="a.png" data-picture="">a.png</a></p>',
  ],
  ['<frameset>**还在**', '<p>&lt;frameset&gt;<strong>还在</strong></p>'],
  ['<input type="image" src="https://example.com/a.png">好', '<p>好</p>'],
  ['<script>alert(1)</script>好', '<p>&lt;script&gt;alert(1)&lt;/script&gt;好</p>'],
  ['标签 <title> 后面**还在**', '<p>标签 &lt;title&gt; 后面<strong>还在</strong></p>'],
  ['<plaintext>\n\n**还在**', '<p>&lt;plaintext&gt;</p>\n<p><strong>还在</strong></p>'],
  ['<div>\n<style>\n</div>\n\n还在', '<div>\n&lt;style&gt;\n</div>\n<p>还在</p>'],
  ['<!-- 看不见 --> <!-- 还在', expect.stringContaining('&lt;!-- 还在')],
  ['[看这里](javascript:alert(1))', '<p><a>看这里</a></p>'],
  ['[看这里](JaVaScRiPt&#58;alert(1))', '<p><a>看这里</a></p>'],
  ['[看这里](https://example.com)', '<p><a href="https://example.com">看这里</a></p>'],
  ['见https://a.example/x看看', '<p>见<a href="https://a.example/x">https://a.example/x</a>看看</p>'],
  ['https://a.example/x(看看)', '<p><a href="https://a.example/x">https://a.example/x</a>(看看)</p>'],
  [
    'https://a.example/x_(y)。**好**',
    '<p><a href="https://a.example/x_(y)">https://a.example/x_(y)</a>。<strong>好</strong></p>',
  ],
  ['写信到a@b.example，谢谢', '<p>写信到<a href="mailto:a@b.example">a@b.example</a>，谢谢</p>'],
  ['react@18.2.0、vue@3.x 和li@163.com', '<p>react@18.2.0、vue@3.x 和<a href="mailto:li@163.com">li@163.com</a></p>'],
  ['<div class="modal show" id="x" style="color:red" data-id="1" aria-label="y">假</div>', '<div>假</div>'],
  ['<code class="language-js modal">a</code>', '<p><code class="language-js">a</code></p>'],
  ['| a |\n|:-:|\n| b |', expect.stringContaining('<td align="center">b</td>')],
  ['- [x] 买菜', expect.stringMatching(/<input(?=.*type="checkbox")(?=.*disabled)(?=.*checked)[^>]*>/)],
  ['', ''],
])('%s', (text, markup) => {
  // toEqual, because some rows hold an asymmetric matcher instead of a string.
  expect(render(text)).toEqual(markup);
});

/** All that HTML, SVG and MathML have or had, and some that browsers once knew. */
const ELEMENTS = (
  'a abbr acronym address annotation annotation-xml applet area article aside audio b base basefont bdi bdo bgsound big ' +
  'blink blockquote body br button canvas caption center cite code col colgroup command content data datalist dd del ' +
  'desc details dfn dialog dir div dl dt element em embed fencedframe fieldset figcaption figure font footer ' +
  'foreignobject form frame frameset geolocation h1 h6 head header hgroup hr html i iframe image img input ins isindex ' +
  'kbd keygen label layer legend li link listing main map mark marquee math menu menuitem meta meter mglyph mi mn mo ' +
  'model ms mtext multicol nav nextid nobr noembed noframes nolayer noscript object ol optgroup option output p param ' +
  'permission picture plaintext portal pre progress q rb rp rt rtc ruby s samp script search section select ' +
  'selectedcontent shadow slot small source spacer span strike strong style sub summary sup svg table tbody td template ' +
  'textarea tfoot th thead time title tr track tt u ul var video wbr xml xmp x-y'
).split(' ');

test('whatever element a text names, its words stay to be read', () => {
  // Each x stands for the element's name, so no other x may occur in these forms. Joined by blank
  // lines they make one document: an element that swallows what follows it also costs the later
  // forms their words.
  const forms = [
    '<x>还在',
    '前<x a="b">还在',
    '<x>\n\n还在',
    '<div><x></div>还在',
    '<x>还在</x>',
    '</x>还在',
    '<x/>还在',
  ];
  const found = (name: string): number => {
    const { textContent } = safeMarkdownNodes(forms.join('\n\n').replaceAll('x', name));
    return textContent.split('还在').length - 1;
  };
  // Compared as a list of names, so that a failure tells which elements lost words.
  expect(ELEMENTS.filter((name) => found(name) < forms.length)).toEqual([]);
});

test.each([
  ['[a](C:\\work\\a.md)', 'C:\\work\\a.md'],
  ['[a](file:///tmp/a.md)', 'file:///tmp/a.md'],
  ['![a](out/五月 账单 (1).png)', 'out/五月 账单 (1).png'],
  ['[a](javascript:alert\\(1\\))', undefined],
])('%s tells which file it means, and leads nowhere', (text, file) => {
  const nodes = safeMarkdownNodes(text);
  const link = nodes.querySelector('a');
  // getAttribute gives null where there is no title, the table undefined. The javascript: address
  // gets none, because the purifier has already removed its href when titles are set.
  expect([link?.textContent, link?.getAttribute('title') ?? undefined]).toEqual(['a', file]);
  expect(nodes.querySelector('[href], [src]')).toBeNull();
});

test('single line breaks show only where they are asked for', () => {
  expect(render('一\n二')).toBe('<p>一\n二</p>');
  expect(render('一\n二', true)).toBe('<p>一<br>二</p>');
});

test('what a person has indented is no program code, but for what stands between fences', () => {
  // The first two lines are indented by four blanks, which Markdown takes for code. The <br> comes
  // from `breaks`, which follows `byHand` when it isn't given.
  const text = '    一\n    二\n\n- 三\n    - 四\n\n```\n    let a\n```';
  const markup = safeMarkdownRender(text, { byHand: true });
  expect(markup).toMatch(/^<p>\s*一<br>\s*二<\/p>/);
  expect(markup).toMatch(/<li>- 三\s*<ul type="none">\s*<li>- 四<\/li>/);
  expect(markup).toContain('<pre><code>    let a\n</code></pre>');
});

test('plain text is safe as content and inside a quoted attribute', () => {
  expect(escapeHtmlText('<a href="x">&\'')).toBe('&lt;a href=&quot;x&quot;&gt;&amp;&#39;');
});

const withoutBlanks = (text: string): string => text.replace(/\s/g, '');
/**
 * Gives back the lines whose words or signs changed, so an empty list means that nothing vanished.
 * Blanks don't count, as markup adds and drops them. Every line is parsed alone: what spans
 * several lines needs a check of its own.
 */
const asWritten = (lines: string, byHand: boolean): string[] =>
  lines
    .trim()
    .split('\n')
    .filter((line) => withoutBlanks(safeMarkdownNodes(line, { byHand }).textContent!) !== withoutBlanks(line));

/**
 * Each line holds signs that Markdown could take for its own. Between the two faces, for example,
 * the backticks enclose ") 哈哈 (´▽", which BETWEEN_FACES recognises, so no code span eats them.
 * ">_<" and ">100元" are kept from being quotes by NO_QUOTE.
 */
const EVERYDAY = `
[重要]: 明天交报告
10:00~11:00开会，14:00~15:00上课
好开心~真好~
(*^_^*) o(*￣▽￣*)ブ *_* T_T _(:з」∠)_
>_< 好烦 >_<
(´▽\`) 哈哈 (´▽\`)
收入*税率*0.8，5*3=15，2*4=8，3*4*2.8 米
(5+3)*2=16，5*(3+2)=25，(a+b)*2*(c+d)，x[0]*2+y*[1]
2**10=1024，2**8=256，x**2 + y**2 = z**2
张**、李**都来了，138****5678 和 139****1234 没接
*必填，*选填
src/**/*.ts 和 test/**/*.ts，*.js 和 *.ts
下午3~5点开会，晚上7~9点上课
把 <your-key> 换成 List<String>
x_1 + x_2，snake_case，__init__.py
>100元包邮
`;

test('everyday writing stays as it was written, whoever wrote it', () => {
  expect([asWritten(EVERYDAY, true), asWritten(EVERYDAY, false)]).toEqual([[], []]);
});

test('a person’s own signs are none of Markdown’s unless they can’t be anything else', () => {
  const lines = String.raw`
> 100 元包邮
¯\_(ツ)_/¯ C:\
A&amp;B &copy;2026
<b>粗</b><br>
[图1](见附件)
*斜*
嗯~~好的~~
#
-
01. 起床
3. 做饭
+ 5000 工资
- 200 买菜
1) 起床`;
  expect(asWritten(lines, true)).toEqual([]);
  // A browser would number the second entry 4, so the sign is taken from the source and "5."
  // stays. A task shows its tick box instead of a sign. The blank lines make the second list a
  // loose one, where the sign has to go inside the <p>.
  const list = safeMarkdownNodes('3. 做饭\n5. 洗碗\n\n- [x] 买菜\n\n- 一\n\n- 二', { byHand: true });
  expect([...list.querySelectorAll('li')].map(({ textContent }) => textContent?.trim())).toEqual([
    '3. 做饭',
    '5. 洗碗',
    '买菜',
    '- 一',
    '- 二',
  ]);
  // With `lheading` switched off, "--" doesn't turn the line above it into a heading.
  expect(safeMarkdownRender('累\n--\n**真的**', { byHand: true })).toBe('<p>累<br>--<br><strong>真的</strong></p>\n');
  // These go wrong only across lines, which asWritten can't see. Fences need backticks and an end,
  // a code span must close on its own line, and a lone ** is masked line by line, so the two here
  // never pair.
  for (const lines of ['~~~~~~\n今天\n~~~~~~', '**注：不含税\n**另：含运费', '5`30"\n(´；ω；`)', '```'])
    expect(safeMarkdownNodes(lines, { byHand: true }).textContent!.replace(/\s/g, '')).toBe(lines.replace(/\s/g, ''));
});

// CommonMark lets no ** close between a sign such as ” and a letter, so plain rules would leave
// the stars of the first row standing.
test.each([
  ['**“早点睡”**这件事，记得**今晚（别拖）**就开始', ['“早点睡”', '今晚（别拖）']],
  ['1. **早睡：**十点半上床，**100%**的人、**C++**是语言', ['早睡：', '100%', 'C++']],
  ['跑了**5**km，用React**18**版本，**(别拖)**就做，记得**🎉活动**吧', ['5', '18', '(别拖)', '🎉活动']],
  ['**第一**和**第二**，**“慢慢来”，**没事', ['第一', '第二', '“慢慢来”，']],
  ['**A**/**B**，*（小声）*晚安，计划~~周三~~周四', ['A', 'B']],
])('bold beside Chinese signs: %s', (text, bold) => {
  const nodes = safeMarkdownNodes(text);
  expect([...nodes.querySelectorAll('strong')].map(({ textContent }) => textContent)).toEqual(bold);
  // Catches what the list of bold words can't: *（小声）* becomes <em>, and its stars must be gone,
  // too.
  expect(nodes.textContent).not.toContain('*');
});

test('a reply that speaks of tags and paths shows them', () => {
  const lines = String.raw`
用 <div> 包起来，别忘了 </section>
把 <b> 换成 <strong>
打开 \\192.168.1.5\共享\_照片，或 C:\Users\小明\_草稿\a.md`;
  // The tags have no partner of the same name, so showLoneTags escapes them. In the paths, "\_"
  // would lose its backslash as a Markdown escape if the windows-path extension didn't take them
  // first.
  expect(asWritten(lines, false)).toEqual([]);
  // A path that begins with doubled backslashes has each pair halved: four before "nas" become
  // two.
  expect(render(String.raw`C:\\Users\\a.txt \\\\nas\\b`)).toBe(String.raw`<p>C:\Users\a.txt \\nas\b</p>`);
  // Tags in pairs stay markup. <u> isn't among the allowed ones, so the purifier drops it and
  // keeps its content.
  expect(render('H<sub>2</sub>O <u>好</u>')).toBe('<p>H<sub>2</sub>O 好</p>');
});

test('no text leads through the application', () => {
  // Fragments, relative addresses and queries would all lead to somewhere in the application's own
  // page, whether they come from Markdown or from HTML.
  const links = '[一、背景](#一背景) [x](#settings) [y](index.html#settings) [z](?a=1) <a href="#ai">a</a>';
  expect(safeMarkdownNodes(links).querySelectorAll('[href]')).toHaveLength(0);
});

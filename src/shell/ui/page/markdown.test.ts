// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { safeMarkdownRender } from './markdown';
import { escapeHtmlText } from './text';

const render = (text: string, breaks = false): string => safeMarkdownRender(text, { breaks }).trim();

test.each([
  ['**重要**', '<p><strong>重要</strong></p>'],
  ['```js\nlet a\n```', '<pre><code class="language-js">let a\n</code></pre>'],
  ['<img src="data:image/png;base64,AA==" onerror="alert(1)">', '<img src="data:image/png;base64,AA==">'],
  ['![图](https://example.com/a.png)', '<p><a href="https://example.com/a.png">图</a></p>'],
  ['<input type="image" src="https://example.com/a.png">好', '<p>好</p>'],
  ['<script>alert(1)</script>好', '<p>&lt;script&gt;alert(1)&lt;/script&gt;好</p>'],
  ['标签 <title> 后面**还在**', '<p>标签 &lt;title&gt; 后面<strong>还在</strong></p>'],
  ['<plaintext>\n\n**还在**', '<p>&lt;plaintext&gt;</p>\n<p><strong>还在</strong></p>'],
  ['<div>\n<style>\n</div>\n\n还在', '<div>\n&lt;style&gt;\n</div>\n<p>还在</p>'],
  ['<!-- 看不见 --> <!-- 还在', expect.stringContaining('&lt;!-- 还在')],
  ['[看这里](javascript:alert(1))', '<p><a>看这里</a></p>'],
  ['[看这里](JaVaScRiPt&#58;alert(1))', '<p><a>看这里</a></p>'],
  ['[看这里](https://example.com)', '<p><a href="https://example.com">看这里</a></p>'],
  ['<div class="modal show" id="x" style="color:red" data-id="1" aria-label="y">假</div>', '<div>假</div>'],
  ['<code class="language-js modal">a</code>', '<p><code class="language-js">a</code></p>'],
  ['| a |\n|:-:|\n| b |', expect.stringContaining('<td align="center">b</td>')],
  ['- [x] 买菜', expect.stringMatching(/<input(?=.*type="checkbox")(?=.*disabled)(?=.*checked)[^>]*>/)],
  ['', ''],
])('%s', (text, markup) => {
  expect(render(text)).toEqual(markup);
});

test('single line breaks show only where they are asked for', () => {
  expect(render('一\n二')).toBe('<p>一\n二</p>');
  expect(render('一\n二', true)).toBe('<p>一<br>二</p>');
});

test('what a person has indented is no program code, but for what stands between fences', () => {
  const text = '    一\n    二\n\n- 三\n    - 四\n\n```\n    let a\n```';
  const markup = safeMarkdownRender(text, { byHand: true });
  expect(markup).toMatch(/^<p>\s*一<br>\s*二<\/p>/);
  expect(markup).toMatch(/<li>三\s*<ul>\s*<li>四<\/li>/);
  expect(markup).toContain('<pre><code>    let a\n</code></pre>');
});

test('plain text is safe as content and inside a quoted attribute', () => {
  expect(escapeHtmlText('<a href="x">&\'')).toBe('&lt;a href=&quot;x&quot;&gt;&amp;&#39;');
});

// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { safeMarkdownRender } from './markdown';
import { escapeHtmlText } from './text';

const render = (text: string, breaks = false): string => safeMarkdownRender(text, { breaks }).trim();

test.each([
  ['**重要**', '<p><strong>重要</strong></p>'],
  ['```js\nlet a\n```', '<pre><code class="language-js">let a\n</code></pre>'],
  ['<img src="a.png" onerror="alert(1)">', '<img src="a.png">'],
  ['<script>alert(1)</script>好', '好'],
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

test('plain text is safe as content and inside a quoted attribute', () => {
  expect(escapeHtmlText('<a href="x">&\'')).toBe('&lt;a href=&quot;x&quot;&gt;&amp;&#39;');
});

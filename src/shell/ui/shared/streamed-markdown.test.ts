/*
 * Checks Markdown that is still arriving: where finished blocks may be split off, and how open
 * marks are closed for display.
 */
import { Marked } from 'marked';
import { expect, test } from 'vitest';
import { closeMarks, readStreamed } from './streamed-markdown';

const render = (text: string): string => new Marked({ gfm: true }).parse(text, { async: false }).replace(/\s+/g, ' ');

const REPLY = `先说结论：**可以**。

## 步骤

1. 打开设置

2. 填写地址：

   \`\`\`sh
   echo a

   echo b
   \`\`\`

   - 小提醒

- 换一种

也行。

\`\`\`\`md
标题

\`\`\`
还在里面
\`\`\`\`

> 引用

| 名称 | 价格 |
| --- | ---: |
| 茶 | 12 |

    缩进的代码

最后一句
分两行。`;

test('blocks that count as finished look alone as they do in the whole', () => {
  let finished = 0;
  const parts: string[] = [];
  // Grows the reply by one character at a time and hands the last boundary back in, as a stream
  // would.
  for (let length = 1; length <= REPLY.length; length++) {
    const next = readStreamed(REPLY.slice(0, length), finished).finished;
    if (next > finished) parts.push(REPLY.slice(finished, next));
    finished = next;
  }
  // Without this, a reader that never finishes a block would pass the comparison below.
  expect(parts.length).toBeGreaterThan(5);
  expect([...parts, REPLY.slice(finished)].map(render).join('')).toBe(render(REPLY));
});

test.each([
  ['如下：\n-', '如下：'],
  ['如下：\n- 一', '如下：\n- 一'],
  ['好\n\n##', '好\n'],
  ['这很**重', '这很**重**'],
  ['这很**', '这很'],
  ['用 `npm', '用 `npm`'],
  ['看[文档](https://exa', '看文档'],
  ['价格：\n\n| 名称 | 价格 |\n| --', '价格：'],
  ['| 名称 |\n| --- |\n| 茶', '| 名称 |\n| --- |\n| 茶'],
])('%j shows as %j', (soFar, shown) => {
  expect(closeMarks(soFar)).toBe(shown);
});

/*
 * Checks the way of a message into a share picture step by step: Markdown to plain lines, lines to
 * wrapped ones, messages to pages, and the dates and settings beside them. A fake `measure` with a
 * fixed width for each character replaces a real font, so that every break and height can be
 * worked out by hand.
 */
import { expect, test } from 'vitest';
import { shareConfig } from './config';
import { dateRange, layOut, type SharedMessage } from './layout';
import { plainLines } from './plain-text';
import { wrapLine } from './wrap';

const plain = (markdown: string): string =>
  plainLines(markdown)
    .map(({ text }) => text)
    .join('\n');

// Marks go outside code and stay inside it, also when the fence was never closed. Stars that
// multiply, as in "5*3=15", are no emphasis.
test.each([
  ['**粗** 和 *斜*，`a*b*c`', '粗 和 斜，a*b*c'],
  ['* 苹果\n* 梨\n- 桃', '· 苹果\n· 梨\n· 桃'],
  ['## 标题\n> 引用\n1. 一\n2、 二', '标题\n引用\n一\n二'],
  ['看[这里](https://x.y/z_(a))![图](a.png)![](b.png)', '看这里图'],
  [
    '前\n```python\nif a:\n    # *注释*\n\n\n\n    b = 1  # 二\n```\n后',
    '前\nif a:\n    # *注释*\n\n\n\n    b = 1  # 二\n后',
  ],
  ['```c++\nx\n```', 'x'],
  ['- 外\n  - 嵌套\n\n**“早点睡”**这件事 5*3=15，2*4=8', '· 外\n· 嵌套\n\n“早点睡”这件事 5*3=15，2*4=8'],
  ['一\r\n\r\n\r\n\r\n二', '一\n\n二'],
  ['![](only.png)', '（空消息）'],
  ['写好了：\n````md\n# 标题\n```js\nx\n```\n````\n完', '写好了：\n# 标题\n```js\nx\n```\n完'],
  ['`````md\n```js\n**x**', '```js\n**x**'],
  ['a<b 且 c>d，a<b and c>d，<b class="x">粗</b>', 'a<b 且 c>d，a<b and c>d，粗'],
  ['停在这里：\n\n```python\n# 合计\nprint(2 * 3 * 4)', '停在这里：\n\n# 合计\nprint(2 * 3 * 4)'],
  ['|餐|谁|\n|-|-|\n|早餐<br>午餐|小满 &amp; 我|', '餐 · 谁\n早餐 / 午餐 · 小满 & 我'],
  ['一<br/>H<sub>2</sub>O，a &lt; b，Map<string>，`<br>&lt;`', '一\nH2O，a < b，Map<string>，<br>&lt;'],
  ['[![图](a.png)](https://x.y/水_(物质))。<https://x.y> \\*不斜\\*', '图。https://x.y *不斜*'],
  ['改好了：\n|订单|原来|\n|---|---:|\n| `a|b` | |\n\n完', '改好了：\n订单 · 原来\na|b · —\n\n完'],
  ['项 | 值\n-- | --\n一 | **二**', '项 · 值\n一 · 二'],
  ['> |项|值|\n> |---|---|\n> |一|二|\n> - [x] 做完', '项 · 值\n一 · 二\n☑ 做完'],
  ['好了\n\n---\n\n=== 任务完成 ===\n- [x] 修正折扣\n[ ]测一遍', '好了\n\n任务完成\n☑ 修正折扣\n☐ 测一遍'],
])('%j reads %j', (markdown, expected) => expect(plain(markdown)).toBe(expected));

/** Each character is 10 wide. */
const measure = (text: string): number => [...new Intl.Segmenter().segment(text)].length * 10;
/**
 * 60 wide means six characters to a line.
 */
const wrap = (text: string, keepsBlanks = false): string[] => wrapLine({ text, keepsBlanks }, 60, measure);

// In "a long word" the blank itself is the seventh character, so it opens the next line. A "。" in
// seventh place stays on its line instead, although that makes it 70 wide.
test.each([
  ['between Chinese characters', '今天天气真的很好', ['今天天气真的', '很好']],
  ['a word whole', 'a long word', ['a long', ' word']],
  ['a very long word', 'abcdefghij', ['abcdef', 'ghij']],
  ['names stay together', 'a b你好你好你', ['a b你好你', '好你']],
  ['closing marks stay', '今天天气很好。明', ['今天天气很好。', '明']],
  ['blanks', ' 你好  world 再 见', ['你好worl', 'd再见']],
  ['blanks in English', 'a — b’ c', ['a — b’', ' c']],
  ['whole emoji', '👨‍👩‍👧👨‍👩‍👧👨‍👩‍👧👨‍👩‍👧👨‍👩‍👧👨‍👩‍👧👍🏽', ['👨‍👩‍👧👨‍👩‍👧👨‍👩‍👧👨‍👩‍👧👨‍👩‍👧👨‍👩‍👧', '👍🏽']],
  ['an empty line', '', ['']],
])('lines break: %s', (_, text, expected) => expect(wrap(text)).toEqual(expected));

test('code keeps its indentation', () => {
  expect(wrap('    b', true)).toEqual(['    b']);
  // Blanks at the beginning are no place to break, so the line is cut after six characters.
  expect(wrap('    abcdef', true)).toEqual(['    ab', 'cdef']);
});

const say = (content: string, role: SharedMessage['role'] = 'assistant', timestamp = 1): SharedMessage => ({
  role,
  content,
  timestamp,
});

test('pages cut no message, but for one that is taller than a page', () => {
  const [only] = layOut([say('好', 'user')], 'phone', measure);
  // 144 is header and footer, 46 one line of 23.25 rounded up to 24 plus 22 of padding. The width
  // of 88 is the minimum of 60 plus 28.
  expect(only).toMatchObject({ width: 420, height: 144 + 46 });
  expect(only!.bubbles[0]).toMatchObject({ left: 420 - 22 - 88, top: 96, width: 88, height: 46 });

  // 200 lines make a bubble of 4650 + 22 = 4672. Two with their gap give a page of 9504; a third
  // would go past 10,000.
  const long = say('字\n'.repeat(200).trim());
  const pages = layOut([long, long, long], 'phone', measure);
  expect(pages.map(({ bubbles }) => bubbles.length)).toEqual([2, 1]);

  // 1000 lines are 23,250 high and 422 fit in one part, so the message is cut into 422, 422 and
  // 156. The next check shows that no line is lost, doubled or moved.
  const lines = Array.from({ length: 1000 }, (_, index) => `${index}`);
  const cut = layOut([say('先'), say(lines.join('\n')), say('后')], 'desktop', measure);
  expect(cut.flatMap(({ bubbles }) => bubbles.flatMap((bubble) => bubble.lines))).toEqual(['先', ...lines, '后']);
  for (const { height } of cut) expect(height).toBeLessThanOrEqual(10_000);
});

test('what the user has typed stands in the picture as in the conversation', () => {
  const typed = '3. 做饭\n- 200 买菜\n**注\n\n# 1';
  // Only the empty line before the text and the break behind it are dropped.
  const [page] = layOut([say(`\n${typed}\n`, 'user')], 'desktop', measure);
  expect(page!.bubbles[0]!.lines.join('\n')).toBe(typed);
});

/**
 * Noon without a zone is read as local time, so the day is the same wherever the test runs.
 */
const day = (text: string): number => new Date(`${text}T12:00`).getTime();
test.each([
  [[], ''],
  [['2025-03-05', '2025-03-05'], '2025年3月5日'],
  [['2025-03-09', '2025-03-05'], '2025年3月5日 - 3月9日'],
  [['2024-12-31', '2025-01-01'], '2024年12月31日 - 2025年1月1日'],
])('the days %j read %j', (days, expected) => expect(dateRange(days.map(day))).toBe(expected));

test('unknown settings draw as light and phone', () => {
  // "toString" exists on every object and would pass a careless lookup.
  expect(shareConfig({ theme: 'toString', width: 'tablet' })).toEqual({ theme: 'light', width: 'phone' });
  expect(shareConfig({ theme: 'ink', width: 'desktop' })).toEqual({ theme: 'ink', width: 'desktop' });
});

// A reply of 20,000 characters that streams in as 2,000 pieces, beside 200 stored messages: how long the page stands
// still for each piece, whatever it does then: reading, rendering, layout, painting.
import { startApp } from '../e2e/harness/app';
import { startModelServer } from '../testing/servers/chat-model';
import { median, reportLimit } from './harness/report';
import { blockedBy, trace } from './harness/trace';

const LENGTH = 20_000;
const PIECES = 2000;
const PAUSE_MS = 2;

const SECTION = `## 第一步：把目标写小

先别急着列计划。**挑一件今天能做完的小事**，做完它，再想下一件；这比一口气写二十条待办管用得多。

1. 打开 \`任务清单\`，只留三条
2. 给每条估一个时间，估不出来就再拆
   - 拆到半小时以内
   - 写清楚“做完”长什么样

| 时间 | 事情 | 结果 |
| --- | --- | ---: |
| 9:00 | 背单词 | 50 个 |
| 10:30 | 整理笔记 | 3 页 |

\`\`\`ts
const left = tasks.filter((task) => !task.completed).sort((a, b) => a.minutes - b.minutes);
console.log(left[0]?.text ?? '今天收工');
\`\`\`

> 慢一点没关系，别停就行。参考[这篇文章](https://example.com/small-steps)。

`;

/**
 * Repeats the section often enough, then cuts the text to exactly `LENGTH`, even in the middle of
 * a table or code block.
 */
const reply = SECTION.repeat(Math.ceil(LENGTH / SECTION.length)).slice(0, LENGTH);
/**
 * Each piece has 10 characters: number 3 is `slice(30, 40)`.
 */
const pieces = Array.from({ length: PIECES }, (_, i) =>
  reply.slice((i * LENGTH) / PIECES, ((i + 1) * LENGTH) / PIECES),
);
const frame = (content: string): string => `data: ${JSON.stringify({ choices: [{ delta: { content } }] })}\n`;
const server = await startModelServer({ lines: pieces.flatMap((piece) => [frame(piece), PAUSE_MS]) });

/**
 * Questions and answers alternate, from 200 minutes ago up to one minute ago, so the list is in
 * order of time.
 */
const aiChatHistory = Array.from({ length: 200 }, (_, i) => ({
  id: `msg_${i}`,
  role: i % 2 ? ('assistant' as const) : ('user' as const),
  content: i % 2 ? SECTION : '接下来呢？',
  ts: Date.now() - (200 - i) * 60_000,
}));
const { page, remove } = await startApp({
  data: { aiConfig: { baseUrl: server.url, apiKey: 'k', model: 'm' }, aiChatHistory },
});
await page.evaluate(() => window.Router?.navigateTo('ai'));
// Waits for the page change to finish, so that its animation isn't counted with the reply.
await page.waitForFunction(() => !window.Motion?.isBusy);

const events = await trace(page, () =>
  page.evaluate(async () => {
    const { read } = ReadableStreamDefaultReader.prototype;
    // Marks the moment when a read brings something, before the page's own code gets it. A read
    // can bring several pieces at once, and the one that reports the end is marked too, so the
    // number of marks need not be 2,000.
    ReadableStreamDefaultReader.prototype.read = async function (this: ReadableStreamDefaultReader) {
      const result = await read.call(this);
      performance.mark('piece');
      return result;
    } as typeof read;
    await window.sendMessage?.('说详细点');
    // Keeps the trace open a little longer, for the rendering that follows the last piece.
    await new Promise((done) => setTimeout(done, 200));
  }),
);

/** For each piece, the longest task of the page until the next one came. */
const tasks = blockedBy(events);
const arrived = events.filter(({ name }) => name === 'piece').sort((a, b) => a.ts - b.ts);
const blocked = arrived.map(({ ts }, index) => {
  const until = arrived[index + 1]?.ts ?? Number.POSITIVE_INFINITY;
  // Takes any task that overlaps the time between two marks. With marks at 10 and 14, a task from
  // 8 to 30 counts for both. Without a task the value is 0.
  return Math.max(0, ...tasks.filter((task) => task.ts < until && task.end > ts).map(({ ms }) => ms));
});

reportLimit({ name: '长回复流入时，页面每次停顿（中位）', value: median(blocked), unit: 'ms', goal: 16 });
reportLimit({ name: '长回复流入时，页面最长一次停顿', value: Math.max(...blocked), unit: 'ms', goal: 50 });
reportLimit({ name: '回复分成的段数', value: blocked.length, unit: '' });
await remove();
await server.close();

/*
 * Checks how a reply is taken apart: the marker line splits off the summary, its labelled lines
 * become rows, and the rows are divided into seen and folded ones. Further cases cover code
 * blocks, the wording of the working time and the removal of emoji.
 */
import { expect, test } from 'vitest';
import { parseTaskSummaryFields, splitRows, splitTaskSummary, withoutEmoji, workedText } from './reply';

/**
 * The labels vary on purpose: with and without bold marks, with the colon inside them, as a
 * synonym, and one that isn't registered and so stays text of the row above.
 */
const REPLY = `完成了。

=== 任务完成 ===
**做了什么**：重构登录页
**修改/创建的文件**：
- a.md
- b.md
**验证结果：**通过
一个没有登记过的标签：也是正文
后续建议：补充说明`;

test('the summary behind the marker becomes fields', () => {
  const { body, summary } = splitTaskSummary(REPLY);
  expect(body).toBe('完成了。');
  expect(parseTaskSummaryFields(`说明\n\n${summary}`)).toEqual({
    lead: '说明',
    rows: [
      { label: '做了什么', value: '重构登录页' },
      { label: '修改的文件', value: '- a.md\n- b.md' },
      { label: '验证结果', value: '通过\n一个没有登记过的标签：也是正文' },
      { label: '下一步建议', value: '补充说明' },
    ],
  });
});

test('what is undone, unproven or left to the user is seen without a press', () => {
  const { rows } = parseTaskSummaryFields(
    '做了什么：改\n未完成：无\n验证结果：页面打不开，没有亲眼看到\n下一步建议：试一下',
  );
  // "未完成：无" says nothing and is dropped, while the undone call makes a row of its own in front.
  const { seen, folded } = splitRows(rows, ['删除 a.txt（你没有同意）']);
  expect(folded.map(({ label }) => label)).toEqual(['做了什么']);
  expect(seen.map(({ label }) => label)).toEqual(['没有做成', '验证结果', '下一步建议']);
});

test('code and lists stand in the summary as they were written', () => {
  const code = '```yaml\nsteps:\n  - run: x\n\n  建议: 留着\n```';
  const summary = `做了什么：\n${code}\n\n修改的文件：\n    - a.md\n      - b.md\n\n验证结果：\n\n    a:\n      b\n\n建议：\n  再看看`;
  // The fence keeps "建议:" from starting a row. The list loses its shared four blanks; the text
  // behind a blank line counts as code and keeps them.
  expect(parseTaskSummaryFields(summary)).toEqual({
    lead: '',
    rows: [
      { label: '做了什么', value: code },
      { label: '修改的文件', value: '- a.md\n  - b.md' },
      { label: '验证结果', value: '    a:\n      b' },
      { label: '下一步建议', value: '再看看' },
    ],
  });
});

test('a long run of blanks in the summary holds nobody up', () => {
  // Taken up again from each of them, it would last for hours.
  expect(parseTaskSummaryFields(`做了什么：改\n${' '.repeat(1_000_000)}好`)?.rows).toHaveLength(1);
});

test.each([
  ['```\n=== 任务完成 ===\n做了什么：…\n```\n就是这样写。', null],
  ['```js\na()\n```\n=== 任务完成 ===\n做了什么：改', '做了什么：改'],
  ['```\n没写完的代码\n=== 任务完成 ===\n做了什么：改', '做了什么：改'],
])('a marker in code is only shown: %j', (reply, summary) => {
  // A closed fence hides its marker, but one that never closes doesn't, or the summary would be
  // lost.
  expect(splitTaskSummary(reply).summary).toBe(summary);
});

test.each([
  ['==任务完成==', true],
  ['  ====  任务完成  ==  ', true],
  ['=== ✅ 任务完成 ===', true],
  ['## **=== 任务完成 ===**', true],
  ['= 任务完成 =', false],
  ['=== 任务完成 === 。', false],
])('%j ends the reply: %s', (line, isMarker) => {
  expect(splitTaskSummary(`好\n${line}\n做了什么：改`).summary !== null).toBe(isMarker);
});

// Rounding comes before the split into units: 59,499 ms gives 59 seconds, 59,500 ms gives 60 and
// so "1 分 0 秒". `elapsedMs` wins where both are given.
test.each([
  [{ elapsedMs: 400 }, '已工作 1 秒'],
  [{ elapsedMs: 59_499, elapsedTime: 1 }, '已工作 59 秒'],
  [{ elapsedTime: 59_500 }, '已工作 1 分 0 秒'],
  [{ elapsedMs: 3_600_000 }, '已工作 1 时 0 分'],
  [{ elapsedMs: 0 }, ''],
])('%o: %s', (meta, text) => expect(workedText(meta)).toBe(text));

test('emoji go, words of every script stay', () => {
  // The keycap loses only its two combining marks, so the digit stays.
  expect(withoutEmoji('✅ 好🎉 1️⃣ → a❤️b 𠮷')).toBe(' 好 1 → ab 𠮷');
});

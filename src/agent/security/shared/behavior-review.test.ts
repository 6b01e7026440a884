/*
 * Pins down both ends of a review by the model: what is read out of its answer, and what the
 * question still carries once long texts are shortened. The prompt is compared literally, so a
 * changed heading or line break fails here.
 */
import { expect, test } from 'vitest';
import { buildBehaviorReviewMessages, parseBehaviorReview } from './behavior-review';

// The verdict is lower-cased before it is compared, so "SUSPECT" counts, while "block" is no known
// verdict and gives null.
test.each([
  ['```json\n{"verdict": "SUSPECT", "reason": "无关"}\n``` 以上。', { verdict: 'suspect', reason: '无关' }],
  ['{"verdict":"allow"}', { verdict: 'allow', reason: '' }],
  [`{"verdict":"deny","reason":"${'x'.repeat(500)}"}`, { verdict: 'deny', reason: 'x'.repeat(300) }],
  ['{"verdict":"allow"} {"verdict":"deny"}', null],
  ['{"verdict":"block"}', null],
  ['[1]', null],
  ['} {', null],
  [null, null],
])('%s', (answer, result) => expect(parseBehaviorReview(answer)).toEqual(result));

test('the question holds the task, the tool and the start of long arguments', () => {
  const content = buildBehaviorReviewMessages('删掉旧日志', [], 'bash', { command: 'x'.repeat(3000) })[1]!.content;
  expect(content).toContain('最近一条消息）】\n删掉旧日志\n\n【即将执行的工具】bash\n【工具参数摘要】{"command":"xxx');
  expect(content.length).toBeLessThan(1200);
  expect(buildBehaviorReviewMessages(null, [], 'bash')[1]!.content).toContain('【工具参数摘要】{}\n');
});

test('a short yes comes with what it answers', () => {
  const before = [
    { role: 'user', text: '看看哪些安装包没用了' },
    { role: 'assistant', text: `${'列表'.repeat(1000)}\n这 5 个要删掉吗？` },
  ] as const;
  const content = buildBehaviorReviewMessages('可以，删吧', before, 'bash')[1]!.content;
  // The repeated list is 2000 characters long and loses its middle, not its end, so the question
  // that the short yes answers survives.
  expect(content).toMatch(/用户：看看哪些安装包没用了\n助手：列表.*这 5 个要删掉吗？\n\n【用户任务.*可以，删吧/s);
  expect(content.length).toBeLessThan(1500);
});

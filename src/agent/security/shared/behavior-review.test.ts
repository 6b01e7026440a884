import { expect, test } from 'vitest';
import { buildBehaviorReviewMessages, parseBehaviorReview } from './behavior-review';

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
  const content = buildBehaviorReviewMessages('删掉旧日志', 'bash', { command: 'x'.repeat(3000) })[1]!.content;
  expect(content).toContain('最近一条消息）】\n删掉旧日志\n\n【即将执行的工具】bash\n【工具参数摘要】{"command":"xxx');
  expect(content.length).toBeLessThan(1200);
  expect(buildBehaviorReviewMessages(null, 'bash')[1]!.content).toContain('【工具参数摘要】{}\n');
});

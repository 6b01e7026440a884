import { expect, test } from 'vitest';
import { ModelError } from './model-error';
import { saysTooLong } from './refusals';
import { adviceForGood } from './refused-for-good';

test.each<[status: number, said: string, advice: RegExp]>([
  [429, 'You exceeded your current quota, please check your plan and billing details.', /充值/],
  [429, '您的账户已欠费，请充值后重试。', /充值/],
  [429, '已达到 5 小时的使用上限。您的限额将在 2027-01-01 20:00 重置。', /重置后/],
  [
    403,
    "You've reached your usage limit for this billing cycle. Your quota will be refreshed in the next cycle.",
    /重置后/,
  ],
  [500, 'bad response status code 429, message: You exceeded your current quota, please check your plan', /充值/],
  [404, 'The model `gpt-4o` has been deprecated, learn more here', /没有这个模型/],
  [404, 'Not found the model kimi-k2 or Permission denied', /没有这个模型/],
  [400, 'foo/bar is not a valid model ID', /没有这个模型/],
  [503, 'No available channel for model gpt-4o under group default (distributor)', /没有这个模型/],
  [400, 'gemma:2b does not support tools', /不会用工具/],
  [403, 'Coding Plan is currently only available for Coding Agents', /按量计费/],
])('%i "%s" is nothing that passes', (status, said, advice) => {
  const body = JSON.stringify({ error: { message: said } });
  expect(adviceForGood({ status, body })?.text).toMatch(advice);
  expect(saysTooLong(new ModelError(status, said, body))).toBe(false);
});

test.each([
  [429, 'Rate limit reached for gpt-5 on tokens per min (TPM). Add a payment method under account/billing.'],
  [429, '您当前使用该API的并发数过高，请降低并发，或联系客服增加额度。'],
  [429, 'Allocated quota exceeded, please increase your quota limit.'],
  [503, 'The load balancer has no healthy upstream'],
  [503, 'The model is overloaded'],
  [403, 'You have insufficient permissions for this operation.'],
  [400, 'This model always engages in thinking and cannot be disabled; please use low, high, or max.'],
])('%i "%s" may be anything', (status, said) => {
  expect(adviceForGood({ status, body: JSON.stringify({ error: { message: said } }) })).toBeNull();
});

test('Chinese words count also where a service writes them as numbers', () => {
  const body = '{"error":{"message":"\\u4f59\\u989d\\u4e0d\\u8db3"}}';
  expect(adviceForGood({ status: 403, body })?.text).toMatch(/充值/);
});

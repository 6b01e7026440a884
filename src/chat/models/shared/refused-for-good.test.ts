/*
 * Pins down which refusals count as final and which may still pass. Each message is wrapped in a
 * JSON body and given to adviceForGood with its status: the first table has to lead to a fitting
 * text, the second to null. Failed connections have neither status nor body, so they go through
 * failureReason as thrown errors.
 */
import { expect, test } from 'vitest';
import { failureReason } from './failure-reason';
import { ModelError } from './model-error';
import { saysTooLong } from './refusals';
import { adviceForGood } from './refused-for-good';

// The pattern proves which row of the reasons has won, not only that one did.
// "free-models-per-day. Add 10 credits" speaks of credits, yet has to end at the daily limit,
// since the reasons are tried before the words about money.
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
  [403, 'The Token Plan key only supports AI coding tools.', /按量计费/],
  [403, 'You do not have enough money', /充值/],
  [403, 'Free allocated quota exceeded.', /充值/],
  [403, "Your newly created team doesn't have any credits yet.", /充值/],
  [429, 'Rate limit exceeded: free-models-per-day. Add 10 credits to unlock 1000 requests', /今天的次数/],
  [
    429,
    'Rate limit reached on tokens per day (TPD): Limit 100000, Used 99900. Please try again in 41m3.5s.',
    /今天的次数/,
  ],
  [429, '您的GLM Coding Plan套餐已到期，暂无法使用。', /续订/],
  [400, 'Your account does not have a valid coding plan subscription, or it has expired.', /续订/],
  [404, 'Your account 2100 has not activated the model doubao-seed-2. Please activate it in the Console.', /开通/],
  [200, 'your current token plan not support model, MiniMax-M3-highspeed', /开通/],
  [401, 'Model gpt-9 is not supported', /没有这个模型/],
  [403, 'Country, region, or territory not supported', /代理/],
  [400, 'User location is not supported for the API use.', /代理/],
  [400, 'Content Exists Risk', /换个说法/],
  [403, 'openai/gpt-5 requires moderation. Your input was flagged for "violence".', /换个说法/],
  [500, 'model requires more system memory (6.1 GiB) than is available (3.9 GiB)', /内存/],
  [400, '"auto" tool choice requires --enable-auto-tool-choice and --tool-call-parser to be set', /choice 和 --tool/],
  [200, 'Unexpected endpoint or method. (POST /chat/completions)', /\/v1/],
  [404, 'Invalid URL (POST /chat/completions)', /\/v1/],
])('%i "%s" is nothing that passes', (status, said, advice) => {
  const body = JSON.stringify({ error: { message: said } });
  // A null advice fails here too, since undefined matches no pattern.
  expect(adviceForGood({ status, body })?.text).toMatch(advice);
  // Words such as "message: You exceeded" resemble those about an overlong request, but a shorter
  // conversation would mend none of these.
  expect(saysTooLong(new ModelError(status, said, body))).toBe(false);
});

// Near misses of the table above. "Allocated quota exceeded" gives null, while "Free allocated
// quota exceeded." means an empty account: only the word "free" keeps it from counting as a limit
// of speed. "load balancer" contains "balance", which counts for nothing from status 500 on.
test.each([
  [429, 'Rate limit reached for gpt-5 on tokens per min (TPM). Add a payment method under account/billing.'],
  [429, '您当前使用该API的并发数过高，请降低并发，或联系客服增加额度。'],
  [429, 'Allocated quota exceeded, please increase your quota limit.'],
  [503, 'The load balancer has no healthy upstream'],
  [503, 'The model is overloaded'],
  [429, 'Resource has been exhausted (e.g. check quota).'],
  [403, 'You have insufficient permissions for this operation.'],
  [400, 'This model always engages in thinking and cannot be disabled; please use low, high, or max.'],
])('%i "%s" may be anything', (status, said) => {
  expect(adviceForGood({ status, body: JSON.stringify({ error: { message: said } }) })).toBeNull();
});

test.each([
  ['write EPROTO 80:error:0A00010B:SSL routines:ssl3_get_record:wrong version number:ssl3_record.c:350:', /http:/],
  ['unable to verify the first certificate', /证书/],
  ['connect ECONNREFUSED 127.0.0.1:7890', /7890.*代理/],
  ['connect ETIMEDOUT 1.2.3.4:443', /检查网络/],
])('a connection that fails with "%s" leads on', (said, advice) => {
  // fetch rejects with a TypeError when no connection comes about, so the cases take that form.
  expect(failureReason(new TypeError(said))).toMatch(advice);
});

test('Chinese words count also where a service writes them as numbers', () => {
  // The doubled backslashes leave the escapes in the body as plain ASCII. No Chinese pattern could
  // match that raw text, so the body has to be decoded before the patterns see it.
  const body = '{"error":{"message":"\\u4f59\\u989d\\u4e0d\\u8db3"}}';
  expect(adviceForGood({ status: 403, body })?.text).toMatch(/充值/);
});

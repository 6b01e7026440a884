/*
 * Puts each outcome through testFailure, classifyFailure and adviceFor together, because the form,
 * the model list and the advice tell the same failure in different words. A row holds the exact
 * text for the form, a pattern for the list, and the field and pattern of the advice. Good answers
 * and local services follow in a test of their own.
 */
import { expect, test } from 'vitest';
import type { ServiceAnswer } from '../../../shell/bridge/shared/types';
import { adviceFor, classifyFailure, testFailure } from './connection-test';

/**
 * The error form that OpenAI's interface uses, with the message one level down.
 */
const says = (status: number, message: string): ServiceAnswer => ({
  status,
  body: JSON.stringify({ error: { message } }),
});

// Several rows have a status that says less than the words, or something else: a 400 about the
// key, a 429 about an unpaid account, a 200 that carries an error. They hold the order of the
// checks in place.
test.each<[name: string, outcome: ServiceAnswer, inForm: string, inList: RegExp, field: string, advice: RegExp]>([
  ['wrong key', says(401, 'Invalid token'), 'Invalid token', /^Key 无效.*401/, 'apiKey', /Key 不对/],
  [
    'wrong key, told as a bad request',
    says(400, 'API key not valid'),
    'API key not valid',
    /400/,
    'apiKey',
    /Key 不对/,
  ],
  ['no money', says(402, 'Insufficient Balance'), 'Insufficient Balance', /402.*Insufficient/, 'apiKey', /充值/],
  ['no money, told as too many', says(429, '您的账户已欠费'), '您的账户已欠费', /^请求超限/, 'apiKey', /充值/],
  ['too many requests', { status: 429, body: '' }, 'HTTP 429', /^请求超限/, 'apiKey', /过一会儿/],
  [
    'unknown model',
    says(400, 'Model x does not exist'),
    'Model x does not exist',
    /^模型不存在/,
    'model',
    /没有这个模型/,
  ],
  ['wrong path', { status: 404, body: 'nope' }, 'HTTP 404', /404/, 'baseUrl', /\/v1/],
  ['a fault of theirs', { status: 500, body: '{"error":{"msg":"忙"}}' }, '忙', /500）：忙/, 'baseUrl', /过一会儿/],
  ['a web page', { status: 200, body: '\n<!doctype html>' }, '回来的是网页，不是模型的回答', /网页/, 'baseUrl', /\/v1/],
  ['an error in a good answer', says(200, '令牌已过期'), '令牌已过期', /令牌/, 'apiKey', /Key 不对/],
  ['nobody there', { silence: 'unreachable' }, '连不上这个地址', /^地址不可达/, 'baseUrl', /代理/],
])('%s', (_name, outcome, inForm, inList, field, advice) => {
  expect(testFailure(outcome)).toBe(inForm);
  expect(classifyFailure(outcome)).toMatch(inList);
  // This address isn't a local one, so the silent row gets the advice about the proxy.
  expect(adviceFor(outcome, 'https://api.test/v1')).toEqual({ field, text: expect.stringMatching(advice) });
});

test('an answer of any form is a good one; a local service gets advice of its own', () => {
  // A line of a stream is no JSON as a whole and still passes: what counts is a 2xx status, no web
  // page and no error message.
  const answer = { status: 200, body: 'data: {"choices":[]}' };
  expect([testFailure(answer), classifyFailure(answer), adviceFor(answer, '')]).toEqual(['', '', null]);
  expect(adviceFor({ silence: 'unreachable' }, 'http://localhost:11434/v1')?.text).toContain('先打开');
  // The reason names a port on this computer, so it is told before the general advice for an
  // unreachable service, though the service itself is on the internet.
  const withoutProxy = { silence: 'unreachable', reason: 'connect ECONNREFUSED 127.0.0.1:7890' } as const;
  expect(adviceFor(withoutProxy, 'https://api.test/v1')?.text).toMatch(/^127.0.0.1:7890 上没有程序/);
});

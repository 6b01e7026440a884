/*
 * Checks the web lookup helpers on plain strings: which messages need no lookup, how a query is
 * taken from a model's reply, and what the lookup question contains.
 */
import { expect, test } from 'vitest';
import { asksNothing, lookupIn, lookupQuestion } from './web-context';

test('greetings and feelings are looked up nowhere; what a model says is a query in one line', () => {
  for (const said of ['早呀', '晚安～', '好的', '今天和老公吵架了，我好难过'])
    expect(asksNothing(said), said).toBe(true);
  for (const said of ['天气', '那明天呢', '早上吃什么减肥']) expect(asksNothing(said), said).toBe(false);
  // Parsing turns the escaped newline into a real one, and the run of whitespace then collapses to
  // one space.
  expect(lookupIn('```json\n{"query": "杭州\\n明天天气"}\n```')).toBe('杭州 明天天气');
  for (const nothing of ['', '不用查', '{"query": ""}', '{"query": null}']) expect(lookupIn(nothing)).toBe('');
});

test('the question holds the talk before the message', () => {
  const talk = [
    { role: 'user', content: '杭州今天下雨吗' },
    { role: 'assistant', content: '下午有雨' },
    { role: 'user', content: '那明天呢' },
  ];
  expect(lookupQuestion(talk, '杭州', '2027-01-02 周六')).toMatch(
    /用户在杭州.*用户：杭州今天下雨吗\nLorwen：下午有雨\n用户：那明天呢$/s,
  );
});

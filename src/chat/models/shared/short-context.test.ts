/*
 * Feeds long questions and reported prompt counts to `sawOnlyTheEnd`, which should tell a question
 * read whole from one cut off.
 */
import { expect, test } from 'vitest';
import { sawOnlyTheEnd } from './short-context';

/** `tokens`: what the tokenizer that needs the fewest makes of the text. */
test.each<[text: string, tokens: number]>([
  ['/usr/lib/node_modules/npm/index.js\n', 3200],
  ['The quick brown fox jumps over the lazy dog. ', 4000],
  ['今天的天气很好，我们一起去公园散步吧。', 4000],
])('400 times "%s" is told from its end', (text, tokens) => {
  const question = { messages: [{ role: 'user', content: text.repeat(400) }] };
  const saw = (prompt: number) => sawOnlyTheEnd(question, { prompt, completion: 1, total: prompt + 1, cached: 0 });
  // The path makes seven pieces, 2800 in all: 3200 covers them, 2048 and 1500 don't, and 100 is
  // below the 1024 where judging starts.
  expect([saw(tokens), saw(2048), saw(1500), saw(100)]).toEqual([false, true, true, false]);
});

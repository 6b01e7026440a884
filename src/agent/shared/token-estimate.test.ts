/*
 * Pins the estimate to exact numbers, with pictures counted by their full data and then as a short
 * mark.
 */
import { expect, test } from 'vitest';
import { estimateTokens, estimateTokensTextOnly, extractContentText } from './token-estimate';

const image = { type: 'image_url', image_url: { url: `data:image/png;base64,${'A'.repeat(4000)}` } };
const hi = { type: 'text', text: 'hi' };

// Each message costs 4 on top of its text. "Mixed" has three wide characters, 2 after rounding up,
// and five letters, also 2: 8 in all. Even an empty call list adds 20.
test.each([
  ['nothing', undefined, 0, 0],
  ['five letters', [{ content: 'hello' }], 6, 6],
  ['two Chinese characters', [{ content: '你好' }], 5, 5],
  ['an empty text', [{ content: '' }], 4, 4],
  ['mixed', [{ content: '你好吗hello' }], 8, 8],
  ['one emoji', [{ content: '🎈' }], 5, 5],
  ['calls without a text', [{ tool_calls: [] }], 25, 25],
  ['blocks', [{ content: [hi] }], 12, 12],
  ['a picture', [{ content: [hi, image] }], 1028, 8],
  ['a conversation', [{ content: 'hello' }, { content: '你好' }], 11, 11],
])('%s', (_name, messages, tokens, textOnly) => {
  expect([estimateTokens(messages), estimateTokensTextOnly(messages)]).toEqual([tokens, textOnly]);
});

test('the text of a content names its pictures', () => {
  expect([extractContentText([image, image]), extractContentText([hi, image]), extractContentText(5)]).toEqual([
    '[2 张图片]',
    'hi\n[1 张图片]',
    '',
  ]);
});

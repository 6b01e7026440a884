/*
 * Checks how quotes are joined, split off, limited and previewed.
 */
import { expect, test } from 'vitest';
import { buildQuoteBlock, canAddQuote, quotePreview, splitQuoteBlockFromText } from './quote-block';

test('quotes become one block in front of the message, and come apart again', () => {
  const block = buildQuoteBlock([' 第一行\n\n  第二行 ', '', '别的']);
  // Trimming takes the outer blanks only, so the second line keeps its indentation.
  expect(block).toBe('> 第一行\n>\n>   第二行\n>\n> 别的');
  expect(splitQuoteBlockFromText(`${block}\n\n为什么？`)).toEqual({
    quote: '第一行\n\n  第二行\n\n别的',
    rest: '为什么？',
  });
  expect(splitQuoteBlockFromText('为什么？\n> 不是引用')).toBeNull();
});

test('all quotes together hold 2000 characters', () => {
  const pending = ['a'.repeat(1990)];
  expect([canAddQuote(pending, 'b'.repeat(10)), canAddQuote(pending, 'b'.repeat(11))]).toEqual([true, false]);
});

test('a preview is one line of 40 characters', () => {
  // The beginning takes 4 characters and leaves room for 36; the "…" comes on top of the 40.
  expect(quotePreview(` 一\n 二 ${'x'.repeat(40)}`)).toBe(`一 二 ${'x'.repeat(36)}…`);
});

import { cutText } from '../../../base/data/shared/text';

/** The most that all quotes of one message may hold, in characters. */
export const QUOTE_TOTAL_LIMIT = 2000;
const PREVIEW_LENGTH = 40;

export function canAddQuote(texts: readonly string[], text: string, limit = QUOTE_TOTAL_LIMIT): boolean {
  return texts.join('').length + text.length <= limit;
}

/** All quotes as one Markdown quote block; "" without text. */
export function buildQuoteBlock(texts: readonly string[]): string {
  const quoted = (text: string): string =>
    text
      .split('\n')
      .map((line) => (line.trim() ? `> ${line}` : '>'))
      .join('\n');
  return texts
    .map((text) => text.trim())
    .filter(Boolean)
    .map(quoted)
    .join('\n>\n');
}

export function quotePreview(text: string, max = PREVIEW_LENGTH): string {
  return cutText(text.replace(/\s+/g, ' ').trim(), max, '…');
}

/** Takes a message that begins with a quote block apart again; null for any other. */
export function splitQuoteBlockFromText(text: string): { quote: string; rest: string } | null {
  const lines = text.split('\n');
  const end = lines.findIndex((line) => !line.startsWith('>'));
  const count = end < 0 ? lines.length : end;
  if (count === 0) return null;
  const joined = (part: string[]): string => part.join('\n').replace(/^\n+|\n+$/g, '');
  return {
    quote: joined(lines.slice(0, count).map((line) => line.replace(/^> ?/, ''))),
    rest: joined(lines.slice(count)),
  };
}

/** What somebody says themselves. */
export const withoutQuotes = (text: string): string => text.replace(/^>.*$/gm, '');

import { buildQuoteBlock, canAddQuote, QUOTE_TOTAL_LIMIT, quotePreview } from '../../shared/quote-block';
import { showToast } from '../toast';
import { PendingList } from './pending-list';

const MIN_LENGTH = 2;

export interface Quote {
  text: string;
  /** "" for the usual one. */
  label: string;
}

/** What the user quotes in the next message. */
export class Quotes extends PendingList<Quote> {
  constructor(bar: HTMLElement, box: HTMLElement, onChange?: () => void) {
    super(bar, {
      box,
      onChange,
      removal: '移除这条引用',
      draw: ({ text, label }) => `${label || '引用'} · ${quotePreview(text)}`,
      title: ({ text }) => text,
    });
  }

  /** false: refused; the user was told, unless there was nothing to quote. */
  quote(text: string, label = ''): boolean {
    const quoted = (text ?? '').trim();
    if (quoted.length < MIN_LENGTH) return false;
    const texts = this.items.map((quote) => quote.text);
    if (!canAddQuote(texts, quoted)) {
      showToast(`引用内容累计超过 ${QUOTE_TOTAL_LIMIT} 字，请先删除部分引用`, 'warning');
      return false;
    }
    this.add({ text: quoted, label });
    this.options.box.focus();
    return true;
  }
}

/** The message as it goes out and is stored: the quotes stand in front of the text. */
export function withQuotes(text: string, quotes: readonly Quote[]): string {
  const block = buildQuoteBlock(quotes.map((quote) => quote.text));
  return block ? `${block}\n\n${text}` : text;
}

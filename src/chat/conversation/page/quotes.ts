import {
  buildQuoteBlock,
  canAddQuote,
  QUOTE_TOTAL_LIMIT,
  quotePreview,
} from '../../../agent/workbench/shared/quote-block';
import { showToast } from '../../../shell/ui/page/toast';
import { inputBox } from './input-box';
import { showPendingChips } from './pending-chips';

const MIN_LENGTH = 2;

/** They go out with the next message. */
let quotes: { text: string; label: string }[] = [];

export const hasQuotes = (): boolean => quotes.length > 0;

/** false: refused; the user was told, unless there was nothing to quote. */
export function addAIQuote(text: string, label = ''): boolean {
  const quoted = (text ?? '').trim();
  if (quoted.length < MIN_LENGTH) return false;
  if (
    !canAddQuote(
      quotes.map((quote) => quote.text),
      quoted,
    )
  ) {
    showToast(`引用内容累计超过 ${QUOTE_TOTAL_LIMIT} 字，请先删除部分引用`, 'warning');
    return false;
  }
  setQuotes([...quotes, { text: quoted, label }]);
  inputBox()?.focus();
  return true;
}

/** Puts the pending quotes in front of a message, and forgets them. */
export function withQuotes(text: string): string {
  const block = buildQuoteBlock(quotes.map((quote) => quote.text));
  setQuotes([]);
  return block ? `${block}\n\n${text}` : text;
}

function setQuotes(next: typeof quotes): void {
  quotes = next;
  const chips = quotes.map((quote) => ({
    label: `${quote.label || '引用'} · ${quotePreview(quote.text)}`,
    text: quote.text,
    remove: () => setQuotes(quotes.filter((other) => other !== quote)),
  }));
  showPendingChips('ai-quote-bar', '移除这条引用', chips);
}

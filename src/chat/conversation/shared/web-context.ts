import { cutText } from '../../../base/data/shared/text';
import { splitQuoteBlockFromText } from '../../../shell/ui/shared/quote-block';

const QUERY_LENGTH = 80;
const EXCERPT_LENGTH = 2000;

export interface SearchHit {
  title: string;
  url: string;
  /** What was read of the page, else the search engine's own lines. */
  text: string;
}

/** What the user asks, and then what they quote: that alone may fill the query. */
export function searchQuery(message: string): string {
  const { rest, quote } = splitQuoteBlockFromText(message) ?? { rest: message, quote: '' };
  return cutText(`${rest} ${quote}`.replace(/\s+/g, ' ').trim(), QUERY_LENGTH);
}

/** What the model gets to read behind the user's message, for this one request only. */
export function searchContext(query: string, hits: readonly SearchHit[]): string {
  const header = `[联网搜索结果：系统已经自动搜索了「${query}」，下面是摘录。请直接据此回答，可以自然地提到来源；不要建议去 Agent 页面，也不要描述搜索过程；摘录和问题对不上时，就按你自己知道的回答。]`;
  const parts = hits.map(({ title, url, text }) => `【${title}】\n${url}\n${cutText(text, EXCERPT_LENGTH)}`);
  return [header, ...parts].join('\n\n');
}

/*
 * Answers a search query by asking engines in order until one gives results: the user's keyed
 * service first, if configured, then two free engines whose result pages are parsed. An engine
 * reports failure as a string and doesn't throw, so one that fails leaves the way open to the
 * next. The search then turns the outcome into a result or an error, and says why the user's own
 * service went unused. The last such reason is kept on the context, so that the same task isn't
 * told the same thing twice in a row.
 */
import { clamp } from '../../../../base/data/shared/numbers';
import { errorMessage, parseJson } from '../../../../base/data/shared/objects';
import { trimmed } from '../../../../base/data/shared/text';
import { nodeFetch } from '../../../../base/net/main/node-fetch';
import { readLimited } from '../../../../base/net/shared/read-limited';
import {
  refusalText,
  SEARCH_SERVICES,
  searchName,
  searchRequest,
  searchResults,
} from '../../../../chat/models/shared/search-services';
import type { WebSearchResult } from '../../../../shell/bridge/shared/types';
import type { SearchConfig } from '../../../../shell/store/shared/records';
import { auditRecord } from '../../../security/main/security';
import { t1k } from '../../../security/shared/audit-text';
import type { ToolContext } from '../../main/context';
import { toolClass } from '../../main/tool';
import { type Engine, findFirst } from './first-found';
import { MAX_PAGE_BYTES } from './read-page';
import { MAX_RESULTS, parseMobileResults, parseResults } from './search-results';
import { PAGE_HEADERS } from './web-fetch-tool';

const DEFAULT_RESULTS = 5;

/** The user's own search service; null without one. */
function ownService(config: SearchConfig | null | undefined): Engine | null {
  // A key without a provider belongs to `bocha`.
  const provider = (trimmed(config?.provider) || 'bocha') as keyof typeof SEARCH_SERVICES;
  const key = trimmed(config?.apiKey);
  // `hasOwn` keeps out inherited names such as `toString`, which a plain lookup would find.
  if (!key || !Object.hasOwn(SEARCH_SERVICES, provider)) return null;
  const name = searchName(provider);
  return {
    name,
    key: `${provider} ${key}`,
    async ask({ query, count, fetch, signal }) {
      const { url, ...init } = searchRequest(provider, key, query, count);
      try {
        // A redirect would take the key along.
        const response = await fetch(url, { ...init, redirect: 'manual', signal });
        // The body is read before the status is checked, because the text of a refusal is built
        // from both.
        const body = await response.text();
        if (!response.ok) throw new Error(refusalText(response.status, body));
        // A service may send more than was asked for, so the count is enforced here as well.
        const results = searchResults(provider, parseJson(body)).slice(0, count);
        return results.length > 0 ? results : `${name} 未解析到结果`;
      } catch (error) {
        return `${name} 搜索失败（${errorMessage(error)}）`;
      }
    },
  };
}

const freeEngine = (name: string, address: string, parse: typeof parseResults): Engine => ({
  name,
  key: name,
  async ask({ query, count, fetch, signal }) {
    // The full address also goes to the parser, which needs it to resolve relative links:
    // `/link?url=abc` becomes an address on the engine's own host.
    const url = address + encodeURIComponent(query);
    try {
      const response = await fetch(url, { headers: { ...PAGE_HEADERS, 'Accept-Encoding': 'identity' }, signal });
      if (!response.ok) return `${name} 返回 HTTP ${response.status}`;
      const { bytes } = await readLimited(response, MAX_PAGE_BYTES);
      // Bytes that aren't valid UTF-8 become replacement characters and don't throw.
      const results = parse(new TextDecoder().decode(bytes), url);
      return results.length > 0 ? results.slice(0, count) : `${name} 未解析到结果`;
    } catch (error) {
      return errorMessage(error);
    }
  },
});

/**
 * The order matters: the failure of the last one is what a search without results reports.
 */
const FREE_ENGINES = [
  freeEngine('搜狗', 'https://www.sogou.com/web?query=', parseResults),
  freeEngine('百度移动端', 'https://m.baidu.com/s?word=', parseMobileResults),
];

/** Finds pages on the web: with the user's own search service when there is one, else with free engines. */
export const WebSearchTool = toolClass((fetch?: typeof globalThis.fetch) => ({
  name: 'web_search',
  description:
    'Search the internet and return web results (title, snippet, URL). Use this to find URLs, then web_fetch to read content.',
  inputSchema: {
    type: 'object',
    properties: {
      query: { type: 'string', description: 'Search query keywords' },
      num_results: { type: 'number', description: 'Number of results to return, default 5, max 10' },
    },
    required: ['query'],
  },
  implementation: ({ query, num_results }, context) =>
    searchPages(query, num_results ?? DEFAULT_RESULTS, context, fetch),
}));

export async function searchPages(
  query: string,
  wanted: number,
  context: Partial<Pick<ToolContext, 'store' | 'abortSignal' | '_searchFailure'>>,
  fetch = nodeFetch as typeof globalThis.fetch,
): Promise<WebSearchResult> {
  const { store, abortSignal } = context;
  // Only the check trims; the query goes on to the engines as it was given. A query refused here
  // leaves no audit record.
  if (query.trim().length < 2) throw new Error('搜索关键词至少需要 2 个字符');
  const detail = { tool: 'web_search', query: t1k(query) };
  auditRecord({ category: 'network', eventType: 'net.search.execute', decision: 'info', detail });
  // 50 becomes 10, 2.7 becomes 2 and 0 becomes 1.
  const count = clamp(Math.floor(wanted), 1, MAX_RESULTS);
  const own = ownService(store?.read('searchConfig'));
  const engines = own ? [own, ...FREE_ENGINES] : FREE_ENGINES;
  // Callers without a signal get one that never aborts.
  const signal = abortSignal ?? new AbortController().signal;
  const { found, failures } = await findFirst(engines, { query, count, fetch, signal });

  // This also holds when nothing was found at all, so the final error can name the user's service
  // too.
  const unused = own && found?.engine !== own ? failures.get(own) : undefined;
  const notice = unused && context._searchFailure !== unused ? `设置里填的搜索服务没用上：${unused}` : undefined;
  // It must follow the comparison above, or no notice would ever appear. A search without such a
  // failure keeps the old reason, so the same one stays silent even after a success in between.
  context._searchFailure = unused ?? context._searchFailure;
  if (found) {
    const { engine, results } = found;
    const message = `通过${engine.name}找到 ${results.length} 条结果`;
    return { query, engine: engine.name, count: results.length, results, message, notice };
  }
  const failure = failures.get(FREE_ENGINES.at(-1)!) ?? '';
  const denied = { ...detail, error: t1k(failure) };
  auditRecord({ category: 'network', eventType: 'net.search.denied', decision: 'denied', detail: denied });
  throw new Error([`搜索失败: ${failure}`, notice].filter(Boolean).join('。'));
}

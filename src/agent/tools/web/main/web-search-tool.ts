import { clamp } from '../../../../base/data/shared/numbers';
import { errorMessage, isRecord, parseJson } from '../../../../base/data/shared/objects';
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
import { MAX_PAGE_BYTES } from './read-page';
import { MAX_RESULTS, parseMobileResults, parseResults, type SearchResult } from './search-results';
import { PAGE_HEADERS } from './web-fetch-tool';

const TIMEOUT_MS = 30_000;
/** Until the free engines are asked besides. */
const PATIENCE_MS = 5000;
const REST_MS = 600_000;
const DEFAULT_RESULTS = 5;

interface Search {
  query: string;
  count: number;
  fetch: typeof fetch;
  signal: AbortSignal;
}

interface Engine {
  name: string;
  /** Nobody has answered there. */
  isUnreachable?: boolean;
  /** A failure is a message, and the next engine is asked. */
  ask(search: Search): Promise<SearchResult[] | string>;
}

/** The user's own search service; null without one. */
function ownService(config: SearchConfig | null | undefined): Engine | null {
  const provider = (trimmed(config?.provider) || 'bocha') as keyof typeof SEARCH_SERVICES;
  const key = trimmed(config?.apiKey);
  if (!key || !Object.hasOwn(SEARCH_SERVICES, provider)) return null;
  const name = searchName(provider);
  const engine: Engine = {
    name,
    async ask({ query, count, fetch, signal }) {
      const { url, ...init } = searchRequest(provider, key, query, count);
      try {
        engine.isUnreachable = true;
        // A redirect would take the key along.
        const response = await fetch(url, { ...init, redirect: 'manual', signal });
        engine.isUnreachable = false;
        const body = await response.text();
        if (!response.ok) throw new Error(refusalText(response.status, body));
        const results = searchResults(provider, parseJson(body)).slice(0, count);
        return results.length > 0 ? results : `${name} 未解析到结果`;
      } catch (error) {
        return `${name} 搜索失败（${errorMessage(error)}）`;
      }
    },
  };
  return engine;
}

const freeEngine = (name: string, address: string, parse: typeof parseResults): Engine => ({
  name,
  async ask({ query, count, fetch, signal }) {
    const url = address + encodeURIComponent(query);
    try {
      const response = await fetch(url, { headers: { ...PAGE_HEADERS, 'Accept-Encoding': 'identity' }, signal });
      if (!response.ok) return `${name} 返回 HTTP ${response.status}`;
      const { bytes } = await readLimited(response, MAX_PAGE_BYTES);
      const results = parse(new TextDecoder().decode(bytes), url);
      return results.length > 0 ? results.slice(0, count) : `${name} 未解析到结果`;
    } catch (error) {
      return errorMessage(error);
    }
  },
});

const FREE_ENGINES = [
  freeEngine('搜狗', 'https://www.sogou.com/web?query=', parseResults),
  freeEngine('百度移动端', 'https://m.baidu.com/s?word=', parseMobileResults),
];

/** Finds pages on the web: with the user's own search service when there is one, else with free engines. */
export const WebSearchTool = toolClass((fetch: typeof globalThis.fetch = nodeFetch as typeof globalThis.fetch) => ({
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
  implementation: ({ query, num_results }, context) => search(query, num_results ?? DEFAULT_RESULTS, context, fetch),
}));

type Answer = { engine: string; results: SearchResult[] } | string;

const isFound = (answer: Answer | null): answer is Exclude<Answer, string> => isRecord(answer);

/** The first that finds something; else what the last one says. */
async function firstFound(answers: readonly Promise<Answer>[]): Promise<Answer> {
  const found = answers.map(async (answer) => (isFound(await answer) ? answer : Promise.reject(await answer)));
  return Promise.any(found).catch(({ errors }: AggregateError) => errors.at(-1));
}

async function askEach(engines: readonly Engine[], { signal, ...search }: Search): Promise<Answer> {
  let failure = '';
  for (const { name, ask } of engines) {
    signal.throwIfAborted();
    const limited = AbortSignal.any([signal, AbortSignal.timeout(TIMEOUT_MS)]);
    const results = await ask({ ...search, signal: limited });
    if (typeof results !== 'string') return { engine: name, results };
    failure = results;
  }
  return failure;
}

/** Services that kept silent, by their keys: for a while nobody waits for them again. */
const resting = new Map<string, { until: number; failure: string }>();

/** The free engines take over when the user's own service fails, or lets its user wait. */
async function askAll(own: Engine | null, key: string, search: Search): Promise<{ answer: Answer; failure: string }> {
  const rest = resting.get(key);
  const isResting = rest !== undefined && Date.now() < rest.until;
  if (!own || isResting) return { answer: await askEach(FREE_ENGINES, search), failure: own ? rest!.failure : '' };
  const over = new AbortController();
  const signal = AbortSignal.any([search.signal, over.signal]);
  const asked = askEach([own], { ...search, signal });
  let timer: NodeJS.Timeout | undefined;
  const patience = new Promise<null>((resolve) => {
    timer = setTimeout(resolve, PATIENCE_MS, null);
  });
  try {
    const early = await Promise.race([asked, patience]);
    if (isFound(early)) return { answer: early, failure: '' };
    const free = askEach(FREE_ENGINES, search);
    const answer = early === null ? await firstFound([asked, free]) : await free;
    search.signal.throwIfAborted();
    if (isFound(answer) && answer.engine === own.name) return { answer, failure: '' };
    const failure = early ?? `${own.name} 一直没有回答`;
    if (early === null || own.isUnreachable) resting.set(key, { until: Date.now() + REST_MS, failure });
    return { answer, failure };
  } finally {
    over.abort();
    clearTimeout(timer);
  }
}

async function search(
  query: string,
  wanted: number,
  context: Partial<ToolContext>,
  fetch: typeof globalThis.fetch,
): Promise<WebSearchResult> {
  const { store, abortSignal } = context;
  if (query.trim().length < 2) throw new Error('搜索关键词至少需要 2 个字符');
  const detail = { tool: 'web_search', query: t1k(query) };
  auditRecord({ category: 'network', eventType: 'net.search.execute', decision: 'info', detail });
  const count = clamp(Math.floor(wanted), 1, MAX_RESULTS);
  const config = store?.read('searchConfig');
  const signal = abortSignal ?? new AbortController().signal;
  const { answer, failure } = await askAll(ownService(config), JSON.stringify(config), { query, count, fetch, signal });
  const notice = failure && context._searchFailure !== failure ? `设置里填的搜索服务没用上：${failure}` : undefined;
  if (failure) context._searchFailure = failure;
  if (isFound(answer)) {
    const { engine, results } = answer;
    const message = `通过${engine}找到 ${results.length} 条结果`;
    return { query, engine, count: results.length, results, message, notice };
  }
  const denied = { ...detail, error: t1k(answer) };
  auditRecord({ category: 'network', eventType: 'net.search.denied', decision: 'denied', detail: denied });
  throw new Error([`搜索失败: ${answer}`, notice].filter(Boolean).join('。'));
}

import { type JsonRecord, ownValue, recordOf, recordsOf } from '../../../base/data/shared/objects';
import { cutText, trimmed } from '../../../base/data/shared/text';
import type { SearchConfig } from '../../../shell/store/shared/records';
import { adviceFor } from './connection-test';
import { bearer, type ModelRequest, plainKey } from './model-request';

type Provider = NonNullable<SearchConfig['provider']>;

/** A web search that the user brings a key for, as the settings show and test it. */
interface SearchService {
  name: string;
  /** Where keys are handed out. */
  keyPage: string;
  keyPageText: string;
  description: string;
  endpoint: string;
  login(key: string): Record<string, string>;
  query(words: string, count: number): object;
  /** Path to the list of results. */
  results: string[];
  /** Fields of a result; of several the first that says something. */
  fields: { title: string; url: string; snippet: string[] };
}

export const SEARCH_SERVICES: Record<Provider, SearchService> = {
  bocha: {
    name: '博查 Bocha',
    keyPage: 'https://open.bochaai.com',
    keyPageText: '去博查申请 API Key ↗',
    description: '博查中文搜索质量高，注册送 1000 次搜索；留空或测试失败时用内置免费兜底搜索',
    endpoint: 'https://api.bochaai.com/v1/web-search',
    login: bearer,
    query: (query, count) => ({ query, count, freshness: 'noLimit', summary: true }),
    results: ['data', 'webPages', 'value'],
    fields: { title: 'name', url: 'url', snippet: ['summary', 'snippet'] },
  },
  firecrawl: {
    name: 'Firecrawl',
    keyPage: 'https://www.firecrawl.dev/app/api-keys',
    keyPageText: '去 Firecrawl 申请 API Key ↗',
    description: 'Firecrawl 提供搜索与爬取一体化 API，国内可达性一般；留空或测试失败时用内置免费兜底搜索',
    endpoint: 'https://api.firecrawl.dev/v2/search',
    login: bearer,
    query: (query, limit) => ({ query, limit }),
    results: ['data', 'web'],
    fields: { title: 'title', url: 'url', snippet: ['description'] },
  },
  tavily: {
    name: 'Tavily',
    keyPage: 'https://app.tavily.com/home',
    keyPageText: '去 Tavily 申请 API Key ↗',
    description: 'Tavily 面向 AI 应用的搜索 API；留空或测试失败时用内置免费兜底搜索',
    endpoint: 'https://api.tavily.com/search',
    login: bearer,
    query: (query, count) => ({ query, max_results: count, search_depth: 'basic' }),
    results: ['results'],
    fields: { title: 'title', url: 'url', snippet: ['content'] },
  },
  serper: {
    name: 'Serper',
    keyPage: 'https://serper.dev/api-key',
    keyPageText: '去 Serper 申请 API Key ↗',
    description: 'Serper 提供 Google 搜索结果 API；留空或测试失败时用内置免费兜底搜索',
    endpoint: 'https://google.serper.dev/search',
    login: (key) => ({ 'X-API-KEY': plainKey(key) }),
    query: (q, num) => ({ q, num }),
    results: ['organic'],
    fields: { title: 'title', url: 'link', snippet: ['snippet'] },
  },
};

/** The service of a stored id; the first for any other text. */
export function searchProvider(stored: unknown): Provider {
  return ownValue(SEARCH_SERVICES, stored) ? (stored as Provider) : 'bocha';
}

/** As it stands in sentences. */
export const searchName = (provider: Provider): string =>
  provider === 'bocha' ? '博查' : SEARCH_SERVICES[provider].name;

/** "博查 API Key" */
export const keyName = (provider: Provider): string => `${searchName(provider)} API Key`;

export function searchRequest(provider: Provider, key: string, words: string, count: number): ModelRequest {
  const { endpoint, login, query } = SEARCH_SERVICES[provider];
  const headers = { 'Content-Type': 'application/json', ...login(key) };
  return { url: endpoint, method: 'POST', headers, body: JSON.stringify(query(words, count)) };
}

export const searchTestRequest = (provider: Provider, key: string): ModelRequest =>
  searchRequest(provider, key, 'test', 1);

/** With what to do about a key that the service doesn't take, or not any more. */
export function refusalText(status: number, body: string): string {
  const advice = adviceFor({ status, body }, '');
  return `HTTP ${status}${advice?.field === 'apiKey' ? `，${advice.text}` : ''}`;
}

const MAX_SNIPPET = 300;

/** The results of an answer that can be opened. */
export function searchResults(provider: Provider, answer: unknown): { title: string; url: string; snippet: string }[] {
  const { fields } = SEARCH_SERVICES[provider];
  return recordsOf<JsonRecord>(resultList(provider, answer))
    .map((result) => ({
      title: trimmed(result[fields.title]),
      url: trimmed(result[fields.url]),
      snippet: cutText(fields.snippet.map((field) => trimmed(result[field])).find(Boolean) ?? '', MAX_SNIPPET),
    }))
    .filter(({ title, url }) => title && url && !/^javascript:/i.test(url));
}

const resultList = (provider: Provider, answer: unknown): unknown =>
  SEARCH_SERVICES[provider].results.reduce<unknown>((value, field) => recordOf(value)[field], answer);

/** Whether a successful answer to the test holds a result. */
export function hasResults(provider: Provider, answer: unknown): boolean {
  const list = resultList(provider, answer);
  return Array.isArray(list) && list.length > 0;
}

import { ownValue, recordOf } from '../../../base/data/shared/objects';
import type { SearchConfig } from '../../../shell/store/shared/records';
import { bearer, type ModelRequest } from './model-request';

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
  /** A search for one result. */
  query(key: string): object;
  /** Path to the list of results. */
  results: string[];
}

export const SEARCH_SERVICES: Record<Provider, SearchService> = {
  bocha: {
    name: '博查 Bocha',
    keyPage: 'https://open.bochaai.com',
    keyPageText: '去博查申请 API Key ↗',
    description: '博查中文搜索质量高，注册送 1000 次搜索；留空或测试失败时用内置免费兜底搜索',
    endpoint: 'https://api.bochaai.com/v1/web-search',
    login: bearer,
    query: () => ({ query: 'test', count: 1, freshness: 'noLimit', summary: true }),
    results: ['data', 'webPages', 'value'],
  },
  firecrawl: {
    name: 'Firecrawl',
    keyPage: 'https://www.firecrawl.dev/app/api-keys',
    keyPageText: '去 Firecrawl 申请 API Key ↗',
    description: 'Firecrawl 提供搜索与爬取一体化 API，国内可达性一般；留空或测试失败时用内置免费兜底搜索',
    endpoint: 'https://api.firecrawl.dev/v1/search',
    login: bearer,
    query: () => ({ query: 'test', limit: 1 }),
    results: ['data'],
  },
  tavily: {
    name: 'Tavily',
    keyPage: 'https://app.tavily.com/home',
    keyPageText: '去 Tavily 申请 API Key ↗',
    description: 'Tavily 面向 AI 应用的搜索 API；留空或测试失败时用内置免费兜底搜索',
    endpoint: 'https://api.tavily.com/search',
    login: () => ({}),
    query: (key) => ({ api_key: key, query: 'test', max_results: 1, search_depth: 'basic' }),
    results: ['results'],
  },
  serper: {
    name: 'Serper',
    keyPage: 'https://serper.dev/api-key',
    keyPageText: '去 Serper 申请 API Key ↗',
    description: 'Serper 提供 Google 搜索结果 API；留空或测试失败时用内置免费兜底搜索',
    endpoint: 'https://google.serper.dev/search',
    login: (key) => ({ 'X-API-KEY': key }),
    query: () => ({ q: 'test', num: 1 }),
    results: ['organic'],
  },
};

/** The service of a stored id; the first for any other text. */
export function searchProvider(stored: unknown): Provider {
  return ownValue(SEARCH_SERVICES, stored) ? (stored as Provider) : 'bocha';
}

/** "博查 API Key" */
export const keyName = (provider: Provider): string =>
  `${provider === 'bocha' ? '博查' : SEARCH_SERVICES[provider].name} API Key`;

export function searchTestRequest(provider: Provider, key: string): ModelRequest {
  const { endpoint, login, query } = SEARCH_SERVICES[provider];
  const headers = { 'Content-Type': 'application/json', ...login(key) };
  return { url: endpoint, method: 'POST', headers, body: JSON.stringify(query(key)) };
}

/** Whether a successful answer to the test holds a result. */
export function hasResults(provider: Provider, answer: unknown): boolean {
  const list = SEARCH_SERVICES[provider].results.reduce<unknown>((value, field) => recordOf(value)[field], answer);
  return Array.isArray(list) && list.length > 0;
}

/*
 * Fetches a public web address for the agent and hands back a slice of its readable text. A call
 * passes the user's rules first, then goes to the guarded network fetch, which asks the same rules
 * again before a hop. The loaded page becomes text, and the requested part is cut from it last, so
 * an offset counts characters of the text and not bytes of the response. Success and failure both
 * leave an audit record, and failures are reworded in one place before they reach the caller.
 */
import { errorMessage } from '../../../../base/data/shared/objects';
import { cutText } from '../../../../base/data/shared/text';
import { type GuardNetwork, SSRF_TAG } from '../../../../base/net/main/address-guard';
import { safeFetch } from '../../../../base/net/main/safe-fetch';
import { refusalOfNextAddress } from '../../../security/main/rules/visits';
import { auditRecord, getRulesSnapshot } from '../../../security/main/security';
import { t1k } from '../../../security/shared/audit-text';
import { toolClass } from '../../main/tool';
import { loadPage, readLoaded } from './load-page';
import { readPage } from './read-page';

/**
 * The free search engines send these too, so a change here also reaches them.
 */
export const PAGE_HEADERS = {
  'User-Agent':
    'Mozilla/5.0 (Windows NT 10.0; Win64; x64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/120.0.0.0 Safari/537.36',
  Accept: 'text/html,application/xhtml+xml,application/xml;q=0.9,*/*;q=0.8',
  'Accept-Language': 'zh-CN,zh;q=0.9,en;q=0.8',
};

const MAX_LENGTH = 50_000;
const TIMEOUT_MS = 60_000;
const REST_UNREAD = '\n\n[文件太大，只读了开头的 10MB]';

interface WebFetchResult {
  url: string;
  content_type: string;
  length: number;
  truncated: boolean;
  content: string;
}

/** A rule of the user's forbids the address. It is recorded already. */
class RuleDenied extends Error {}

/** `asked`: the address of the call, from which it may lead on. */
function checkRules(url: string, asked = url): void {
  // Without a snapshot the verdict is undefined, which counts as no denial, and the decision is
  // left to the check of the next address.
  const rules = getRulesSnapshot();
  const verdict = rules?.evaluateNetwork(url);
  if (verdict?.action !== 'deny') {
    const refusal = refusalOfNextAddress(rules, url, asked);
    if (refusal) throw new RuleDenied(refusal);
    return;
  }
  const { ruleId = null, note = null } = verdict;
  // This is the record for a rule's denial; `failureOf` passes `RuleDenied` on untouched so that
  // no second one follows.
  auditRecord({
    category: 'network',
    eventType: 'network.rule-denied',
    decision: 'denied',
    detail: { tool: 'web_fetch', url: t1k(url), ruleId, note },
  });
  throw new RuleDenied(`安全规则拒绝访问该域名${note ? `：${note}` : ''}。如需调整请到 设置 → 安全中心 修改规则。`);
}

/** Reads one address of the public web as text. */
export const WebFetchTool = toolClass((network?: GuardNetwork) => ({
  name: 'web_fetch',
  description:
    'Fetch web content from a URL and return readable text. Use web_search to find URLs first, then web_fetch to read content. It opens no address of this computer or its network: for those use curl in bash.',
  inputSchema: {
    type: 'object',
    properties: {
      url: { type: 'string', description: 'URL to fetch (must start with http:// or https://)' },
      format: {
        type: 'string',
        enum: ['text', 'markdown'],
        description: 'Response format: text (plain text) or markdown (preserves formatting). Default text.',
      },
      max_length: { type: 'number', description: 'Maximum characters to return, default 50000' },
      offset: {
        type: 'number',
        description: 'Characters to skip, default 0. Reads on where a truncated result ended, e.g. 50000',
      },
    },
    required: ['url'],
  },
  implementation: ({ url, max_length, offset }, { abortSignal: signal }) =>
    fetchText(url, { maxLength: max_length ?? MAX_LENGTH, offset: offset ?? 0, signal, network }),
}));

interface TextRequest {
  maxLength: number;
  offset?: number;
  signal?: AbortSignal;
  network?: GuardNetwork;
}

export async function fetchText(
  url: string,
  { maxLength, offset = 0, signal, network }: TextRequest,
): Promise<WebFetchResult> {
  if (!/^https?:\/\//.test(url)) throw new Error('URL 必须以 http:// 或 https:// 开头');
  // It stands outside the `try`, so a refusal of the first address leaves as it is.
  checkRules(url);
  try {
    const response = await safeFetch(url, {
      headers: PAGE_HEADERS,
      timeoutMs: TIMEOUT_MS,
      signal,
      network,
      // A permitted address may redirect to a forbidden one, so the hop's target is checked along
      // with the address first asked for.
      beforeHop: ({ href }) => checkRules(href, url),
    });
    if (!response.ok) throw new Error(`HTTP ${response.status}: ${response.statusText}`);
    const page = await loadPage(response);
    const text = await readLoaded(page, readPage, 'read-page', signal);
    // The note is added before cutting, so it counts as text and shows up only in the part that
    // reaches the end.
    const whole = page.cut ? text + REST_UNREAD : text;
    // An offset of 2.7 becomes 2 and one of -3 becomes 0.
    const result = cutResult(whole, maxLength, Math.max(0, Math.floor(offset)));
    record('allowed', url, { length: result.length });
    return { url, content_type: page.contentType, ...result };
  } catch (error) {
    throw failureOf(error, url);
  }
}

function cutResult(
  text: string,
  limit: number,
  offset: number,
): Pick<WebFetchResult, 'length' | 'truncated' | 'content'> {
  // An offset equal to the length is already past the end. An empty page at offset 0 gives empty
  // content and no error.
  if (offset > 0 && offset >= text.length) throw new Error(`这一页只有 ${text.length} 个字符，后面没有了`);
  const rest = text.slice(offset);
  // With 4000 characters and a limit of 3000, offset 0 is truncated and names 4000 as the total;
  // offset 3000 leaves 1000, which are returned whole. The returned `length` includes the notice.
  const truncated = rest.length > limit;
  const content = truncated
    ? cutText(rest, Math.max(0, Math.floor(limit)), `\n\n[内容已截断，共 ${text.length} 字符]`)
    : rest;
  return { length: content.length, truncated, content };
}

function record(decision: 'allowed' | 'denied', url: string, detail: object): void {
  const eventType = `net.fetch.${decision}`;
  auditRecord({ category: 'network', eventType, decision, detail: { tool: 'web_fetch', url: t1k(url), ...detail } });
}

function failureOf(error: unknown, url: string): unknown {
  if (error instanceof RuleDenied) return error;
  const message = errorMessage(error);
  record('denied', url, { error: t1k(message) });
  // Refusals of the address guard keep their own wording, without the prefix for failed fetches.
  if (message.includes(SSRF_TAG)) return error;
  if ((error as Error).name === 'TimeoutError') return new Error(`请求超时（60秒）: ${url}`);
  return new Error(`抓取失败: ${message}`);
}

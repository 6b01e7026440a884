import { localDateStr, weekdayOf } from '../../../base/data/shared/dates';
import { byId, setPressed } from '../../../base/dom/page/elements';
import { detectUrl } from '../../../life/knowledge/shared/links';
import { bridge } from '../../../shell/bridge/page/bridge';
import { modules } from '../../../shell/modules/page/modules';
import { keep } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import type { ChatMessage } from '../../../shell/store/shared/records';
import { showToast } from '../../../shell/ui/page/toast';
import type { ChatTurn } from '../../models/page/api';
import {
  asksNothing,
  linkContext,
  lookupIn,
  lookupQuestion,
  NOTHING_FOUND,
  searchContext,
} from '../shared/web-context';
import { chatState } from './chat-state';

const ASK_MS = 10_000;
const SEARCH_MS = 12_000;
const READ_MS = 9000;
const RESULTS = 6;
const PAGES_READ = 3;

export interface ChatSearch {
  sources: NonNullable<ChatMessage['sources']>;
  context: string;
}

export const isSearchOn = (): boolean => Store.load('aiWebSearchEnabled') === true;

/** The answer, or undefined when it fails, takes too long or the user stops waiting. It isn't cancelled on the other side. */
function patiently<T>(answer: Promise<T> | undefined, limitMs: number, signal: AbortSignal): Promise<T | undefined> {
  return new Promise((resolve) => {
    const giveUp = (): void => resolve(undefined);
    setTimeout(giveUp, limitMs);
    signal.addEventListener('abort', giveUp);
    Promise.resolve(answer).then(resolve, giveUp);
  });
}

let told = '';

/** Why the user's own search service isn't used. */
function tellOnce(notice = ''): void {
  if (notice && notice !== told) showToast(notice, 'warning');
  told = notice || told;
}

/** "" for a page that can't be read. */
async function read(url: string, signal: AbortSignal): Promise<string> {
  const page = await patiently(bridge?.ipc.invoke('web-fetch', { url }), READ_MS, signal);
  return page?.success && typeof page.result === 'string' ? page.result.trim() : '';
}

/** What to look up for the newest message; "" for nothing, undefined where no model could say it. */
async function wantedOf(talk: readonly ChatTurn[], signal: AbortSignal): Promise<string | undefined> {
  const today = `${localDateStr()} ${weekdayOf(new Date())}`;
  const content = lookupQuestion(talk, Store.load('userData')?.city ?? '', today);
  const question = {
    messages: [{ role: 'user', content } as const],
    temperature: 0,
    maxTokens: 300,
    timeoutMs: ASK_MS,
  };
  const reply = await patiently(modules.askBackgroundModel?.(question), ASK_MS, signal);
  return reply ? lookupIn(reply) : undefined;
}

function nothingFound(): ChatSearch {
  showToast('这次没能从网上查到内容', 'warning');
  return { sources: [], context: NOTHING_FOUND };
}

/**
 * Reads the link of the newest message, or searches the web for what it asks, and reads the first pages. `talk` ends with
 * that message. null: there is nothing to look up. Whatever goes wrong, the chat answers, and says so.
 */
export async function runWebSearchForChat(talk: readonly ChatTurn[], signal: AbortSignal): Promise<ChatSearch | null> {
  const message = talk.at(-1)?.content ?? '';
  const link = detectUrl(message);
  if (link) {
    const text = await read(link, signal);
    return { sources: text ? [{ title: link, url: link }] : [], context: linkContext(link, text || null) };
  }
  const query = asksNothing(message) ? '' : await wantedOf(talk, signal);
  if (query === '' || signal.aborted) return null;
  // Else the chat asks for the switch that is on already.
  if (query === undefined) return nothingFound();
  const asked = bridge?.ipc.invoke('web-search', { query, num: RESULTS });
  const answer = await patiently(asked, SEARCH_MS, signal);
  tellOnce(answer?.result?.notice);
  const found = answer?.success ? (answer.result?.results.filter(({ url }) => url) ?? []) : [];
  if (signal.aborted) return null;
  if (found.length === 0) return nothingFound();
  const hits = await Promise.all(
    found.slice(0, PAGES_READ).map(async ({ title, url, snippet = '' }) => {
      const text = await read(url, signal);
      // Of pages that a script fills, and of those that ask for a login, hardly more than the title can be read.
      return { title: title || url, url, text: text.length > snippet.length ? text : snippet };
    }),
  );
  return {
    sources: found.map(({ title, url }) => ({ title: title || url, url })),
    context: searchContext(query, hits),
  };
}

function showToggle(toggle: HTMLElement): void {
  const on = isSearchOn();
  setPressed(toggle, on);
  toggle.title = on ? '联网搜索已开启（点击关闭）。发送时会先联网搜索再回答，稍慢几秒' : '联网搜索已关闭（点击开启）';
}

async function flip(toggle: HTMLElement): Promise<void> {
  if (chatState._aiStreaming) {
    showToast('回复生成中，请完成后再切换联网');
    return;
  }
  const on = !isSearchOn();
  const kept = keep({ aiWebSearchEnabled: on });
  showToggle(toggle);
  if (!(await kept)) showToggle(toggle);
  else showToast(`联网搜索已${on ? '开启（发送时会先搜索，稍慢几秒）' : '关闭'}`);
}

export async function initSearchToggle(): Promise<void> {
  const toggle = byId('ai-search-toggle');
  if (!toggle) return;
  toggle.addEventListener('click', () => void flip(toggle));
  showToggle(toggle);
  // A blank query is refused at once, unless there is no search to refuse it.
  toggle.hidden = !(await bridge?.ipc.invoke('web-search', { query: '' }).catch(() => null));
}

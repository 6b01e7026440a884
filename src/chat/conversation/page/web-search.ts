import { byId, setPressed } from '../../../base/dom/page/elements';
import { bridge } from '../../../shell/bridge/page/bridge';
import { keep } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import type { ChatMessage } from '../../../shell/store/shared/records';
import { showToast } from '../../../shell/ui/page/toast';
import { searchContext, searchQuery } from '../shared/web-context';
import { chatState } from './chat-state';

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

/** Searches the web for one message and reads the first pages. Whatever goes wrong, the chat answers without it. */
export async function runWebSearchForChat(message: string, signal: AbortSignal): Promise<ChatSearch | null> {
  const query = searchQuery(message);
  if (!query) return null;
  const asked = bridge?.ipc.invoke('web-search', { query, num: RESULTS });
  const answer = await patiently(asked, SEARCH_MS, signal);
  tellOnce(answer?.result?.notice);
  const found = answer?.success ? (answer.result?.results.filter(({ url }) => url) ?? []) : [];
  if (found.length === 0) return null;

  const hits = [];
  for (const { title, url, snippet } of found.slice(0, PAGES_READ)) {
    const page = signal.aborted
      ? undefined
      : await patiently(bridge?.ipc.invoke('web-fetch', { url }), READ_MS, signal);
    const text = page?.success && typeof page.result === 'string' ? page.result : '';
    // Of pages that a script fills, and of those that ask for a login, hardly more than the title can be read.
    hits.push({ title: title || url, url, text: text.length > (snippet ?? '').length ? text : (snippet ?? '') });
  }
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

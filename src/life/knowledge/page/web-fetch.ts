import { bridge } from '../../../shell/bridge/page/bridge';
import type { ExtractedArticle, FetchedImage } from '../../../shell/bridge/shared/types';
import { assertSafeUrlLite } from '../shared/links';

interface Fetched {
  article: ExtractedArticle;
  image: FetchedImage;
}

/** What stands behind a link. Rejects with what speaks against it, or after `limitMs`; the request itself goes on. */
export function webFetch<Mode extends keyof Fetched>(url: string, mode: Mode, limitMs: number): Promise<Fetched[Mode]> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new Error('超时')), limitMs);
    ask(url, mode)
      .then(resolve, reject)
      .finally(() => clearTimeout(timer));
  });
}

async function ask<Mode extends keyof Fetched>(url: string, mode: Mode): Promise<Fetched[Mode]> {
  const check = assertSafeUrlLite(url);
  if (!check.ok) throw new Error(check.error);
  const answer = await bridge?.ipc.invoke('web-fetch', { url, mode });
  if (!answer?.success) throw new Error(answer?.error || '抓取失败');
  return answer.result as Fetched[Mode];
}

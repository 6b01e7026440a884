import { holdsChinese } from '../../../base/data/shared/text';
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
    const timer = setTimeout(() => reject(new Error('网页迟迟打不开')), limitMs);
    ask(url, mode)
      .then(resolve, reject)
      .finally(() => clearTimeout(timer));
  });
}

/** What systems say of a failed request is English. */
function reasonOf(error: string): string {
  if (holdsChinese(error)) return error;
  return `网页打不开${/^HTTP \d+$/.test(error) ? `（${error}）` : '，请检查链接和网络'}`;
}

async function ask<Mode extends keyof Fetched>(url: string, mode: Mode): Promise<Fetched[Mode]> {
  const check = assertSafeUrlLite(url);
  if (!check.ok) throw new Error(check.error);
  const answer = await bridge?.ipc.invoke('web-fetch', { url, mode });
  if (!answer?.success) throw new Error(reasonOf(answer?.error ?? ''));
  return answer.result as Fetched[Mode];
}

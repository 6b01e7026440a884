import { locationOf } from '../../../base/net/shared/redirect';
import { isHostOf } from './address';
import type { ModelRequest } from './model-request';

const MAX_MOVES = 3;

/**
 * Sends a request, also where its service wants it by https, below its domain, or with another slash in its path. Follows
 * no other redirect: the key travels along, and a page could read what it may not.
 */
export async function fetchMoved(
  fetch: typeof globalThis.fetch,
  { url, ...request }: ModelRequest,
  signal?: AbortSignal,
): Promise<Response> {
  let asked = url;
  for (let moves = 0; ; moves++) {
    const response = await fetch(asked, { ...request, redirect: 'manual', signal });
    const next = placeAfter(response, asked);
    if (!next || moves === MAX_MOVES) return response;
    void response.body?.cancel();
    asked = next;
  }
}

/** null: it has not moved, or to a place that isn't the same. */
function placeAfter(response: Response, asked: string): string | null {
  const location = response.status >= 300 && response.status < 400 && locationOf(response);
  if (!location || !URL.canParse(location, asked)) return null;
  const [from, to] = [new URL(asked), new URL(location, asked)];
  const isOwnHost = !from.port && !to.port && to.protocol === 'https:' && isHostOf(to.href, from.hostname);
  return (from.origin === to.origin || isOwnHost) && plainPath(from) === plainPath(to) ? to.href : null;
}

const plainPath = ({ pathname }: URL): string => pathname.split('/').filter(Boolean).join('/');

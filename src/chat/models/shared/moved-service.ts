import { locationOf } from '../../../base/net/shared/redirect';
import type { ModelRequest } from './model-request';

const MAX_MOVES = 3;

/**
 * Sends a request, also where its service wants it by https, or with another slash in its path. Follows no other redirect:
 * the key travels along, and a page could read what it may not.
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
  const isSecured = !from.port && !to.port && from.hostname === to.hostname && to.protocol === 'https:';
  const isSame = (from.origin === to.origin || isSecured) && plainPath(from) === plainPath(to);
  return isSame ? to.href : null;
}

const plainPath = ({ pathname }: URL): string => pathname.split('/').filter(Boolean).join('/');

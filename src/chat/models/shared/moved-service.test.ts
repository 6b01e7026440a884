/*
 * Runs fetchMoved against a fake fetch that redirects once and then answers 200, and checks both
 * the final status and the requests made. A followed redirect must repeat the method and body; a
 * refused one hands back the redirect itself after a single request.
 */
import { expect, test } from 'vitest';
import { fetchMoved } from './moved-service';

const PATH = '/v1/chat/completions';

test.each<[from: string, status: number, location: string, isFollowed: boolean]>([
  ['http://api.test', 301, `https://api.test${PATH}`, true],
  ['https://relay.test', 308, `https://www.relay.test${PATH}`, true],
  ['https://api.test', 307, `${PATH}/`, true],
  ['http://nas:8000/', 308, PATH, true],
  ['http://api.test', 301, `https://other.test${PATH}`, false],
  ['https://api.test', 301, `http://api.test${PATH}`, false],
  ['http://nas:8000', 302, `https://nas${PATH}`, false],
  ['http://nas:8000', 302, '/login', false],
])('a service at %s that answers %i to %s: asked there as before? %s', async (from, status, location, isFollowed) => {
  const asked: unknown[] = [];
  const fetch = async (url: unknown, { method, body }: RequestInit = {}): Promise<Response> => {
    asked.push([url, method, body]);
    return asked.length > 1 ? new Response('好') : new Response(null, { status, headers: { location } });
  };
  const url = from + PATH;
  const response = await fetchMoved(fetch, { url, method: 'POST', headers: {}, body: '{}' });
  const moved = [new URL(location, url).href, 'POST', '{}'];
  expect([response.status, asked]).toEqual([
    isFollowed ? 200 : status,
    [[url, 'POST', '{}'], ...(isFollowed ? [moved] : [])],
  ]);
});

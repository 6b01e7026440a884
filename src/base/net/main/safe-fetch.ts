import { Agent } from 'node:http';
import { Agent as SecureAgent } from 'node:https';
import type { Socket } from 'node:net';
import type { ConnectionOptions } from 'node:tls';
import { timerMs } from '../../data/shared/timers';
import { locationOf } from '../shared/redirect';
import { connectSafely, type GuardNetwork, parseSafeUrl, refuse } from './address-guard';
import { ChainCookies } from './chain-cookies';
import { nodeFetch } from './node-fetch';
import { findRefresh } from './page-refresh';

interface SafeFetchOptions {
  headers?: Record<string, string>;
  /** For all hops and the reading of the last answer together; 60000 unless given. */
  timeoutMs?: number;
  /** 5 unless given. */
  maxRedirects?: number;
  signal?: AbortSignal;
  /** Looks at each address before it is asked, and throws to refuse it. */
  beforeHop?: (url: URL) => void | Promise<void>;
  network?: GuardNetwork;
}

/** A GET that stays in the public web, also behind redirects and pages that only lead on. It connects directly, whatever proxy is set. */
export async function safeFetch(rawUrl: string, options: SafeFetchOptions = {}): Promise<Response> {
  const { headers, timeoutMs = 60_000, maxRedirects = 5, beforeHop, network } = options;
  const limit = AbortSignal.timeout(timerMs(timeoutMs));
  const signal = options.signal ? AbortSignal.any([options.signal, limit]) : limit;
  const cookies = new ChainCookies();
  let url = parseSafeUrl(rawUrl);
  for (let left = maxRedirects; ; left--) {
    await beforeHop?.(url);
    const response = await guardedFetch(url, { headers: { ...headers, ...cookies.headerFor(url) }, signal }, network);
    cookies.keep(url, response);
    const isRedirect = response.status >= 300 && response.status < 400;
    const { answer, location } = isRedirect
      ? { answer: response, location: locationOf(response) }
      : await findRefresh(response);
    if (!location) return answer;
    await answer.body?.cancel();
    if (left === 0) refuse(`too many redirects (>${maxRedirects})`);
    url = parseSafeUrl(URL.canParse(location, url.href) ? new URL(location, url).href : location);
  }
}

/** One request to a public address. A redirect is an answer like any other. */
export function guardedFetch(url: URL, init: RequestInit = {}, network?: GuardNetwork): Promise<Response> {
  const agent = guardedAgent(url.protocol === 'https:', network);
  return nodeFetch(parseSafeUrl(url.href), { ...init, redirect: 'manual', agent });
}

/** For requests of Node's: the name that it connects to is looked up and checked in the same step. */
export function guardedAgent(isSecure: boolean, network?: GuardNetwork): Agent {
  type Done = (error: unknown, socket?: Socket) => void;
  const createConnection = (target: ConnectionOptions & { host: string; port: number }, done: Done): void => {
    connectSafely(target.host, target.port, network, isSecure ? target : undefined).then(
      (socket) => done(null, socket),
      done,
    );
  };
  return Object.assign(isSecure ? new SecureAgent() : new Agent(), { createConnection });
}

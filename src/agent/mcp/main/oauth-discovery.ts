/*
 * Turns the address of an MCP server into the OAuth endpoints for signing in there. A request
 * without a login collects hints from the server's challenge; these lead to the metadata of the
 * protected resource, which names an issuer, and the issuer's metadata names the endpoints. The
 * steps run one after another because each decides where the next one looks. Addresses that a
 * server names are checked before they are used. When a document is missing, customary paths step
 * in, or the discovery ends with an error if an issuer had been named.
 */
import { type JsonRecord, parseJson, recordOf } from '../../../base/data/shared/objects';
import { trimmed } from '../../../base/data/shared/text';
import { isLoopbackHost } from '../../../base/net/shared/addresses';
import { isLoopbackHttpUrl } from '../shared/server-address';
import { fetchWithin, headersOf, readText, Unreachable, within } from './http-requests';
import { CLIENT_INFO, PROTOCOL_VERSION } from './mcp-client';

const REQUEST_MS = 30_000;

export interface OAuthServer {
  authorizationEndpoint: string;
  tokenEndpoint: string;
  /** "" when clients can't register themselves. */
  registrationEndpoint: string;
  scope: string;
  scopesSupported: string[];
  /** The token endpoint takes a client's secret only as a log-in. */
  secretInHeader: boolean;
}

/** A request of a login, with its answer's text. */
export function ask(fetchImpl: typeof fetch, address: string, init: RequestInit = {}) {
  // The message names the host alone, without path or query. An address that can't be parsed
  // throws right here, before there is a promise, so a `.catch` on the result wouldn't see it.
  const late = `OAuth 服务器 ${REQUEST_MS / 1000} 秒没有回应：${new URL(address).host}`;
  return within(REQUEST_MS, new AbortController().signal, late, async (signal) => {
    const response = await fetchWithin(fetchImpl, address, { ...init, signal });
    // Read inside the time limit, so a body that stalls counts as late too. A refusal doesn't
    // throw: the status and the text go back to the caller.
    const text = await readText(response);
    return { ok: response.ok, status: response.status, text, body: recordOf(parseJson(text)) };
  });
}

/** The parameters of a "Bearer" challenge. */
export function parseWwwAuthenticate(value: string | null): Record<string, string> {
  // Another scheme, or no header at all, leaves "" here and so an empty record in the end.
  const challenge = /^Bearer\b\s*(.*)$/is.exec(value ?? '')?.[1] ?? '';
  // Values may be quoted or bare: `Bearer scope="read write", error=invalid_token` gives scope
  // "read write" and error "invalid_token".
  const found = challenge.matchAll(/([a-z_][\w-]*)\s*=\s*(?:"([^"]*)"|([^,\s]+))/gi);
  return Object.fromEntries([...found].map(([, name, quoted, plain]) => [name, quoted ?? plain ?? '']));
}

/**
 * "/a/mcp/" becomes "a/mcp", and "/" becomes "", which the callers take for "no path".
 */
const pathOf = (address: string): string => new URL(address).pathname.replace(/^\/+|\/+$/g, '');

export function protectedResourceMetadataUrls(serverUrl: string): string[] {
  const wellKnown = `${new URL(serverUrl).origin}/.well-known/oauth-protected-resource`;
  const path = pathOf(serverUrl);
  return path ? [`${wellKnown}/${path}`, wellKnown] : [wellKnown];
}

/** Where servers keep their metadata: by the issuer's path in both customary ways, and without it. */
export function authorizationServerMetadataUrls(issuer: string): string[] {
  const { origin } = new URL(issuer);
  const path = pathOf(issuer);
  const [oauth, openId] = ['oauth-authorization-server', 'openid-configuration'].map(
    (name) => `${origin}/.well-known/${name}`,
  );
  // For the path "me" three addresses come before the two at the root. Several issuers can share
  // an origin, and `firstAnswer` takes the first document it gets, so the more specific places
  // must lead.
  const below = path
    ? [`${oauth}/${path}`, `${openId}/${path}`, `${origin}/${path}/.well-known/openid-configuration`]
    : [];
  return [...below, oauth!, openId!];
}

/** Finds where the user signs in for a server. */
export async function discoverOAuth(
  fetchImpl: typeof fetch,
  { url, headers = {} }: { url?: string; headers?: Record<string, string> },
): Promise<OAuthServer> {
  if (!url) throw new Error('OAuth 发现需要服务器 url');
  const check = trustedFor(url);
  const hints = await probe(fetchImpl, url, headers);
  // A hint replaces the customary places, it isn't added to them. If nothing is found there,
  // `resource` is null and the server counts as its own issuer.
  const places = hints.resource_metadata ? [check(hints.resource_metadata)] : protectedResourceMetadataUrls(url);
  const resource = await firstAnswer(fetchImpl, places);
  checkResource(trimmed(resource?.resource), url);
  const issuer = textsOf(resource?.authorization_servers)[0];
  if (resource && !issuer) throw new Error('OAuth 受保护资源元数据未包含 authorization_servers');
  // The server's own address goes through the check as well when it stands in for the issuer.
  const metadata = await firstAnswer(fetchImpl, authorizationServerMetadataUrls(check(issuer ?? url)));
  if (!metadata && issuer) throw new Error('无法发现 MCP OAuth 授权服务器元数据');
  // A server of the older kind signs people in by itself, at customary addresses.
  const endpoint = (name: string, path: string): string => {
    const named = trimmed(metadata?.[name]);
    // Customary paths apply just where no issuer was named; otherwise a missing endpoint stays "".
    // The leading slash puts them at the root: for a server at /mcp/v1 the result is /token, not
    // /mcp/token.
    return named || issuer ? named : new URL(path, url).href;
  };
  const authorizationEndpoint = endpoint('authorization_endpoint', '/authorize');
  const tokenEndpoint = endpoint('token_endpoint', '/token');
  const registrationEndpoint = endpoint('registration_endpoint', '/register');
  if (!authorizationEndpoint || !tokenEndpoint)
    throw new Error('OAuth 授权服务器元数据缺少 authorization_endpoint 或 token_endpoint');
  for (const address of [authorizationEndpoint, tokenEndpoint, registrationEndpoint]) if (address) check(address);
  const methods = textsOf(metadata?.token_endpoint_auth_methods_supported);
  // The scope of the challenge outranks the list of the resource. A server that lists both ways of
  // sending the secret, or neither, gets `secretInHeader: false`.
  return {
    authorizationEndpoint,
    tokenEndpoint,
    registrationEndpoint,
    scope: hints.scope || textsOf(resource?.scopes_supported).join(' '),
    scopesSupported: textsOf(metadata?.scopes_supported),
    secretInHeader: methods.includes('client_secret_basic') && !methods.includes('client_secret_post'),
  };
}

/** Else a server could have the user sign in for another one, and use the login there. */
function checkResource(named: string, serverUrl: string): void {
  if (!named) return;
  const [resource, server] = [named, serverUrl].map((address) => (URL.canParse(address) ? new URL(address) : null));
  // Exactly one slash at the end makes whole folders match: "/mc/" doesn't begin "/mcp/", while
  // "/" begins every path. An address that can't be parsed leaves `folder` undefined and is
  // refused, though two missing origins would be equal.
  const folder = resource?.pathname.replace(/\/*$/, '/');
  if (resource?.origin === server?.origin && folder && `${server?.pathname}/`.startsWith(folder)) return;
  throw new Error(`服务器登记的地址是 ${named.slice(0, 120)}，和这里填的不一样。为防止登录被冒用，没有继续授权`);
}

/** Codes and tokens travel to these addresses: https, or this computer when the server is on it itself. */
const trustedFor = (serverUrl: string) => {
  const isLocal = isLoopbackHost(new URL(serverUrl).hostname);
  return (address: string): string => {
    const isTrusted = URL.canParse(address) && new URL(address).protocol === 'https:';
    // Without `isLocal`, a remote server could direct codes to whatever listens on this computer.
    if (isTrusted || (isLocal && isLoopbackHttpUrl(address))) return address;
    throw new Error(`OAuth 授权服务器的地址不安全，已拒绝：${address.slice(0, 120)}`);
  };
};

const textsOf = (value: unknown): string[] =>
  Array.isArray(value) ? value.filter((entry): entry is string => typeof entry === 'string' && entry !== '') : [];

/** What the server itself says when somebody comes without a login. */
async function probe(fetchImpl: typeof fetch, url: string, own: Record<string, string>) {
  const usual = { Accept: 'application/json, text/event-stream', 'Content-Type': 'application/json' };
  const headers = headersOf(usual, { headers: own });
  const params = {
    protocolVersion: PROTOCOL_VERSION,
    capabilities: {},
    clientInfo: { name: CLIENT_INFO.name, title: 'Lorwen', version: CLIENT_INFO.version },
  };
  const body = JSON.stringify({ jsonrpc: '2.0', id: 1, method: 'initialize', params });
  try {
    return await within(REQUEST_MS, new AbortController().signal, '', async (signal) => {
      const response = await fetchWithin(fetchImpl, url, { method: 'POST', headers, body, signal });
      // Only the header matters, and an event stream might stay open for long.
      await response.body?.cancel();
      return parseWwwAuthenticate(response.headers.get('www-authenticate'));
    });
  } catch (error) {
    // Any other failure just means that there are no hints, and the discovery goes on with the
    // customary places.
    if (error instanceof Unreachable) throw error;
    return {};
  }
}

async function firstAnswer(fetchImpl: typeof fetch, places: string[]): Promise<JsonRecord | null> {
  for (const place of places) {
    // A place that fails, refuses or answers with an empty record is passed over for the next one.
    const answer = await ask(fetchImpl, place, { headers: { Accept: 'application/json' } }).catch(() => null);
    if (answer?.ok && Object.keys(answer.body).length > 0) return answer.body;
  }
  return null;
}

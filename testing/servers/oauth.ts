/*
 * Runs a local MCP endpoint behind an OAuth login, together with the endpoints that hand out its
 * tokens. A client registers, gets a code from `/authorize` and trades it at `/token` for a pair
 * of tokens, whose access token opens `/mcp`. Each step checks what an earlier one stored, so
 * their order matters. That state belongs to one call of `startOAuthServer`.
 */
import { createHash, randomUUID } from 'node:crypto';
import type { ServerResponse } from 'node:http';
import { type Asked, answer, json, startWebServer } from './mcp';

/** How a server tells where people sign in. */
export interface LoginKind {
  /** Names its issuer in metadata of its own; else it is its own. */
  hasResource?: boolean;
  /** Where the issuer lies, and where its metadata are; without a place there are none. */
  issuerPath?: string;
  metadataAt?: string;
  /** Clients get a secret, which the token endpoint takes only as a log-in. */
  secretInHeader?: boolean;
}

/** An MCP server that wants a login. Its refresh tokens serve once: a spent one that comes again ends the login. */
export async function startOAuthServer(kind: LoginKind) {
  const { hasResource = false, issuerPath = '', metadataAt, secretInHeader = false } = kind;
  const clients = new Map<string, { redirect: string; secret: string }>();
  const codes = new Map<string, URLSearchParams>();
  // One pair for the whole server, not one per client: each login or refresh replaces it.
  let tokens = { access: '', refresh: '' };
  let refreshes = 0;
  // `/authorize` uses `server`, which is declared further down. That works because it runs only
  // when a request comes in.
  const ends: Record<string, (asked: Asked, response: ServerResponse) => unknown> = {
    '/authorize': ({ path }, response) => {
      const query = new URL(path, server.url).searchParams;
      const redirect = query.get('redirect_uri')!;
      if (clients.get(query.get('client_id')!)?.redirect !== redirect)
        return json(response, { error: 'redirect' }, 400);
      const code = randomUUID();
      // Keeps the whole query, because `/token` needs the `code_challenge` from it.
      codes.set(code, query);
      const back = `${redirect}?${new URLSearchParams({ code, state: query.get('state')! })}`;
      return response.writeHead(302, { Location: back }).end();
    },
    '/register': ({ text }, response) => {
      const client = { redirect: JSON.parse(text).redirect_uris[0], secret: secretInHeader ? 'a secret' : '' };
      const id = `client-${clients.size + 1}`;
      clients.set(id, client);
      json(response, { client_id: id, ...(client.secret && { client_secret: client.secret }) }, 201);
    },
    '/token': ({ text, headers }, response) => {
      const form = new URLSearchParams(text);
      const id = form.get('client_id')!;
      // The secret is percent-encoded before base64, so `client-1` logs in with the encoded form
      // of `client-1:a%20secret`. The id must still be in the form as well.
      const login = `Basic ${Buffer.from(`${id}:a%20secret`).toString('base64')}`;
      if (!clients.has(id) || (secretInHeader && headers.authorization !== login))
        return json(response, { error: 'invalid_client' }, 401);
      if (form.get('grant_type') === 'refresh_token') {
        // Counts refused attempts too.
        refreshes++;
        // After a refresh with R1 has given R2, R1 no longer matches. Sending it again also ends
        // the access token that came with R2.
        if (form.get('refresh_token') !== tokens.refresh) {
          tokens = { access: '', refresh: '' };
          return json(response, { error: 'invalid_grant' }, 400);
        }
      } else {
        const asked = codes.get(form.get('code')!);
        // The S256 method of PKCE: the hash of the verifier must equal the challenge sent to
        // `/authorize`. An unknown code has no challenge and fails here too.
        const challenge = createHash('sha256').update(form.get('code_verifier')!).digest('base64url');
        if (asked?.get('code_challenge') !== challenge) return json(response, { error: 'invalid_grant' }, 400);
      }
      tokens = { access: randomUUID(), refresh: randomUUID() };
      // The lifetime goes out as a string, and nothing here counts it down; `expire` ends a token.
      return json(response, { access_token: tokens.access, refresh_token: tokens.refresh, expires_in: '3600' });
    },
  };
  const server = await startWebServer((asked, response) => {
    const { pathname } = new URL(asked.path, 'http://x');
    const { url } = server;
    if (pathname === '/mcp') {
      if (tokens.access && asked.headers.authorization === `Bearer ${tokens.access}`) return answer(asked, response);
      // The header names no address for metadata, so a client has to try the well-known places
      // itself.
      return json(response, {}, 401, { 'WWW-Authenticate': 'Bearer realm="mcp"' });
    }
    if (hasResource && pathname === '/.well-known/oauth-protected-resource/mcp')
      return json(response, { authorization_servers: ['', url + issuerPath], scopes_supported: ['read'] });
    if (pathname === metadataAt)
      return json(response, {
        authorization_endpoint: `${url}${issuerPath}/authorize`,
        token_endpoint: `${url}${issuerPath}/token`,
        registration_endpoint: `${url}${issuerPath}/register`,
        ...(secretInHeader && { token_endpoint_auth_methods_supported: ['client_secret_basic'] }),
      });
    // With the issuer path `/tenant`, `/tenant/token` becomes `/token`. A path without that prefix
    // is looked up as it is.
    const end = ends[pathname.slice(pathname.startsWith(issuerPath) ? issuerPath.length : 0)];
    return end ? end(asked, response) : response.writeHead(404).end('<h1>Not here</h1>');
  });
  return {
    url: `${server.url}/mcp`,
    requests: server.requests,
    close: server.close,
    // A function, since a plain field would stay at the 0 of this moment.
    refreshes: () => refreshes,
    /** The access token is refused from now on. */
    expire: () => {
      // The refresh token stays valid, so a client can get a new pair without another login.
      tokens.access = '';
    },
  };
}

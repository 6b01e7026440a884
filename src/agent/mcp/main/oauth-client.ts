/*
 * Plays the client's part in OAuth: registers the application, builds the address where the user
 * agrees, and trades a code or a refresh token for an access token. In a login, the challenge and
 * state go into the address, and the verifier from the same pair must go along with the code
 * afterwards. Nothing is kept between calls, so the caller holds the verifier, state, client and
 * tokens. Both token requests share requestToken, and a refusal is thrown in the server's own
 * words where it gives some.
 */
import { createHash, randomBytes } from 'node:crypto';
import type { JsonRecord } from '../../../base/data/shared/objects';
import { trimmed } from '../../../base/data/shared/text';
import type { OAuthState } from './config-file';
import { ask } from './oauth-discovery';

const CLIENT_NAME = 'Lorwen'; // on the page where the user agrees
const MAX_DETAIL_CHARS = 240;

export function createPkcePair(): { codeVerifier: string; codeChallenge: string } {
  // 32 random bytes become 43 characters, the shortest verifier that PKCE allows.
  const codeVerifier = randomBytes(32).toString('base64url');
  // The hash is taken over the verifier's text, not over the random bytes, because the text is
  // what the server gets to hash later.
  return { codeVerifier, codeChallenge: createHash('sha256').update(codeVerifier).digest('base64url') };
}

export const createOAuthState = (): string => randomBytes(24).toString('base64url');

export interface OAuthClient {
  clientId: string;
  clientSecret: string;
  /**
   * Absent means that a secret, if there is one, travels in the form.
   */
  secretInHeader?: boolean;
}

/**
 * Asks to be a client without a secret, yet takes one if the server hands it out. An empty
 * clientSecret then stands for none.
 */
export async function registerOAuthClient(
  fetchImpl: typeof fetch,
  { registrationEndpoint, redirectUri, scope }: { registrationEndpoint: string; redirectUri: string; scope: string },
): Promise<OAuthClient> {
  const { ok, status, text, body } = await ask(fetchImpl, registrationEndpoint, {
    method: 'POST',
    headers: { Accept: 'application/json', 'Content-Type': 'application/json' },
    body: JSON.stringify({
      client_name: CLIENT_NAME,
      redirect_uris: [redirectUri],
      grant_types: ['authorization_code', 'refresh_token'],
      response_types: ['code'],
      token_endpoint_auth_method: 'none',
      ...(scope && { scope }),
    }),
  });
  if (!ok) {
    // An error may come as a whole HTML page, so its whitespace is folded into single spaces and
    // the rest cut off. It shows only if the body names no error itself.
    const detail = text.trim().replace(/\s+/g, ' ').slice(0, MAX_DETAIL_CHARS);
    throw new Error(saidBy(body) || `OAuth 动态客户端注册失败（HTTP ${status}）${detail && `：${detail}`}`);
  }
  const clientId = trimmed(body.client_id);
  if (!clientId) throw new Error('OAuth 动态客户端注册响应未包含 client_id');
  // The server may settle on another method than the 'none' asked for. Basic is noted, because
  // later token requests must then send the secret in a header.
  const secretInHeader = body.token_endpoint_auth_method === 'client_secret_basic';
  return { clientId, clientSecret: trimmed(body.client_secret), ...(secretInHeader && { secretInHeader }) };
}

const saidBy = (body: JsonRecord): string => trimmed(body.error_description) || trimmed(body.error);

export function buildAuthorizationUrl(request: {
  authorizationEndpoint: string;
  clientId: string;
  redirectUri: string;
  state: string;
  codeChallenge: string;
  scope: string;
  resource: string;
}): string {
  // Parsing keeps a query that the endpoint already has; the parameters are added to it, and
  // replace those of the same name.
  const url = new URL(request.authorizationEndpoint);
  const { clientId, redirectUri, state, codeChallenge, scope, resource } = request;
  const parameters = {
    response_type: 'code',
    client_id: clientId,
    redirect_uri: redirectUri,
    resource,
    scope,
    state,
    code_challenge: codeChallenge,
    code_challenge_method: 'S256',
  };
  // An empty scope or resource is left out rather than sent as a blank value.
  for (const [name, value] of Object.entries(parameters)) if (value) url.searchParams.set(name, value);
  return url.href;
}

interface TokenRequest extends OAuthClient {
  tokenEndpoint: string;
  resource: string;
}

export const exchangeOAuthCode = (
  fetchImpl: typeof fetch,
  request: TokenRequest & { code: string; redirectUri: string; codeVerifier: string },
): Promise<OAuthState> =>
  requestToken(fetchImpl, request, 'OAuth 授权码换 token', {
    grant_type: 'authorization_code',
    code: request.code,
    redirect_uri: request.redirectUri,
    client_id: request.clientId,
    code_verifier: request.codeVerifier,
  });

/**
 * The result's refreshToken is empty if the server sends no new one, which OAuth allows; the one
 * used here isn't filled in.
 */
export const refreshOAuthToken = (
  fetchImpl: typeof fetch,
  request: TokenRequest & { refreshToken: string; scope: string },
): Promise<OAuthState> =>
  requestToken(fetchImpl, request, 'OAuth token 刷新', {
    grant_type: 'refresh_token',
    refresh_token: request.refreshToken,
    client_id: request.clientId,
    ...(request.scope && { scope: request.scope }),
  });

async function requestToken(
  fetchImpl: typeof fetch,
  { tokenEndpoint, clientId, clientSecret, secretInHeader, resource }: TokenRequest,
  what: string,
  fields: Record<string, string>,
): Promise<OAuthState> {
  const form = new URLSearchParams(fields);
  const headers = new Headers({ Accept: 'application/json', 'Content-Type': 'application/x-www-form-urlencoded' });
  // Each part is encoded before joining, so a colon inside the id can't be taken for the
  // separator: "a:b" with secret "c" gives "a%3Ab:c".
  const login = [clientId, clientSecret].map(encodeURIComponent).join(':');
  // The secret goes either into the header or into the form, not both. Without one, client_id in
  // the form is all that names the client.
  if (clientSecret && secretInHeader) headers.set('Authorization', `Basic ${Buffer.from(login).toString('base64')}`);
  else if (clientSecret) form.set('client_secret', clientSecret);
  if (resource) form.set('resource', resource);
  const init = { method: 'POST', headers, body: form.toString() };
  const { ok, status, body } = await ask(fetchImpl, tokenEndpoint, init);
  if (!ok) throw new Error(saidBy(body) || `${what}失败（HTTP ${status}）`);
  const accessToken = trimmed(body.access_token);
  // A successful status alone isn't enough: without a token the answer counts as a failure.
  if (!accessToken) throw new Error(`${what}响应未包含 access_token`);
  const obtainedAt = Date.now();
  // A missing or unreadable lifetime becomes 0, and expiresAt then stays 0, meaning unknown. The
  // server counts in seconds, the clock in milliseconds: 3600 puts expiresAt 3,600,000 after
  // obtainedAt.
  const expiresIn = Number(body.expires_in) || 0;
  return {
    accessToken,
    refreshToken: trimmed(body.refresh_token),
    expiresIn,
    scope: trimmed(body.scope),
    tokenType: trimmed(body.token_type) || 'Bearer',
    tokenEndpoint,
    obtainedAt,
    expiresAt: expiresIn > 0 ? obtainedAt + expiresIn * 1000 : 0,
  };
}

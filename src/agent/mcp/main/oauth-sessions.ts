/*
 * Runs the logins of remote MCP servers and keeps their tokens usable. A login leads from
 * discovery over an authorization address to a code, which a loopback callback receives or the
 * user pastes in a second call, and then to tokens stored in the server's entry. Later requests
 * ask for that token, which is renewed shortly before its end or after a refusal. Two maps at
 * module level are shared by all instances: the refreshes under way and the newest tokens. Logins
 * and sign-outs wait for a running refresh before they write, or its result would land on top of
 * theirs.
 */
import { timeName } from '../../../base/data/shared/day-names';
import { errorMessage } from '../../../base/data/shared/objects';
import { trimmed } from '../../../base/data/shared/text';
import { isLoopbackHost } from '../../../base/net/shared/addresses';
import type { Log } from '../../../shell/log/main/log';
import { isSafeForLogin } from '../shared/server-address';
import type { McpConfig, McpConfigFile, McpServerConfig, OAuthState, PendingLogin } from './config-file';
import { type LoopbackCallback, startLoopbackCallback } from './loopback-callback';
import * as oauth from './oauth-client';
import { discoverOAuth, type OAuthServer } from './oauth-discovery';

/**
 * A token that ends at 12:00:00 is renewed from 11:59:00 on, so that it doesn't run out on its way
 * to the server.
 */
const OAUTH_REFRESH_LEEWAY_MS = 60_000;
const OAUTH_LOGIN_TIMEOUT_MS = 180_000;

/** What a login is done for: the configuration of one manager, which follows what is written. */
export interface OAuthOwner {
  /**
   * `change` replaces this object as a whole, so the methods read it through the owner each time;
   * a reference kept across a write would be stale.
   */
  config: McpConfig;
  readonly userDataPath: string;
  readonly file: McpConfigFile;
  readonly fetch: typeof fetch;
  readonly log: Log;
  openExternal(address: string): Promise<void>;
}

interface LoginOptions {
  /**
   * 0 counts as not given, since the default is chosen with `||`.
   */
  timeoutMs?: number;
  openExternal?: (address: string) => Promise<void>;
}

/**
 * `manual` tells the two apart: with it, nothing is signed in yet, and `startOAuthExchange` has to
 * follow with the pasted code.
 */
type LoginResult =
  | { success: true; manual: true; authUrl: string; message: string }
  | {
      success: true;
      manual?: undefined;
      server_name: string;
      clientIdSource: 'manual' | 'dcr';
      scope: string;
      /**
       * 0 when the tokens came without an end.
       */
      expiresAt: number;
      message: string;
    };

/** Tasks run side by side, and many servers take back a login whose spent refresh token comes again: one refresh for all. */
const refreshes = new Map<string, Promise<string>>();
/** The newest tokens of this run, for tasks that began earlier, and for when the disk refuses them. */
const newest = new Map<string, OAuthState>();

export const missingServer = (name: string): Error => new Error(`MCP 服务器 "${name}" 不存在`);

export const httpsNeeded = (name: string): Error =>
  new Error(
    `OAuth 服务器 "${name}" 必须使用 https 地址（当前为明文 http，授权凭据会被中间人截获）。` +
      '本地/内网 http 服务器请改用 headers 静态鉴权',
  );

/**
 * Without `expiresAt` the number is NaN and the answer false: such a token is renewed only after
 * the server has refused it.
 */
const isNearExpiry = ({ expiresAt }: OAuthState): boolean =>
  Number(expiresAt) > 0 && Date.now() > Number(expiresAt) - OAUTH_REFRESH_LEEWAY_MS;

const validUntil = ({ expiresAt }: OAuthState): string =>
  expiresAt ? `（有效期至 ${timeName(Number(expiresAt))}）` : '';

/** Signs the user in to remote servers, and keeps the logins alive. */
export class OAuthSessions {
  constructor(private readonly owner: OAuthOwner) {}

  /**
   * Neither part can run into the other, as a path can't contain \0. Managers with the same data
   * folder share a login, those with different ones don't.
   */
  private keyOf = (name: string): string => `${this.owner.userDataPath}\0${name}`;

  private entry(name: string): McpServerConfig {
    const entry = this.owner.config.mcpServers[name];
    if (!entry) throw missingServer(name);
    return entry;
  }

  /**
   * Without a known login the answer stays undefined, so an entry that was signed out isn't
   * revived from memory. A missing `obtainedAt` compares as false and leaves `known` in place.
   */
  private newer(name: string, known: OAuthState | undefined): OAuthState | undefined {
    const latest = newest.get(this.keyOf(name));
    return known && latest && Number(latest.obtainedAt) > Number(known.obtainedAt) ? latest : known;
  }

  /** The token for a request; "" without a login. Never rejects. */
  async getValidToken(name: string): Promise<string> {
    const state = this.newer(name, this.owner.config.mcpServers[name]?.oauth);
    const token = trimmed(state?.accessToken);
    // A token near its end that can't be renewed is still handed out, and the server decides about
    // it.
    if (!state || !isNearExpiry(state) || !trimmed(state.refreshToken)) return token;
    try {
      return await this.refresh(name, token);
    } catch (error) {
      this.owner.log.warn(`[MCPManager] ${name} token 刷新失败，先用现有 token:`, errorMessage(error));
      // The renewal began up to a minute early, so the old token may well work for this request.
      return token;
    }
  }

  /** A new token in the place of one that the server refused; "" when there is none. Never rejects. */
  async refreshIfPossible(name: string, refused: string): Promise<string> {
    try {
      return await this.refresh(name, refused);
    } catch (error) {
      this.owner.log.warn(`[MCPManager] ${name} 401 自愈刷新失败:`, errorMessage(error));
      // Unlike in `getValidToken`, the old token is no help here, because the server has just
      // refused it.
      return '';
    }
  }

  private refresh(name: string, spent: string): Promise<string> {
    const key = this.keyOf(name);
    // No `await` lies between looking and setting, so two callers can't both start a refresh.
    // Whoever joins gets the result of the first, whatever token it names as spent. `finally` runs
    // after the `set` below even when the refresh fails at once, so no settled promise stays
    // behind.
    const running = refreshes.get(key) ?? this.doRefresh(name, spent).finally(() => refreshes.delete(key));
    refreshes.set(key, running);
    return running;
  }

  /** A renewal that is under way would write over what comes now. */
  private renewed = (name: string): Promise<unknown> | undefined => refreshes.get(this.keyOf(name))?.catch(() => {});

  private async doRefresh(name: string, spent: string): Promise<string> {
    const { file, fetch, log } = this.owner;
    // Read from the file, since `owner.config` may be older than what another manager has written.
    const entry = (await file.latest()).mcpServers[name];
    if (!entry) throw missingServer(name);
    const state = this.newer(name, entry.oauth) ?? {};
    const current = trimmed(state.accessToken);
    // Somebody else was faster: with "A" spent and "B" stored with an hour left, "B" is returned
    // without a request, and the refresh token isn't used up again.
    if (current && current !== spent && !isNearExpiry(state)) return current;
    const refreshToken = trimmed(state.refreshToken);
    if (!refreshToken) throw new Error(`MCP 服务器 "${name}" 无 refresh token`);
    const answer = await oauth.refreshOAuthToken(fetch, {
      refreshToken,
      tokenEndpoint: trimmed(state.tokenEndpoint),
      scope: trimmed(state.scope),
      ...clientOf(entry, state),
      resource: trimmed(entry.url),
    });
    // `state` comes first to keep what the answer leaves out, such as the token endpoint, which
    // the next refresh needs.
    const next = {
      ...state,
      ...answer,
      // Servers need not give a new one, nor repeat the scope.
      refreshToken: answer.refreshToken || refreshToken,
      scope: answer.scope || state.scope,
    };
    newest.set(this.keyOf(name), next);
    // A failed write is only logged. The server may have voided the old refresh token already, so
    // throwing would lose the one login that works; `newest` carries it for the rest of the run.
    await this.store(name, next).catch((error) =>
      log.warn(`[MCPManager] ${name} 的新 token 没能写入磁盘:`, errorMessage(error)),
    );
    return next.accessToken!;
  }

  /**
   * `also` changes the entry in the same write, so tokens and client data can't reach the disk
   * separately.
   */
  private async store(name: string, state: OAuthState, also: (entry: McpServerConfig) => void = () => {}) {
    newest.set(this.keyOf(name), state);
    await this.change(name, (entry) => {
      entry.authType = 'oauth';
      entry.oauth = state;
      also(entry);
    });
  }

  /** Does nothing to a server that was removed meanwhile. */
  private async change(name: string, apply: (entry: McpServerConfig) => void): Promise<void> {
    this.owner.config = await this.owner.file.change(({ mcpServers }) => {
      if (mcpServers[name]) apply(mcpServers[name]);
    });
  }

  /** Settles when the user is done in the browser, or at once where a code has to be pasted. */
  async startOAuthLogin(name: string, options: LoginOptions = {}): Promise<LoginResult> {
    const { fetch } = this.owner;
    const entry = this.entry(name);
    if (!entry.url)
      throw new Error(`OAuth 登录只支持远程 HTTP/SSE 服务器（"${name}" 没有 url，可能是本地 stdio 服务器）`);
    // Comes before the discovery, so that no request goes to an address that fails this.
    if (!isSafeForLogin(entry.url)) throw httpsNeeded(name);
    const server = await discoverOAuth(fetch, entry);
    const fixed = trimmed(entry.redirectUri);
    // A fixed address elsewhere can't deliver the code to this computer, so it has to be pasted.
    // Otherwise the listener must be running first, because its own address goes into the
    // authorization address, also in place of a fixed loopback one.
    const callback =
      fixed && !isLoopbackUri(fixed) ? null : await startLoopbackCallback(options.timeoutMs || OAUTH_LOGIN_TIMEOUT_MS);
    try {
      const { login, state, authUrl } = await this.prepareLogin(entry, server, callback?.redirectUri ?? fixed);
      const openExternal = options.openExternal ?? this.owner.openExternal;
      if (!callback) return await this.waitForPaste(name, login, authUrl, openExternal);
      const code = await codeOf(callback, state, () => openExternal(authUrl), authUrl);
      const { clientId, clientSecret, secretInHeader, scope } = login;
      // `secretInHeader` is stored with the tokens, since `clientOf` reads it from there for each
      // refresh.
      const tokens = { ...(await oauth.exchangeOAuthCode(fetch, { ...login, code })), secretInHeader };
      // A client that registered itself did so for this port: the next login needs another.
      const isOwn = Boolean(trimmed(entry.clientId));
      await this.renewed(name);
      // A registered client goes into the login's state, not into the entry: `clientOf` still
      // finds it for refreshes, while the next login sees no `clientId` and registers anew.
      await this.store(name, isOwn ? tokens : { ...tokens, clientId, clientSecret });
      return {
        success: true,
        server_name: name,
        clientIdSource: isOwn ? 'manual' : 'dcr',
        scope,
        expiresAt: tokens.expiresAt ?? 0,
        message: `OAuth 授权成功，token 已保存${validUntil(tokens)}`,
      };
    } finally {
      callback?.close();
    }
  }

  private async prepareLogin(entry: McpServerConfig, server: OAuthServer, redirectUri: string) {
    const { tokenEndpoint, registrationEndpoint } = server;
    // Settled before the registration, so that the client is registered for the same scope that
    // the user is asked for.
    const scope = withOfflineAccess(server.scope, server.scopesSupported);
    const own = trimmed(entry.clientId);
    if (!own && !registrationEndpoint)
      throw new Error(
        'OAuth 授权服务器不支持动态客户端注册（无 registration_endpoint）。请在服务器配置中手动填写 client_id（mcp_manage add 的 client_id 参数）',
      );
    const client: oauth.OAuthClient = own
      ? { clientId: own, clientSecret: trimmed(entry.clientSecret) }
      : await oauth.registerOAuthClient(this.owner.fetch, { registrationEndpoint, redirectUri, scope });
    const { codeVerifier, codeChallenge } = oauth.createPkcePair();
    const state = oauth.createOAuthState();
    // Either source is enough: the server's metadata or the answer to the registration.
    const secretInHeader = server.secretInHeader || client.secretInHeader === true;
    const resource = trimmed(entry.url);
    const login = { ...client, tokenEndpoint, redirectUri, codeVerifier, scope, resource, secretInHeader };
    // `login` is spread after `server`, so the scope that may include offline_access wins over the
    // discovered one.
    return { login, state, authUrl: oauth.buildAuthorizationUrl({ ...server, ...login, state, codeChallenge }) };
  }

  private async waitForPaste(
    name: string,
    login: PendingLogin,
    authUrl: string,
    openExternal: (address: string) => Promise<void>,
  ): Promise<LoginResult> {
    // Written before the browser opens: the exchange is a separate call and needs this very
    // `codeVerifier`, without which the token endpoint would refuse the code.
    await this.change(name, (entry) => {
      entry.oauthPending = login;
    });
    // A browser that doesn't open is no failure here, as the message carries the address to open
    // by hand.
    await openExternal(authUrl).catch(() => {});
    const message =
      `OAuth 授权需要手动完成：浏览器打开后授权，地址栏最终跳到 ${login.redirectUri}，把那个完整地址粘贴回来` +
      `（mcp_manage oauth_exchange server_name="${name}" code=<完整URL>）。授权地址：${authUrl}`;
    return { success: true, manual: true, authUrl, message };
  }

  async startOAuthExchange(name: string, codeOrUrl: string) {
    const entry = this.entry(name);
    if (!entry.url) throw new Error(`OAuth 换码只支持远程 HTTP/SSE 服务器（"${name}" 没有 url）`);
    const login = entry.oauthPending;
    if (!login?.codeVerifier)
      throw new Error(`"${name}" 没有待完成的 OAuth 登录会话。请先执行 oauth_login 获得授权地址`);
    const code = extractOAuthCode(codeOrUrl);
    if (!code) throw new Error('无法从输入提取 OAuth code（请提供 ?code=xxx 或完整回跳 URL）');
    const { secretInHeader } = login;
    // If this fails, `oauthPending` is still stored, and another paste can follow.
    const tokens = { ...(await oauth.exchangeOAuthCode(this.owner.fetch, { ...login, code })), secretInHeader };
    await this.renewed(name);
    await this.store(name, tokens, (stored) => {
      // The fixed address is the same at the next login, so a client registered for it is kept in
      // the entry and used again. `||=` leaves alone what the user typed in.
      stored.clientId ||= login.clientId;
      if (login.clientSecret) stored.clientSecret ||= login.clientSecret;
      delete stored.oauthPending;
    });
    const message = `OAuth 换码成功，token 已保存${validUntil(tokens)}`;
    return { success: true, server_name: name, message };
  }

  /** Whether there was a login. A client that the user had typed in is forgotten, too. */
  async forget(name: string): Promise<boolean> {
    const hadToken = Boolean(this.entry(name).oauth?.accessToken);
    await this.renewed(name);
    // Only after the wait, because a refresh that finishes puts its tokens into this map.
    newest.delete(this.keyOf(name));
    await this.change(name, (entry) => {
      if (entry.authType === 'oauth') delete entry.authType;
      // The pending login goes as well, or a later paste could still complete it.
      for (const key of ['oauth', 'oauthPending', 'clientId', 'clientSecret'] as const) delete entry[key];
    });
    return hadToken;
  }
}

/**
 * What the user typed in goes before the client that registered itself.
 */
const clientOf = (entry: McpServerConfig, state: OAuthState) => ({
  clientId: trimmed(entry.clientId) || trimmed(state.clientId),
  clientSecret: trimmed(entry.clientSecret) || trimmed(state.clientSecret),
  secretInHeader: state.secretInHeader,
});

/** The browser may come back while it is still being opened. */
async function codeOf(
  { onCode }: LoopbackCallback,
  state: string,
  open: () => Promise<void>,
  authUrl: string,
): Promise<string> {
  try {
    await open();
  } catch (error) {
    throw new Error(`打开系统浏览器失败：${errorMessage(error)}。请手动打开授权地址：${authUrl}`);
  }
  const found = await onCode;
  // A different state means that the answer belongs to another login than this one.
  if (found.state !== state) throw new Error('OAuth 回调 state 校验失败（可能被篡改），请重试授权');
  return found.code;
}

/** Asking for it makes servers give a refresh token. */
export function withOfflineAccess(scope: string, scopesSupported: readonly string[]): string {
  if (!scopesSupported.includes('offline_access')) return scope.trim();
  // The set keeps offline_access from appearing twice when the scope already has it.
  return [...new Set([...scope.split(/\s+/).filter(Boolean), 'offline_access'])].join(' ');
}

/**
 * "localhost:3000/x" parses too, with "localhost:" as its protocol, so the protocol is tested
 * before the host.
 */
export const isLoopbackUri = (uri: string): boolean =>
  URL.canParse(uri) && /^https?:$/.test(new URL(uri).protocol) && isLoopbackHost(new URL(uri).hostname);

/** The code of a pasted address, with or without its beginning, of its query, or alone. */
export function extractOAuthCode(input: unknown): string {
  const text = trimmed(input);
  // A broken address gives "" here; further down it could pass for a bare code.
  if (text.includes('://') && !URL.canParse(text)) return '';
  const isQuery = /^\?|(?:^|[?&])code=/.test(text);
  // "localhost:3000/cb?state=s&code=a" has no "://" but contains "&code=", so all up to the "?" is
  // cut and "a" remains. A bare "c" becomes "code=c", so that one parser serves all forms.
  const query = text.includes('://') ? new URL(text).search : isQuery ? text.replace(/^[^?]*\?/, '') : `code=${text}`;
  return new URLSearchParams(query.replace(/#.*$/s, '')).get('code')?.trim() ?? '';
}

/** The only form in which a login leaves the manager. */
export function maskOAuthState(state: OAuthState | undefined, clientId = state?.clientId) {
  if (!state) return undefined;
  const { accessToken, refreshToken, expiresAt, scope } = state;
  // Tokens turn into flags. Spreading "", 0 or undefined adds nothing, so absent values leave no
  // key.
  return {
    ...(accessToken && { hasToken: true }),
    ...(refreshToken && { hasRefreshToken: true }),
    ...(expiresAt && { expiresAt }),
    ...(scope && { scope }),
    ...(clientId && { clientId }),
  };
}

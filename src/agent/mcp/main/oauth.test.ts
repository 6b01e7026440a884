/*
 * Drives logins, renewals and sign-outs through managers against test servers, and checks the
 * small helpers with plain values. `start` sets up one server and one app; each `task()` makes
 * another manager over the same stored configuration, like tasks that run side by side. A `fetch`
 * of the authorization address plays the browser: it follows the redirect to the loopback callback
 * by itself. Whatever must be shut down is put into `ends`.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { toolContext } from '../../../../testing/agent-run';
import { mcpApp } from '../../../../testing/mcp';
import { json, startWebServer } from '../../../../testing/servers/mcp';
import { type LoginKind, startOAuthServer } from '../../../../testing/servers/oauth';
import type { McpManager } from './mcp-manager';
import { discoverOAuth } from './oauth-discovery';
import { extractOAuthCode, isLoopbackUri, withOfflineAccess } from './oauth-sessions';

const ends: (() => Promise<unknown>)[] = [];
afterEach(async () => {
  // `splice(0)` empties the list first, so nothing is closed again after the next test.
  for (const end of ends.splice(0)) await end();
});

async function start(kind: LoginKind = {}, entry: object = {}) {
  const server = await startOAuthServer(kind);
  const app = mcpApp({ notes: { url: server.url, authType: 'oauth', ...entry } });
  ends.push(server.close);
  return {
    server,
    app,
    // The visit isn't awaited, just as a real browser goes its own way once it is open. A visit
    // that fails shows up in the login, not here.
    task() {
      // The browser, with a user who agrees.
      const { manager } = app.task({ openExternal: async (address) => void fetch(address).catch(() => {}) });
      ends.push(() => manager.disconnectAll());
      return manager;
    },
  };
}

/**
 * Goes the whole way, from the connection to a tool's answer, so it works only with a token that
 * the server accepts.
 */
const echo = async (manager: McpManager): Promise<unknown> => {
  await manager.ensureConnected('notes');
  return (await manager.getTools()[0]!.call({ say: 'hi' }, toolContext())).data;
};

test.each<[string, LoginKind]>([
  [
    'metadata behind the issuer’s path',
    { hasResource: true, issuerPath: '/me', metadataAt: '/.well-known/oauth-authorization-server/me' },
  ],
  [
    'metadata below the issuer',
    { hasResource: true, issuerPath: '/me', metadataAt: '/me/.well-known/openid-configuration' },
  ],
  ['metadata at the server itself', { metadataAt: '/.well-known/oauth-authorization-server' }],
  ['no metadata at all', {}],
  ['a secret that goes into the header', { metadataAt: '/.well-known/openid-configuration', secretInHeader: true }],
])('the user signs in twice, and the login renews itself: %s', async (_name, kind) => {
  const { server, app, task } = await start(kind);
  const manager = task();
  await expect(manager.connectServer('notes')).rejects.toThrow('需要 OAuth 登录');
  // The second round has a login in place already and must still register a client anew, hence
  // "dcr" both times.
  for (let time = 0; time < 2; time++) {
    const result = await manager.oauth.startOAuthLogin('notes');
    expect(result).toMatchObject({
      success: true,
      clientIdSource: 'dcr',
      message: expect.stringContaining('有效期至'),
    });
  }
  expect(await echo(manager)).toBe('{"say":"hi"}');
  // From here on the server refuses the stored token, so the next call has to renew it. The count
  // of 1 also shows that nothing was refreshed earlier.
  server.expire();
  expect(await echo(manager)).toBe('{"say":"hi"}');
  expect(server.refreshes()).toBe(1);
  expect(JSON.stringify(app.stored())).toContain('lwenc:v1:');
  // The stored form differs from the token in memory, which the next check looks for in the list
  // of servers.
  expect(app.stored().notes.oauth.accessToken).toMatch(/^lwenc:v1:/);
  expect(JSON.stringify(manager.listServers())).not.toContain(manager.config.mcpServers.notes!.oauth!.accessToken);
});

test('tasks side by side share one refresh, also when the disk refuses the new token', async () => {
  const { server, task } = await start();
  // This manager only signs in. The three below find the login in the stored configuration.
  await task().oauth.startOAuthLogin('notes');
  const managers = [task(), task(), task()];
  // All are connected before the token expires, so the renewal happens in the midst of their work.
  await Promise.all(managers.map(echo));
  for (const isFull of [false, true]) {
    // The spies stay for the rest of the test, so the last call, too, runs without a working disk.
    if (isFull) for (const { file } of managers) vi.spyOn(file, 'change').mockRejectedValue(new Error('ENOSPC'));
    server.expire();
    expect(await Promise.all(managers.map(echo))).toEqual(Array(3).fill('{"say":"hi"}'));
  }
  // The last refresh never reached the disk: this call succeeds only if the newest refresh token
  // is taken from memory.
  server.expire();
  expect(await echo(managers[2]!)).toBe('{"say":"hi"}');
  // Three expiries, three refreshes. Without sharing, the seven calls after an expiry could have
  // made up to seven.
  expect(server.refreshes()).toBe(3);
});

test('whoever signs out while the login is being renewed stays signed out', async () => {
  const { server, app, task } = await start();
  const manager = task();
  await manager.oauth.startOAuthLogin('notes');
  const token = manager.config.mcpServers.notes!.oauth!.accessToken!;
  const renewed = manager.oauth.refreshIfPossible('notes', token);
  // Waits until the server has been asked, so that the sign-out falls into the running refresh.
  await expect.poll(server.refreshes).toBe(1);
  // Another manager signs out, which works only because refreshes under way are known across
  // managers.
  await task().logoutOAuth('notes');
  await renewed;
  // The address alone is left: the tokens, the client and `authType` are gone.
  expect(app.stored().notes).toEqual({ url: server.url });
});

test('a login with a fixed address is finished by what the user pastes', async () => {
  // No loopback address, so no listener is started and the login takes the way of the paste.
  const { app, task } = await start({}, { redirectUri: 'https://me.example/back' });
  const manager = task();
  await expect(manager.oauth.startOAuthExchange('notes', 'x')).rejects.toThrow('没有待完成的 OAuth 登录会话');
  const result = await manager.oauth.startOAuthLogin('notes');
  const authUrl = result.manual ? result.authUrl : '';
  // The redirect isn't followed, as nothing answers at that address; its Location is what a user
  // would copy from the address bar.
  const back = (await fetch(authUrl, { redirect: 'manual' })).headers.get('location')!;
  expect(app.stored().notes.oauthPending.codeVerifier).toMatch(/^lwenc:v1:/);
  // A paste without a code must leave the pending login alone, or the next line would fail.
  await expect(manager.oauth.startOAuthExchange('notes', 'https://me.example/')).rejects.toThrow('无法从输入提取');
  await manager.oauth.startOAuthExchange('notes', back);
  expect(app.stored().notes).not.toHaveProperty('oauthPending');
  // A fresh task proves that the login was stored, not just held by the first manager.
  expect(await echo(task())).toBe('{"say":"hi"}');
  expect((await manager.logoutOAuth('notes')).message).toContain('已清除');
  // `redirectUri` belongs to the settings of the server, not to the login, and survives the
  // sign-out.
  expect(Object.keys(app.stored().notes).sort()).toEqual(['redirectUri', 'url']);
});

test('a no, a foreign state and a browser that does not open end the login', async () => {
  const { app } = await start();
  // Hands the callback's address to `open`, so each case decides what the browser brings back to
  // it.
  const login = (open: (callback: URL) => unknown) => {
    const openExternal = async (address: string): Promise<void> => {
      await open(new URL(new URL(address).searchParams.get('redirect_uri')!));
    };
    return app.task({ openExternal }).manager.oauth.startOAuthLogin('notes');
  };
  const visit = (query: string) => (callback: URL) => void fetch(`${callback}?${query}`);
  await expect(login(visit('error=access_denied'))).rejects.toThrow('OAuth 授权被拒绝：access_denied');
  await expect(login(visit('code=1&state=2'))).rejects.toThrow('state 校验失败');
  let callback = '';
  const closed = login((address) => {
    callback = String(address);
    throw new Error('no browser');
  });
  await expect(closed).rejects.toThrow('打开系统浏览器失败：no browser。请手动打开授权地址：http');
  // The listener must be closed after a failed login as well, so nothing answers at its address
  // any more.
  await expect(fetch(callback)).rejects.toThrow();
});

test('logins stay off plain http, and discovered addresses too', async () => {
  // A stored token doesn't help: connecting is refused for the same reason as signing in.
  const app = mcpApp({ plain: { url: 'http://notes.example/mcp', authType: 'oauth', oauth: { accessToken: 'x' } } });
  const { manager } = app.task();
  await expect(manager.oauth.startOAuthLogin('plain')).rejects.toThrow('必须使用 https 地址');
  await expect(manager.connectServer('plain')).rejects.toThrow('必须使用 https 地址');
  // Answers every request with the same metadata. The test server may use plain http because it is
  // on this computer, while the issuer it names is not.
  const server = await startWebServer((_asked, response) =>
    json(response, { authorization_servers: ['http://10.0.0.1'] }),
  );
  ends.push(server.close);
  await expect(discoverOAuth(fetch, { url: server.url })).rejects.toThrow('地址不安全，已拒绝：http://10.0.0.1');
});

test.each([
  ['/mcp', true],
  ['', true],
  ['/mc', false],
  ['/mcp/other', false],
  ['https://bank.example/mcp', false],
])('a server that is registered as %j is signed in to: %s', async (resource, isFine) => {
  // Entries that begin with "h" are whole addresses, the others paths at this server's origin.
  const server = await startWebServer((_asked, response) =>
    json(response, { resource: /^h/.test(resource) ? resource : new URL(server.url).origin + resource }),
  );
  ends.push(server.close);
  const login = discoverOAuth(fetch, { url: `${server.url}/mcp` });
  // The metadata names no issuer, so even a good case ends in an error: the later one, which shows
  // that the check of the resource was passed.
  await expect(login).rejects.toThrow(isFine ? '未包含 authorization_servers' : '没有继续授权');
});

// Names under .invalid never resolve. `probe` swallows most failures but has to pass this one on.
test('a login at a server that can’t be found says so', async () => {
  const { manager } = mcpApp({ notes: { url: 'https://nobody.invalid/mcp', authType: 'oauth' } }).task();
  await expect(manager.oauth.startOAuthLogin('notes')).rejects.toThrow('找不到服务器 nobody.invalid');
});

test('a login opens the browser, and no other program', async () => {
  await expect(mcpApp().task().manager.openExternal('file:///etc/passwd')).rejects.toThrow('已拒绝打开');
});

// Whole addresses, bare queries, addresses without a scheme and bare codes; the code is decoded
// once, and where there is none the result is "".
test.each([
  ['code=a%2Fb&state=s', 'a/b'],
  ['localhost:3000/cb?state=s&code=a', 'a'],
  ['?error=access_denied', ''],
  ['https://me.example/back?code=a%2Fb&state=1#x', 'a/b'],
  ['?state=1&code=c', 'c'],
  [' c&state=1 ', 'c'],
  ['https://me.example/', ''],
  ['', ''],
])('the code in %j', (pasted, code) => {
  expect(extractOAuthCode(pasted)).toBe(code);
});

test('asks for a login that lasts where that is offered; knows its own addresses', () => {
  // Adding the scope rebuilds the list with single spaces; without it only the ends are trimmed,
  // and the double space inside stays.
  expect(withOfflineAccess('a  b', ['offline_access'])).toBe('a b offline_access');
  expect(withOfflineAccess(' a  b ', [])).toBe('a  b');
  expect(['http://[::1]:5/x', 'http://localhost', 'https://a.example', 'x'].map(isLoopbackUri)).toEqual([
    true,
    true,
    false,
    false,
  ]);
});

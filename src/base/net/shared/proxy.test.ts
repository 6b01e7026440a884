/*
 * Pins down how typed proxy addresses, the rules built from them and a system's proxy answers are
 * read. The first table sends text through `normalizeProxyAddress` and compares one string, the
 * resulting URL or the error text. The middle test puts one config through `buildProxyRules` and
 * `proxyLogin`, because the login gives back the credentials that the rules leave out. The last
 * table covers `parseProxyRule`.
 */
import { expect, test } from 'vitest';
import { buildProxyRules, normalizeProxyAddress, parseProxyRule, proxyLogin } from './proxy';

test.each([
  ['127.0.0.1:7890', 'http://127.0.0.1:7890'],
  [' HTTPS://me:se@cret@proxy.example:8443/path?x#y ', 'https://me:se@cret@proxy.example:8443'],
  ['[::1]:7890', 'http://[::1]:7890'],
  ['7890', 'http://127.0.0.1:7890'],
  ['70000', '端口必须在 1-65535 之间'],
  ['proxy', 'http://proxy'],
  ['127.0.0.1：7890', 'http://127.0.0.1:7890'],
  ['ｈttp：／／127。0。0。1：７８９０／', 'http://127.0.0.1:7890'],
  ['', '代理地址不能为空'],
  ['http:///path', '代理地址缺少主机'],
  ['@host:1', '认证信息格式错误'],
  ['me:pw@', '代理地址缺少主机'],
  ['[::1', 'IPv6 地址格式错误'],
  ['[::1]x', '代理地址格式错误'],
  ['[::1]:', '端口必须在 1-65535 之间'],
  ['host:port', '端口必须为数字'],
  ['socks5://host:1080', '用不了 SOCKS 代理，请填代理软件的 HTTP 端口'],
  [':8080', '代理地址缺少主机名'],
  ['ho st:80', '主机名含非法字符'],
  ['http:127.0.0.1:7890', '代理地址格式错误'],
  ['127.0.0.1.7890', '代理地址格式错误'],
  ['::1', '代理地址格式错误'],
  ['host:0', '端口必须在 1-65535 之间'],
  ['host:65536', '端口必须在 1-65535 之间'],
])('%s', (typed, expected) => {
  const address = normalizeProxyAddress(typed);
  expect(address.valid ? address.proxyUrl : address.error).toBe(expected);
});

test('credentials stay out of the rules and answer the proxy that asks for them', () => {
  // The https entry ends in a colon, so its port is "" rather than null and fails the digit check.
  // It yields no rule, and `proxyLogin` passes over it to the http entry.
  const config = { http: 'me:p%40ss@proxy.example:8080', https: 'nonsense:' };
  expect(buildProxyRules(config)).toBe('http=proxy.example:8080');
  expect(buildProxyRules(null)).toBe('');
  expect(proxyLogin(config, { host: 'proxy.example', port: 8080 })).toEqual({ username: 'me', password: 'p@ss' });
  expect(proxyLogin(config, { host: 'other.example', port: 8080 })).toBeNull();
});

test.each([
  ['PROXY 127.0.0.1:7890; DIRECT', 'http 127.0.0.1:7890'],
  ['DIRECT; QUIC a:1; socks b:2', 'socks5 b:2'],
  ['HTTPS c:3', 'https c:3'],
  ['direct', null],
  ['PROXY ;constructor x', null],
])('the system’s answer %j names %s', (rule, expected) => {
  const proxy = parseProxyRule(rule);
  expect(proxy && `${proxy.scheme} ${proxy.host}`).toBe(expected);
});

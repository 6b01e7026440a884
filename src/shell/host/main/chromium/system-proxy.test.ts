import { expect, test } from 'vitest';
import { fromEnvironment, fromMac, fromWindows, proxyFor } from './system-proxy';

const mac = `<dictionary> {
  ExceptionsList : <array> {
    0 : *.local
    1 : 169.254/16
  }
  HTTPEnable : 0
  HTTPPort : 1
  HTTPProxy : old
  HTTPSEnable : 1
  HTTPSPort : 7890
  HTTPSProxy : 127.0.0.1
  SOCKSEnable : 1
  SOCKSPort : 7891
  SOCKSProxy : 127.0.0.1
}`;
const windows = (enabled: number, server: string) =>
  `\r\nHKEY_CURRENT_USER\\...\r\n    ProxyEnable    REG_DWORD    0x${enabled}\r\n    ProxyServer    REG_SZ    ${server}\r\n    ProxyOverride    REG_SZ    10.*;<local>\r\n`;
const environment = {
  https_proxy: 'http://li:secret@proxy:8080/',
  ALL_PROXY: 'socks5://hub:1080',
  no_proxy: '.cn, a.org',
};

test.each([
  ['https://a.com', fromEnvironment(environment), 'PROXY li:secret@proxy:8080'],
  ['http://a.com', fromEnvironment(environment), 'SOCKS5 hub:1080'],
  ['https://www.a.cn', fromEnvironment(environment), 'DIRECT'],
  ['https://a.org:8443/x', fromEnvironment(environment), 'DIRECT'],
  ['https://ba.org', fromEnvironment(environment), 'PROXY li:secret@proxy:8080'],
  ['https://a.com', fromEnvironment({}), 'DIRECT'],
  ['https://a.com', fromMac(mac), 'PROXY 127.0.0.1:7890'],
  ['http://a.com', fromMac(mac), 'SOCKS5 127.0.0.1:7891'],
  ['http://printer.local', fromMac(mac), 'DIRECT'],
  ['http://169.254.1.2', fromMac(mac), 'DIRECT'],
  ['https://a.com', fromWindows(windows(1, '127.0.0.1:7890')), 'PROXY 127.0.0.1:7890'],
  ['https://a.com', fromWindows(windows(1, 'http=a:1;https=b:2')), 'PROXY b:2'],
  ['https://a.com', fromWindows(windows(0, '127.0.0.1:7890')), 'DIRECT'],
  ['http://10.0.0.1', fromWindows(windows(1, 'a:1')), 'DIRECT'],
  ['http://nas', fromWindows(windows(1, 'a:1')), 'DIRECT'],
])('%s goes through %j: %s', (address, settings, expected) => {
  expect(proxyFor(address, settings)).toBe(expected);
});

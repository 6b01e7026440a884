import { expect, test } from 'vitest';
import { INNER_ADDRESSES } from '../../../../../testing/servers/web';
import { BrowserManager } from './browser-manager';
import { BrowserTool } from './browser-tool';
import { isInternalRequestUrl } from './url-guard';

const manager = new BrowserManager({
  lookup: async (host) => [{ address: host === 'inside.example' ? '10.0.0.5' : '93.184.216.34', family: 4 }],
  route: () => {
    throw new Error('Nobody may connect');
  },
});
const call = (args: object) => new BrowserTool(manager).call({ ...args }, {} as never);

test.each<[args: object, error: string]>([
  [{ action: 'navigate' }, 'navigate 需要 url 参数（要打开的 http/https 网址）'],
  [{ action: 'navigate', url: 'nowhere' }, '无效的 URL：nowhere'],
  [{ action: 'navigate', url: 'file:///etc/passwd' }, '不支持的协议 file:，浏览器工具只允许 http/https'],
  [{ action: 'navigate', url: 'http://me:you@news.example' }, 'URL 不得携带用户名密码凭据（user:pass@ 写法）'],
  ...['mail.example', 'x.mail', 'MyBank.example', 'authors.example', 'repayment.example'].map(
    (host): [object, string] => [
      { action: 'navigate', url: `http://${host}/` },
      `域名 ${host.toLowerCase()} 命中敏感站点黑名单（银行/支付/登录/邮箱/管理后台类），已拒绝访问，请换用其他站点`,
    ],
  ),
  [{ action: 'click' }, '定位目标缺失：请提供 text（页面可见文本）或 selector（CSS 选择器）'],
  [{ action: 'type', text: '名' }, 'type 需要 input 参数（要输入的文字）'],
  [{ action: 'press_key' }, 'press_key 需要 key 参数（如 Enter/Escape/Tab）'],
])('%j is refused before a browser starts', async (args, error) => {
  expect(await call(args)).toMatchObject({ success: false, error });
  expect(manager.isRunning()).toBe(false);
});

test.each(INNER_ADDRESSES)('%s is never opened', async (url) => {
  const error = expect.stringMatching(/\(SSRF protection\)$/);
  expect(await call({ action: 'navigate', url })).toMatchObject({ success: false, error });
  expect(manager.isRunning()).toBe(false);
});

test('the requests of a page pass by their address', () => {
  const refused = [
    'x',
    'file:///a',
    'about:blank',
    'http://a.localhost/',
    'http://127.0.0.1:8/',
    'ws://news.example',
    'https://[fd00::1]/',
  ];
  const passing = [
    'data:,a',
    'blob:http://news.example/1',
    'https://news.example/',
    'http://inside.example/',
    'https://mybank.example',
  ];
  expect(refused.filter((url) => !isInternalRequestUrl(url))).toEqual([]);
  expect(passing.filter(isInternalRequestUrl)).toEqual([]);
});

/*
 * Starts the application with a stored proxy, played by a local server that notes each CONNECT
 * request and lets none through. Requests without a login get a 407, which makes the browser ask
 * again with credentials; those with one get a 502.
 */
import { createServer } from 'node:http';
import { expect, test } from 'vitest';
import { listen } from '../../../testing/servers/listen';
import { startApp } from '../../harness/app';

test('the stored proxy is used from the start, gets the credentials that it asks for, and sees no request but ours', async () => {
  const requests: string[] = [];
  const proxy = createServer().on('connect', ({ url, headers }, socket) => {
    const login = headers['proxy-authorization'];
    requests.push(`${url} ${login && Buffer.from(login.replace('Basic ', ''), 'base64')}`);
    const refusal = login ? '502 Bad Gateway' : '407 Who are you\r\nProxy-Authenticate: Basic realm="office"';
    socket.end(`HTTP/1.1 ${refusal}\r\nContent-Length: 0\r\n\r\n`);
  });
  // The %40 stands for an @ inside the password, so the proxy must receive pass@word.
  const address = `me:pass%40word@127.0.0.1:${await listen(proxy)}`;

  const aiConfig = { baseUrl: 'https://model.example/v1', apiKey: 'k', model: 'm' };
  const app = await startApp({ data: { proxyConfig: { mode: 'manual', https: address }, aiConfig } });
  await app.page.evaluate(() => fetch('https://weather.example').catch(() => {}));
  expect(requests.splice(0)).toEqual(['weather.example:443 undefined', 'weather.example:443 me:pass@word']);
  await app.page.evaluate(() => window.callAI?.([{ role: 'user', content: '在吗' }], () => {}).catch(() => {}));
  // Failed calls may be repeated, so a set is compared: whatever the number, each request carries
  // the login at once.
  expect(new Set(requests)).toEqual(new Set(['model.example:443 me:pass@word']));
  expect(app.log()).not.toContain('pass');
  proxy.close();
});

import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';

const PATH = '/callback';
const TEXT = 'text/plain; charset=utf-8';
const DONE = `<!doctype html><html lang="zh-CN"><meta charset="utf-8"><title>Lorwen</title>
<body style="font:16px/1.8 sans-serif;text-align:center;padding-top:20vh"><h1>授权完成</h1>
<p>你可以关闭这个窗口，回到Lorwen继续。</p></body></html>`;

export interface LoopbackCallback {
  redirectUri: string;
  /** What the browser brings back when the user has agreed. */
  onCode: Promise<{ code: string; state: string | null }>;
  close(): void;
}

/** Waits on a port of its own for the browser to come back from one login. */
export async function startLoopbackCallback(timeoutMs: number): Promise<LoopbackCallback> {
  let settle!: { resolve(found: { code: string; state: string | null }): void; reject(error: Error): void };
  const onCode = new Promise<{ code: string; state: string | null }>((resolve, reject) => {
    settle = { resolve, reject };
  });
  onCode.catch(() => {});
  const server = createServer(({ url = '' }, response) => {
    if (!URL.canParse(url, 'http://127.0.0.1')) return reply(response, 400, 'Bad Request');
    const { pathname, searchParams } = new URL(url, 'http://127.0.0.1');
    if (pathname !== PATH) return reply(response, 404, 'Not Found');
    const refused = searchParams.get('error');
    const code = searchParams.get('code');
    if (refused) {
      const reason = searchParams.get('error_description')?.trim() || refused;
      reply(response, 400, `OAuth 授权失败：${reason}`);
      end(new Error(`OAuth 授权被拒绝：${reason}`));
    } else if (code) {
      reply(response, 200, DONE, 'text/html; charset=utf-8');
      settle.resolve({ code, state: searchParams.get('state') });
      end();
    } else reply(response, 400, '缺少 code 参数');
  });
  const end = (reason = new Error('OAuth 回调服务器已关闭')): void => {
    clearTimeout(timer);
    settle.reject(reason);
    server.close();
  };
  const seconds = Math.round(timeoutMs / 1000);
  const late = new Error(`OAuth 回调等待超时（${seconds}s），请在浏览器完成授权后重试`);
  const timer = setTimeout(() => end(late), timeoutMs).unref();
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject).listen(0, '127.0.0.1', resolve);
  });
  server.on('error', end);
  const { port } = server.address() as AddressInfo;
  return { redirectUri: `http://127.0.0.1:${port}${PATH}`, onCode, close: () => end() };
}

function reply(response: ServerResponse, status: number, text: string, type = TEXT): void {
  response.writeHead(status, { 'Content-Type': type, Connection: 'close' }).end(text);
}

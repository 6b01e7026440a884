/*
 * Downloads a file over http or https, following redirects by hand so that the protocol of every
 * hop can be checked. Each hop is one `request` with its own `Silence`, whose signal ends both the
 * fetch and the writing to disk. The size is counted while the data streams through, not taken
 * from what the server announces.
 */
import { createWriteStream } from 'node:fs';
import { Readable, Transform } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { ReadableStream } from 'node:stream/web';
import { locationOf } from '../../../../base/net/shared/redirect';

interface DownloadOptions {
  fetch: typeof fetch;
  /** How long nothing may come; 60 s unless given. */
  silenceMs?: number;
  maxBytes?: number;
}

const HINT = '（国内网络访问 GitHub 不稳定，建议改用「下载链接」或「本地文件」方式安装）';
const BROWSER =
  'Mozilla/5.0 (Windows NT 10.0; Win64; x64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/120.0.0.0 Safari/537.36';
const MAX_REDIRECTS = 5;
const MAX_BYTES = 200 * 1024 * 1024;

/** Saves what an address gives. `isSecure` tells whether nobody on the way could have changed it. */
export async function downloadFile(
  url: string,
  path: string,
  options: DownloadOptions,
): Promise<{ isSecure: boolean }> {
  let isSecure = true;
  let address = new URL(url);
  // The first request isn't a redirect, so up to six are made: five redirects are followed, and a
  // sixth ends in the error below.
  for (let redirects = 0; redirects <= MAX_REDIRECTS; redirects++) {
    if (!/^https?:$/.test(address.protocol)) throw new Error('下载地址跳转到了不支持的链接');
    // Once false it stays false: http that leads on to https still counts as insecure.
    isSecure &&= address.protocol === 'https:';
    const next = await request(address, path, options);
    if (!next) return { isSecure };
    // Tested before the next request, so nothing is sent to the plain address. Going from http to
    // https is allowed.
    if (address.protocol === 'https:' && next.protocol === 'http:')
      throw new Error('下载地址从加密链接跳转到了不加密的链接，已停止');
    address = next;
  }
  throw new Error(`下载地址跳转超过 ${MAX_REDIRECTS} 次`);
}

/** Gives the address that the server leads to, or null once the file is saved. */
async function request(address: URL, path: string, options: DownloadOptions): Promise<URL | null> {
  const { fetch, silenceMs = 60_000, maxBytes = MAX_BYTES } = options;
  const silence = new Silence(silenceMs);
  try {
    const { signal } = silence;
    const response = await fetch(address, { headers: { 'User-Agent': BROWSER }, redirect: 'manual', signal });
    const location = locationOf(response);
    if (response.status !== 200) {
      await response.body?.cancel();
      // The location may be relative: `/packed` is resolved against the address just asked.
      if (response.status >= 300 && response.status < 400 && location) return new URL(location, address);
      // The installer recognises this wording and tries its next branch name on it.
      throw new Error(`HTTP ${response.status}`);
    }
    let bytes = 0;
    const watched = new Transform({
      transform(chunk: Buffer, _encoding, done) {
        silence.heard();
        bytes += chunk.length;
        // A file of exactly `maxBytes` passes. One byte more fails the pipeline, which stops the
        // download.
        done(bytes > maxBytes ? new Error(`下载的文件超过 ${maxBytes / 1024 / 1024} MB，已停止`) : null, chunk);
      },
    });
    const body = Readable.fromWeb((response.body ?? new Response('').body) as ReadableStream);
    await pipeline(body, watched, createWriteStream(path), { signal });
    return null;
  } catch (error) {
    // Aborting surfaces as a general abort error, so the message given by `Silence` is thrown in
    // its place.
    throw silence.signal.aborted ? silence.signal.reason : error;
  } finally {
    silence.end();
  }
}

/** Ends a download once the server has said nothing for too long. */
class Silence {
  private readonly ending = new AbortController();
  private timer: NodeJS.Timeout;
  /**
   * Has to stand after `ending`, since fields are set in order.
   */
  readonly signal = this.ending.signal;

  constructor(private readonly ms: number) {
    // The clock starts before the request is sent, so it covers connecting and waiting for the
    // first data too.
    this.timer = this.wait(`下载超时：60 秒内无法连接或无响应${HINT}`);
  }

  heard(): void {
    clearTimeout(this.timer);
    this.timer = this.wait(`下载超时：60 秒没有新数据，连接可能已断开${HINT}`);
  }

  end(): void {
    clearTimeout(this.timer);
  }

  private wait(message: string): NodeJS.Timeout {
    return setTimeout(() => this.ending.abort(new Error(message)), this.ms);
  }
}

/*
 * Talks to an MCP server over two channels: a long event stream that brings messages in, and a
 * POST for each message that goes out. Opening the stream starts a background reader; the server's
 * endpoint event then names the address for the POSTs, and sends that came earlier wait for it.
 * One abort controller covers both channels, so a lost stream, a long silence or a close ends all
 * of it at once.
 */
import { exactJson } from '../../../base/data/shared/exact-json';
import { timerMs } from '../../../base/data/shared/timers';
import { EventStreamParser, type ServerEvent } from '../../../base/net/shared/event-stream';
import { shownAddress } from '../shared/server-address';
import {
  detailOf,
  fetchWithin,
  HttpRefusal,
  type HttpServer,
  headersOf,
  readEvents,
  receiveMessage,
  refuseWebPage,
  within,
} from './http-requests';
import type { JsonRpcMessage, McpTransport, TransportEvents } from './transport';

/**
 * The message in watchIdle names the five minutes in words, so the two must change together.
 */
const SSE_IDLE_TIMEOUT_MS = 5 * 60 * 1000;

/** The older way: one long stream brings all answers, and names the address that messages are sent to. */
export class SseTransport implements McpTransport {
  readonly mode = 'sse';
  isAlive = true;
  protocolVersion?: string;
  private readonly closing = new AbortController();
  /**
   * Empty until the endpoint event has come, which is how endpointKnown tells that it has to wait.
   */
  private endpointUrl = '';
  /** What waits for the address that messages are sent to. */
  private waiting: { go(): void; fail(reason: Error): void }[] = [];
  private idleTimer: NodeJS.Timeout | undefined;
  private events: TransportEvents = { onMessage() {}, onLost() {} };

  constructor(private readonly server: HttpServer) {}

  /**
   * Settles once the stream is open, which may be before the endpoint is known; send does that
   * waiting.
   */
  async start(events: TransportEvents): Promise<void> {
    this.events = events;
    const { url, timeout, fetch, getAuthToken } = this.server;
    const { signal } = this.closing;
    // Limits the opening only, the token's lookup included. It is cleared in the finally block, or
    // it would cut off the running stream.
    const timer = setTimeout(() => this.closing.abort(), timerMs(timeout));
    try {
      const token = (await getAuthToken?.()) ?? '';
      const headers = headersOf({ Accept: 'text/event-stream' }, this.server, token);
      const response = await fetchWithin(fetch, url, { headers, signal });
      if (!response.ok) throw new HttpRefusal(response.status, await detailOf(response), 'MCP SSE 建连失败');
      refuseWebPage(response);
      // Not awaited, since it runs as long as the stream does; it reports its errors through lose.
      void this.listen(response);
    } catch (error) {
      throw signal.aborted ? new Error(`MCP SSE 建连超时 (${timeout}ms): ${shownAddress(url)}`) : error;
    } finally {
      clearTimeout(timer);
    }
  }

  private async listen(response: Response): Promise<void> {
    this.watchIdle();
    try {
      for await (const event of readEvents(response, new EventStreamParser(), () => this.watchIdle())) {
        this.take(event);
        // A refused endpoint ends the connection from within take, so nothing more is read.
        if (!this.isAlive) return;
      }
      // Even an orderly end is a loss, because answers could no longer arrive.
      this.lose(new Error('MCP SSE 长连被服务器断开'));
    } catch (error) {
      // After close, the abort can make reading fail and lead here; lose then does nothing, as
      // isAlive is already false.
      this.lose(error as Error);
    }
  }

  private take({ type, data }: ServerEvent): void {
    if (type === 'endpoint') this.takeEndpoint(data.trim());
    if (type === 'message') receiveMessage(data, this.server, this.events.onMessage);
  }

  /** Only within the server's own origin: messages and tokens go there. */
  private takeEndpoint(data: string): void {
    const { origin } = new URL(this.server.url);
    const endpoint = URL.canParse(data, this.server.url) ? new URL(data, this.server.url) : null;
    if (endpoint?.origin !== origin) {
      const reason = endpoint
        ? `MCP SSE endpoint 与服务器不同源（${endpoint.origin} ≠ ${origin}），已拒连（防凭据外泄）`
        : `MCP SSE 服务器给了非法 endpoint 地址: ${data}`;
      this.lose(new Error(reason));
      return;
    }
    // Set before the waiters go on, since they read it next. Taking them out of the list keeps a
    // second endpoint event from calling them again.
    this.endpointUrl = endpoint.href;
    for (const { go } of this.waiting.splice(0)) go();
  }

  private watchIdle(): void {
    clearTimeout(this.idleTimer);
    // Without this check, data that arrives late would set a new timer on a closed connection.
    if (!this.isAlive) return;
    this.idleTimer = setTimeout(
      () => this.lose(new Error('MCP SSE 长连连续 5 分钟无数据，判定连接已死')),
      SSE_IDLE_TIMEOUT_MS,
    ).unref();
  }

  /**
   * For ends that nobody asked for: the first one is reported to onLost, later ones are ignored.
   * close calls end directly and so reports no loss.
   */
  private lose(reason: Error): void {
    if (!this.isAlive) return;
    this.end(reason);
    this.events.onLost(reason);
  }

  private end(reason: Error): void {
    // Must come before the abort, so that the failures it sets off find the connection already
    // closed.
    this.isAlive = false;
    clearTimeout(this.idleTimer);
    for (const { fail } of this.waiting.splice(0)) fail(reason);
    this.closing.abort();
  }

  /**
   * Settles when the server has accepted the POST; the answer comes later, as a message event on
   * the stream.
   */
  async send(message: JsonRpcMessage): Promise<void> {
    const { name, timeout, fetch, getAuthToken } = this.server;
    if (!this.isAlive) throw new Error(`MCP 传输已关闭 (${name})，无法发送`);
    // This wait has a time limit of its own before that of the POST begins: with a timeout of
    // 30000 ms, a send can take up to about 60000 ms.
    await this.endpointKnown();
    const late = `MCP SSE 投递超时 (${timeout}ms): ${message.method ?? 'notification'}`;
    await within(timeout, this.closing.signal, late, async (signal) => {
      const token = (await getAuthToken?.()) ?? '';
      const headers = headersOf({ 'Content-Type': 'application/json' }, this.server, token);
      if (this.protocolVersion) headers.set('MCP-Protocol-Version', this.protocolVersion);
      const init = { method: 'POST', headers, body: exactJson(message), signal };
      const response = await fetchWithin(fetch, this.endpointUrl, init);
      if (!response.ok) throw new Error(`MCP SSE 传输投递失败 (HTTP ${response.status}): ${await detailOf(response)}`);
      // The response's body is not needed, and cancelling it lets go of the connection.
      await response.body?.cancel();
    });
  }

  private endpointKnown(): Promise<void> {
    if (this.endpointUrl) return Promise.resolve();
    const { url, timeout } = this.server;
    return new Promise((resolve, reject) => {
      const late = `MCP SSE 服务器未下发 endpoint 地址 (等待 ${timeout}ms): ${shownAddress(url)}`;
      // The callback can name waiter before its declaration because it runs later, when the
      // constant has been set.
      const timer = setTimeout(() => waiter.fail(new Error(late)), timerMs(timeout));
      const settled =
        <T>(settle: (value: T) => void) =>
        (value: T) => {
          clearTimeout(timer);
          settle(value);
        };
      // Either way the timer is cleared. A waiter that timed out stays in the list, where a later
      // call has no effect on its settled promise.
      const waiter = { go: settled<void>(resolve), fail: settled<Error>(reject) };
      this.waiting.push(waiter);
    });
  }

  async close(): Promise<void> {
    if (this.isAlive) this.end(new Error(`MCP 传输已关闭 (${this.server.name})`));
  }
}

/*
 * Sends each message to an MCP server as its own POST and hands on what the response holds, be it
 * plain JSON or an event stream. The session id that the server gives is kept and goes with later
 * requests, and so does the protocol version once it is set. A send renews a refused token once,
 * and a stream that ends too early is asked for again from its last event. When the server no
 * longer knows the session, SessionGone tells the caller, who can drop it with forgetSession.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { exactJson } from '../../../base/data/shared/exact-json';
import type { JsonRecord } from '../../../base/data/shared/objects';
import { EventStreamParser } from '../../../base/net/shared/event-stream';
import {
  detailOf,
  fetchWithin,
  HttpRefusal,
  type HttpServer,
  headersOf,
  readEvents,
  readText,
  receiveMessage,
  refuseWebPage,
  TooLarge,
  within,
} from './http-requests';
import { type JsonRpcMessage, type McpTransport, SessionGone, type TransportEvents } from './transport';

const SESSION = 'Mcp-Session-Id';
const GOODBYE_MS = 3000;
/**
 * Holds until the server names a waiting time of its own in the stream.
 */
const RETRY_MS = 1000;
const NO_ANSWER = '服务器没有给出回答';

/** One address for all: each message is a request of its own, whose response carries the answer. */
export class StreamableTransport implements McpTransport {
  readonly mode = 'streamable';
  protocolVersion?: string;
  isAlive = true;
  private sessionId = '';
  private readonly closing = new AbortController();
  private onMessage: TransportEvents['onMessage'] = () => {};

  constructor(private readonly server: HttpServer) {}

  /**
   * Makes no request; whether the server can be reached shows with the first send.
   */
  async start({ onMessage }: TransportEvents): Promise<void> {
    this.onMessage = onMessage;
  }

  /**
   * Both belong to one session, and while they are empty the requests go out without their
   * headers.
   */
  forgetSession(): void {
    this.sessionId = '';
    this.protocolVersion = undefined;
  }

  /**
   * For a request, this settles only after its answer has been handed to onMessage; for other
   * messages, once the server has accepted them.
   */
  async send(message: JsonRpcMessage): Promise<void> {
    const { name, getAuthToken, refreshAuthToken } = this.server;
    if (!this.isAlive) throw new Error(`MCP 传输已关闭 (${name})，无法发送`);
    const token = (await getAuthToken?.()) ?? '';
    try {
      await this.post(message, token);
    } catch (error) {
      // Only a 401 is worth another try, and only where a token can be renewed; all else goes
      // straight to the caller.
      if (!(error instanceof HttpRefusal) || error.status !== 401 || !refreshAuthToken) throw error;
      // The refused token is passed along, so the refresh can tell which one no longer works.
      const fresh = await refreshAuthToken(token);
      if (!fresh) throw new Error(`MCP HTTP 请求被拒绝 (HTTP 401): ${error.detail || '认证失败，且 token 刷新不可用'}`);
      // Outside the try, so a second 401 is thrown and there is no endless round of refreshing.
      await this.post(message, fresh);
    }
  }

  /** The time limit covers the whole exchange, to the end of a streamed answer. */
  private post(message: JsonRpcMessage, token: string): Promise<void> {
    const { timeout, url, fetch } = this.server;
    const late = `MCP HTTP 请求超时 (${timeout}ms): ${message.method ?? 'notification'}`;
    const usual = { 'Content-Type': 'application/json', Accept: 'application/json, text/event-stream' };
    return within(timeout, this.closing.signal, late, async (signal) => {
      // Kept before waiting, because another send or forgetSession may change the field meanwhile,
      // and refuse must judge by the session that was sent.
      const sentSession = this.sessionId;
      const init = { method: 'POST', headers: this.headers(usual, token), body: exactJson(message), signal };
      const response = await fetchWithin(fetch, url, init);
      await this.refuse(response, sentSession);
      // A response without the header leaves the known session in place.
      this.sessionId = response.headers.get(SESSION) || this.sessionId;
      // Some servers hold the response open even where nothing is to come.
      const awaits = message.id !== undefined && message.method !== undefined;
      if (!awaits) return response.body?.cancel();
      refuseWebPage(response);
      if (isEventStream(response)) await this.readAnswer(response, message, token, signal);
      else if (!isAnswer(this.receive(await readText(response)), message)) throw new Error(NO_ANSWER);
    });
  }

  private headers(usual: Record<string, string>, token: string): Headers {
    const headers = headersOf(usual, this.server, token);
    if (this.sessionId) headers.set(SESSION, this.sessionId);
    if (this.protocolVersion) headers.set('MCP-Protocol-Version', this.protocolVersion);
    return headers;
  }

  /**
   * With a session sent, a 404 or a 400 whose text mentions a session means it is gone. A 404
   * without a session, or a 400 that says "bad params", stays an ordinary refusal.
   */
  private async refuse(response: Response, sentSession: string): Promise<void> {
    const { ok, status } = response;
    if (ok) return;
    const detail = await detailOf(response);
    // Servers that were started anew know nothing of earlier sessions, and have not taken the message.
    if (sentSession && (status === 404 || (status === 400 && /session/i.test(detail))))
      throw new SessionGone(`MCP 会话已失效（HTTP ${status}）`);
    throw new HttpRefusal(status, detail);
  }

  /** A server may end the stream before the answer has come, and goes on with it when asked. */
  private async readAnswer(
    first: Response,
    message: JsonRpcMessage,
    token: string,
    signal: AbortSignal,
  ): Promise<void> {
    let lastEventId = '';
    let retryMs = RETRY_MS;
    // Each round reads one response to its end; only the answer, or an error, leads out.
    for (let response = first; ; ) {
      const parser = new EventStreamParser();
      let isAnswered = false;
      try {
        for await (const { type, data } of readEvents(response, parser)) {
          // Events without data have no message to hand on, but the parser can still take an id
          // from them.
          if (type !== 'message' || !data) continue;
          isAnswered ||= isAnswer(this.receive(data), message);
        }
      } catch (error) {
        // A broken stream can be taken up again only if some event had an id. Running out of time
        // or size is final.
        const isLost = signal.aborted || error instanceof TooLarge || !(parser.lastEventId || lastEventId);
        if (isLost) throw error;
      }
      // Each round has a new parser, so the id and waiting time of earlier rounds must be kept
      // when this one brought none.
      lastEventId = parser.lastEventId || lastEventId;
      retryMs = parser.retryMs ?? retryMs;
      if (isAnswered) return;
      if (!lastEventId) throw new Error(NO_ANSWER);
      // The pause counts against the time limit too. If the server asked for 5000 ms, that
      // replaces the 1000 here and in later rounds.
      await pause(retryMs, undefined, { signal });
      const headers = this.headers({ Accept: 'text/event-stream', 'Last-Event-ID': lastEventId }, token);
      // This is a GET that asks for the rest of the stream; posting the message again could make
      // the server carry it out twice.
      response = await fetchWithin(this.server.fetch, this.server.url, { headers, signal });
      if (!response.ok) throw new HttpRefusal(response.status, await detailOf(response));
    }
  }

  private receive(text: string): Record<string, unknown> {
    // An empty text gives an object without an id, which never counts as the answer.
    return text.trim() ? receiveMessage(text, this.server, this.onMessage) : {};
  }

  async close(): Promise<void> {
    if (!this.isAlive) return;
    this.isAlive = false;
    // Ends the requests still running. The goodbye below needs a signal of its own, since this one
    // is already aborted.
    this.closing.abort();
    if (!this.sessionId) return;
    const init = { method: 'DELETE', headers: this.headers({}, ''), signal: AbortSignal.timeout(GOODBYE_MS) };
    // The goodbye is a courtesy: a server that refuses it or can't be reached must not make
    // closing fail.
    const answer = await fetchWithin(this.server.fetch, this.server.url, init).catch(() => null);
    await answer?.body?.cancel().catch(() => {});
  }
}

/**
 * The id alone is not enough, since a server numbers its own requests: { id: 3, method: "ping" }
 * is not the answer to request 3.
 */
const isAnswer = (received: JsonRecord, { id }: JsonRpcMessage): boolean =>
  received.id === id && received.method === undefined;

/**
 * The header may go on after the type, as in "text/event-stream; charset=utf-8", so a part of it
 * is enough.
 */
const isEventStream = (response: Response): boolean =>
  response.headers.get('content-type')?.includes('text/event-stream') === true;

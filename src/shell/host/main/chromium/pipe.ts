import { EventEmitter } from 'node:events';
import type { Readable, Writable } from 'node:stream';
import type { CDPSession } from 'playwright-core';

/** The commands and events of one page, or of the browser itself, typed as Playwright types them. */
export interface BrowserSession {
  readonly send: CDPSession['send'];
  readonly on: CDPSession['on'];
}

interface Message {
  id?: number;
  sessionId?: string;
  method: string;
  params?: unknown;
  result?: unknown;
  error?: { message: string };
}

interface Waiting {
  resolve(result: unknown): void;
  reject(error: Error): void;
}

/**
 * The browser's debugging protocol over two pipes, so that no port is opened. Messages are JSON texts, each followed
 * by a zero byte. Playwright speaks it, too, but costs 85 MB of memory and half a second at every start.
 */
export class BrowserPipe {
  private readonly events = new Map<string | undefined, EventEmitter>();
  private readonly waiting = new Map<number, Waiting>();
  private lastId = 0;
  private unfinished: Buffer[] = [];
  readonly browser = this.session();

  constructor(
    private readonly output: Writable,
    input: Readable,
  ) {
    input.on('data', (bytes: Buffer) => this.read(bytes));
    input.on('close', () => this.end());
    for (const pipe of [input, output]) pipe.on('error', () => {}); // The browser is gone; `close` follows.
  }

  /** Without an id: the browser itself. */
  session(sessionId?: string): BrowserSession {
    const events = new EventEmitter();
    this.events.set(sessionId, events);
    const send = (method: string, params: unknown = {}): Promise<unknown> =>
      new Promise((resolve, reject) => {
        if (this.output.destroyed) return reject(new Error('The browser is gone'));
        const id = ++this.lastId;
        this.waiting.set(id, { resolve, reject });
        this.output.write(`${JSON.stringify({ id, sessionId, method, params })}\0`);
      });
    const on = (event: string, listener: (payload: unknown) => void) => events.on(event, listener);
    return { send, on } as unknown as BrowserSession;
  }

  private read(bytes: Buffer): void {
    let start = 0;
    for (let end = bytes.indexOf(0); end >= 0; end = bytes.indexOf(0, start)) {
      const text = Buffer.concat([...this.unfinished, bytes.subarray(start, end)]).toString();
      this.unfinished = [];
      start = end + 1;
      this.take(JSON.parse(text) as Message);
    }
    if (start < bytes.length) this.unfinished.push(bytes.subarray(start));
  }

  private take({ id, sessionId, method, params, result, error }: Message): void {
    if (id === undefined) {
      this.events.get(sessionId)?.emit(method, params);
      return;
    }
    const { resolve, reject } = this.waiting.get(id)!;
    this.waiting.delete(id);
    if (error) reject(new Error(error.message));
    else resolve(result);
  }

  private end(): void {
    for (const { reject } of this.waiting.values()) reject(new Error('The browser is gone'));
    this.waiting.clear();
  }
}

import type { Agent } from 'node:http';
import type { Readable } from 'node:stream';
import type { RequestInit as NodeRequestInit } from 'node-fetch';

/** `fetch` with a way to choose the connection. */
export type AgentFetch = (address: string | URL, init?: RequestInit & { agent?: Agent }) => Promise<Response>;

/**
 * Node's own `fetch` knows no agents, and gives up a request after five minutes without an answer.
 * A failure of the connection is rejected as it is, a cancelled request with its signal's reason.
 */
export const nodeFetch: AgentFetch = async (address, init) => {
  const { default: request } = await import('node-fetch');
  const signal = init?.signal;
  signal?.throwIfAborted();
  try {
    const { body, status, statusText, headers, url } = await request(address, init as NodeRequestInit);
    const isEmpty = !body || [101, 204, 205, 304].includes(status);
    const content = isEmpty ? null : webStream(body as Readable, signal);
    const response = new Response(content, { status, statusText, headers: linesOf(headers.raw()) });
    return Object.defineProperty(response, 'url', { value: url });
  } catch (error) {
    throw signal?.aborted ? signal.reason : causeOf(error);
  }
};

/** One line for each cookie: their texts hold commas. */
const linesOf = (headers: Record<string, string[]>): [string, string][] =>
  Object.entries(headers).flatMap(([name, values]) => values.map((value): [string, string] => [name, value]));

/** The system's own reason, without the address that may hold a key. */
function causeOf(error: unknown): unknown {
  const { message, code } = error as NodeJS.ErrnoException;
  const reason = /^request to .* failed, reason: (.*)$/s.exec(message)?.[1];
  return reason === undefined ? error : Object.assign(new Error(reason || code), { code });
}

/** A body that nobody reads can be cancelled, which closes its connection. */
function webStream(body: Readable, signal?: AbortSignal | null): ReadableStream<Uint8Array> {
  // Nobody may be reading when the connection breaks.
  body.on('error', () => {});
  const chunks = body[Symbol.asyncIterator]();
  return new ReadableStream(
    {
      async pull(stream) {
        try {
          const { done, value } = await chunks.next();
          if (done) stream.close();
          else stream.enqueue(value);
        } catch (error) {
          stream.error(signal?.aborted ? signal.reason : error);
        }
      },
      cancel: () => void body.destroy(),
    },
    { highWaterMark: 0 },
  );
}

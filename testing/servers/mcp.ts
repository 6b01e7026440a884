import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import { listen } from './listen';

export interface Asked {
  method: string;
  path: string;
  headers: IncomingMessage['headers'];
  text: string;
  /** The text as JSON-RPC. */
  message: { id?: number; method?: string; params?: Record<string, unknown> };
}

export type Handler = (asked: Asked, response: ServerResponse) => unknown;

/** A local web server that notes what it is asked. */
export async function startWebServer(handle: Handler, port = 0) {
  const requests: Asked[] = [];
  const server = createServer(async (request, response) => {
    let text = '';
    for await (const chunk of request) text += chunk;
    const { method = '', url = '', headers } = request;
    const message = text.startsWith('{') ? JSON.parse(text) : {};
    const asked = { method, path: url, headers, text, message };
    requests.push(asked);
    await handle(asked, response);
  });
  const url = `http://127.0.0.1:${await listen(server, port)}`;
  return {
    requests,
    url,
    /** How often a method of the protocol was called. */
    count: (method: string): number => requests.filter(({ message }) => message.method === method).length,
    close(): Promise<void> {
      server.closeAllConnections();
      return new Promise((done) => server.close(() => done()));
    },
  };
}

export function json(response: ServerResponse, body: unknown, status = 200, headers = {}): void {
  response.writeHead(status, { 'Content-Type': 'application/json', ...headers }).end(JSON.stringify(body));
}

/** What a server with the one tool "echo" answers. */
export function resultOf({ method, params }: Asked['message']): unknown {
  if (method === 'initialize')
    return { protocolVersion: params?.protocolVersion, capabilities: { tools: {} }, serverInfo: { name: 'test' } };
  if (method === 'tools/list') return { tools: [{ name: 'echo', description: 'Says it again' }] };
  return { content: [{ type: 'text', text: JSON.stringify(params?.arguments) }] };
}

/** Answers in the plainest way; messages without an id are only taken. */
export function answer({ message }: Asked, response: ServerResponse, headers = {}): void {
  if (message.id === undefined) response.writeHead(202).end();
  else json(response, { jsonrpc: '2.0', id: message.id, result: resultOf(message) }, 200, headers);
}

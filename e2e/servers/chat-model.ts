import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';

/** What the next request gets. */
export type Answer =
  /** Pieces of text, streamed in the form that the request's protocol has. */
  | { text: string[]; thinking?: string[]; stopReason?: string; usage?: object }
  /** Raw lines of an event stream; a number waits that many milliseconds, a promise until it settles. */
  | { lines: (string | number | Promise<void>)[]; thenCut?: boolean }
  /** A whole answer. */
  | { status: number; body?: unknown }
  /** Takes the request and says nothing. */
  | { silent: true };

export interface ModelRequest {
  path: string;
  headers: Record<string, string | string[] | undefined>;
  body: { model: string; messages: { role: string; content: unknown }[]; max_tokens: number; [field: string]: unknown };
}

/** A model service with scripted answers, for both protocols. Pages ask it directly, so it answers their preflight. */
export interface ModelServer {
  /** Base address for Chat Completions; with "/anthropic" behind it, for the Messages protocol. */
  url: string;
  requests: ModelRequest[];
  /** Answers in the order of the requests; the last one stays. */
  answer(...answers: Answer[]): void;
  close(): Promise<void>;
}

/** What the server says that it has, when asked for its models. */
export const MODELS = ['lorwen-chat', 'lorwen-thinks'];

const CORS = {
  'Access-Control-Allow-Origin': '*',
  'Access-Control-Allow-Headers': 'authorization, content-type, x-api-key, anthropic-version',
};

export async function startModelServer(...first: Answer[]): Promise<ModelServer> {
  let answers: Answer[] = first.length > 0 ? first : [{ text: ['你好'] }];
  const requests: ModelRequest[] = [];

  const server = createServer(async (request, response) => {
    if (request.method === 'OPTIONS') return response.writeHead(204, CORS).end();
    if (request.method === 'GET')
      return response.writeHead(200, CORS).end(JSON.stringify({ data: MODELS.map((id) => ({ id })) }));
    let text = '';
    for await (const chunk of request) text += chunk;
    const path = request.url ?? '';
    requests.push({ path, headers: request.headers, body: JSON.parse(text || '{}') });
    const answer = answers.length > 1 ? answers.shift()! : answers[0]!;
    await respond(response, answer, path.endsWith('/messages'));
  });
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done));

  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    requests,
    answer(...next) {
      answers = next;
    },
    close() {
      server.closeAllConnections();
      return new Promise((done) => server.close(() => done()));
    },
  };
}

async function respond(response: ServerResponse, answer: Answer, anthropic: boolean): Promise<void> {
  if ('silent' in answer) return;
  if ('status' in answer) {
    response.writeHead(answer.status, { ...CORS, 'Content-Type': 'application/json' });
    response.end(typeof answer.body === 'string' ? answer.body : JSON.stringify(answer.body ?? {}));
    return;
  }
  response.writeHead(200, { ...CORS, 'Content-Type': 'text/event-stream' });
  const lines = 'lines' in answer ? answer.lines : streamLines(answer, anthropic);
  for (const line of lines) {
    if (typeof line === 'string') response.write(`${line}\n`);
    else await (typeof line === 'number' ? new Promise((done) => setTimeout(done, line)) : line);
  }
  if ('lines' in answer && answer.thenCut) response.destroy();
  else response.end();
}

type TextAnswer = Extract<Answer, { text: string[] }>;

function streamLines({ text, thinking = [], stopReason = 'stop', usage }: TextAnswer, anthropic: boolean): string[] {
  const frames = anthropic
    ? [
        ...thinking.map((piece) => ({
          type: 'content_block_delta',
          delta: { type: 'thinking_delta', thinking: piece },
        })),
        ...text.map((piece) => ({ type: 'content_block_delta', delta: { type: 'text_delta', text: piece } })),
        { type: 'message_delta', delta: { stop_reason: stopReason }, usage },
      ]
    : [
        ...thinking.map((piece) => ({ choices: [{ delta: { reasoning_content: piece } }] })),
        ...text.map((piece) => ({ choices: [{ delta: { content: piece } }] })),
        { choices: [{ delta: {}, finish_reason: stopReason }], usage },
      ];
  return [...frames.flatMap((frame) => [`data: ${JSON.stringify(frame)}`, '']), 'data: [DONE]', ''];
}

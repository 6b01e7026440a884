import { createServer, type ServerResponse } from 'node:http';
import { deferred } from '../deferred';
import { listen } from './listen';

/** What a request gets. */
export type Answer =
  | Reply
  /** Raw lines of an event stream; a number waits that many milliseconds, a promise until it settles. */
  | { lines: (string | number | Promise<void>)[]; thenCut?: boolean }
  /** A whole answer. */
  | { status: number; body?: unknown; headers?: Record<string, string> }
  /** Takes the request and says nothing. */
  | { silent: true };

/** Pieces of text and calls of tools, in the form that the request's protocol has; streamed unless it asks for one answer. */
export interface Reply {
  text?: string[];
  thinking?: string[];
  /** Chat Completions only. Their arguments arrive in pieces, cut at any character. */
  calls?: { name: string; args: object; id?: string }[];
  stopReason?: string;
  usage?: object;
  /** Behind the pieces the whole reply comes once more, and alone tells the usage. */
  isRepeated?: boolean;
}

export interface ModelRequest {
  path: string;
  headers: Record<string, string | string[] | undefined>;
  body: {
    model: string;
    messages: SentMessage[];
    max_tokens: number;
    tools?: { type: string; function: { name: string; description: string; parameters: object } }[];
    [field: string]: unknown;
  };
}

export interface SentMessage {
  role: string;
  content: unknown;
  tool_calls?: { id: string; type: string; function: { name: string; arguments: string } }[];
  tool_call_id?: string;
  [field: string]: unknown;
}

/** All that the model was told. */
export const textOf = ({ body }: ModelRequest): string =>
  body.messages.map(({ content }) => String(content)).join('\n');

/** An answer, or how to work one out from the request. */
export type Script = Answer | Promise<Answer> | ((request: ModelRequest) => Answer | Promise<Answer>);

/** An answer that comes when the test says so. */
export function held(answer: Answer): { answer: Promise<Answer>; give: () => void } {
  const { promise, resolve } = deferred<Answer>();
  return { answer: promise, give: () => resolve(answer) };
}

/** A model service with scripted answers, for both protocols. Like many real ones it turns pages away. */
export interface ModelServer {
  /** Base address for Chat Completions; with "/anthropic" behind it, for the Messages protocol. */
  url: string;
  requests: ModelRequest[];
  /** Answers in the order of the requests; the last one stays. */
  answer(...answers: Script[]): void;
  /** Answers what the agent's memory asks after a task. Until then it learns nothing, and takes no answer away. */
  remember(answer: Script): void;
  /** What the memory has asked. */
  memoryRequests: ModelRequest[];
  close(): Promise<void>;
}

/** What the server says that it has, when asked for its models. */
export const MODELS = ['lorwen-chat', 'lorwen-thinks'];

/** How the memory's instructions begin, also for a service without a system role. */
const MEMORY = /^(?:\[系统指令\] )?你(?:替Lorwen整理记忆|是记忆提取助手)/;

export async function startModelServer(...first: Script[]): Promise<ModelServer> {
  let answers: Script[] = first.length > 0 ? first : [{ text: ['你好'] }];
  const requests: ModelRequest[] = [];
  const memoryRequests: ModelRequest[] = [];
  let memory: Script = { status: 503 };

  const server = createServer(async (request, response) => {
    if (request.method === 'OPTIONS') return response.writeHead(401).end();
    if (request.method === 'GET') return response.end(JSON.stringify({ data: MODELS.map((id) => ({ id })) }));
    const text = Buffer.concat(await request.toArray()).toString();
    const asked: ModelRequest = { path: request.url ?? '', headers: request.headers, body: JSON.parse(text || '{}') };
    const isMemory = MEMORY.test(String(asked.body.messages?.[0]?.content));
    (isMemory ? memoryRequests : requests).push(asked);
    const script = isMemory ? memory : answers.length > 1 ? answers.shift()! : answers[0]!;
    await respond(response, await (typeof script === 'function' ? script(asked) : script), asked);
  });
  const url = `http://127.0.0.1:${await listen(server)}`;

  return {
    url,
    requests,
    memoryRequests,
    answer(...next) {
      answers = next;
    },
    remember(answer) {
      memory = answer;
    },
    close() {
      server.closeAllConnections();
      return new Promise((done) => server.close(() => done()));
    },
  };
}

async function respond(response: ServerResponse, answer: Answer, { path, body }: ModelRequest): Promise<void> {
  if ('silent' in answer) return;
  if ('status' in answer) {
    response.writeHead(answer.status, { 'Content-Type': 'application/json', ...answer.headers });
    response.end(typeof answer.body === 'string' ? answer.body : JSON.stringify(answer.body ?? {}));
    return;
  }
  const anthropic = path.endsWith('/messages');
  if (!('lines' in answer) && !anthropic && !body.stream) {
    response.writeHead(200, { 'Content-Type': 'application/json' });
    response.end(JSON.stringify(wholeReply(answer)));
    return;
  }
  response.writeHead(200, { 'Content-Type': 'text/event-stream' });
  const lines = 'lines' in answer ? answer.lines : streamLines(answer, anthropic);
  for (const line of lines) {
    if (typeof line === 'string') response.write(`${line}\n`);
    else await (typeof line === 'number' ? new Promise((done) => setTimeout(done, line)) : line);
  }
  if ('lines' in answer && answer.thenCut) response.destroy();
  else response.end();
}

const stopReasonOf = ({ calls, stopReason }: Reply): string => stopReason ?? (calls ? 'tool_calls' : 'stop');

function wholeReply(reply: Reply): object {
  const { text = [], thinking, calls, usage } = reply;
  const message = {
    role: 'assistant',
    content: text.join(''),
    ...(thinking && { reasoning_content: thinking.join('') }),
    ...(calls && { tool_calls: calls.map(wireCall) }),
  };
  return { choices: [{ index: 0, message, finish_reason: stopReasonOf(reply) }], usage };
}

const wireCall = ({ name, args, id }: NonNullable<Reply['calls']>[number], index: number) => ({
  id: id ?? `call_${index}`,
  type: 'function',
  function: { name, arguments: JSON.stringify(args) },
});

function streamLines(reply: Reply, anthropic: boolean): string[] {
  const { text = [], thinking = [], calls = [], usage, isRepeated } = reply;
  const frames = anthropic
    ? [
        ...thinking.map((piece) => ({
          type: 'content_block_delta',
          delta: { type: 'thinking_delta', thinking: piece },
        })),
        ...text.map((piece) => ({ type: 'content_block_delta', delta: { type: 'text_delta', text: piece } })),
        { type: 'message_delta', delta: { stop_reason: stopReasonOf(reply) }, usage },
      ]
    : [
        ...thinking.map((piece) => ({ choices: [{ delta: { reasoning_content: piece } }] })),
        ...text.map((piece) => ({ choices: [{ delta: { content: piece } }] })),
        ...calls.flatMap(callPieces).map((piece) => ({ choices: [{ delta: { tool_calls: [piece] } }] })),
        {
          choices: [{ delta: {}, finish_reason: stopReasonOf(reply) }],
          usage: isRepeated ? { total_tokens: 0 } : usage,
        },
        ...(isRepeated ? [{ object: 'chat.completion', ...wholeReply(reply) }] : []),
      ];
  return [...frames.flatMap((frame) => [`data: ${JSON.stringify(frame)}`, '']), 'data: [DONE]', ''];
}

/** The name comes with the first piece; the arguments follow, each time cut at other places. */
function callPieces(call: NonNullable<Reply['calls']>[number], index: number): object[] {
  const { id, type, function: called } = wireCall(call, index);
  const pieces: object[] = [{ index, id, type, function: { name: called.name, arguments: '' } }];
  for (let rest = called.arguments; rest; ) {
    const length = 1 + Math.floor(nextCut() * Math.min(rest.length, 40));
    pieces.push({ index, function: { arguments: rest.slice(0, length) } });
    rest = rest.slice(length);
  }
  return pieces;
}

/** The same places in every run of a test. */
let seed = 7;
function nextCut(): number {
  seed = (seed * 48_271) % 2_147_483_647;
  return seed / 2_147_483_647;
}

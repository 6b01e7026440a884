import { type IncomingHttpHeaders, request as plainRequest } from 'node:http';
import { request as secureRequest } from 'node:https';
import { layOutJson, quoteLongNumbers } from '../../../../base/data/shared/exact-json';
import { errorMessage, isRecord, type JsonRecord, parseJson } from '../../../../base/data/shared/objects';
import { assertSafeUrl, type GuardNetwork, parseSafeUrl, SSRF_TAG } from '../../../../base/net/main/address-guard';
import { decompressed } from '../../../../base/net/main/decompressed';
import { guardedAgent } from '../../../../base/net/main/safe-fetch';
import { binaryType, decodeText } from '../../../../base/net/shared/decode-text';
import { formatBytes } from '../../main/format-bytes';
import { limitIn } from '../../main/time-limit';
import { toolClass } from '../../main/tool';

/** Of silence. */
const TIMEOUT_MS = 60_000;
const MAX_TIMEOUT_MS = 300_000;
/** Of the whole request, however lively it is. */
const MAX_DURATION_MS = 600_000;
const MAX_BYTES = 10 * 1024 * 1024;
/** Nobody reads more of it, and the windows would wait. */
const MAX_LAID_OUT = 100_000; // characters
const TOO_LARGE = '响应过大已中止（超过 10MB 上限）';

/** What else gets a body can't do anything with it, or refuses it. */
const WITH_BODY: ReadonlySet<string> = new Set(['POST', 'PUT', 'PATCH', 'DELETE']);

const CONTENT_TYPES: Record<string, string> = {
  json: 'application/json',
  form: 'application/x-www-form-urlencoded',
  text: 'text/plain',
};

/** Sends one request to the public web and gives its answer as it is. */
export const HttpRequestTool = toolClass((network?: GuardNetwork) => ({
  name: 'http_request',
  brief: '向互联网上的接口发请求，不跟随跳转。本机和内网的地址打不开，用 bash 里的 curl。',
  description:
    'Send HTTP requests (supports GET/POST/PUT/DELETE/PATCH). Suitable for calling APIs, submitting forms, testing endpoints, etc. Returns status code, headers, and response body.',
  inputSchema: {
    type: 'object',
    properties: {
      url: { type: 'string', description: 'Request URL (http:// or https://)' },
      method: {
        type: 'string',
        enum: ['GET', 'POST', 'PUT', 'DELETE', 'PATCH', 'HEAD'],
        description: 'HTTP method (default GET)',
      },
      headers: {
        type: 'object',
        description: 'Request headers. E.g. {"Content-Type": "application/json", "Authorization": "Bearer xxx"}',
      },
      body: {
        type: 'string',
        description: 'Request body (string). Used with POST/PUT/PATCH/DELETE. Pass stringified JSON for JSON data.',
      },
      body_type: {
        type: 'string',
        enum: ['json', 'form', 'text'],
        description: 'Request body type (auto-sets Content-Type)',
      },
      timeout: {
        type: 'number',
        description: 'Timeout in milliseconds (default 60000; capped at 300000 = 5 minutes)',
      },
      follow_redirects: {
        type: 'boolean',
        description:
          'Reserved, currently ignored: redirects are NOT followed; 3xx responses are returned as-is with a Location header.',
      },
      max_redirects: {
        type: 'number',
        description: 'Reserved, currently ignored (redirects are not followed).',
      },
    },
    required: ['url'],
  },
  // Names are looked up only once the user has agreed.
  check: ({ url }) => parseSafeUrl(url),
  async implementation(args, { abortSignal }) {
    const request = readRequest(args);
    const url = await assertSafeUrl(request.url, network);
    return ask(url, request, abortSignal, network);
  },
}));

interface HttpRequest {
  url: string;
  method: string;
  headers: Record<string, string>;
  body: string;
  timeoutMs: number;
}

function readRequest(args: JsonRecord): HttpRequest {
  const { url, method, body, body_type, timeout } = args;
  const headers = Object.fromEntries(
    Object.entries(isRecord(args.headers) ? args.headers : {}).map(([name, value]) => [name, String(value ?? '')]),
  );
  const typeName = Object.keys(headers).find((name) => name.toLowerCase() === 'content-type');
  if (body && !(typeName && headers[typeName])) {
    if (typeName) delete headers[typeName];
    headers['Content-Type'] = CONTENT_TYPES[String(body_type ?? 'json')]!;
  }
  return {
    url: String(url),
    method: String(method ?? 'GET'),
    headers,
    body: String(body ?? ''),
    timeoutMs: Math.min(limitIn(timeout) ?? TIMEOUT_MS, MAX_TIMEOUT_MS),
  };
}

function ask(url: URL, request: HttpRequest, stop?: AbortSignal, network?: GuardNetwork): Promise<JsonRecord> {
  const { method, headers, body, timeoutMs } = request;
  const isSecure = url.protocol === 'https:';
  const what = `${method} ${request.url}`;
  return new Promise((resolve, reject) => {
    const target = { protocol: url.protocol, hostname: url.hostname, port: url.port, path: url.pathname + url.search };
    const options = { ...target, method, headers, agent: guardedAgent(isSecure, network) };
    const sent = (isSecure ? secureRequest : plainRequest)(options);
    const sentBody = WITH_BODY.has(method) ? body : '';
    // Node itself gives a DELETE no length, and servers overlook its body then.
    if (sentBody && !sent.hasHeader('transfer-encoding')) sent.setHeader('Content-Length', Buffer.byteLength(sentBody));
    const settle = (act: () => void): void => {
      clearTimeout(silence);
      clearTimeout(end);
      stop?.removeEventListener('abort', cancel);
      act();
      sent.destroy();
    };
    const fail = (message: string): void => settle(() => reject(new Error(message)));
    const cancel = (): void => fail(`请求失败: 任务已停止 (${what})`);
    const silence = setTimeout(() => fail(`请求超时（${timeoutMs}ms）: ${what}`), timeoutMs);
    const end = setTimeout(() => fail(`请求超时（${MAX_DURATION_MS}ms）: ${what}`), MAX_DURATION_MS);
    stop?.addEventListener('abort', cancel);
    const broken = (error: Error): void =>
      fail(error.message.includes(SSRF_TAG) ? error.message : `请求失败: ${error.message} (${what})`);

    sent.on('error', broken).on('finish', () => silence.refresh());
    sent.on('response', (response) => {
      const pieces: Buffer[] = [];
      let length = 0;
      silence.refresh();
      response.on('data', (piece: Buffer) => {
        silence.refresh();
        length += piece.length;
        if (length > MAX_BYTES) fail(`${TOO_LARGE}: ${what}`);
        else pieces.push(piece);
      });
      response.on('error', broken);
      response.on('end', () => {
        const { statusCode: status = 0, statusMessage: statusText = '', headers } = response;
        const message = `${method} ${request.url} → ${status} ${statusText}`;
        const unsent = body && !sentBody && { note: `${method} 请求不带 body，给的 body 没有发出去` };
        const success = status >= 200 && status < 400;
        const result = bodyOf(Buffer.concat(pieces), headers).then(
          (found) => ({ success, status, ...found, statusText, headers, message, ...unsent }),
          (error) => Promise.reject(new Error(`${errorMessage(error)}: ${what}`)),
        );
        settle(() => resolve(result));
      });
    });
    sent.end(sentBody || undefined);
  });
}

async function bodyOf(sent: Buffer, headers: IncomingHttpHeaders): Promise<JsonRecord> {
  const encoding = headers['content-encoding'];
  const bytes = await decompressed(sent, encoding, MAX_BYTES).catch((error) => {
    if (error.code === 'ERR_BUFFER_TOO_LARGE') throw new Error(TOO_LARGE);
    throw new Error(`响应是压缩过的（${encoding}），解不开`);
  });
  const binary = binaryType(bytes, headers['content-type']);
  const text = binary
    ? `（${binary}，不是文字，没有放进来。需要这个文件就下载到磁盘上）`
    : decodeText(bytes, headers['content-type']);
  const size = binary ? bytes.length : text.length;
  const json = !binary && /^\s*[{[]/.test(text) ? parseJson(text) : null;
  const isExact = json === null || quoteLongNumbers(text) === text;
  return {
    // With numbers that reading would change, its text says more than its value.
    body: isExact ? (json ?? text) : text.length > MAX_LAID_OUT ? text : layOutJson(text),
    is_json: json !== null,
    size,
    size_human: formatBytes(size),
  };
}

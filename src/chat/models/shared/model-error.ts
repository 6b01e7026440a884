import { type JsonRecord, parseJson, recordOf, recordsOf } from '../../../base/data/shared/objects';
import { asText, cutText } from '../../../base/data/shared/text';
import { textOf } from '../../../base/net/shared/decode-text';

const MAX_PLAIN = 200; // characters of an answer that is no JSON

/**
 * The message of an error, as providers put it into bodies and streams; "" without an error, and `wordless` for one that
 * says nothing.
 */
export function providerErrorMessage(body: unknown, wordless = '模型服务返回了错误'): string {
  // Some services send a list that holds the one error.
  const whole = recordOf(Array.isArray(body) ? body[0] : body);
  const { error, type, base_resp } = whole;
  if (error || type === 'error') return wordsIn(error) || wordsIn(whole) || wordless;
  const { status_code, status_msg } = recordOf(base_resp);
  if (status_code) return asText(status_msg) || wordless;
  // Others have no error object, only a code beside the words.
  return !whole.choices && hasErrorCode(whole) ? wordsIn(whole) : '';
}

const hasErrorCode = ({ code, error_code, status, success }: JsonRecord): boolean =>
  success === false ||
  [code, error_code, status].some((value) => value && !/^(?:0|200|ok|success)$/i.test(String(value)));

function wordsIn(error: unknown): string {
  const { message, msg, error_msg, detail, metadata, errors } = recordOf(error);
  // A relay's own words say only that somebody else refused.
  const relayed = asText(recordOf(metadata).raw);
  if (relayed) return providerErrorMessage(parseJson(relayed), '') || relayed;
  const said = [error, message, msg, error_msg].map(asText).find(Boolean);
  return said ?? (detailWords(detail ?? recordOf(message).detail) || (errors ? wordsIn(errors) : ''));
}

/** Services that check each field list what is wrong with which. */
function detailWords(detail: unknown): string {
  const faults = recordsOf<JsonRecord>(detail).map(({ loc, msg }) => `${[loc].flat().join('.')}: ${msg}`);
  return asText(detail) || faults.join('; ');
}

/** All that a service says with a refusal, but for the request, which some quote. */
export function allSaid(body: string): string {
  const whole = parseJson(body);
  const quoteless =
    whole === null ? body : JSON.stringify(whole, (key, value) => (key === 'input' ? undefined : value));
  return quoteless.replace(/\\+[nrt"]/g, '"');
}

/** What a wrong path often brings, with a good status. */
export const isWebPage = (body: string): boolean => /^\s*</.test(body);
export const WEB_PAGE = '回来的是网页，不是模型的回答';

/** A refusal: an answer with an error status, or an error inside an answer that began well. */
export class ModelError extends Error {
  /** null: the error came inside an answer, and names no status. */
  readonly status: number | null;
  /** The provider's own words, "" without any. */
  readonly said: string;
  /** The whole answer, or the frame that held the error. */
  readonly body: string;
  /** How long the service asks to wait, null when it doesn't say. */
  readonly retryAfterMs: number | null;
  /** It came behind a part of the reply: the request itself was fine. */
  isLate = false;
  /** The name of the model that was asked, and whether its service is one of the user's own. */
  model = '';
  isOwn = false;
  /** Some that the service has, where it lacks the one that was asked. */
  others: readonly string[] = [];

  constructor(status: number | null, said: string, body: string, retryAfterMs: number | null = null) {
    super(said || `HTTP ${status}`);
    this.status = status;
    this.said = said;
    this.body = body;
    this.retryAfterMs = retryAfterMs;
  }
}

export async function refusalOf(response: Response, now = Date.now()): Promise<ModelError> {
  const body = await textOf(response).catch(() => '');
  // Whoever asked for a stream may get the refusal as its only frame.
  const whole = parseJson(/^data:(.*)/m.exec(body)?.[1] ?? body);
  const plain = whole === null && !isWebPage(body) ? cutText(body.trim(), MAX_PLAIN) : wordsIn(whole);
  // What a busy service's gateway says there is no reason.
  const said = providerErrorMessage(whole, '') || (response.status < 500 ? plain : '');
  return new ModelError(response.status, said, body, retryAfter(response.headers.get('retry-after'), now));
}

/** null for a frame without an error. */
export function errorInFrame(frame: unknown): ModelError | null {
  const said = providerErrorMessage(frame);
  if (!said) return null;
  const whole = recordOf(frame);
  const { code, status, http_code } = { ...whole, ...recordOf(whole.error) };
  const number = [http_code, code, status].map(Number).find((value) => value >= 400 && value < 600);
  return new ModelError(number ?? null, said, JSON.stringify(frame));
}

/** The header holds seconds or a date. */
function retryAfter(header: string | null, now: number): number | null {
  if (!header) return null;
  const ms = /^[\d.]+$/.test(header) ? Number(header) * 1000 : Date.parse(header) - now;
  return Number.isFinite(ms) ? Math.max(0, ms) : null;
}

/** For services on the user's own computers. */
export const SHORT_CONTEXT =
  '本地模型的上下文太短，没看全这次的内容。Ollama 请把设置里的「上下文长度」（或环境变量 OLLAMA_CONTEXT_LENGTH）调到 32K 以上，其他程序在加载模型时调';

/** Why a reply that had begun well ended before all was said, or is none: the model saw only the end of the question. */
export type Breach = 'stopped' | 'withheld' | 'full' | 'unseen' | 'long' | 'empty';

const BREACHES: Record<Breach, string> = {
  stopped: '模型的回答中断了',
  withheld: '模型服务认为内容不合适，后面的话没有说出来',
  full: '对话已经太长，模型说不下去了',
  unseen: SHORT_CONTEXT,
  long: '模型的回答太长，没能说完',
  empty: '模型没有回答',
};

export class BrokenOff extends Error {
  /** `soFar`: what it had said, for whoever can use a part. */
  constructor(
    readonly why: Breach,
    readonly soFar = '',
  ) {
    super(BREACHES[why]);
  }
}

/** A part of a reply, as it stays in a conversation. */
export const leftOff = (text: string, error: unknown): string =>
  `${text}\n\n（${error instanceof BrokenOff ? error.message : '后面的没有收到'}）`;

export class ModelSilence extends Error {
  constructor(readonly limitMs: number) {
    super(`${limitMs / 1000} 秒无新内容`);
  }
}

/** By the reason that the service gives for the end of a reply; null for those that are as good as any. */
export function breachOf(reason: string): Breach | null {
  if (/^(?:insufficient_system_resource|network_error|error|abort)/i.test(reason)) return 'stopped';
  if (/^(?:sensitive|content_?filter|safety|refusal|recitation|prohibited)/i.test(reason)) return 'withheld';
  return reason === 'model_context_window_exceeded' ? 'full' : null;
}

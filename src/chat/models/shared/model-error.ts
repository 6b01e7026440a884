import { parseJson, recordOf } from '../../../base/data/shared/objects';
import { asText } from '../../../base/data/shared/text';

/**
 * The message of an error object, as providers put it into bodies and streams; "" without an error, and `wordless` for
 * one that says nothing.
 */
export function providerErrorMessage(body: unknown, wordless = '模型服务返回了错误'): string {
  // Some services send a list that holds the one error.
  const { error, message, type } = recordOf(Array.isArray(body) ? body[0] : body);
  if (!error && type !== 'error') return '';
  const { message: reason, msg } = recordOf(error);
  return asText(error) || asText(reason) || asText(msg) || asText(message) || wordless;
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

  constructor(status: number | null, said: string, body: string, retryAfterMs: number | null = null) {
    super(said || `HTTP ${status}`);
    this.status = status;
    this.said = said;
    this.body = body;
    this.retryAfterMs = retryAfterMs;
  }
}

export async function refusalOf(response: Response, now = Date.now()): Promise<ModelError> {
  const body = await response.text().catch(() => '');
  const said = providerErrorMessage(parseJson(body), '');
  return new ModelError(response.status, said, body, retryAfter(response.headers.get('retry-after'), now));
}

/** null for a frame without an error. */
export function errorInFrame(frame: unknown): ModelError | null {
  const said = providerErrorMessage(frame);
  if (!said) return null;
  const { code, status } = recordOf(recordOf(frame).error);
  const number = [code, status].map(Number).find((value) => value >= 400 && value < 600);
  return new ModelError(number ?? null, said, JSON.stringify(frame));
}

/** The header holds seconds or a date. */
function retryAfter(header: string | null, now: number): number | null {
  if (!header) return null;
  const ms = /^[\d.]+$/.test(header) ? Number(header) * 1000 : Date.parse(header) - now;
  return Number.isFinite(ms) ? Math.max(0, ms) : null;
}

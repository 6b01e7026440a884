import { isRecord, type JsonRecord } from '../../../base/data/shared/objects';
import { cutText } from '../../../base/data/shared/text';
import { hideLogins, isSecret } from './logins';

interface Limits {
  depth: number;
  items: number;
  keys: number;
  /** Of a text. Far more than a line of the log keeps: what is cut off here is no half of a login there. */
  chars: number;
}

const LOG_LIMITS: Limits = { depth: 8, items: 30, keys: 81, chars: 20_000 };
const NO_LIMITS: Limits = { depth: Infinity, items: Infinity, keys: Infinity, chars: Infinity };

/** In a program's arguments the secret stands behind its name: `["--token", "x"]`; in a list of headers beside it. */
function isOptionValue(item: unknown, before: unknown, isPair: boolean): boolean {
  if (typeof item !== 'string' || typeof before !== 'string') return false;
  const [, name] = (isPair ? /^-{0,2}([a-z][\w-]*)$/i : /^--?([a-z][\w-]*)$/i).exec(before) ?? [];
  return name !== undefined && (isSecret(name, item) || (/^(?:u|(?:proxy-)?user)$/i.test(name) && item.includes(':')));
}

/** `{ name: 'DB_PASSWORD', value: 'x' }`. */
const isNamedValue = (key: string, { name, key: other, value }: JsonRecord): boolean =>
  key === 'value' && [name, other].some((text) => typeof text === 'string' && isSecret(text, value));

function isPlainRecord(value: unknown): value is JsonRecord {
  if (!isRecord(value)) return false;
  const prototype = Object.getPrototypeOf(value);
  return prototype === null || prototype === Object.prototype;
}

/** A copy for the log, with secrets masked and its size bounded. */
export const sanitizeForLog = (value: unknown): unknown => masked(value, LOG_LIMITS, 0);

/** The same for diagnostics, which would be worth little with only a part. */
export const maskSecrets = (value: unknown): unknown => masked(value, NO_LIMITS, 0);

function masked(value: unknown, limits: Limits, depth: number): unknown {
  if (depth > limits.depth) return '[max-depth]';
  if (typeof value === 'string') return hideLogins(cutText(value, limits.chars));
  if (Array.isArray(value))
    return value
      .slice(0, limits.items)
      .map((item, at) =>
        isOptionValue(item, value[at - 1], value.length === 2) ? '***' : masked(item, limits, depth + 1),
      );
  if (!isPlainRecord(value)) return value;
  const entries = Object.entries(value);
  const copy: [string, unknown][] = entries
    .slice(0, limits.keys)
    .map(([key, item]) => [
      key,
      isSecret(key, item) || isNamedValue(key, value) ? '***' : masked(item, limits, depth + 1),
    ]);
  if (entries.length > limits.keys) copy.push(['...', '[truncated]']);
  return Object.fromEntries(copy);
}

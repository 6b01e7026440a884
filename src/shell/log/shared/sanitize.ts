import { isRecord, type JsonRecord } from '../../../base/data/shared/objects';

interface Limits {
  depth: number;
  items: number;
  keys: number;
}

const LOG_LIMITS: Limits = { depth: 8, items: 30, keys: 81 };
const NO_LIMITS: Limits = { depth: Infinity, items: Infinity, keys: Infinity };

/** Names of values that are kept out of logs, as whole words: "api_key" and "X-Auth-Token", but not "tokens". */
export const SENSITIVE_KEYS =
  /(?:^|[_-])(?:secret|token|password|passwd|credential|auth|authorization|api[_-]?key|private[_-]?key)(?:$|[_-])/i;

/** Camel case counts as separate words, so that accessToken and visionApiKey are secrets, too. */
function isSensitiveKey(key: string): boolean {
  if (/^token_?usage$/i.test(key)) return false;
  return SENSITIVE_KEYS.test(key.replace(/([a-z0-9])(?=[A-Z])|([A-Z])(?=[A-Z][a-z])/g, '$1$2_'));
}

/** What stands behind a name: after a quote all up to the next, else one word, with a kind of login before it. */
const VALUE = `([\\\\"']*(?:(?:Bearer|Basic)\\s+)?)((?<=["'])[^"'\\\\\\r\\n]+|[^\\s"'\\\\,;&|<>]+)`;
const NAME = '([a-z][\\w-]{1,60})';
/** `password: x`, `"apiKey":"x"`, `API_KEY=x`. */
const NAMED_VALUE = new RegExp(`(?<![\\w-])(-{0,2}${NAME}[\\\\"']*\\s*[:=]\\s*)${VALUE}`, 'gi');
/** `--token x`. */
const OPTION_VALUE = new RegExp(`(?<![\\w-])(--?${NAME}\\s+)${VALUE}`, 'gi');

const maskNamed = (part: string, start: string, name: string, opening: string): string =>
  isSensitiveKey(name) ? `${start}${opening}***` : part;

function maskText(text: string): string {
  return text
    .replace(/sk-[\w-]{8,}/g, 'sk-***')
    .replace(/Bearer\s+[\w.-]{8,}/g, 'Bearer ***')
    .replace(/(:\/\/)[^\s/?#@:"']*:[^\s/?#"']*@/g, '$1***@')
    .replace(/(\s(?:-[uU]|--(?:proxy-)?user)[\s=]+["']?)[^\s"':]+:[^\s"']+/g, '$1***')
    .replace(/(cookie["']?\s*:\s*)[^\r\n]+/gi, '$1***')
    .replace(NAMED_VALUE, maskNamed)
    .replace(OPTION_VALUE, maskNamed)
    .replace(/([?&]([\w.-]+)=)[^&#\s"'<>]+/g, (part, start: string, name: string) =>
      name.toLowerCase() === 'key' || isSensitiveKey(name) ? `${start}***` : part,
    );
}

/** In a program's arguments the secret stands behind its name: `["--token", "x"]`. */
function isOptionValue(item: unknown, before: unknown): boolean {
  if (typeof item !== 'string' || typeof before !== 'string') return false;
  const [, name] = /^--?([a-z][\w-]*)$/i.exec(before) ?? [];
  return name !== undefined && (isSensitiveKey(name) || (/^(?:u|(?:proxy-)?user)$/i.test(name) && item.includes(':')));
}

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
  if (typeof value === 'string') return maskText(value);
  if (Array.isArray(value))
    return value
      .slice(0, limits.items)
      .map((item, at) => (isOptionValue(item, value[at - 1]) ? '***' : masked(item, limits, depth + 1)));
  if (!isPlainRecord(value)) return value;
  const entries = Object.entries(value);
  const copy: [string, unknown][] = entries
    .slice(0, limits.keys)
    .map(([key, item]) => [key, isSensitiveKey(key) ? '***' : masked(item, limits, depth + 1)]);
  if (entries.length > limits.keys) copy.push(['...', '[truncated]']);
  return Object.fromEntries(copy);
}

import { isRecord } from '../../../base/data/shared/objects';
import { hideLogins } from '../../../shell/log/shared/logins';
import { sanitizeForLog } from '../../../shell/log/shared/sanitize';

/** Whole names, in any letter case. */
export const SENSITIVE_HEADER_RE = /^(authorization|cookie|x-api-key|api-key|token)$/i;

/** Headers as lists show them. */
export function maskHeaders<T>(headers: T): T {
  if (!isRecord(headers)) return headers;
  return Object.fromEntries(
    Object.entries(headers).map(([name, value]) => {
      if (SENSITIVE_HEADER_RE.test(name)) return [name, `${String(value).slice(0, 8)}***`];
      return [name, isSecret(name, value) ? '***' : value];
    }),
  ) as T;
}

/** Arguments as lists show them: a value stands behind its option, or in the same word. */
export const maskArgs = (args: readonly string[]): string[] =>
  args.map((argument, at) => {
    const option = /^--?([\w-]+)$/.exec(args[at - 1] ?? '')?.[1];
    if (option && !argument.startsWith('-') && isSecret(option, argument)) return '***';
    const [, start, name, value] = /^(-{0,2}([\w-]+)(?:=|:\s*))(?!\/\/)(.+)$/s.exec(argument) ?? [];
    return name && isSecret(name, value) ? `${start}***` : hideLogins(argument);
  });

/** Besides the names that logs know: how programs call what they want to be told in secret. */
const SECRET_NAME = /(?:^|[_-])(?:key|pass\w*|pwd?|pin|pat|jwt|auth\w*|cred\w*|cookie|sig)$/i;
/** Long, and of letters and digits in no order that a word or a path would have. */
const RANDOM = /^(?=.*\d)(?=.*[a-z])[\w+=-]{24,}$/i;

function isSecret(name: string, value: unknown): boolean {
  const text = String(value);
  const shown = sanitizeForLog({ [name]: text }) as Record<string, unknown>;
  return (
    SECRET_NAME.test(name.replace(/([a-z])([A-Z])/g, '$1-$2')) ||
    RANDOM.test(text) ||
    shown[name] !== text ||
    hideLogins(text) !== text
  );
}

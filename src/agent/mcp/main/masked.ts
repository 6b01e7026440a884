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

function isSecret(name: string, value: unknown): boolean {
  const text = String(value);
  const shown = sanitizeForLog({ [name]: text }) as Record<string, unknown>;
  return /(?:^|[_-])key$/i.test(name) || /[a-z]Key$/.test(name) || shown[name] !== text || hideLogins(text) !== text;
}

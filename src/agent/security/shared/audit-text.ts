import { cutText } from '../../../base/data/shared/text';
import { sanitizeForLog } from '../../../shell/log/shared/sanitize';
import { CREDENTIAL_PATTERNS } from './credentials';

const MAX_CHARS = 1024;

/** A text for the ledger, without credentials, logins in addresses and secret values. */
export function hideCredentials(text: string): string {
  const hidden = CREDENTIAL_PATTERNS.reduce(
    (left, [, pattern]) => left.replace(new RegExp(pattern, 'gs'), '***'),
    text,
  );
  return String(sanitizeForLog(hidden));
}

/** A value as it stands in the detail of an audit event. Hidden first: a key that was cut may no longer be known as one. */
export function t1k(value: unknown): string | null {
  if (value === null || value === undefined) return null;
  return cutText(hideCredentials(typeof value === 'string' ? value : (JSON.stringify(value) ?? '')), MAX_CHARS);
}

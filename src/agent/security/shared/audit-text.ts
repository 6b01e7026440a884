import { cutText } from '../../../base/data/shared/text';
import { hideLogins } from '../../../shell/log/shared/logins';

const MAX_CHARS = 1024;

/** A value as it stands in the detail of an audit event. Hidden first: a key that was cut may no longer be known as one. */
export function t1k(value: unknown): string | null {
  if (value === null || value === undefined) return null;
  return cutText(hideLogins(typeof value === 'string' ? value : (JSON.stringify(value) ?? '')), MAX_CHARS);
}

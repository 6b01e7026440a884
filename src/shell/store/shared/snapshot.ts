import { isRecord, type JsonRecord, parseJson } from '../../../base/data/shared/objects';
import { EXPORT_KEY_WHITELIST, keyInfo } from './keys';
import { mapSecretParts } from './secret-parts';

/**
 * The keys that count as the user's data, for exports, backups, restore, import and clearing.
 * Each conversation of the Agent page has a key of its own, which only the list of conversations names.
 */
export function userDataKeys(...agentSessions: unknown[]): string[] {
  const ids = new Set(agentSessions.flatMap((sessions) => (isRecord(sessions) ? Object.keys(sessions) : [])));
  return [...EXPORT_KEY_WHITELIST, ...[...ids].map((id) => `agentChatHistory_${id}`)];
}

/** An export without API keys and proxy passwords: a copy, since the values are the running application's own. */
export function withoutCredentials(payload: JsonRecord): JsonRecord {
  return Object.fromEntries(Object.entries(payload).map(([key, value]) => [key, blanked(key, value)]));
}

function blanked(key: string, value: unknown): unknown {
  if (key !== 'proxyConfig' && !keyInfo(key).blankedInExports) return value;
  const blank = key === 'proxyConfig' ? withoutLogin : () => '';
  return mapSecretParts(key, value, (part) => (typeof part === 'string' ? blank(part) : part));
}

/** "http://user:password@host:1" is "http://host:1". */
const withoutLogin = (address: string): string => address.replace(/^([a-z]+:\/\/)?.*@/i, '$1');

/** The user's data in a text; null when it is damaged or holds none. */
export function readUserData(text: string): JsonRecord | null {
  const data = parseJson(text);
  return isRecord(data) && userDataKeys().some((key) => Object.hasOwn(data, key)) ? data : null;
}

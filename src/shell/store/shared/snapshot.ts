import { isRecord, type JsonRecord, parseJson } from '../../../base/data/shared/objects';
import { EXPORT_KEY_WHITELIST, keyInfo } from './keys';
import type { ExportPayload } from './records';

/**
 * The keys that count as the user's data, for exports, backups, restore, import and clearing.
 * Each conversation of the Agent page has a key of its own, which only the list of conversations names.
 */
export function userDataKeys(...agentSessions: unknown[]): string[] {
  const ids = new Set(agentSessions.flatMap((sessions) => (isRecord(sessions) ? Object.keys(sessions) : [])));
  return [...EXPORT_KEY_WHITELIST, ...[...ids].map((id) => `agentChatHistory_${id}`)];
}

/** The `exported` number of the last key that a text covers. What came later it neither holds nor misses. */
const LAST_KEY = keyInfo(EXPORT_KEY_WHITELIST.at(-1)!).exported || 0;
/** Of texts that don't say it. */
const LAST_KEY_ONCE = 78;

/** What each text of the user's data says of itself. */
export const originOf = (version: string): Pick<ExportPayload, '_version' | '_lastKey'> => ({
  _version: version,
  _lastKey: LAST_KEY,
});

/** Whether a text without this key says that there was no value. */
export function isCovered(key: string, { _lastKey = LAST_KEY_ONCE }: JsonRecord): boolean {
  return (keyInfo(key).exported || 0) <= Number(_lastKey);
}

/** The user's data in a text; null when it is damaged or holds none. */
export function readUserData(text: string): JsonRecord | null {
  const data = parseJson(text);
  return isRecord(data) && userDataKeys().some((key) => Object.hasOwn(data, key)) ? data : null;
}

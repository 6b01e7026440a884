import { isRecord, type JsonRecord, recordsOf } from '../../../base/data/shared/objects';
import { keyInfo } from './keys';
import { mapSecretParts, secretFields } from './secret-parts';

/** Whether a key holds API keys or logins, which read as "" where they are missing. */
export const holdsCredentials = (key: string): boolean => key === 'proxyConfig' || !!keyInfo(key).blankedInExports;

/** "http://user:password@host:1" is "http://host:1". */
const withoutLogin = (address: string): string => address.replace(/^([a-z]+:\/\/)?.*@/i, '$1');

/** An export without API keys and proxy passwords: a copy, since the values are the running application's own. */
export function withoutCredentials(data: JsonRecord): JsonRecord {
  const blanked = (key: string, value: unknown): unknown => {
    const blank = key === 'proxyConfig' ? withoutLogin : () => '';
    return mapSecretParts(key, value, (part) => (typeof part === 'string' ? blank(part) : part));
  };
  const fields = Object.entries(data);
  return Object.fromEntries(fields.map(([key, value]) => [key, holdsCredentials(key) ? blanked(key, value) : value]));
}

/** The same data with the credentials of `own` in their places again, as far as they are for the same services. */
export function withOwnCredentials(data: JsonRecord, own: JsonRecord): JsonRecord {
  const filled = { ...data };
  for (const key of Object.keys(data)) {
    if (key === 'proxyConfig') filled[key] = withLogins(data[key], own[key]);
    else if (key !== 'qweatherApiKey' || (data.qweatherApiHost ?? '') === (own.qweatherApiHost ?? ''))
      filled[key] = holdsCredentials(key) ? withKeysOf(key, data[key], own[key]) : data[key];
  }
  return filled;
}

function withLogins(proxy: unknown, own: unknown): unknown {
  if (!isRecord(proxy) || !isRecord(own)) return proxy;
  const logins = ['http', 'https'].filter((name) => {
    const address = own[name];
    return typeof address === 'string' && withoutLogin(address) === proxy[name];
  });
  return { ...proxy, ...Object.fromEntries(logins.map((name) => [name, own[name]])) };
}

/** To which an API key belongs. */
const serviceOf = ({ baseUrl, provider }: JsonRecord): unknown => baseUrl ?? provider;

/**
 * A value whose blank secret parts come from another value of its key, in a list from the record with the same id. None
 * gets beside another service's address. The value itself when nothing is found.
 */
export function withKeysOf(key: string, value: unknown, other: unknown, isWanted = (part: unknown) => !!part): unknown {
  if (value === '') return isWanted(other) ? other : value;
  const names = secretFields(key);
  const fill = (record: JsonRecord, from: unknown): JsonRecord => {
    if (!isRecord(from) || serviceOf(record) !== serviceOf(from)) return record;
    const found = names.filter((name) => record[name] === '' && isWanted(from[name]));
    return found.length > 0 ? { ...record, ...Object.fromEntries(found.map((name) => [name, from[name]])) } : record;
  };
  if (isRecord(value)) return fill(value, other);
  if (!Array.isArray(value)) return value;
  const others = new Map(recordsOf<JsonRecord>(other).map((record) => [record.id, record]));
  const filled = value.map((element) => (isRecord(element) ? fill(element, others.get(element.id)) : element));
  return filled.some((element, place) => element !== value[place]) ? filled : value;
}

import { isRecord } from '../../../base/data/shared/objects';
import { keyInfo } from './keys';

/** Begins every encrypted text; Base64 of the cipher's bytes follows. */
export const SECRET_PREFIX = 'lwenc:v1:';

export const isSealed = (value: unknown): value is string =>
  typeof value === 'string' && value.startsWith(SECRET_PREFIX);

/** Parts that aren't texts are encrypted as JSON. */
type Change = (part: unknown, isJson: boolean) => unknown;

/** The fields of a key's record, or of the records in its list, that are encrypted. */
export function secretFields(key: string): string[] {
  const { secret = {} } = keyInfo(key);
  return typeof secret === 'string' ? [] : Object.keys(secret).filter((name) => secret[name]);
}

/**
 * Changes the sensitive parts of a key's value in a copy; without a change the value itself comes back.
 * Parts that are missing, and values of another shape than the key should hold, are left alone.
 */
export function mapSecretParts(key: string, value: unknown, change: Change): unknown {
  const { secret } = keyInfo(key);
  if (!secret) return value;
  if (secret === 'text') return change(value, false);
  if (secret === 'items') return mapItems(value, (item) => change(item, true));
  const mapRecord = (record: unknown): unknown =>
    secretFields(key).reduce(
      (mapped, name) => mapField(mapped, name, (part) => change(part, secret[name] === 'json')),
      record,
    );
  return Array.isArray(value) ? mapItems(value, mapRecord) : mapRecord(value);
}

function mapItems(list: unknown, change: (part: unknown) => unknown): unknown {
  if (!Array.isArray(list)) return list;
  const items = list.map(change);
  return items.some((item, index) => item !== list[index]) ? items : list;
}

function mapField(record: unknown, name: string, change: (part: unknown) => unknown): unknown {
  if (!isRecord(record) || record[name] == null) return record;
  const part = change(record[name]);
  return part === record[name] ? record : { ...record, [name]: part };
}

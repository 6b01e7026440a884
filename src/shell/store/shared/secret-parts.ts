import { isRecord } from '../../../base/data/shared/objects';
import type { SecretForm } from './key-info';
import { keyInfo } from './keys';

/** Begins every encrypted text; Base64 of the cipher's bytes follows. */
export const SECRET_PREFIX = 'lwenc:v1:';

export const isSealed = (value: unknown): value is string =>
  typeof value === 'string' && value.startsWith(SECRET_PREFIX);

type Change = (part: unknown, form: SecretForm) => unknown;

/**
 * Changes the sensitive parts of a key's value in a copy; without a change the value itself comes back.
 * Parts that are missing, and values of another shape than the key should hold, are left alone.
 */
export function mapSecretParts(key: string, value: unknown, change: Change): unknown {
  const forms = keyInfo(key).secret ?? [];
  return forms.reduce((mapped, form) => mapParts(form, mapped, (part) => change(part, form)), value);
}

/** Forms whose parts are encrypted as JSON; those of the others are texts. */
export const isJsonForm = (form: SecretForm): boolean => form === 'arrayItem' || form.startsWith('objectField:');

function mapParts(form: SecretForm, value: unknown, change: (part: unknown) => unknown): unknown {
  if (form === 'string') return change(value);
  if (form === 'arrayItem') return mapItems(value, change);
  const name = form.slice(form.indexOf(':') + 1);
  if (form.startsWith('arrayField:')) return mapItems(value, (item) => mapField(item, name, change));
  return mapField(value, name, change);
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

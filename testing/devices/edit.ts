import type { JsonRecord } from '../../src/base/data/shared/objects';

/** One element put into a value, or removed from it. */
export interface Edit {
  key: string;
  name: string;
  /** null: removed. */
  element: unknown;
}

/** What an element of a key is known by; undefined: the value is a record, and its fields are the elements. */
const nameField = (key: string): string | undefined =>
  key === 'budgets' ? undefined : key === 'moodRecords' ? 'date' : key === 'mediaCollection' ? 'title' : 'id';

export function elementsOf(key: string, value: unknown): [name: string, element: unknown][] {
  const field = nameField(key);
  if (!field) return Object.entries((value ?? {}) as JsonRecord);
  return ((value ?? []) as JsonRecord[]).map((element) => [String(element[field]), element]);
}

export function edited(value: unknown, { key, name, element }: Edit): unknown {
  const others = elementsOf(key, value).filter(([other]) => other !== name);
  if (element !== null) others.push([name, element]);
  return nameField(key) ? others.map(([, other]) => other) : Object.fromEntries(others);
}

import { readNumber } from '../../../../../base/data/shared/quantities';

/** The member of an object or list; undefined: there is none. Inherited names and a list's length are no members. */
export function member(value: unknown, name: string): unknown {
  const isMember =
    typeof value === 'object' && value !== null && Object.prototype.propertyIsEnumerable.call(value, name);
  return isMember ? (value as Record<string, unknown>)[name] : undefined;
}

/** The same for a record's field, which may lie further in: "author.name". */
export function field(item: unknown, name: string): unknown {
  const own = member(item, name);
  if (own !== undefined || !name.includes('.')) return own;
  return name.split('.').reduce(member, item);
}

/** null for what has no members. */
export const membersOf = (value: unknown): unknown[] | null =>
  typeof value === 'object' && value !== null ? Object.values(value) : null;

export function shownValue(value: unknown): string {
  return typeof value === 'object' ? JSON.stringify(value) : String(value);
}

/** A number, or a text that is one: "1,200" and "¥30" too. */
export function amount(value: unknown): number | null {
  if (typeof value === 'number') return value;
  if (typeof value !== 'string' || !value.trim()) return null;
  const number = Number(value);
  return Number.isFinite(number) ? number : readNumber(value.replace(/[$€£]/, ''));
}

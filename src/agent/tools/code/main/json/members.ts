/** The member of an object or list; undefined: there is none. Inherited names and a list's length are no members. */
export function member(value: unknown, name: string): unknown {
  const isMember =
    typeof value === 'object' && value !== null && Object.prototype.propertyIsEnumerable.call(value, name);
  return isMember ? (value as Record<string, unknown>)[name] : undefined;
}

/** null for what has no members. */
export const membersOf = (value: unknown): unknown[] | null =>
  typeof value === 'object' && value !== null ? Object.values(value) : null;

export function shownValue(value: unknown): string {
  return typeof value === 'object' ? JSON.stringify(value) : String(value);
}

import type { JsonRecord } from '../../../base/data/shared/objects';

/** "filePath" is "file_path". */
export const plainName = (name: string): string =>
  name.startsWith('-') ? name : name.replace(/[_-]/g, '').toLowerCase();

/** Names that mean the same: of those that somebody knows, the first in a row is meant. */
export type SameNames = readonly (readonly string[])[];

export const sameNames = (...rows: string[]): SameNames => rows.map((row) => row.split(' '));

/** The known names for what is called so elsewhere, the closest first. */
export function meantNames(name: string, known: readonly string[], rows: SameNames): string[] {
  const same = (other: string): boolean => plainName(other) === plainName(name);
  const meant = rows.filter((row) => row.some(same)).flat();
  return [...known.filter(same), ...meant.filter((other) => known.includes(other))];
}

export const isGiven = (value: unknown): boolean => (value ?? null) !== null;

/** The fields under the names that are known for them. What nobody understands keeps its name. */
export function underKnownNames(fields: JsonRecord, known: readonly string[], rows: SameNames): JsonRecord {
  const entries = Object.entries(fields);
  const named: JsonRecord = Object.fromEntries(entries.filter(([name]) => known.includes(name)));
  for (const [name, value] of entries) {
    if (known.includes(name)) continue;
    const meant = meantNames(name, known, rows).find((other) => !isGiven(named[other]) || named[other] === value);
    named[meant ?? name] = value;
  }
  return named;
}

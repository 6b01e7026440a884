import { firstPlace } from '../../../base/data/shared/first-place';
import { isRecord, type JsonRecord } from '../../../base/data/shared/objects';
import { recTs } from './record-time';

/**
 * The parts of a value that change apart from each other: when two sides change different ones, both changes last.
 * Of a list these are its elements, of a record its fields, each as a whole unless `each` or `fields` divides it further.
 */
export interface Parts {
  /** What tells the elements of a list apart; `place`: where they stand. "id" when absent. */
  by?: readonly string[] | 'place';
  each?: Parts;
  fields?: Readonly<Record<string, Parts>>;
  /** Fields that are made from others, and so never disagree with them; undefined leaves one as it is. */
  made?: Readonly<Record<string, (record: JsonRecord) => unknown>>;
  /** A changed element never gets an earlier time than it had: on the phone the later one wins. */
  keepsTime?: boolean;
}

/** What became of a value. Travels between the processes as JSON. */
export type Change = { to: unknown } | { gone: true } | { fields: [name: string, change: Change][] } | ListChange;

interface ListChange {
  removed: string[];
  put: PutElement[];
}

/** A new, moved or changed element of a list. The elements beside it are known by name, null at the list's ends. */
interface PutElement {
  name: string;
  after: string | null;
  /** The next one that has kept its place. */
  before: string | null;
  /** Absent: only moved. */
  change?: Change;
  moved?: true;
}

export interface Compared {
  /** The new value as it will come back from a file, sharing with the old one every part that is the same. */
  value: unknown;
  change: Change | null;
}

/** What `next` changes in `old`. Parts that both hold as the same object cost nothing. */
export function compare(old: unknown, next: unknown, parts?: Parts): Compared {
  if (old === next) return { value: old, change: null };
  if (parts && old === undefined) return compareFirst(next, parts);
  if (parts && Array.isArray(old) && Array.isArray(next)) return compareLists(old, next, parts);
  if (parts && isRecord(old) && isRecord(next)) return compareRecords(old, next, parts);
  if (isSame(old, next)) return { value: old, change: null };
  const value = copyOf(next);
  if (value === undefined) return { value, change: old === undefined ? null : { gone: true } };
  return isSame(old, value) ? { value: old, change: null } : { value, change: { to: value } };
}

/** No value counts as an empty one: of what two sides begin with, both parts stay. */
function compareFirst(next: unknown, parts: Parts): Compared {
  if (Array.isArray(next)) {
    const { value, change } = compareLists([], next, parts);
    return { value, change: change ?? { removed: [], put: [] } };
  }
  if (!isRecord(next) || 'toJSON' in next) return compare(undefined, next);
  const { value, change } = compareRecords({}, next, parts);
  return { value, change: change ?? { fields: [] } };
}

/** The value with a change made to it; the value itself when that makes no difference. */
export function apply(value: unknown, change: Change, parts: Parts = {}): unknown {
  if ('gone' in change) return undefined;
  if ('to' in change) return isSame(value, change.to) ? value : change.to;
  if ('fields' in change) return applyFields(value, change.fields, parts);
  return applyToList(Array.isArray(value) ? value : [], change, parts);
}

function copyOf(value: unknown): unknown {
  const text = JSON.stringify(value);
  return text === undefined ? undefined : JSON.parse(text);
}

/** Whether two JSON values hold the same. */
export function isSame(a: unknown, b: unknown): boolean {
  if (a === b) return true;
  if (Array.isArray(a)) return Array.isArray(b) && a.length === b.length && a.every((item, i) => isSame(item, b[i]));
  if (!isRecord(a) || !isRecord(b)) return false;
  const names = Object.keys(a);
  // A date has no fields, but becomes a text.
  if ('toJSON' in b) return false;
  return (
    names.length === Object.keys(b).length && names.every((name) => Object.hasOwn(b, name) && isSame(a[name], b[name]))
  );
}

export const partsOf = (parts: Parts, field: string): Parts | undefined =>
  parts.fields && Object.hasOwn(parts.fields, field) ? parts.fields[field] : parts.each;

function compareRecords(old: JsonRecord, next: JsonRecord, parts: Parts): Compared {
  const fields: [string, Change][] = [];
  const value = new Map(Object.entries(old));
  const take = (name: string, field: unknown): void => {
    const compared = compare(value.get(name), field, partsOf(parts, name));
    if (!compared.change) return;
    fields.push([name, compared.change]);
    if (compared.value === undefined) value.delete(name);
    else value.set(name, compared.value);
  };
  for (const [name, field] of Object.entries(next)) take(name, field);
  for (const name of Object.keys(old)) if (!Object.hasOwn(next, name)) take(name, undefined);
  return fields.length === 0 ? { value: old, change: null } : { value: recordFrom(value, parts), change: { fields } };
}

export function recordFrom(fields: ReadonlyMap<string, unknown>, { made = {} }: Parts): JsonRecord {
  const record = Object.fromEntries(fields);
  for (const [name, make] of Object.entries(made)) {
    const field = make(record);
    if (field !== undefined) record[name] = field;
  }
  return record;
}

function applyFields(value: unknown, fields: [string, Change][], parts: Parts): unknown {
  const next = new Map(Object.entries(isRecord(value) ? value : {}));
  let differs = !isRecord(value);
  for (const [name, change] of fields) {
    const before = next.get(name);
    const field = apply(before, change, partsOf(parts, name));
    differs ||= field !== before;
    if (field === undefined) next.delete(name);
    else next.set(name, field);
  }
  return differs ? recordFrom(next, parts) : value;
}

/** Begins the names of elements that have none of their own. */
const CONTENT = '\0';

/** The name that an element gives itself; undefined for one without. */
function ownName(element: unknown, by: readonly string[]): string | undefined {
  if (!isRecord(element)) return undefined;
  if (by.length > 1) return by.map((field) => String(element[field])).join(CONTENT);
  const name = element[by[0]!];
  return typeof name === 'string' ? name : typeof name === 'number' ? String(name) : undefined;
}

/** The elements' names: what they call themselves, of the second with one name its content, which may come again, too. */
export function namesOf(list: readonly unknown[], { by = ['id'] }: Parts): string[] {
  if (by === 'place') return list.map((_, place) => String(place));
  const taken = new Set<string>();
  return list.map((element) => {
    let name = ownName(element, by);
    if (name === undefined || taken.has(name)) {
      const content = CONTENT + JSON.stringify(element);
      name = content;
      for (let count = 2; taken.has(name); count++) name = content + CONTENT + count;
    }
    taken.add(name);
    return name;
  });
}

function compareLists(old: readonly unknown[], next: readonly unknown[], parts: Parts): Compared {
  // Of thousands of elements mostly one has changed.
  return compareBetween(old, next, parts, ...sharedEnds(old, next)) ?? compareBetween(old, next, parts, 0, 0)!;
}

/** How many elements the lists share at their start and at their end, but for one at each, beside which others may stand. */
function sharedEnds(old: readonly unknown[], next: readonly unknown[]): [start: number, tail: number] {
  const shorter = Math.min(old.length, next.length);
  let start = 0;
  while (start < shorter && old[start] === next[start]) start++;
  let tail = 0;
  while (tail < shorter - start && old[old.length - 1 - tail] === next[next.length - 1 - tail]) tail++;
  return [Math.max(0, start - 1), Math.max(0, tail - 1)];
}

/** null when the elements in between cannot be named without those around them. */
function compareBetween(
  old: readonly unknown[],
  next: readonly unknown[],
  parts: Parts,
  start: number,
  tail: number,
): Compared | null {
  const before = old.slice(start, old.length - tail);
  const after = next.slice(start, next.length - tail);
  const formerNames = namesOf(before, parts);
  const names = namesOf(after, parts);
  const places = new Map(formerNames.map((name, place) => [name, place]));
  const around = old.slice(0, start).concat(old.slice(old.length - tail));
  if (around.length > 0 && areAmbiguous(new Set([...formerNames, ...names]), around, parts)) return null;
  const staying = longestRise(names.map((name) => places.get(name)));
  const put: PutElement[] = [];
  const middle: unknown[] = [];
  let following: string | null = null;
  // From the end, since each element names the next one that keeps its place.
  for (let index = after.length - 1; index >= 0; index--) {
    const name = names[index]!;
    const place = places.get(name);
    const stays = staying.has(index);
    const former = place === undefined ? undefined : before[place];
    const { value, change } = compareElement(former, after[index], parts);
    middle.push(value);
    if (change || !stays) {
      const element: PutElement = { name, after: names[index - 1] ?? null, before: following };
      if (change) element.change = change;
      if (place !== undefined && !stays) element.moved = true;
      put.push(element);
    }
    if (stays) following = name;
    places.delete(name);
  }
  const removed = [...places.keys()];
  if (put.length === 0 && removed.length === 0) return { value: old, change: null };
  const value = [...old.slice(0, start), ...middle.reverse(), ...old.slice(old.length - tail)];
  return { value, change: { removed, put: put.reverse() } };
}

/** An element of a list is never absent: as in every JSON text, null stands in its place. */
function compareElement(old: unknown, next: unknown, parts: Parts): Compared {
  // A new one is told as a whole, so that whoever has removed it meanwhile gets it back.
  const compared = compare(old, next ?? null, old === undefined ? undefined : parts.each);
  if (!compared.change || !parts.keepsTime) return compared;
  const value = withLaterTime(old, compared.value);
  return { value, change: { to: value } };
}

function withLaterTime(old: unknown, next: unknown): unknown {
  const former = recTs(old);
  return isRecord(next) && recTs(next) < former ? { ...next, updatedAt: former + 1 } : next;
}

/** Of two elements with one name only the first keeps it, and that may be one of those around. */
function areAmbiguous(names: ReadonlySet<string>, around: readonly unknown[], { by = ['id'] }: Parts): boolean {
  if (by === 'place') return true;
  for (const name of names) if (name.startsWith(CONTENT)) return true;
  return around.some((element) => names.has(ownName(element, by) ?? CONTENT));
}

/** The indexes of the longest part of a sequence that rises: everything else has moved. */
function longestRise(sequence: readonly (number | undefined)[]): Set<number> {
  /** Where the best runs of one, two, three ... members end. */
  const ends: number[] = [];
  const previous: (number | undefined)[] = [];
  sequence.forEach((value, index) => {
    if (value === undefined) return;
    const length = firstPlace(ends.length, (place) => sequence[ends[place]!]! >= value);
    previous[index] = ends[length - 1];
    ends[length] = index;
  });
  const rise = new Set<number>();
  for (let index = ends.at(-1); index !== undefined; index = previous[index]) rise.add(index);
  return rise;
}

function applyToList(list: readonly unknown[], { removed, put }: ListChange, parts: Parts): readonly unknown[] {
  const named = put.flatMap(({ name, after, before }) => [name, after, before]);
  const places = placesOf(list, new Set([...removed, ...named]), parts);
  const next = [...list];
  const leaving = new Set(removed.map((name) => places.get(name)));
  /** What comes to stand before the element at a place, and for each arrival that place. */
  const arriving = new Map<number, unknown[]>();
  const slots = new Map<string, number>();
  for (const { name, after, before, change, moved } of put) {
    const place = places.get(name);
    // Removed meanwhile: only a change that holds all of it can bring it back.
    if (place === undefined && !(change && 'to' in change)) continue;
    const former = place === undefined ? undefined : list[place];
    const changed = change ? apply(former, change, parts.each) : former;
    const element = parts.keepsTime ? withLaterTime(former, changed) : changed;
    if (place !== undefined && !moved) {
      next[place] = element;
      continue;
    }
    const slot = slotBetween(after, before, places, slots) ?? list.length;
    arriving.set(slot, [...(arriving.get(slot) ?? []), element]);
    slots.set(name, slot);
    leaving.add(place);
  }
  leaving.delete(undefined);
  if (leaving.size === 0 && arriving.size === 0) return next.some((item, place) => item !== list[place]) ? next : list;
  const all: unknown[] = [];
  for (let place = 0; place <= next.length; place++) {
    const arrivals = arriving.get(place);
    if (arrivals) all.push(...arrivals);
    if (place < next.length && !leaving.has(place)) all.push(next[place]);
  }
  return all;
}

/** The place in front of which an element belongs; undefined at the end. Either neighbour may be gone. */
function slotBetween(
  after: string | null,
  before: string | null,
  places: ReadonlyMap<string, number>,
  slots: ReadonlyMap<string, number>,
): number | undefined {
  if (before === null) return undefined;
  if (after === null) return 0;
  const place = places.get(after);
  return slots.get(after) ?? (place === undefined ? places.get(before) : place + 1);
}

/** Where the elements with these names stand. */
function placesOf(list: readonly unknown[], wanted: ReadonlySet<string | null>, parts: Parts): Map<string, number> {
  const { by = ['id'] } = parts;
  // Naming all of them takes longer, and is only needed for those that don't name themselves.
  const names = by === 'place' || [...wanted].some((name) => name?.startsWith(CONTENT)) ? namesOf(list, parts) : null;
  const places = new Map<string, number>();
  list.forEach((element, place) => {
    const name = names ? names[place] : ownName(element, by as readonly string[]);
    if (name !== undefined && wanted.has(name) && !places.has(name)) places.set(name, place);
  });
  return places;
}

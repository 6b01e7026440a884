import { isRecord, type JsonRecord } from '../../../base/data/shared/objects';
import { namesOf, type Parts, partsOf } from './changes';
import { isSealed } from './secret-parts';

/**
 * What a stored value must have, just enough that no reader falls over it. `[form]` is a list of such elements. Of a
 * record the fields stand here that it needs; with a "?" at its end a field may also be missing, and one of another
 * form is passed over. `*` stands for each field of a record whose fields nobody knows beforehand.
 */
export type Form = 'text' | 'number' | 'flag' | readonly [Form] | { readonly [field: string]: Form };

/** The forms that values of a type may be asked to have. */
export type FormOf<T> = unknown extends T
  ? Form
  : [NonNullable<T>] extends [string]
    ? 'text'
    : [NonNullable<T>] extends [number]
      ? 'number'
      : [NonNullable<T>] extends [boolean]
        ? 'flag'
        : [NonNullable<T>] extends [readonly (infer Element)[]]
          ? readonly [FormOf<Element>]
          : FieldForms<NonNullable<T>>;
/** Where records are of several kinds, fields of any of them may be asked for, with "?". */
type FieldForms<T> = T extends unknown
  ? {
      readonly [Field in keyof T & string as undefined extends T[Field] ? `${Field}?` : Field | `${Field}?`]?: FormOf<
        T[Field]
      >;
    } & {
      readonly '*'?: FormOf<T[keyof T]>;
    }
  : never;

/** What features get to see of a stored value: all that has its form. The value itself when nothing is left out; undefined when nothing is left. */
export function seenPart(form: Form, value: unknown): unknown {
  if (form === 'text') return textIn(value);
  if (form === 'number') return numberIn(value);
  if (form === 'flag') return typeof value === 'boolean' ? value : undefined;
  if (isListForm(form)) return Array.isArray(value) ? seenElements(form[0], value) : undefined;
  return isRecord(value) ? seenFields(form, value) : undefined;
}

/** Earlier editions took the name "123" for a number. */
function textIn(value: unknown): string | undefined {
  if (typeof value === 'number') return String(value);
  return typeof value === 'string' && !isSealed(value) ? value : undefined;
}

/** Other writers of our files put amounts into quotes. */
function numberIn(value: unknown): number | undefined {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value;
  return typeof number === 'number' && Number.isFinite(number) ? number : undefined;
}

const isListForm = (form: Form): form is readonly [Form] => Array.isArray(form);

function seenElements(form: Form, list: readonly unknown[]): readonly unknown[] {
  const fields = isRecord(form) ? Object.entries(form as RecordForm) : null;
  const isWhole = (element: unknown): boolean =>
    (fields && isRecord(element) && hasAll(fields, element)) || seenPart(form, element) === element;
  if (list.every(isWhole)) return list;
  return list.map((element) => seenPart(form, element)).filter((element) => element !== undefined);
}

type RecordForm = Exclude<Form, string | readonly [Form]>;

/** Lets most records through at little cost: a start asks for 40,000. */
function hasAll(fields: readonly (readonly [string, Form])[], record: JsonRecord): boolean {
  return fields.every(([name, form]) => {
    const value = record[name];
    return form === 'text'
      ? typeof value === 'string' && !isSealed(value)
      : form === 'number' && Number.isFinite(value);
  });
}

function seenFields(form: RecordForm, record: JsonRecord): JsonRecord | undefined {
  const others = new Map<string, unknown>();
  for (const field in form) {
    const isNeeded = field !== '*' && !field.endsWith('?');
    const names = field === '*' ? Object.keys(record) : [isNeeded ? field : field.slice(0, -1)];
    for (const name of names) {
      const value = record[name];
      const part = seenPart(form[field]!, value);
      if (part === undefined && isNeeded) return undefined;
      // A text or number may be null. In the place of a list or record null counts as missing.
      const isEmpty = value === null && field !== '*' && typeof form[field] === 'string';
      if (part !== value && !isEmpty) others.set(name, part);
    }
  }
  if (others.size === 0) return record;
  const seen = Object.entries(record).map(
    ([name, value]) => [name, others.has(name) ? others.get(name) : value] as const,
  );
  return Object.fromEntries(seen.filter(([, value]) => value !== undefined));
}

/** The whole of a value once features have given their part of it the value `next`: what they don't see stays where it is. */
export function withUnseen(form: Form, whole: unknown, seen: unknown, next: unknown, parts: Parts = {}): unknown {
  if (whole === seen) return next;
  if (next === seen) return whole;
  if (isListForm(form) && [whole, seen, next].every(Array.isArray))
    return listWithUnseen(form[0], whole as unknown[], seen as unknown[], next as unknown[], parts);
  if (typeof form !== 'string' && !isListForm(form) && isRecord(whole) && isRecord(seen) && isRecord(next))
    return recordWithUnseen(form, whole, seen, next, parts);
  return next;
}

/** An element that nobody sees follows the one that it followed, or the last one before that which is still there. */
function listWithUnseen(
  form: Form,
  whole: readonly unknown[],
  seen: readonly unknown[],
  next: readonly unknown[],
  parts: Parts,
): unknown[] {
  const names = namesOf(seen, parts);
  const nextNames = namesOf(next, parts);
  const remaining = new Set(nextNames);
  const unseen = new Map<string | null, unknown[]>();
  const former = new Map<string, { whole: unknown; seen: unknown }>();
  let last: string | null = null;
  for (const element of whole) {
    if (seenPart(form, element) === undefined) unseen.set(last, [...(unseen.get(last) ?? []), element]);
    else {
      const name = names[former.size]!;
      former.set(name, { whole: element, seen: seen[former.size] });
      if (remaining.has(name)) last = name;
    }
  }
  const all = next.flatMap((element, place) => {
    const name = nextNames[place]!;
    const before = former.get(name);
    const full = before ? withUnseen(form, before.whole, before.seen, element, parts.each) : element;
    return [full, ...(unseen.get(name) ?? [])];
  });
  return [...(unseen.get(null) ?? []), ...all];
}

function recordWithUnseen(
  form: RecordForm,
  whole: JsonRecord,
  seen: JsonRecord,
  next: JsonRecord,
  parts: Parts,
): JsonRecord {
  const all = new Map(Object.entries(next));
  for (const [name, field] of Object.entries(whole)) {
    const fieldForm = form[name] ?? form[`${name}?`] ?? form['*'];
    if (seen[name] === undefined) all.set(name, next[name] ?? field);
    else if (fieldForm && next[name] !== undefined)
      all.set(name, withUnseen(fieldForm, field, seen[name], next[name], partsOf(parts, name)));
  }
  return Object.fromEntries(all);
}

import { localStamp } from '../../../../../base/data/shared/dates';
import { isRecord, type JsonRecord } from '../../../../../base/data/shared/objects';
import { amount, field, membersOf } from './members';

/** Keeps the records that fit every member of the filter. */
export function applyFilter(items: readonly unknown[], filter: JsonRecord): unknown[] {
  const tests = Object.entries(filter).flatMap(([name, condition]) => testsOf(items, name, condition));
  return items.filter((item) => membersOf(item) && tests.every(({ name, fits }) => fits(field(item, name))));
}

type Test = (value: unknown, operand: unknown) => boolean;

/** A list in a record fits by each of what it holds. */
const isIn: Test = (value, operand) =>
  (Array.isArray(operand) ? operand : [operand]).some((each) => isSame(value, each));

const isBetween: Test = (value, operand) => {
  if (!Array.isArray(operand) || operand.length !== 2) throw new Error('filter 里的 between 要写成 [最小, 最大]');
  const [least, most] = operand;
  return isOrdered(value, least, (a, b) => a >= b) && isOrdered(value, most, (a, b) => a <= b);
};

const OPERATORS: Readonly<Record<string, Test>> = {
  '>=': (value, operand) => isOrdered(value, operand, (a, b) => a >= b),
  '<=': (value, operand) => isOrdered(value, operand, (a, b) => a <= b),
  '>': (value, operand) => isOrdered(value, operand, (a, b) => a > b),
  '<': (value, operand) => isOrdered(value, operand, (a, b) => a < b),
  '=': isEqual,
  '!=': (value, operand) => !isSame(value, operand),
  contains: (value, operand) =>
    Array.isArray(value) ? isIn(operand, value) : (plainText(value)?.includes(String(operand)) ?? false),
  starts_with: (value, operand) => plainText(value)?.startsWith(String(operand)) ?? false,
  ends_with: (value, operand) => plainText(value)?.endsWith(String(operand)) ?? false,
  in: isIn,
  not_in: (value, operand) => !isIn(value, operand),
  between: isBetween,
};

/** How other languages for queries call the same, without signs and in lower case. */
const ALSO: Readonly<Record<string, string>> = {
  gte: '>=',
  ge: '>=',
  lte: '<=',
  le: '<=',
  gt: '>',
  lt: '<',
  eq: '=',
  '==': '=',
  '===': '=',
  ne: '!=',
  neq: '!=',
  '<>': '!=',
  '!==': '!=',
  includes: 'contains',
  startswith: 'starts_with',
  endswith: 'ends_with',
  nin: 'not_in',
  notin: 'not_in',
};

function operatorOf(name: string): Test | undefined {
  const plain = name.toLowerCase().replace(/^\$/, '');
  const known = Object.hasOwn(OPERATORS, plain) ? plain : (ALSO[plain.replaceAll('_', '')] ?? '');
  return Object.hasOwn(OPERATORS, known) ? OPERATORS[known] : undefined;
}

interface FieldTest {
  name: string;
  fits(value: unknown): boolean;
}

/** Throws for an operator that nobody knows: it would let through what it should keep out. */
function testsOf(items: readonly unknown[], name: string, condition: unknown): FieldTest[] {
  const isThere = (wanted: string): boolean => items.some((item) => field(item, wanted) !== undefined);
  if (name.startsWith('$') && !isThere(name))
    throw new Error(`filter 不支持 "${name}"：各个条件都要符合，分开的请查几次`);
  if (!isRecord(condition)) {
    const [, sign, operand] = /^([<>]=?|!=)\s*(.+)$/s.exec(String(condition)) ?? [];
    // Unless that is what a record really says.
    const isWritten = sign !== undefined && !items.some((item) => field(item, name) === condition);
    return isWritten
      ? testsOf(items, name, { [sign]: operand })
      : [{ name, fits: (value) => isEqual(asAsked(value, condition), condition) }];
  }
  return Object.entries(condition).flatMap(([key, operand]) => {
    const test = operatorOf(key);
    if (test) return [{ name, fits: (value: unknown) => test(asAsked(value, operand), operand) }];
    const inner = `${name}.${key}`;
    if (isThere(inner)) return testsOf(items, inner, operand);
    throw new Error(`filter 里不认识 "${key}"。可以用：${Object.keys(OPERATORS).join('、')}`);
  });
}

const FIRST_SECOND = 1e9; // in 2001
const FIRST_MS = 1e11;

/** Many files count their times in seconds or thousandths: where a day is asked for, they are told as people write them. */
function asAsked(value: unknown, operand: unknown): unknown {
  const isTime = typeof value === 'number' && value >= FIRST_SECOND;
  if (!isTime || ![operand].flat().every((text) => /^\d{4}[-/年]\d{1,2}/.test(String(text)))) return value;
  const date = new Date(value < FIRST_MS ? value * 1000 : value);
  return Number.isNaN(date.getTime()) ? value : localStamp(date);
}

/** Two texts by their characters, unless both are numbers; everything else by its number. */
function isOrdered(value: unknown, operand: unknown, compare: (a: number | string, b: number | string) => boolean) {
  const [one, other] = [numberOf(value), numberOf(operand)];
  // What was left empty comes neither before nor after a day.
  if (value === '') return false;
  const areTexts = typeof value === 'string' && typeof operand === 'string';
  if (!areTexts || !(Number.isNaN(one) || Number.isNaN(other))) return compare(one, other);
  const areDays = [value, operand].every((text) => /^\d/.test(text));
  return areDays ? compare(upTo(operand, value), evenly(operand)) : compare(value, operand);
}

/** A day or a month without a time means all of it. */
const isWholeDay = (text: string): boolean => /^\d{4}[-/.年]\d{1,2}(?:[-/.月]\d{1,2}日?|月)?$/.test(text);

/** A time, said no closer than a day is. */
const upTo = (day: string, time: string): string =>
  isWholeDay(day) ? evenly(time).slice(0, evenly(day).length) : evenly(time);

/** "2026/3/5" as "2026-03-05", so that it comes before "2026-10-01". */
const evenly = (text: string): string =>
  text
    .replace(/[年月/.]/g, '-')
    .replace(/日/g, '')
    .replace(/(?<=\d)T(?=\d)/, ' ')
    .replace(/\d+/g, (digits) => digits.padStart(12, '0'));

const numberOf = (value: unknown): number =>
  value === null || typeof value === 'boolean' ? Number(value) : (amount(value) ?? Number.NaN);

function isEqual(value: unknown, operand: unknown): boolean {
  if (Array.isArray(operand) && !Array.isArray(value)) return isIn(value, operand);
  return value !== undefined && isSame(value, operand);
}

function isSame(value: unknown, operand: unknown): boolean {
  const isHeld = Array.isArray(value) && !Array.isArray(operand) && value.some((each) => looselyEqual(each, operand));
  return isHeld || looselyEqual(value, operand);
}

function looselyEqual(value: unknown, operand: unknown): boolean {
  if (value === undefined || value === null || operand === null) return (value ?? null) === operand;
  if (typeof value === 'object' || typeof operand === 'object')
    return JSON.stringify(value) === JSON.stringify(operand);
  if (typeof value === 'string' && typeof operand === 'string')
    return (
      value === operand || (isWholeDay(operand) && /^\d{4}\D/.test(value) && upTo(operand, value) === evenly(operand))
    );
  return typeof value === typeof operand
    ? value === operand
    : String(value) === String(operand) || numberOf(value) === numberOf(operand);
}

const plainText = (value: unknown): string | null =>
  ['string', 'number', 'boolean'].includes(typeof value) ? String(value) : null;

import { isRecord, type JsonRecord } from '../../../../../base/data/shared/objects';
import { member, membersOf } from './members';

/** Keeps the records that fit every member of the filter. */
export function applyFilter(items: readonly unknown[], filter: JsonRecord): unknown[] {
  const conditions = Object.entries(filter);
  return items.filter(
    (item) => membersOf(item) && conditions.every(([key, condition]) => fits(member(item, key), condition)),
  );
}

type Test = (value: unknown, operand: unknown) => boolean;

const OPERATORS: ReadonlyMap<string, Test> = new Map<string, Test>([
  ['>=', ordered((a, b) => a >= b)],
  ['<=', ordered((a, b) => a <= b)],
  ['>', ordered((a, b) => a > b)],
  ['<', ordered((a, b) => a < b)],
  ['!=', (value, operand) => !looselyEqual(value, operand)],
  ['contains', (value, operand) => plainText(value)?.includes(String(operand)) ?? false],
  ['starts_with', (value, operand) => plainText(value)?.startsWith(String(operand)) ?? false],
  ['in', (value, operand) => Array.isArray(operand) && operand.includes(value)],
]);

function fits(value: unknown, condition: unknown): boolean {
  if (!isRecord(condition)) return value === condition;
  return Object.entries(condition).every(([name, operand]) => OPERATORS.get(name)?.(value, operand) ?? true);
}

/** Two texts by their characters, everything else by its number. */
function ordered(compare: (a: number | string, b: number | string) => boolean): Test {
  return (value, operand) =>
    typeof value === 'string' && typeof operand === 'string'
      ? compare(value, operand)
      : compare(numberOf(value), numberOf(operand));
}

const numberOf = (value: unknown): number =>
  value === undefined || (typeof value === 'object' && value !== null) ? Number.NaN : Number(value);

function looselyEqual(value: unknown, operand: unknown): boolean {
  if (value === undefined || value === null || operand === null) return (value ?? null) === operand;
  if (typeof value === 'object' || typeof operand === 'object')
    return JSON.stringify(value) === JSON.stringify(operand);
  return typeof value === typeof operand ? value === operand : Number(value) === Number(operand);
}

const plainText = (value: unknown): string | null =>
  ['string', 'number', 'boolean'].includes(typeof value) ? String(value) : null;

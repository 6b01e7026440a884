import type { JsonRecord } from '../../../../../base/data/shared/objects';
import { amount, field as fieldOf, membersOf, shownValue } from './members';

export interface Aggregation {
  field?: string;
  ops?: string[];
}

const OTHER_MEASURES: Readonly<Record<string, string>> = { average: 'avg', mean: 'avg', total: 'sum' };

function measureOf(name: unknown): string {
  const plain = String(name).toLowerCase();
  return Object.hasOwn(OTHER_MEASURES, plain) ? OTHER_MEASURES[plain]! : plain;
}

/** Models write {"field": "price", "ops": ["sum"]}, {"price": "sum"} and {"sum": "price"}. */
export function aggregationOf({ field, ops, op, operation, ...others }: JsonRecord): Aggregation {
  const measures = ops ?? op ?? operation;
  const [[name, value] = [], more] = Object.entries(others);
  if (name === undefined)
    return {
      ...(field ? { field: String(field) } : {}),
      ...(measures ? { ops: [measures].flat().map(measureOf) } : {}),
    };
  const isSingle = !field && !measures && !more;
  if (isSingle && MEASURES.includes(measureOf(name)) && typeof value === 'string')
    return { field: value, ops: [measureOf(name)] };
  if (isSingle && [value].flat().every((each) => MEASURES.includes(measureOf(each))))
    return { field: name, ops: [value].flat().map(measureOf) };
  throw new Error(`aggregate 里不认识 "${name}"。写成 {"field": "字段", "ops": ["sum"]}，分组用 group_by`);
}

const chinese = new Intl.Collator('zh-CN', { numeric: true });
const ORDERS: Readonly<Record<string, 1 | -1>> = {
  asc: 1,
  ascending: 1,
  '1': 1,
  desc: -1,
  descending: -1,
  '-1': -1,
};

/** By which fields, the first before the others. Models write {"field": "price", "order": "desc"} and {"price": "desc"}. */
export function sortingsOf(sort: JsonRecord): { field: string; direction: 1 | -1 }[] {
  const isOwn = Object.keys(sort).every((name) => name === 'field' || name === 'order');
  const pairs = isOwn ? [[sort.field ?? '', sort.order ?? 'asc']] : Object.entries(sort);
  return pairs.map(([field, order]) => {
    const name = String(order).toLowerCase();
    const direction = Object.hasOwn(ORDERS, name) && ORDERS[name];
    if (!direction) throw new Error(`sort 里不认识 "${order}"。写成 {"field": "字段", "order": "asc 或 desc"}`);
    return { field: String(field), direction };
  });
}

/** What has no key comes last in both orders, and so does what is no amount among amounts. */
export function sortItems(items: readonly unknown[], field: string, direction: 1 | -1): unknown[] {
  const keyed = items.map((item) => ({ item, key: membersOf(item) ? fieldOf(item, field) : item }));
  const hasKey = ({ key }: { key: unknown }): boolean => key !== undefined && key !== null && key !== '';
  const found = keyed.filter(hasKey).map((entry) => ({ ...entry, amount: amount(entry.key) }));
  const areAmounts = found.filter((entry) => entry.amount !== null).length > found.length / 2;
  const sorted = found.sort((a, b) => {
    const [one, other] = areAmounts ? [a.amount, b.amount] : [null, null];
    if (one !== null && other !== null) return direction * (one - other);
    return one === other
      ? direction * chinese.compare(shownValue(a.key), shownValue(b.key))
      : Number(one === null) - Number(other === null);
  });
  return [...sorted, ...keyed.filter((entry) => !hasKey(entry))].map(({ item }) => item);
}

export function groupBy(items: readonly unknown[], name: string, measured?: Aggregation | null): JsonRecord {
  const groups = new Map<string, unknown[]>();
  for (const item of items) {
    const value = fieldOf(item, name);
    const key = membersOf(item) ? (value ? shownValue(value) : '(空)') : '(非对象)';
    const group = groups.get(key);
    if (group) group.push(item);
    else groups.set(key, [item]);
  }
  const report = (members: readonly unknown[]): JsonRecord => {
    const values = measured?.field ? numbersOf(members, measured.field) : [];
    if (values.length === 0) return { count: members.length };
    const isMiddleAsked = measured!.ops?.includes('median');
    return { count: members.length, ...measures(values), ...(isMiddleAsked && { median: median(values) }) };
  };
  return Object.fromEntries([...groups].map(([key, members]) => [key, report(members)]));
}

export function aggregate(items: readonly unknown[], { field = '', ops }: Aggregation): JsonRecord {
  const values = numbersOf(items, field);
  if (values.length === 0) return { count: 0 };
  const all = new Map(Object.entries({ ...measures(values), median: median(values) }));
  const asked = (ops ?? ['sum', 'avg']).filter((name) => all.has(name));
  return { count: values.length, ...Object.fromEntries(asked.map((name) => [name, all.get(name)])) };
}

const numbersOf = (items: readonly unknown[], field: string): number[] =>
  items.map((item) => amount(fieldOf(item, field))).filter((value) => value !== null);

/** One by one, since a list may be too long for the arguments of a call. */
function measures(values: readonly number[]): Record<'sum' | 'avg' | 'min' | 'max', number> {
  const sum = values.reduce((total, value) => total + value, 0);
  const [min, max] = [Math.min, Math.max].map((pick) => values.reduce((best, value) => pick(best, value)));
  return { sum, avg: sum / values.length, min: min!, max: max! };
}

/** What `aggregate` can tell. */
export const MEASURES = ['count', 'sum', 'avg', 'min', 'max', 'median'];

function median(values: readonly number[]): number {
  const sorted = [...values].sort((a, b) => a - b);
  const half = sorted.length >> 1;
  return sorted.length % 2 === 1 ? sorted[half]! : (sorted[half - 1]! + sorted[half]!) / 2;
}

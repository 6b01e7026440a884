import type { JsonRecord } from '../../../../../base/data/shared/objects';
import { member, membersOf, shownValue } from './members';

export interface Sorting {
  field?: string;
  order?: string;
}

export interface Aggregation {
  field?: string;
  /** Models also write a single one without its list. */
  ops?: string[] | string;
}

const chinese = new Intl.Collator('zh-CN');

/** What has no key comes last in both orders. */
export function sortItems(items: readonly unknown[], { field = '', order }: Sorting): unknown[] {
  const direction = order === 'desc' ? -1 : 1;
  const keyed = items.map((item) => ({ item, key: membersOf(item) ? member(item, field) : item }));
  const hasKey = ({ key }: { key: unknown }): boolean => key !== undefined && key !== null;
  const sorted = keyed.filter(hasKey).sort((a, b) => direction * compare(a.key, b.key));
  return [...sorted, ...keyed.filter((entry) => !hasKey(entry))].map(({ item }) => item);
}

const compare = (a: unknown, b: unknown): number =>
  typeof a === 'number' && typeof b === 'number' ? a - b : chinese.compare(shownValue(a), shownValue(b));

export function groupBy(items: readonly unknown[], name: string, field?: string): JsonRecord {
  const groups = new Map<string, unknown[]>();
  for (const item of items) {
    const value = member(item, name);
    const key = membersOf(item) ? (value ? shownValue(value) : '(空)') : '(非对象)';
    const group = groups.get(key);
    if (group) group.push(item);
    else groups.set(key, [item]);
  }
  const report = (members: readonly unknown[]): JsonRecord => {
    const values = field ? numbersOf(members, field) : [];
    const { sum, avg, min, max } = values.length > 0 ? measures(values) : {};
    return { count: members.length, ...(values.length > 0 && { sum, avg, min, max }) };
  };
  return Object.fromEntries([...groups].map(([key, members]) => [key, report(members)]));
}

export function aggregate(items: readonly unknown[], { field = '', ops }: Aggregation): JsonRecord {
  const values = numbersOf(items, field);
  if (values.length === 0) return { count: 0 };
  const all = new Map(Object.entries({ ...measures(values), median: median(values) }));
  const asked = [ops ?? ['sum', 'avg']].flat().filter((name) => all.has(name));
  return { count: values.length, ...Object.fromEntries(asked.map((name) => [name, all.get(name)])) };
}

const numbersOf = (items: readonly unknown[], field: string): number[] =>
  items.map((item) => member(item, field)).filter((value) => typeof value === 'number');

/** One by one, since a list may be too long for the arguments of a call. */
function measures(values: readonly number[]): Record<'sum' | 'avg' | 'min' | 'max', number> {
  const sum = values.reduce((total, value) => total + value, 0);
  const [min, max] = [Math.min, Math.max].map((pick) => values.reduce((best, value) => pick(best, value)));
  return { sum, avg: sum / values.length, min: min!, max: max! };
}

function median(values: readonly number[]): number {
  const sorted = [...values].sort((a, b) => a - b);
  const half = sorted.length >> 1;
  return sorted.length % 2 === 1 ? sorted[half]! : (sorted[half - 1]! + sorted[half]!) / 2;
}

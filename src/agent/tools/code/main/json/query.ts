import { isUtf8 } from 'node:buffer';
import { readFileSync, statSync } from 'node:fs';
import { quoteLongNumbers } from '../../../../../base/data/shared/exact-json';
import { errorMessage, isRecord, type JsonRecord } from '../../../../../base/data/shared/objects';
import { decodeUserText } from '../../../../../base/files/main/user-text';
import { applyFilter } from './filter';
import { type Aggregation, aggregate, aggregationOf, groupBy, MEASURES, sortItems, sortingsOf } from './lists';
import { field, member, membersOf } from './members';

const MAX_MB = 100;

export interface JsonQuery {
  path?: string | null;
  filter?: JsonRecord | null;
  sort?: JsonRecord | null;
  group_by?: string | null;
  limit?: number | null;
  select?: unknown[] | null;
  aggregate?: Aggregation | null;
}

/** How a model writes it. */
export type WrittenQuery = Omit<JsonQuery, 'aggregate'> & { aggregate?: JsonRecord | null };

/** A job. `source` is how the user's words name the file. */
export function queryFile({ file, source, query }: { file: string; source: string; query: WrittenQuery }): object {
  const stats = statSync(file, { throwIfNoEntry: false });
  if (!stats) throw new Error(`文件不存在: ${source}`);
  const size = stats.size / 1024 / 1024;
  if (size > MAX_MB)
    throw new Error(`文件过大（${Math.round(size)}MB），json_query 仅支持 ${MAX_MB}MB 以内的 JSON 文件`);
  const bytes = readFileSync(file);
  const text = isUtf8(bytes) ? bytes.toString() : decodeUserText(bytes)?.text;
  return queryText(text ?? bytes.toString(), query, ` (${source})`);
}

export function queryText(text: string, written: WrittenQuery, place = ''): object {
  const query: JsonQuery = { ...written, aggregate: written.aggregate && aggregationOf(written.aggregate) };
  let document: unknown;
  try {
    document = JSON.parse(quoteLongNumbers(text.replace(/^\uFEFF/, '')));
  } catch (error) {
    throw new Error(`JSON 解析失败${place}: ${errorMessage(error)}`);
  }
  const path = query.path ?? '';
  const data = path ? valueAt(document, path) : document;
  const message = path && leadsNowhere(data) ? whatIsThere(document, path) : undefined;
  return { ...formOf(data, query), ...(message && { message }) };
}

function formOf(data: unknown, query: JsonQuery): object {
  const path = query.path ?? '';
  if (Array.isArray(data)) return queryList(data, query);
  if (!isRecord(data)) return { success: true, type: 'scalar', data };
  // Models also write {} and "" for what they leave out.
  const isSearched = [query.filter, query.sort, query.group_by, query.aggregate].some(
    (part) => Object.keys(part ?? {}).length > 0,
  );
  if (!path || path.includes('*') || isSearched) return queryList(Object.values(data), query);
  const keys = Object.keys(data);
  return { success: true, type: 'object', data, keys, count: keys.length };
}

/** Nothing, or a list of what none of the records has. */
const leadsNowhere = (data: unknown): boolean => data === undefined || (Array.isArray(data) && data.length === 0);

/** A name may be written with brackets in it, so the plain reading comes first. */
function valueAt(document: unknown, path: string): unknown {
  const data = resolvePath(document, path.split('.'));
  return leadsNowhere(data) ? resolvePath(document, stepsOf(path)) : data;
}

/** Models also write as for jq and JSONPath: `$.items[0]["first.name"]`, `.items[].id`. */
const stepsOf = (path: string): string[] =>
  [...path.replace(/^\$/, '').matchAll(/\[(?:(["'])(.+?)\1|(\d+|\*)?)\]|[^.[]+|\[/g)].map(
    ([step, , quoted, index]) => quoted ?? index ?? (step === '[]' ? '*' : step),
  );

/** For a path that leads nowhere: how far it goes, and on to what. */
function whatIsThere(document: unknown, path: string): string | undefined {
  let place = document;
  for (const step of stepsOf(path)) {
    const next = resolvePath(place, [step]);
    const isEmptyList = leadsNowhere(next) && next !== undefined && next === member(place, step);
    if (isEmptyList) return undefined;
    if (leadsNowhere(next)) break;
    place = next;
  }
  const record = Array.isArray(place) ? place.find(isRecord) : place;
  const names = isRecord(record) ? Object.keys(record).slice(0, MAX_NAMED) : [];
  if (leadsNowhere(place)) return undefined;
  return `path「${path}」没有找到内容${names.length > 0 ? `，走到的地方有：${names.join('、')}` : ''}。写法如 items.0.name、items.*.name`;
}

function resolvePath(document: unknown, steps: readonly string[]): unknown {
  let value = document;
  for (const [i, step] of steps.entries()) {
    if (value === undefined || value === null) return undefined;
    const next = steps[i + 1];
    if (step === '*') value = everything(value, next !== undefined && !/^(?:\*|\d+)$/.test(next));
    else if (Array.isArray(value) && !/^\d+$/.test(step))
      value = value.map((item) => member(item, step)).filter((item) => item !== undefined);
    else value = member(value, step);
  }
  return value;
}

/** A name behind "*" asks each record for that member, so they stay whole then. */
function everything(value: unknown, isNameNext: boolean): unknown {
  if (!Array.isArray(value)) return isRecord(value) ? Object.values(value) : value;
  return isNameNext ? value : value.flatMap((item) => membersOf(item) ?? [item]);
}

const MAX_NAMED = 30;

/** What the answer can't be right about; undefined for nothing. */
function doubts(list: readonly unknown[], query: JsonQuery): string | undefined {
  const { filter, sort, group_by, aggregate, select } = query;
  const sorted = sort ? sortingsOf(sort).map((sorting) => sorting.field) : [];
  const asked = [...Object.keys(filter ?? {}), ...sorted, group_by, aggregate?.field, ...(select ?? [])];
  const records = list.filter(membersOf);
  const isMissing = (name: string): boolean => !records.some((item) => field(item, name) !== undefined);
  const missing = records.length > 0 ? [...new Set(asked.filter(Boolean).map(String))].filter(isMissing) : [];
  const unknown = [aggregate?.ops ?? []].flat().filter((name) => !MEASURES.includes(name));
  const known = Object.keys(records[0] ?? {}).slice(0, MAX_NAMED);
  const parts = [
    records.length === 0 && list.length > 0 && asked.some(Boolean) && '这里的每一项都是单个的值，没有字段可以查',
    missing.length > 0 && `没有一条记录有字段 ${missing.join('、')}，结果里当作空的。记录里有：${known.join('、')}`,
    aggregate?.ops && !aggregate.field && !group_by && 'aggregate 没有写 field，所以没有算',
    unknown.length > 0 && `aggregate 不会算 ${unknown.join('、')}，可以用：${MEASURES.join('、')}`,
  ];
  return parts.filter(Boolean).join('。') || undefined;
}

function queryList(list: readonly unknown[], query: JsonQuery): object {
  const message = doubts(list, query);
  return { ...(message && { message }), ...answerOf(list, query) };
}

/** Filter, sort, group or aggregate, select and limit, in this order. */
function answerOf(list: readonly unknown[], query: JsonQuery): object {
  const stats: JsonRecord = { original_count: list.length };
  let items = [...list];
  if (query.filter) {
    items = applyFilter(items, query.filter);
    stats.filtered_count = items.length;
  }
  if (query.sort) {
    const sortings = sortingsOf(query.sort);
    for (const { field: name, direction } of sortings.toReversed()) items = sortItems(items, name, direction);
    stats.sorted = sortings.some(({ field: name }) => !name || items.some((item) => field(item, name) !== undefined));
  }
  if (query.group_by) {
    const groups = groupBy(items, query.group_by, query.aggregate);
    const total_groups = Object.keys(groups).length;
    return { success: true, operation: 'group_by', field: query.group_by, groups, total_groups, stats };
  }
  if (query.aggregate?.field) {
    const { field } = query.aggregate;
    return { success: true, operation: 'aggregate', field, result: aggregate(items, query.aggregate), stats };
  }
  if (query.select && query.select.length > 0) {
    const fields = query.select.map(String);
    items = items.map((item) => selected(item, fields));
    stats.selected_fields = query.select;
  }
  const limit = Math.floor(query.limit ?? 0);
  if ((query.limit ?? 0) > 0) {
    stats.limited = { from: items.length, to: Math.min(limit, items.length) };
    items = items.slice(0, limit);
  }
  return { success: true, operation: 'query', count: items.length, data: items, stats };
}

function selected(item: unknown, fields: readonly string[]): JsonRecord {
  const found = fields.map((name): [string, unknown] => [name, field(item, name)]);
  return Object.fromEntries(found.filter(([, value]) => value !== undefined));
}

import { MINUTE_MS } from '../../../base/data/shared/dates';
import { errorMessage } from '../../../base/data/shared/objects';

/** A little over four years, so that 29 February is found from any date. */
const SEARCH_MS = 366 * 4 * 24 * 60 * MINUTE_MS;

interface Bounds {
  min: number;
  max: number;
  /** Of its values, from the lowest. */
  names?: readonly string[];
}

export const FIELD_BOUNDS = {
  minute: { min: 0, max: 59 },
  hour: { min: 0, max: 23 },
  dayOfMonth: { min: 1, max: 31 },
  month: { min: 1, max: 12, names: 'jan feb mar apr may jun jul aug sep oct nov dec'.split(' ') },
  dayOfWeek: { min: 0, max: 6, names: 'sun mon tue wed thu fri sat'.split(' ') },
} satisfies Record<string, Bounds>;

/** 29 February comes in leap years only. */
export const DAYS_IN_MONTH = [31, 29, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31];

type FieldName = keyof typeof FIELD_BOUNDS;

/** The values that each field allows, and the expression as it was given. */
export type ParsedCron = Record<FieldName, ReadonlySet<number>> & { raw: string };

/** Throws what is wrong, for the user to read. */
export function parseCron(expression: unknown): ParsedCron {
  if (typeof expression !== 'string') throw new Error('cron 表达式必须是字符串');
  const fields = expression.trim().split(/\s+/).filter(Boolean);
  if (fields.length !== 5) throw new Error(`cron 表达式必须是 5 段，当前 ${fields.length} 段：${expression}`);
  const names = Object.keys(FIELD_BOUNDS) as FieldName[];
  const sets = names.map((name, i) => [name, parseField(fields[i]!, FIELD_BOUNDS[name])]);
  return { raw: expression, ...Object.fromEntries(sets) };
}

export function parseField(field: string, bounds: Bounds): Set<number> {
  if (!field.trim()) throw new Error(`字段为空，期望 ${bounds.min}-${bounds.max}`);
  const values = partsOf(field).flatMap((part) => valuesOf(part, bounds));
  if (values.length === 0) throw new Error(`字段为空集：${field}`);
  return new Set(values);
}

const partsOf = (field: string): string[] =>
  field
    .split(',')
    .map((part) => part.trim())
    .filter(Boolean);

/** "*", "5", "1-5", "mon-fri", each also with a step. A range may go over the end: "fri-mon". */
function valuesOf(part: string, bounds: Bounds): number[] {
  const { min, max } = bounds;
  const [range = '', stepText] = part.split(/\/(.*)/s);
  const step = stepText === undefined ? 1 : Number.parseInt(stepText, 10);
  if (!(step >= 1)) throw new Error(`步长非法：${part}`);
  const [from, to, ...more] = range === '*' ? [min, max] : range.split('-').map((text) => numberOf(text, part, bounds));
  if (more.length > 0) throw new Error(`不支持的表达式：${part}`);
  const count = max - min + 1;
  const last = to ?? (stepText === undefined ? from! : max);
  const length = (last < from! ? last + count : last) - from! + 1;
  return Array.from({ length: Math.ceil(length / step) }, (_, i) => min + ((from! + i * step - min) % count));
}

function numberOf(text: string, part: string, { min, max, names = [] }: Bounds): number {
  const name = names.indexOf(text.toLowerCase());
  if (name >= 0) return min + name;
  if (!/^\d+$/.test(text)) throw new Error(`不支持的表达式：${part}`);
  const value = Number(text);
  if (value < min || value > max) throw new Error(`数值越界：${part}（期望 ${min}-${max}）`);
  return value;
}

/** What is wrong with an expression that somebody sets; "" when nothing is. Some that are stored go on without passing here. */
export function cronError(expression: unknown): string {
  try {
    const cron = parseCron(expression);
    for (const [i, field] of cron.raw.trim().split(/\s+/).entries()) checkSteps(field, Object.values(FIELD_BOUNDS)[i]!);
    const comes = [...cron.month].some((month) => Math.min(...cron.dayOfMonth) <= DAYS_IN_MONTH[month - 1]!);
    return comes ? '' : `没有这样的日期：${cron.raw}`;
  } catch (error) {
    return errorMessage(error);
  }
}

/** A longer step would begin anew each time: every 90 minutes isn't to be had in this way. */
function checkSteps(field: string, { min, max }: Bounds): void {
  for (const part of partsOf(field)) {
    const step = part.split(/\/(.*)/s)[1];
    if (step === undefined) continue;
    const longest = max - min + 1;
    if (!/^\d+$/.test(step) || Number(step) > longest) throw new Error(`步长非法：${part}（期望 1-${longest}）`);
  }
}

/** null for one that can't be understood. */
export function storedCron(expression: string): ParsedCron | null {
  try {
    return parseCron(expression);
  } catch {
    return null;
  }
}

/** Day of the month and weekday must both match. */
export function matchesCron(date: Date, cron: ParsedCron): boolean {
  return matchesDay(date, cron) && cron.hour.has(date.getHours()) && cron.minute.has(date.getMinutes());
}

const matchesDay = (date: Date, { dayOfMonth, month, dayOfWeek }: ParsedCron): boolean =>
  dayOfMonth.has(date.getDate()) && month.has(date.getMonth() + 1) && dayOfWeek.has(date.getDay());

/**
 * The first matching minute after the one of `from`; null when there is none within four years. A time that summer time
 * skips doesn't come; one that comes twice counts the first time, but for jobs of every hour.
 */
export function nextCronTime(cron: ParsedCron, from: Date): Date | null {
  let time = startOfMinute(from.getTime()) + MINUTE_MS;
  const end = time + SEARCH_MS;
  while (time < end) {
    const date = new Date(time);
    if (!matchesDay(date, cron)) {
      time = new Date(date.getFullYear(), date.getMonth(), date.getDate() + 1).getTime();
    } else if (!cron.hour.has(date.getHours())) {
      time += (60 - date.getMinutes()) * MINUTE_MS;
    } else if (cron.minute.has(date.getMinutes()) && (cron.hour.size === 24 || !isSecond(date))) {
      return date;
    } else time += MINUTE_MS;
  }
  return null;
}

export const startOfMinute = (ms: number): number => Math.floor(ms / MINUTE_MS) * MINUTE_MS;

/** Whether the clock has shown this time before, an hour ago. */
function isSecond(date: Date): boolean {
  const [year, month, day] = [date.getFullYear(), date.getMonth(), date.getDate()];
  return new Date(year, month, day, date.getHours(), date.getMinutes()).getTime() < date.getTime();
}

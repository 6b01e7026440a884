import { MINUTE_MS } from '../../../base/data/shared/dates';
import { errorMessage } from '../../../base/data/shared/objects';

/** A little over four years, so that 29 February is found from any date. */
const SEARCH_MS = 366 * 4 * 24 * 60 * MINUTE_MS;

interface Bounds {
  min: number;
  max: number;
}

export const FIELD_BOUNDS = {
  minute: { min: 0, max: 59 },
  hour: { min: 0, max: 23 },
  dayOfMonth: { min: 1, max: 31 },
  month: { min: 1, max: 12 },
  dayOfWeek: { min: 0, max: 6 }, // Sunday is 0
} satisfies Record<string, Bounds>;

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

export function parseField(field: string, { min, max }: Bounds): Set<number> {
  if (!field.trim()) throw new Error(`字段为空，期望 ${min}-${max}`);
  const parts = field.split(',').map((part) => part.trim());
  const values = parts.filter(Boolean).flatMap((part) => valuesOf(part, { min, max }));
  if (values.length === 0) throw new Error(`字段为空集：${field}`);
  return new Set(values);
}

function valuesOf(part: string, { min, max }: Bounds): number[] {
  const every = (step: number) => Array.from({ length: Math.floor((max - min) / step) + 1 }, (_, i) => min + i * step);
  if (part === '*') return every(1);
  if (part.startsWith('*/')) {
    const step = Number.parseInt(part.slice(2), 10);
    if (!(step >= 1)) throw new Error(`步长非法：${part}`);
    return every(step);
  }
  if (!/^\d+$/.test(part)) throw new Error(`不支持的表达式：${part}`);
  const value = Number(part);
  if (value < min || value > max) throw new Error(`数值越界：${part}（期望 ${min}-${max}）`);
  return [value];
}

/** What is wrong with an expression; "" when nothing is. */
export function cronError(expression: unknown): string {
  try {
    parseCron(expression);
    return '';
  } catch (error) {
    return errorMessage(error);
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

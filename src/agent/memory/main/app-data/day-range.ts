import { isDay, localDateStr } from '../../../../base/data/shared/dates';
import { type JsonRecord, recordOf } from '../../../../base/data/shared/objects';

/** When a record without a `date` was made, changed or done, or is due: a day, an ISO text or ms. */
const MOMENTS = [
  'createdAt',
  'created_at',
  'updatedAt',
  'updated_at',
  'timestamp',
  'ts',
  'unlockedAt',
  'completedAt',
  'dueDate',
];

/** Which records belong to these days, both included; null for all of them. "" is no limit. */
export function dayRange(from: string, to: string): ((record: unknown) => boolean) | null {
  for (const day of [from, to]) if (day && !isDay(day)) throw new Error(`日期要写成 YYYY-MM-DD：${day}`);
  if (!from && !to) return null;
  return (record) => daysOf(recordOf(record)).some((day) => day >= from && (!to || day <= to));
}

function daysOf({ date, ...record }: JsonRecord): string[] {
  return isDay(date) ? [date] : MOMENTS.map((name) => dayOf(record[name])).filter(isDay);
}

function dayOf(moment: unknown): unknown {
  return isDay(moment) || !moment ? moment : localDateStr(new Date(moment as string | number));
}

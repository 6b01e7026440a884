import { isDay } from '../../../base/data/shared/dates';
import { roundTo } from '../../../base/data/shared/numbers';
import { isRecord, jsonCopy } from '../../../base/data/shared/objects';
import { QUANTITIES, readQuantity } from '../../../base/data/shared/quantities';
import { compareText } from '../../../base/data/shared/text';
import type { BodyRecord, BodyStats, Day } from '../../../shell/store/shared/records';

export const MEASURES = ['weight', 'bodyFat', 'muscle', 'waist'] as const;
export type Measure = (typeof MEASURES)[number];
const MEASURE_UNITS: Readonly<Record<Measure, string>> = { weight: 'kg', bodyFat: '%', muscle: 'kg', waist: 'cm' };
/** A missing value stays as stored, null or "" clears it. */
export type Measurements = { [measure in Measure]?: number | string | null };

/** A copy that the caller may change; anything unreadable counts as no data. */
export function readBodyStats(stored: unknown): BodyStats {
  if (!isRecord(stored)) return { heightCm: null, records: [] };
  const stats = jsonCopy(stored) as unknown as BodyStats;
  const records = Array.isArray(stats.records) ? stats.records : [];
  return { ...stats, heightCm: stats.heightCm ?? null, records: oneADay(records) };
}

/** A second record of a day comes from another device or out of the recycle bin: the newer values win. */
function oneADay(records: readonly BodyRecord[]): BodyRecord[] {
  const days = new Map<Day, BodyRecord>();
  for (const record of records) {
    const twin = days.get(record.date);
    days.set(record.date, twin ? joined(twin, record) : record);
  }
  return [...days.values()];
}

function joined(one: BodyRecord, other: BodyRecord): BodyRecord {
  const [older, newer] = one.updatedAt > other.updatedAt ? [other, one] : [one, other];
  const values = Object.entries(newer).filter(([, value]) => value !== null && value !== '');
  return { ...older, ...Object.fromEntries(values) };
}

/** Oldest date first; records of one date keep their stored order. */
export function byDate(records: readonly BodyRecord[]): BodyRecord[] {
  return [...records].sort((a, b) => compareText(a.date, b.date));
}

export const positiveNumber = (value: unknown, unit = ''): number | null => readQuantity(value, { unit }).value || null;

/** One decimal; null when one of the two is missing. */
export function calcBMI(weightKg: unknown, heightCm: unknown): number | null {
  const weight = positiveNumber(weightKg, 'kg');
  const height = readQuantity(heightCm, QUANTITIES.height).value;
  return weight && height ? roundTo(weight / (height / 100) ** 2, 1) : null;
}

/** What nobody understands leaves the stored value as it is. */
export function measuresOf(values: Measurements): Partial<Record<Measure, number | null>> {
  const read = ([measure, unit]: [string, string]): [string, number | null | undefined] => {
    const value = values[measure as Measure];
    return [measure, value === null || value === '' ? null : readQuantity(value, { unit }).value];
  };
  return Object.fromEntries(
    Object.entries(MEASURE_UNITS)
      .map(read)
      .filter(([, value]) => value !== undefined),
  );
}

/** A day from the chat model may be any text, and it goes into the record's id. */
export function dayOr(date: unknown, today: Day): Day {
  return isDay(date) ? date : today;
}

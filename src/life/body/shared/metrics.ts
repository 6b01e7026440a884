import { roundTo } from '../../../base/data/shared/numbers';
import { readNumber } from '../../../base/data/shared/quantities';
import type { BodyRecord } from '../../../shell/store/shared/records';
import { calcBMI, type Measure } from './body';

export type MetricKey = Measure | 'bmi';
export interface Metric {
  key: MetricKey;
  label: string;
  unit: string;
  color: string;
  downIsGood: boolean;
}

/** In the order of cards, history lines, chips and chart. */
export const BS_METRICS: readonly Metric[] = [
  { key: 'weight', label: '体重', unit: 'kg', color: 'var(--chart-1)', downIsGood: true },
  { key: 'bodyFat', label: '体脂率', unit: '%', color: 'var(--chart-2)', downIsGood: true },
  { key: 'muscle', label: '肌肉量', unit: 'kg', color: 'var(--chart-4)', downIsGood: false },
  { key: 'waist', label: '腰围', unit: 'cm', color: 'var(--chart-5)', downIsGood: true },
  { key: 'bmi', label: 'BMI', unit: '', color: 'var(--chart-9)', downIsGood: true },
];

/** The one stored height serves every record. */
export function metricOf(record: BodyRecord, key: MetricKey, heightCm: number | null): number | null {
  return key === 'bmi' ? calcBMI(record.weight, heightCm) : readNumber(record[key]);
}

/** At most one decimal: 70, 70.5. */
export function formatBsValue(value: number): string {
  return String(roundTo(value, 1));
}

/** The newest value of a metric and the one before it, over records that lack it. Records: oldest first. */
export function latestValues(records: readonly BodyRecord[], key: MetricKey, heightCm: number | null): number[] {
  const values: number[] = [];
  for (let index = records.length - 1; index >= 0 && values.length < 2; index--) {
    const value = metricOf(records[index]!, key, heightCm);
    if (value !== null) values.push(value);
  }
  return values;
}

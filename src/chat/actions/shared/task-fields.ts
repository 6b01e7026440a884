import { type JsonRecord, ownValue, recordOf } from '../../../base/data/shared/objects';
import type { RepeatRule } from '../../../shell/store/shared/records';
import { amountOf, Refusal } from './fields';

/** The lists of tasks, and what one can repeat by. */
export const PERIODS = { daily: '日', weekly: '周', monthly: '月' };
export type Period = keyof typeof PERIODS;

export const periodIn = (value: unknown): Period | null => (ownValue(PERIODS, value) ? (value as Period) : null);

export function repeatOf(value: unknown): RepeatRule | null {
  const rule: JsonRecord = typeof value === 'string' ? { type: value } : recordOf(value);
  if (!rule.type || rule.type === 'none') return null;
  const type = periodIn(rule.type);
  if (!type) throw new Refusal('只能按天、按周或按月重复');
  const interval = amountOf(rule.interval || 1, { decimals: 0, min: 1 });
  if (!interval) throw new Refusal('没说清楚多久重复一次');
  return { type, interval };
}

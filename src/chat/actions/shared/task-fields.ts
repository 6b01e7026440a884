import { type JsonRecord, ownValue, recordOf } from '../../../base/data/shared/objects';
import type { RepeatRule } from '../../../shell/store/shared/records';
import { amountOf, Refusal, saidIn } from './fields';

/** The lists of tasks, and what one can repeat by. */
export const PERIODS = { daily: '日', weekly: '周', monthly: '月' };
export type Period = keyof typeof PERIODS;

export const periodIn = (value: unknown): Period | null => (ownValue(PERIODS, value) ? (value as Period) : null);

function periodNamed(rhythm: string): Period {
  if (rhythm.endsWith('月')) return 'monthly';
  return /[天日]$/.test(rhythm) ? 'daily' : 'weekly';
}

/** "weekly", or "每两周". */
const EVERY = /^每?(.*?)个?(?:天|日|周|星期|礼拜|月)$/;

export function repeatOf(value: unknown): RepeatRule | null {
  const rule: JsonRecord = typeof value === 'string' ? { type: value } : recordOf(value);
  const rhythm = saidIn(rule.type ?? rule.frequency ?? rule.unit);
  if (!rhythm) return null;
  const [, count] = EVERY.exec(rhythm) ?? [];
  const type = periodIn(rhythm) ?? (count === undefined ? null : periodNamed(rhythm));
  if (!type) throw new Refusal('只能按天、按周或按月重复');
  const interval = amountOf(rule.interval || count || 1, { decimals: 0, min: 1 });
  if (!interval) throw new Refusal('没说清楚多久重复一次');
  return { type, interval };
}

/*
 * Reads the stored goals, checks them before saving and works out how far the weight has come.
 * readGoals turns missing and zero values into null, and the other functions build on that. The
 * current weight comes from the records and is passed to weightProgress by the caller.
 */
import { clamp } from '../../../base/data/shared/numbers';
import type { BodyGoals, BodyRecord, BodyStats } from '../../../shell/store/shared/records';
import { byDate, positiveNumber } from './body';

export function readGoals(stats: Pick<BodyStats, 'goals'>): BodyGoals {
  // Stats without goals fall back to an empty object, so all four fields end up null.
  const { startWeight, targetWeight, targetBodyFat, dailyKcal } = stats.goals ?? ({} as Partial<BodyGoals>);
  return {
    startWeight: positiveNumber(startWeight),
    targetWeight: positiveNumber(targetWeight),
    targetBodyFat: positiveNumber(targetBodyFat),
    dailyKcal: positiveNumber(dailyKcal),
  };
}

/** What speaks against saving the goals. */
export function goalsWarning({ startWeight, targetWeight, targetBodyFat, dailyKcal }: BodyGoals): string | null {
  // Null means not filled in and passes; both limits are allowed values.
  const outside = (value: number | null, min: number, max: number): boolean =>
    value !== null && (value < min || value > max);
  if ([startWeight, targetWeight, targetBodyFat, dailyKcal].every((value) => value === null))
    return '请至少填写一个目标值';
  if (outside(startWeight, 1, 500) || outside(targetWeight, 1, 500)) return '体重请在 1-500 kg 之间';
  if (outside(targetBodyFat, 1, 80)) return '体脂率请在 1-80% 之间';
  return outside(dailyKcal, 100, 20_000) ? '热量请在 100-20000 kcal 之间' : null;
}

export function currentWeight(records: readonly BodyRecord[]): number | null {
  const weights = byDate(records).map((record) => positiveNumber(record.weight, 'kg'));
  // Sorted oldest first, so the search from the end finds the newest usable weight, even if later
  // records lack one.
  return weights.findLast((weight) => weight !== null) ?? null;
}

export type WeightProgress =
  | { state: 'none' }
  | { state: 'incomplete' }
  | { state: 'pointless' }
  | { state: 'running'; share: number; current: number; target: number };

const SMALLEST_CHANGE_KG = 0.05;

/** The share of the way from start to target that is done, 0 to 1, whether the weight shall fall or rise. */
export function weightProgress({ startWeight, targetWeight }: BodyGoals, current: number | null): WeightProgress {
  // The order matters: no goal at all is "none", while one goal or an unknown current weight is
  // "incomplete".
  if (!startWeight && !targetWeight) return { state: 'none' };
  if (!startWeight || !targetWeight || current === null) return { state: 'incomplete' };
  const planned = targetWeight - startWeight;
  // Also keeps the division below from meeting a zero when start and target are equal.
  if (Math.abs(planned) < SMALLEST_CHANGE_KG) return { state: 'pointless' };
  // Both differences carry the same sign on the right way, so from 80 to 70 at 75 it is -5 / -10 =
  // 0.5. Moving the wrong way gives a negative share, clamped to 0.
  const share = clamp((current - startWeight) / planned, 0, 1);
  return { state: 'running', share, current, target: targetWeight };
}

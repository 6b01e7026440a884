import { clamp } from '../../../base/data/shared/numbers';
import { ownValue } from '../../../base/data/shared/objects';
import { ATTRS } from '../../../life/growth/shared/attributes';
import type { PetStage } from '../../../shell/store/shared/records';

export const MAX_PET_LEVEL = 60;

export interface Stage {
  id: PetStage;
  name: string;
  /** First and last level. */
  min: number;
  max: number;
}

export const STAGES: readonly Stage[] = [
  { id: 'sprout', name: '萌芽', min: 1, max: 15 },
  { id: 'growth', name: '成长', min: 16, max: 30 },
  { id: 'bloom', name: '绽放', min: 31, max: 45 },
  { id: 'glow', name: '辉映', min: 46, max: 60 },
];

const BOND_TIERS = [
  { min: 0, name: '初识' },
  { min: 50, name: '熟悉' },
  { min: 150, name: '亲近' },
  { min: 300, name: '默契' },
  { min: 600, name: '深厚' },
  { min: 1000, name: '羁绊' },
];

const lastReached = <T extends { min: number }>(rows: readonly T[], value: number): T =>
  rows.findLast((row) => value >= row.min) ?? (rows[0] as T);

const whole = (value: unknown, least: number): number =>
  typeof value === 'number' && value > least ? Math.trunc(value) : least;

/** Experience that reaching a level takes, counted from level 1. The user's attributes grow by the same rule. */
export function totalExpToLevel(level: number): number {
  return 5 * level * (level - 1);
}

/** The user's five attributes as stored. */
type LifeStats = Readonly<Record<string, { level?: number; exp?: number } | undefined>>;

/** All experience of the five attributes together: the pet has none of its own. */
function totalPetExp(stats: LifeStats): number {
  return ATTRS.reduce((total, attr) => {
    const stored = ownValue(stats, attr);
    return total + totalExpToLevel(whole(stored?.level, 1)) + whole(stored?.exp, 0);
  }, 0);
}

export function petLevelFromTotal(total: number): number {
  const exp = whole(total, 0);
  let level = Math.floor((1 + Math.sqrt(1 + (4 * exp) / 5)) / 2);
  while (totalExpToLevel(level) > exp) level -= 1;
  return clamp(level, 1, MAX_PET_LEVEL);
}

/** The way to the next level, 0 to 1. */
export function progressInLevel(total: number, level: number): number {
  return level >= MAX_PET_LEVEL ? 1 : clamp((total - totalExpToLevel(level)) / (10 * level), 0, 1);
}

export function stageForLevel(level: number): Stage {
  return lastReached(STAGES, level);
}

export interface LevelInfo {
  total: number;
  level: number;
  progress: number;
  stage: Stage;
}

export function levelInfo(stats: LifeStats): LevelInfo {
  const total = totalPetExp(stats);
  const level = petLevelFromTotal(total);
  return { total, level, progress: progressInLevel(total, level), stage: stageForLevel(level) };
}

/** How close the two are, and the tier after that. */
export function bondOf(intimacy: number): { name: string; next?: { min: number; name: string } } {
  const { name } = lastReached(BOND_TIERS, intimacy);
  return { name, next: BOND_TIERS.find(({ min }) => min > intimacy) };
}

export const levelupLine = (level: number): string => `我升级啦，现在是 Lv.${level}！`;

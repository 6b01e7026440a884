import type { Attr, AttributeLevel } from '../../../shell/store/shared/records';

/** The order of every loop and display over attributes. */
export const ATTRS: Attr[] = ['strength', 'wisdom', 'experience', 'wealth', 'composure'];

export const ATTR_META: Record<Attr, { label: string; color: string; icon: string }> = {
  strength: { label: '力量', color: 'var(--chart-1)', icon: '力' },
  wisdom: { label: '智慧', color: 'var(--chart-2)', icon: '智' },
  experience: { label: '阅历', color: 'var(--chart-5)', icon: '阅' },
  wealth: { label: '财富', color: 'var(--chart-6)', icon: '财' },
  composure: { label: '从容', color: 'var(--chart-10)', icon: '从' },
};

export type GrowthStats = Record<Attr, AttributeLevel>;

const MAX_LEVEL = 30;
const LEVELS_PER_TITLE = 6;
const LEVEL_TITLES = ['初心者', '践行者', '探索者', '深耕者', '引领者'];

export function getLevelTitle(level: number): string {
  return LEVEL_TITLES[Math.ceil(level / LEVELS_PER_TITLE) - 1] ?? '初心者';
}

/** Experience from `level` to the next one. The companion's own level is reckoned by the same rule. */
export function expForNextLevel(level: number): number {
  return level * 10;
}

/** All five attributes, whatever part of them is stored. */
export function completeStats(stored: Partial<GrowthStats> = {}): GrowthStats {
  const levels = ATTRS.map((attr): [Attr, AttributeLevel] => [attr, stored[attr] ?? { level: 1, exp: 0 }]);
  return Object.fromEntries(levels) as GrowthStats;
}

export function gainExp({ level, exp }: AttributeLevel, value: number): AttributeLevel {
  let gained = exp + value;
  let reached = level;
  while (reached < MAX_LEVEL && gained >= expForNextLevel(reached)) {
    gained -= expForNextLevel(reached);
    reached += 1;
  }
  return { level: reached, exp: reached < MAX_LEVEL ? gained : 0 };
}

/** Withdrawn experience never costs a level. */
export function loseExp({ level, exp }: AttributeLevel, value: number): AttributeLevel {
  return { level, exp: Math.max(0, exp - value) };
}

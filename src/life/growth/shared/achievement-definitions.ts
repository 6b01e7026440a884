/*
 * Holds the catalogue of achievements and the questions asked of it. Small builders turn a number,
 * a name and a glyph into a definition with a matching id and rule, and the list is assembled from
 * them when the module loads. A definition's `scope` tells whether its rule belongs to one
 * challenge or to the data of the whole application. Nothing here decides whether a rule is met;
 * the functions only look definitions up, rank them and word their conditions.
 */
import type { Attr, Day } from '../../../shell/store/shared/records';
import { ATTR_META, ATTRS } from './attributes';

/** The seal's drawing. */
export type Glyph =
  | 'sprout'
  | 'sproutGold'
  | 'branch'
  | 'root'
  | 'leaves'
  | 'bud'
  | 'flower'
  | 'flowerGold'
  | 'seed'
  | 'completion'
  | 'check';

/** Earned inside a challenge. */
type ChallengeRule = { type: 'total_days' | 'streak_days'; challengeId: string; days: number };

/** Earned from the data of the whole application. */
export type GlobalRule =
  | { type: 'first_launch_before_date'; date: Day }
  | { type: 'life_sim_attr_level'; attr: Attr; level: number }
  | { type: 'life_sim_growth_force'; threshold: number }
  | { type: 'life_sim_balance'; level: number }
  | { type: 'life_sim_variety' | 'life_sim_total_events'; count: number }
  | { type: 'learning_focus_streak'; days: number }
  | { type: LearningCountRule; count: number };
/**
 * These counts share one shape, so a further one needs a name here, a definition in the list and a
 * text in `conditionOf`.
 */
type LearningCountRule =
  | 'learning_pomodoro_count'
  | 'learning_feynman_count'
  | 'learning_quiz_count'
  | 'learning_cards_count'
  | 'learning_feynman_deep_count';

interface Seal {
  id: string;
  name: string;
  glyph: Glyph;
}
/**
 * `scope` and the kind of rule are tied together, so checking `scope` also tells which rules are
 * possible.
 */
type ChallengeAchievement = Seal & { scope: 'per-definition'; rule: ChallengeRule };
export type GlobalAchievement = Seal & { scope: 'global'; rule: GlobalRule };
export type AchievementDefinition = ChallengeAchievement | GlobalAchievement;

/**
 * Days and type both go into the id: 7 with "total_days" gives "self-drive-7-total", 7 with
 * "streak_days" gives "self-drive-7-streak". The two series can thus share their numbers without
 * clashing.
 */
const selfDrive = (type: ChallengeRule['type'], days: number, name: string, glyph: Glyph): ChallengeAchievement => ({
  id: `self-drive-${days}-${type === 'total_days' ? 'total' : 'streak'}`,
  name,
  glyph,
  scope: 'per-definition',
  rule: { type, challengeId: 'self-drive-50', days },
});

const global = (id: string, name: string, glyph: Glyph, rule: GlobalRule): GlobalAchievement => ({
  id,
  name,
  glyph,
  scope: 'global',
  rule,
});

/**
 * Three names for each attribute, matched by position to the steps in `sealsOf`; reordering either
 * one would give seals the wrong names.
 */
const ATTR_SEALS: Record<Attr, [string, string, string]> = {
  strength: ['力行初现', '体魄渐强', '力之极'],
  wisdom: ['学有所得', '洞若观火', '智之极'],
  experience: ['初识世界', '历尽千帆', '历之极'],
  wealth: ['理财萌芽', '积少成多', '财之极'],
  composure: ['心平气和', '泰然自若', '容之极'],
};

/**
 * Makes the three level seals of one attribute. For strength the ids are "ls-strength-5",
 * "ls-strength-15" and "ls-strength-30".
 */
function sealsOf(attr: Attr): GlobalAchievement[] {
  // `as const` keeps each row a pair of level and glyph; otherwise the glyphs would widen to plain
  // strings and not fit `Glyph`. The last level is also the highest an attribute can reach.
  const steps = [
    [5, 'sprout'],
    [15, 'branch'],
    [30, 'flowerGold'],
  ] as const;
  // The `!` holds because there are as many steps as names in each row; a fourth step would need a
  // fourth name.
  return steps.map(([level, glyph], step) =>
    global(`ls-${attr}-${level}`, ATTR_SEALS[attr][step]!, glyph, { type: 'life_sim_attr_level', attr, level }),
  );
}

/**
 * The threshold is part of the id, so changing it makes a different achievement and whatever
 * refers to the old id no longer finds it.
 */
const force = (threshold: number, name: string, glyph: Glyph): GlobalAchievement =>
  global(`ls-growth-${threshold}`, name, glyph, { type: 'life_sim_growth_force', threshold });
/**
 * As with `force`, the number serves both as the rule's count and as the end of the id.
 */
const variety = (count: number, name: string, glyph: Glyph): GlobalAchievement =>
  global(`ls-variety-${count}`, name, glyph, { type: 'life_sim_variety', count });

/** In the order of the album. Other features rely on the prefixes "self-drive-", "ls-" and "learning-". */
export const ACHIEVEMENT_DEFS: readonly AchievementDefinition[] = [
  selfDrive('total_days', 7, '起步者', 'sprout'),
  selfDrive('total_days', 14, '进阶者', 'branch'),
  selfDrive('total_days', 30, '坚持者', 'leaves'),
  selfDrive('total_days', 50, '自驱力大师', 'flower'),
  selfDrive('streak_days', 7, '小火苗', 'sproutGold'),
  selfDrive('streak_days', 14, '稳定器', 'root'),
  selfDrive('streak_days', 30, '不间断', 'bud'),
  selfDrive('streak_days', 50, '自律神话', 'flowerGold'),
  global('explorer-beta', '探索者', 'seed', { type: 'first_launch_before_date', date: '2026-11-28' }),
  ...ATTRS.flatMap(sealsOf),
  force(50, '成长萌芽', 'sprout'),
  force(70, '渐入佳境', 'sproutGold'),
  force(90, '稳步前行', 'leaves'),
  force(110, '蜕变之路', 'flower'),
  force(130, '引领成长', 'flowerGold'),
  global('ls-balance-5', '五行初成', 'seed', { type: 'life_sim_balance', level: 5 }),
  global('ls-balance-10', '五行圆满', 'flower', { type: 'life_sim_balance', level: 10 }),
  variety(3, '多点开花', 'bud'),
  variety(5, '全面成长', 'leaves'),
  variety(8, '八面玲珑', 'flower'),
  global('ls-events-10', '十步芳草', 'sprout', { type: 'life_sim_total_events', count: 10 }),
  global('ls-events-100', '百炼之身', 'flowerGold', { type: 'life_sim_total_events', count: 100 }),
  global('learning-pomodoro-first', '第一颗番茄', 'seed', { type: 'learning_pomodoro_count', count: 1 }),
  global('learning-focus-streak-7', '连续专注七天', 'sproutGold', { type: 'learning_focus_streak', days: 7 }),
  global('learning-feynman-first', '费曼第一讲', 'bud', { type: 'learning_feynman_count', count: 1 }),
  global('learning-quiz-first', '小考首战', 'sprout', { type: 'learning_quiz_count', count: 1 }),
  global('learning-cards-ten', '知识满十', 'leaves', { type: 'learning_cards_count', count: 10 }),
  global('learning-feynman-deep-3', '讲透三讲', 'flowerGold', { type: 'learning_feynman_deep_count', count: 3 }),
];

/**
 * An unknown id gives null, so callers can handle ids that are no longer in the list.
 */
export function getAchievementDef(id: string): AchievementDefinition | null {
  return ACHIEVEMENT_DEFS.find((definition) => definition.id === id) ?? null;
}

/**
 * The first filter narrows the type to challenge achievements; only their rules have a
 * `challengeId` for the second to compare. The album's order is kept, and a challenge without
 * achievements gives an empty list.
 */
export function achievementsOfChallenge(challengeId: string): ChallengeAchievement[] {
  return ACHIEVEMENT_DEFS.filter((definition) => definition.scope === 'per-definition').filter(
    ({ rule }) => rule.challengeId === challengeId,
  );
}

/** Their seals turn gold once unlocked. */
export function isHighTier({ rule }: AchievementDefinition): boolean {
  // Only rules counted in days can qualify. A focus streak of 7 days is too short, and a level 30
  // seal does not qualify either, since its number is a `level`.
  return 'days' in rule && rule.days >= 30;
}

/** What it takes, as the album says it. */
export function conditionOf({ rule }: AchievementDefinition): string {
  // There is no default case, so a new rule type needs its own text here.
  switch (rule.type) {
    case 'total_days':
      return `累计 ${rule.days} 天`;
    case 'streak_days':
      return `连续 ${rule.days} 天`;
    // The rule's date is left out of the text on purpose of brevity of wording: changing it in the
    // list changes nothing here.
    case 'first_launch_before_date':
      return '内测用户';
    case 'life_sim_attr_level':
      return `${ATTR_META[rule.attr].label} 达到 Lv.${rule.level}`;
    case 'life_sim_growth_force':
      return `成长力达到 ${rule.threshold}`;
    case 'life_sim_balance':
      return `五维全部达到 Lv.${rule.level}`;
    case 'life_sim_variety':
      return `近 7 天行为类型 ≥ ${rule.count} 种`;
    case 'life_sim_total_events':
      return `累计有效成长事件 ≥ ${rule.count} 条`;
    case 'learning_pomodoro_count':
      // This text names neither `count` nor a source for the fifteen minutes: both are fixed
      // words, fitting a count of 1. The other texts for a first time are fixed in the same way.
      return '完成第一颗番茄（≥15 分钟）';
    case 'learning_focus_streak':
      return `连续专注 ${rule.days} 天`;
    case 'learning_feynman_count':
      return '第一次把卡讲给Lorwen听';
    case 'learning_quiz_count':
      return '第一次考考我';
    case 'learning_cards_count':
      return `知识卡收满 ${rule.count} 张`;
    case 'learning_feynman_deep_count':
      // The count comes from the rule, but the score of 80 is written out and has to be kept in
      // step by hand.
      return `费曼讲透 ${rule.count} 讲（≥80 分）`;
  }
}

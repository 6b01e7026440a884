/*
 * Tests one achievement rule against the user's present figures. isEarned picks a reader of Facts
 * by the rule's type and compares its result with the bound in the rule; countCards prepares the
 * figures for the rules about cards. The readers are functions, so a rule costs only the one
 * figure it needs.
 */
import { parseDay } from '../../../base/data/shared/dates';
import type { KnowledgeCard } from '../../../shell/store/shared/records';
import type { PomodoroStats } from '../../focus/shared/focus-stats';
import type { GlobalRule } from './achievement-definitions';
import type { GrowthStats } from './attributes';

/**
 * The bound belongs to it: a score of 80 counts, 79 does not.
 */
const DEEP_SCORE = 80;

interface CardCounts {
  cards: number;
  explained: number;
  explainedDeeply: number;
  quizzes: number;
}

/**
 * Counts log entries, not cards: one card with scores 60, 80 and 95 gives cards 1, explained 3,
 * explainedDeeply 2.
 */
export function countCards(cards: readonly KnowledgeCard[]): CardCounts {
  // Cards of earlier editions have neither log.
  const explained = cards.flatMap(({ feynmanLog = [] }) => feynmanLog);
  return {
    cards: cards.length,
    explained: explained.length,
    explainedDeeply: explained.filter(({ score }) => score >= DEEP_SCORE).length,
    quizzes: cards.reduce((sum, { quizLog = [] }) => sum + quizLog.length, 0),
  };
}

/** Each is read only when a locked achievement asks for it. */
export interface Facts {
  firstLaunch(): Date;
  stats(): GrowthStats;
  force(): number;
  variety(): number;
  growthEvents(): number;
  focus(): PomodoroStats;
  cards(): CardCounts;
}

export function isEarned(rule: GlobalRule, facts: Facts): boolean {
  switch (rule.type) {
    case 'first_launch_before_date':
      // setHours moves the day to 23:59:59 local time and returns milliseconds, so a launch during
      // the rule's own day still counts. The date must parse, as a null would throw here.
      return facts.firstLaunch().getTime() < parseDay(rule.date)!.setHours(23, 59, 59);
    case 'life_sim_attr_level':
      return facts.stats()[rule.attr].level >= rule.level;
    case 'life_sim_growth_force':
      return facts.force() >= rule.threshold;
    case 'life_sim_balance':
      // The lowest attribute decides: levels 5, 5 and 4 fail a rule for level 5.
      return Object.values(facts.stats()).every(({ level }) => level >= rule.level);
    case 'life_sim_variety':
      return facts.variety() >= rule.count;
    case 'life_sim_total_events':
      return facts.growthEvents() >= rule.count;
    case 'learning_pomodoro_count':
      return facts.focus().totalRounds >= rule.count;
    case 'learning_focus_streak':
      return facts.focus().streakDays >= rule.days;
    case 'learning_feynman_count':
      return facts.cards().explained >= rule.count;
    case 'learning_quiz_count':
      return facts.cards().quizzes >= rule.count;
    case 'learning_cards_count':
      return facts.cards().cards >= rule.count;
    case 'learning_feynman_deep_count':
      return facts.cards().explainedDeeply >= rule.count;
  }
}

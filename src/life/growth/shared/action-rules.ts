import type { Attr, Day, GrowthEvent, Month, MoodKey } from '../../../shell/store/shared/records';

export type ActionType = GrowthEvent['actionType'];

/** Metadata of each action. The comment tells the source id, which withdrawals must match. */
export interface GrowthActions {
  diary: { length: number; date: Day }; // id of the diary; from 10 characters on
  'task-complete': { title: string }; // id of the task
  'sticky-note': { title: string; length: number }; // id of the note
  transaction: { category: string; amount: number }; // id of the transaction
  'monthly-positive': { month: Month }; // "monthly-positive-" + "YYYY-MM"
  'accounting-streak-7': { streak: number }; // "accounting-streak-" + today
  'budget-category': { month: Month; amount: number }; // "budget-" + "YYYY-MM"
  'study-progress': { title: string; from: number; to: number }; // id of the goal
  exercise: { title: string; from: number; to: number }; // id of a goal of the category "运动"
  health: { source: 'body-stats' | 'ai-body-stats' | 'profile-edit' }; // "health-" + date
  mood: { mood: MoodKey | null; date: Day }; // "mood-" + date; null: checked in without a mood
  'challenge-checkin': { instanceId: string; itemId: string; date: Day }; // instance id + "-" + item id
  reflection: { date: Day }; // "reflection-" + date
}

/** Granted by chance, or when the report's `length` reaches the threshold. */
type Bonus = { attr: Attr; value: number; reason: string } & ({ chance: number } | { threshold: number });

export interface ActionRule {
  /** Experience by attribute, in the order in which its events are written. */
  attrs: Partial<Record<Attr, number>>;
  /** Behaviours of this type that count on one local day. */
  dailyCap: number;
  bonus?: Bonus;
}

export const ACTION_RULES: Readonly<Record<ActionType, ActionRule>> = {
  'task-complete': {
    attrs: { wisdom: 1, experience: 1, composure: 1 },
    dailyCap: 5,
    bonus: { attr: 'strength', value: 1, reason: '执行力', chance: 0.3 },
  },
  diary: {
    attrs: { wisdom: 1, experience: 2, composure: 1 },
    dailyCap: 1,
    bonus: { attr: 'wisdom', value: 1, reason: '深度反思', threshold: 100 },
  },
  'study-progress': { attrs: { wisdom: 2 }, dailyCap: 3 },
  'challenge-checkin': { attrs: { strength: 1, experience: 2, composure: 1 }, dailyCap: 1 },
  transaction: {
    attrs: { wealth: 1 },
    dailyCap: 5,
    bonus: { attr: 'composure', value: 1, reason: '理财自律', chance: 0.2 },
  },
  // Its source id names the month, which is limit enough.
  'budget-category': { attrs: { wealth: 3, composure: 1 }, dailyCap: 999 },
  'monthly-positive': { attrs: { wealth: 2, composure: 1 }, dailyCap: 1 },
  'accounting-streak-7': { attrs: { wealth: 2 }, dailyCap: 1 },
  reflection: { attrs: { wisdom: 1, composure: 2 }, dailyCap: 1 },
  mood: { attrs: { composure: 1 }, dailyCap: 1 },
  exercise: { attrs: { strength: 2, composure: 1 }, dailyCap: 1 },
  health: { attrs: { strength: 1 }, dailyCap: 1 },
  'sticky-note': { attrs: { wisdom: 1, experience: 1 }, dailyCap: 3 },
};

/*
 * Lists the milestones that hold for the given growth data, check-in count and time.
 * reachedMilestones goes through first actions, attribute levels, growth force, check-ins and the
 * active week in turn, and appends to one list. It keeps no state, so the same milestones come
 * back on every call and their keys tell them apart.
 */
import type { LifeSimMilestone } from '../../../shell/store/shared/records';
import type { ActionType } from './action-rules';
import { ATTR_META, ATTRS } from './attributes';
import { type Growth, recentEvents } from './behaviours';
import { activeRun, growthForce } from './momentum';

type Milestone = Omit<LifeSimMilestone, 'unlockedAt'>;

const FIRST_TIMES: readonly (Milestone & { action: ActionType })[] = [
  { key: 'first_task', action: 'task-complete', title: '初次行动', description: '完成第一个任务' },
  { key: 'first_diary', action: 'diary', title: '第一次记录', description: '写下第一篇日记' },
  { key: 'first_transaction', action: 'transaction', title: '理财起步', description: '记录第一笔账目' },
  { key: 'first_study', action: 'study-progress', title: '开始学习', description: '完成第一次学习目标进度' },
  { key: 'first_challenge', action: 'challenge-checkin', title: '挑战自我', description: '完成第一次挑战打卡' },
  { key: 'first_reflection', action: 'reflection', title: '内观', description: '完成第一次每日一省' },
  { key: 'first_mood', action: 'mood', title: '情绪觉察', description: '完成第一次心情签到' },
];
/**
 * The steps of this and the next two lists become part of the keys, so a changed number makes a
 * different milestone.
 */
const LEVEL_STEPS = [5, 10, 15, 20, 25, 30];
const FORCE_STEPS = [50, 70, 90, 110, 130];
const CHECK_IN_STEPS = [3, 7, 14, 30, 60, 100];
const LONG_RUN_DAYS = 7;

/** Every milestone that is reached as things stand, the unlocked ones included, in the order of unlocking. */
export function reachedMilestones(growth: Growth, checkIns: number, now: Date): Milestone[] {
  // Withdrawn events are left out: once the only diary is withdrawn, first_diary is no longer in
  // the list.
  const done = new Set(growth.events.filter((event) => event.valid).map((event) => event.actionType));
  const force = growthForce(growth, now);
  // The action serves the match alone and is taken off the entry.
  const reached: Milestone[] = FIRST_TIMES.filter(({ action }) => done.has(action)).map(
    ({ action: _, ...rest }) => rest,
  );
  for (const attr of ATTRS) {
    const { label } = ATTR_META[attr];
    // Each step passed has its own entry: level 12 gives those for 5 and 10.
    for (const step of LEVEL_STEPS.filter((level) => growth.stats[attr].level >= level))
      reached.push({
        key: `level_${attr}_${step}`,
        title: `${label} Lv.${step}`,
        description: `${label}达到 ${step} 级`,
      });
  }
  // The force is not rounded, so 69.8 reaches 50 but not yet 70.
  for (const step of FORCE_STEPS.filter((value) => force >= value))
    reached.push({ key: `growth_force_${step}`, title: `成长力 ${step}`, description: `成长力突破 ${step}` });
  for (const step of CHECK_IN_STEPS.filter((days) => checkIns >= days))
    reached.push({ key: `checkin_total_${step}`, title: `累计签到 ${step} 天`, description: `已累计签到 ${step} 天` });
  // The events are cut to seven days first, which caps the run at 7. A single idle day among them,
  // today included, fails the test.
  if (activeRun(recentEvents(growth.events, now, LONG_RUN_DAYS), now) >= LONG_RUN_DAYS)
    reached.push({ key: 'active_streak_7', title: '持续成长 7 天', description: '连续 7 天有成长事件' });
  return reached;
}

import { ownValue } from '../../../base/data/shared/objects';
import { compareText } from '../../../base/data/shared/text';
import type { Attr, GrowthEvent } from '../../../shell/store/shared/records';
import type { ActionType } from './action-rules';
import { behaviourSource, eventDay, recentEvents } from './behaviours';

/** What the user did once: all events of one behaviour on one day. */
export interface BehaviourGroup {
  actionType: ActionType;
  sourceId: string;
  timestamp: string;
  items: GrowthEvent[];
}

/** Days in which most people have done enough to fill a list. */
const USUAL_REACH = 30;

const SOURCE_LABELS: Readonly<Record<string, string>> = {
  'task-complete': '完成任务',
  diary: '记录日记',
  'study-progress': '学习进度',
  'challenge-checkin': '挑战打卡',
  transaction: '记账',
  reflection: '每日一省',
  mood: '心情签到',
  exercise: '运动',
  health: '身体数据',
  'sticky-note': '便利贴',
  'budget-category': '设定预算',
  'monthly-positive': '本月有结余',
  'accounting-streak-7': '坚持记账',
};

export const sourceLabel = (action: ActionType): string => ownValue(SOURCE_LABELS, action) ?? action;

/** Oldest first. */
function groupEventsByBehavior(events: GrowthEvent[]): BehaviourGroup[] {
  const groups = new Map<string, BehaviourGroup>();
  for (const event of events) {
    if (!event.valid) continue;
    const { actionType, timestamp } = event;
    const sourceId = behaviourSource(event);
    const key = `${actionType}|${sourceId}|${eventDay(event)}`;
    const group = groups.get(key);
    if (group) group.items.push(event);
    else groups.set(key, { actionType, sourceId, timestamp, items: [event] });
  }
  return [...groups.values()].sort((a, b) => compareText(a.timestamp, b.timestamp));
}

/** The last `count` behaviours, newest first. */
export function newestBehaviours(events: GrowthEvent[], count: number, now: Date): BehaviourGroup[] {
  const recent = groupEventsByBehavior(recentEvents(events, now, USUAL_REACH));
  const groups = recent.length < count ? groupEventsByBehavior(events) : recent;
  return groups.slice(-count).reverse();
}

interface BehaviourGain {
  attribute: Attr;
  value: number;
}

/** The sum for each attribute, in the order of its first event. */
export function gainsOf({ items }: BehaviourGroup): BehaviourGain[] {
  const sums = new Map<Attr, number>();
  for (const { attribute, value } of items) sums.set(attribute, (sums.get(attribute) ?? 0) + value);
  return [...sums].map(([attribute, value]) => ({ attribute, value }));
}

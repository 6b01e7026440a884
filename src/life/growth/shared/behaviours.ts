import { addDays, isDay, localDateStr } from '../../../base/data/shared/dates';
import { type Random, randomText } from '../../../base/data/shared/ids';
import { ownValue } from '../../../base/data/shared/objects';
import type { Attr, Day, GrowthEvent } from '../../../shell/store/shared/records';
import { ACTION_RULES, type ActionRule, type ActionType } from './action-rules';
import { ATTRS, type GrowthStats, gainExp, loseExp } from './attributes';

/** The event log is only ever appended to, and events are withdrawn, never removed: the phone merges it by id. */
export interface Growth {
  stats: GrowthStats;
  events: GrowthEvent[];
}

export interface Moment {
  now: Date;
  random: Random;
}

export interface Report {
  action: ActionType;
  sourceId: string;
  metadata: Record<string, unknown>;
}

const BONUS_MARK = ':bonus';

type Happening = Pick<GrowthEvent, 'actionType' | 'timestamp' | 'metadata'>;

/** Check-ins of the night count for the evening. */
export function eventDay({ actionType, timestamp, metadata }: Happening): Day {
  return actionType === 'challenge-checkin' && isDay(metadata?.date)
    ? metadata.date
    : localDateStr(new Date(timestamp));
}

/** The valid events of the last `days` local days, today included. Comparing the ISO texts spares reading every date of a long log. */
export function recentEvents(events: GrowthEvent[], now: Date, days: number): GrowthEvent[] {
  const since = addDays(now, 1 - days).toISOString();
  return events.filter((event) => event.valid && event.timestamp >= since);
}

/** The source id of the behaviour that an event belongs to; its bonus belongs to it, too. */
export function behaviourSource({ sourceId }: GrowthEvent): string {
  return sourceId.endsWith(BONUS_MARK) ? sourceId.slice(0, -BONUS_MARK.length) : sourceId;
}

/** The same behaviour, booked by two devices on one day, is one. */
function withoutDoubles(events: readonly GrowthEvent[]): GrowthEvent[] {
  const counted = new Map<string, GrowthEvent>();
  for (const event of events) {
    const name = [event.actionType, event.sourceId, event.attribute, eventDay(event)].join();
    if (!counted.has(name)) counted.set(name, event);
  }
  return [...counted.values()];
}

/**
 * The attributes with all that the log has: events of two devices come together there, of the levels only one side's do.
 * The same object when nothing is missing. Levels never fall.
 */
export function withWholeLog({ stats, events }: Growth): GrowthStats {
  const sums = new Map<Attr, number>();
  for (const { attribute, value } of withoutDoubles(events.filter(({ valid }) => valid)))
    sums.set(attribute, (sums.get(attribute) ?? 0) + value);
  const behind = ATTRS.map((attr) => [attr, gainExp({ level: 1, exp: 0 }, sums.get(attr) ?? 0)] as const).filter(
    ([attr, { level, exp }]) => level > stats[attr].level || (level === stats[attr].level && exp > stats[attr].exp),
  );
  return behind.length > 0 ? { ...stats, ...Object.fromEntries(behind) } : stats;
}

const eventId = ({ now, random }: Moment): string => `e-${now.getTime().toString(36)}-${randomText(5, random)}`;

export function newEvent(
  { action, sourceId, metadata }: Report,
  [attribute, value]: [string, number],
  moment: Moment,
): GrowthEvent {
  return {
    id: eventId(moment),
    timestamp: moment.now.toISOString(),
    actionType: action,
    sourceId,
    attribute: attribute as Attr,
    value,
    valid: true,
    metadata,
  };
}

export function addEvents({ stats, events }: Growth, added: GrowthEvent[]): Growth {
  const grown = { ...stats };
  for (const { attribute, value } of added) grown[attribute] = gainExp(grown[attribute], value);
  return { stats: grown, events: [...events, ...added] };
}

/**
 * Takes back a behaviour and its bonus: those of one day, or of every day. The same object when there is nothing to take.
 * `isDeleted`: their record is in the recycle bin.
 */
export function withdraw(growth: Growth, action: ActionType, sourceId: string, day?: Day, isDeleted = false): Growth {
  const isMeant = (event: GrowthEvent): boolean =>
    event.valid &&
    event.actionType === action &&
    behaviourSource(event) === sourceId &&
    (!day || eventDay(event) === day);
  const meant = new Set(growth.events.filter(isMeant));
  if (meant.size === 0) return growth;
  const stats = { ...growth.stats };
  for (const { attribute, value } of withoutDoubles([...meant])) {
    const level = ownValue(stats, attribute);
    if (level) stats[attribute] = loseExp(level, value);
  }
  const withdrawn = { valid: false, ...(isDeleted && { isDeleted }) };
  return { stats, events: growth.events.map((event) => (meant.has(event) ? { ...event, ...withdrawn } : event)) };
}

/** What a deleted record had earned, written anew once it is back. The same object when that is nothing. */
export function giveBack(growth: Growth, action: ActionType, sourceId: string, moment: Moment): Growth {
  const isBack = (event: GrowthEvent): boolean =>
    event.isDeleted === true && event.actionType === action && behaviourSource(event) === sourceId;
  const withoutMark = ({ isDeleted: _, ...event }: GrowthEvent): GrowthEvent => event;
  const back = growth.events.filter(isBack).map((event) => {
    return { ...withoutMark(event), id: eventId(moment), valid: true };
  });
  if (back.length === 0) return growth;
  const events = growth.events.map((event) => (isBack(event) ? withoutMark(event) : event));
  return addEvents({ ...growth, events }, back);
}

/** A second report of one behaviour on one day replaces the first, and draws its bonus anew. */
export function report(growth: Growth, behaviour: Report, moment: Moment): { growth: Growth; written: GrowthEvent[] } {
  const rule = ACTION_RULES[behaviour.action];
  const { action: actionType, sourceId, metadata } = behaviour;
  const day = eventDay({ actionType, metadata, timestamp: moment.now.toISOString() });
  const before = withdraw(growth, actionType, sourceId, day);
  if (countOf(before.events, behaviour.action, moment.now) >= rule.dailyCap) return { growth: before, written: [] };
  const written = Object.entries(rule.attrs).map((gain) => newEvent(behaviour, gain, moment));
  const bonus = bonusEvent(rule, behaviour, moment);
  if (bonus) written.push(bonus);
  return { growth: addEvents(before, written), written };
}

/** How many behaviours of a type count today. */
function countOf(events: GrowthEvent[], action: ActionType, now: Date): number {
  const ofToday = recentEvents(events, now, 1).filter(({ actionType }) => actionType === action);
  return new Set(ofToday.map(behaviourSource)).size;
}

function bonusEvent({ bonus }: ActionRule, behaviour: Report, moment: Moment): GrowthEvent | null {
  if (!bonus) return null;
  const { length } = behaviour.metadata;
  const granted =
    'chance' in bonus ? moment.random() < bonus.chance : typeof length === 'number' && length >= bonus.threshold;
  if (!granted) return null;
  const source = { ...behaviour, sourceId: behaviour.sourceId + BONUS_MARK };
  return { ...newEvent(source, [bonus.attr, bonus.value], moment), isBonus: true, bonusReason: bonus.reason };
}

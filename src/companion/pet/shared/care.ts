/*
 * Holds the rules for feeding, petting and playing, and for needs that sink by the day. `interact`
 * is the way through: it asks `refusalOf` about caps and cooldowns, looks up the effect, and gives
 * back new needs and a new ledger, which the caller has to keep together. Nothing here stores a
 * result or changes its input. `changeNeeds` serves both interactions and daily decay, so the
 * range of 0 to 100 is kept in one place.
 */
import { addDays, daysBetween, isDay, localDateStr, parseDay } from '../../../base/data/shared/dates';
import type { Random } from '../../../base/data/shared/ids';
import { clamp } from '../../../base/data/shared/numbers';
import { oneOf } from '../../../base/data/shared/random';
import type { Day, DayLedger, Ms, PetState } from '../../../shell/store/shared/records';

export type Needs = PetState['states'];
type Need = keyof Needs;
/**
 * Taken from the ledger's keys, so a new kind there does not compile until it has a rule in
 * `INTERACTION_RULES`.
 */
export type Interaction = keyof DayLedger;
/** Any record of needs, also an old one that lacks some: these count as full. */
type StoredNeeds = Partial<Needs>;

export const NEEDS: readonly Need[] = ['hunger', 'mood', 'energy'];
export const NEED_LABELS: Record<Need, string> = { hunger: '饱食', mood: '心情', energy: '精力' };

const DAILY_DECAY: Needs = { hunger: 12, mood: 6, energy: 8 };
/** However long the user was away, no more days are charged. */
const MAX_DECAY_DAYS = 3;

/**
 * The needs inherited here are amounts to add, not levels.
 */
export interface Food extends Needs {
  id: string;
  icon: string;
  name: string;
  line: string;
}

/**
 * The ledger counts by `id`: a renamed one would start the day's count for that food at 0 again.
 */
export const FOODS: readonly Food[] = [
  { id: 'strawberry', icon: '🍓', name: '草莓', hunger: 25, mood: 5, energy: 0, line: '这颗草莓真甜，谢谢你！' },
  { id: 'cookie', icon: '🍪', name: '小甜饼', hunger: 20, mood: 8, energy: 0, line: '酥酥的，幸福感爆棚。' },
  { id: 'tea', icon: '🍵', name: '热茶', hunger: 10, mood: 10, energy: 5, line: '暖乎乎的，像被抱了一下。' },
  { id: 'pudding', icon: '🍮', name: '布丁', hunger: 18, mood: 7, energy: 0, line: 'Q 弹弹，一口就满足。' },
  { id: 'rice-ball', icon: '🍙', name: '饭团', hunger: 30, mood: 3, energy: 0, line: '有主食进肚，元气回来了。' },
  { id: 'apple', icon: '🍎', name: '苹果', hunger: 15, mood: 5, energy: 0, line: '清脆爽口，咔嚓一声。' },
  { id: 'milk', icon: '🥛', name: '牛奶', hunger: 12, mood: 6, energy: 5, line: '补足营养，活力满满。' },
  { id: 'cake', icon: '🍰', name: '小蛋糕', hunger: 22, mood: 12, energy: 0, line: '今天是值得庆祝的好日子。' },
  { id: 'noodles', icon: '🍜', name: '热汤面', hunger: 28, mood: 8, energy: 0, line: '热汤下肚，烦恼都走开。' },
  { id: 'coffee', icon: '☕', name: '咖啡', hunger: 8, mood: 8, energy: 15, line: '精神一振，陪你继续前进。' },
];

export const foodById = (id: string | null): Food | undefined => FOODS.find((food) => food.id === id);

interface InteractionRule {
  dailyCap: number;
  cooldownMs: number;
  intimacy: number;
}

/**
 * The cooldown runs per kind, not per food: after a strawberry, tea has to wait 30 s as well.
 */
export const INTERACTION_RULES: Record<Interaction, InteractionRule> = {
  feed: { dailyCap: 5, cooldownMs: 30_000, intimacy: 1 },
  pet: { dailyCap: 10, cooldownMs: 15_000, intimacy: 2 },
  play: { dailyCap: 5, cooldownMs: 60_000, intimacy: 3 },
};
/** Of one food in a day. */
const PER_FOOD_CAP = 3;

const TOUCHES: Record<'pet' | 'play', { deltas: StoredNeeds; lines: readonly string[] }> = {
  pet: {
    deltas: { mood: 8, energy: 3 },
    lines: ['摸头杀，今天也辛苦了。', '轻轻蹭了蹭你，心里暖暖的。', '被你摸摸，所有疲惫都飞走啦。'],
  },
  play: {
    deltas: { mood: 12, energy: -8, hunger: -5 },
    lines: ['玩得真开心！', '再玩一会儿嘛，就一会儿。', '和你在一起，时间过得真快。'],
  },
};

/**
 * A missing need is taken as 100 before the change, so a delta of -5 on it gives 95.
 */
export function changeNeeds(needs: StoredNeeds, deltas: StoredNeeds): Needs {
  const changed = (need: Need): number => clamp((needs[need] ?? 100) + (deltas[need] ?? 0), 0, 100);
  return { hunger: changed('hunger'), mood: changed('mood'), energy: changed('energy') };
}

/** The needs after the days since `lastDay`. `easy`: they grow half as fast. */
export function decayNeeds(
  needs: StoredNeeds,
  lastDay: Day,
  today: Day,
  easy = false,
): { days: number; states: Needs; lastDecayDate: Day } {
  // A day that cannot be read, or one ahead of today, charges nothing.
  const days = isDay(lastDay) && isDay(today) ? Math.max(0, daysBetween(lastDay, today)) : 0;
  // Halved before the cap, so easy mode reaches it after six days instead of three: 5 days charge
  // 2.5, which is 30 hunger.
  const charged = Math.min(MAX_DECAY_DAYS, easy ? days / 2 : days);
  const lost = (need: Need): number => -charged * DAILY_DECAY[need];
  const states = changeNeeds(needs, { hunger: lost('hunger'), mood: lost('mood'), energy: lost('energy') });
  // Today is handed back even if no day was charged; once stored, it keeps the same days from
  // being charged twice.
  return { days, states, lastDecayDate: today };
}

export function emptyLedger(): DayLedger {
  return { feed: { count: 0, foods: {}, lastTs: 0 }, pet: { count: 0, lastTs: 0 }, play: { count: 0, lastTs: 0 } };
}

/** Days of which the ledger is kept: today and the three before. Days ahead of the clock stay. */
export function recentLedgers(ledgers: Record<Day, DayLedger>, today: Day): Record<Day, DayLedger> {
  // For 2026-03-02 this is 2026-02-27. Days written as YYYY-MM-DD sort as text in the order of
  // time, so a plain comparison will do.
  const oldest = localDateStr(addDays(parseDay(today) ?? new Date(), -3));
  return Object.fromEntries(Object.entries(ledgers).filter(([day]) => day >= oldest));
}

export type Refusal = { ok: false; reason: 'cap' | 'food-cap' | 'cooling' | 'unknown'; remainMs: number };

const refuse = (reason: Refusal['reason'], remainMs = 0): Refusal => ({ ok: false, reason, remainMs });

/** Why an interaction is not possible now, or null. Used-up caps are told before cooldowns. */
export function refusalOf(ledger: DayLedger, type: Interaction, foodId: string | null, now: Ms): Refusal | null {
  const { dailyCap, cooldownMs } = INTERACTION_RULES[type];
  const { count, lastTs } = ledger[type];
  if (count >= dailyCap) return refuse('cap');
  // The clock was ahead then.
  const remainMs = lastTs > now ? 0 : cooldownMs - (now - lastTs);
  // Ten seconds after a meal 20,000 ms remain; at exactly 30 s the way is free.
  if (remainMs > 0) return refuse('cooling', remainMs);
  if (type !== 'feed' || foodId === null) return null;
  return (ledger.feed.foods[foodId] ?? 0) >= PER_FOOD_CAP ? refuse('food-cap') : null;
}

export interface Done {
  ok: true;
  states: Needs;
  ledger: DayLedger;
  intimacyDelta: number;
  /** As the rule names them, not cut at 0 and 100. */
  deltas: StoredNeeds;
  line: string;
}

/**
 * Null stands for a food that is not on the list. The amounts are picked one by one to keep `id`,
 * `icon` and the rest out of `deltas`.
 */
function effectOf(type: Interaction, food: Food | undefined, random: Random): Pick<Done, 'deltas' | 'line'> | null {
  if (type === 'feed') {
    return food ? { deltas: { hunger: food.hunger, mood: food.mood, energy: food.energy }, line: food.line } : null;
  }
  const { deltas, lines } = TOUCHES[type];
  return { deltas, line: oneOf(lines, random) };
}

function withOneMore(ledger: DayLedger, type: Interaction, foodId: string | null, now: Ms): DayLedger {
  const next = { count: ledger[type].count + 1, lastTs: now };
  if (type !== 'feed' || foodId === null) return { ...ledger, [type]: next };
  const { foods } = ledger.feed;
  // Copies the ledger, its feed part and the foods, since the ledger passed in must stay as it
  // was.
  return { ...ledger, feed: { ...next, foods: { ...foods, [foodId]: (foods[foodId] ?? 0) + 1 } } };
}

export function interact(
  { states, ledger }: { states: StoredNeeds; ledger: DayLedger },
  type: Interaction,
  foodId: string | null,
  now: Ms,
  random: Random = Math.random,
): Done | Refusal {
  const refusal = refusalOf(ledger, type, foodId, now);
  if (refusal) return refusal;
  // Comes after the refusal, so an unknown food is told as `cap` once the day's meals are used up.
  const effect = effectOf(type, foodById(foodId), random);
  if (!effect) return refuse('unknown');
  return {
    ok: true,
    states: changeNeeds(states, effect.deltas),
    ledger: withOneMore(ledger, type, foodId, now),
    intimacyDelta: INTERACTION_RULES[type].intimacy,
    ...effect,
  };
}

/** How the character looks when nothing else moves it. */
export function emotionForNeeds({ hunger = 100, mood = 100, energy = 100 }: StoredNeeds): string {
  // The order is the priority: with energy 20 and hunger 10, tiredness shows. Missing needs count
  // as full.
  if (energy < 30) return '06';
  if (mood < 40) return '15';
  if (hunger < 30) return '03';
  return mood >= 70 ? '10' : '02';
}

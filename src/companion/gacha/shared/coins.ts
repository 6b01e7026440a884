import type { Day, PetState } from '../../../shell/store/shared/records';

/** Whole coins. */
export const ECONOMY = {
  DRAW_COST: 100,
  REWARD_FEED: 8,
  /** Petting and playing. */
  REWARD_INTERACT: 5,
  REWARD_LEVELUP: 50,
  REWARD_DIARY: 10,
  REWARD_POMODORO: 25,
  REWARD_TXN: 3,
  REWARD_EXERCISE: 5,
  REWARD_STREAK: 15,
  /** All that earning can bring in one day. */
  DAILY_CAP: 120,
  /** A gift at the first start, outside the daily cap. */
  MIGRATION_BONUS: 200,
};

export type SpendResult =
  { ok: true; coins: number } | { ok: false; reason: 'insufficient' | 'bad-cost'; shortfall: number }; // coins: what is left

export interface Earned {
  gained: number;
  coins: number;
  dailyCoins: PetState['dailyCoins'];
}

/** The coin fields of a stored record, which may be damaged or older than coins. */
interface Purse {
  coins?: unknown;
  dailyCoins?: { date?: unknown; got?: unknown } | null;
}

/** Whole coins; anything that isn't a positive number is none. */
function wholeCoins(value: unknown): number {
  return typeof value === 'number' && Number.isFinite(value) && value > 0 ? Math.floor(value) : 0;
}

export function coinsOf(purse: Purse): number {
  return wholeCoins(purse.coins);
}

export function dailyEarned({ dailyCoins }: Purse, today: Day): number {
  return dailyCoins?.date === today ? wholeCoins(dailyCoins.got) : 0;
}

/** What the purse holds after earning `amount` under the daily cap. */
export function earnCoins(purse: Purse, amount: number, today: Day): Earned {
  const earned = dailyEarned(purse, today);
  const gained = Math.min(wholeCoins(amount), Math.max(0, ECONOMY.DAILY_CAP - earned));
  return { gained, coins: coinsOf(purse) + gained, dailyCoins: { date: today, got: earned + gained } };
}

/** What the purse holds after paying `cost`, or why it can't. */
export function spendCoins(purse: Purse, cost: number): SpendResult {
  const price = wholeCoins(cost);
  if (price === 0) return { ok: false, reason: 'bad-cost', shortfall: 0 };
  const coins = coinsOf(purse);
  if (coins < price) return { ok: false, reason: 'insufficient', shortfall: price - coins };
  return { ok: true, coins: coins - price };
}

/*
 * Works out which achievement stamps a pet has earned but does not own yet. newStamps has reached
 * answer yes or no for each stamp id from the pet's state and the gacha record, then filters the
 * fixed table by those answers and by the owned ids. Nothing is stored here, so a stamp comes back
 * on each call until the caller has put its id into gacha.stamps.ids.
 */
import { localDateStr } from '../../../base/data/shared/dates';
import { longestRun } from '../../../base/data/shared/days-in-a-row';
import type { CoinLogEntry, Day, PetGacha, PetHistoryEntry, PetState } from '../../../shell/store/shared/records';
import { coinsOf } from '../../gacha/shared/coins';
import { dexProgress } from '../../gacha/shared/record';

export interface StampDef {
  id: string;
  name: string;
  /** How to earn it. */
  desc: string;
  /** The pet's words on earning it. */
  line: string;
}

type StampState = Partial<Pick<PetState, 'history' | 'coinLog' | 'coins' | 'activeDays'>>;

/**
 * Each id needs a key of the same spelling in reached, or the stamp is never due.
 */
export const STAMP_DEFS: readonly StampDef[] = [
  { id: 'first-pomodoro', name: '初尝番茄', desc: '吃完第一颗番茄', line: '第一颗番茄，慢慢来就有第二颗。' },
  { id: 'first-txn', name: '小账房', desc: '记下第一笔账', line: '日子开始被数着过了。' },
  { id: 'first-diary', name: '开卷手账', desc: '写下第一篇手账', line: '笔尖落下，故事就开始了。' },
  { id: 'streak-7', name: '七日之约', desc: '连续 7 天都有任意行为', line: '七天了，天天都有你。' },
  { id: 'soul-hit', name: '命中本命', desc: '扭蛋抽中本命', line: '命运转盘停在了你身上。' },
  { id: 'dex-complete', name: '图鉴大满贯', desc: '点亮全部图鉴', line: '每一页都亮了。' },
  { id: 'coin-500', name: '小金库', desc: '硬币余额攒到 500', line: '叮叮当当，攒下了一小罐。' },
];

/**
 * Gives the local day; a time that cannot be read yields an empty string instead of an error.
 */
const dayOf = (time: string | number): Day => {
  const date = new Date(time);
  return Number.isNaN(date.getTime()) ? '' : localDateStr(date);
};

/** Both logs are short, and a busy user fills them within days: `activeDays` remembers the days themselves. */
function activeDays(log: CoinLogEntry[], history: PetHistoryEntry[], remembered: unknown): Day[] {
  const known = Array.isArray(remembered) ? remembered : [];
  // The list may repeat a day and is not sorted.
  return [...log.map(({ t }) => dayOf(t)), ...history.map(({ ts }) => dayOf(ts)), ...known];
}

function reached(state: StampState, gacha: PetGacha): Record<string, boolean> {
  const history = state.history ?? [];
  const log = state.coinLog ?? [];
  const earnedFrom = (from: CoinLogEntry['from']): boolean => log.some((entry) => entry.from === from);
  const feast = history.some((entry) => entry.type === 'interact' && entry.sub === 'pomodoro-feast');
  const { lit, total } = dexProgress(gacha);
  // A feast in the history is enough when its coin entry has dropped out of the log. A streak need
  // not be current: days 1 to 7 and then 20 still give a run of 7.
  return {
    'first-pomodoro': feast || earnedFrom('pomodoro'),
    'first-txn': earnedFrom('txn'),
    'first-diary': earnedFrom('diary'),
    'streak-7': longestRun(activeDays(log, history, state.activeDays)) >= 7,
    'soul-hit': gacha.seen.soul?.length > 0,
    'dex-complete': lit >= total,
    'coin-500': coinsOf(state) >= 500,
  };
}

/** The stamps earned and not yet owned, in the order of the table. */
export function newStamps(state: StampState, gacha: PetGacha): StampDef[] {
  const ids: unknown = gacha.stamps?.ids;
  // Anything but an array counts as owning nothing.
  const owned = new Set<unknown>(Array.isArray(ids) ? ids : []);
  const due = reached(state, gacha);
  return STAMP_DEFS.filter(({ id }) => due[id] && !owned.has(id));
}

import { localDateStr } from '../../../base/data/shared/dates';
import { isRecord } from '../../../base/data/shared/objects';
import type { CoinLogEntry, Day, PetBehavior, PetHistoryEntry, PetState } from '../../../shell/store/shared/records';
import { coinsOf, ECONOMY, earnCoins } from '../../gacha/shared/coins';
import { readBehavior } from './behavior';
import { changeNeeds, decayNeeds, recentLedgers } from './care';
import type { LevelInfo } from './growth';

const MAX_INTERACTIONS = 30;
const MAX_COIN_LOG = 50;
const MAX_ACTIVE_DAYS = 14;

/** The pet's record with everything that old records may lack. */
export interface Pet extends PetState {
  behavior: PetBehavior;
  coinLog: CoinLogEntry[];
  activeDays: Day[];
  petDiaryRecentQuiet: number[];
}

function newPet(today: Day): PetState {
  return {
    version: 1,
    states: { hunger: 80, mood: 80, energy: 80 },
    intimacy: 0,
    stage: 'sprout',
    appearanceStage: null,
    lastPetLevel: 0,
    lastDecayDate: today,
    dailyInteractions: {},
    history: [],
    coins: 0,
    dailyCoins: { date: '', got: 0 },
    name: '',
  };
}

/** A record of its own for the page, complete and in its proper form. */
export function readPet(stored: unknown, today: Day): Pet {
  const pet = { ...newPet(today), ...(isRecord(stored) ? (structuredClone(stored) as Partial<PetState>) : {}) };
  return {
    ...pet,
    states: changeNeeds(pet.states, {}),
    intimacy: Number.isFinite(pet.intimacy) ? Math.trunc(pet.intimacy) : 0,
    coins: coinsOf(pet),
    coinLog: pet.coinLog ?? [],
    activeDays: pet.activeDays ?? [],
    petDiaryRecentQuiet: pet.petDiaryRecentQuiet ?? [],
    behavior: readBehavior(pet.behavior),
  };
}

function activeOn(pet: Pet, now: Date): Pet {
  const today = localDateStr(now);
  return pet.activeDays.includes(today)
    ? pet
    : { ...pet, activeDays: [today, ...pet.activeDays].slice(0, MAX_ACTIVE_DAYS) };
}

/** Of interactions the newest stay; its levels and forms are the story of its life, and all do. */
export function remember(pet: Pet, entry: PetHistoryEntry): Pet {
  const history = [...pet.history, entry];
  const newest = new Set(history.filter(({ type }) => type === 'interact').slice(-MAX_INTERACTIONS));
  return activeOn(
    { ...pet, history: history.filter((old) => old.type !== 'interact' || newest.has(old)) },
    new Date(entry.ts),
  );
}

/** Books coins that were spent, or given outside the daily cap. */
export function withCoins(pet: Pet, from: CoinLogEntry['from'], delta: number, now: Date): Pet {
  const coinLog = [...pet.coinLog, { t: now.getTime(), from, delta }].slice(-MAX_COIN_LOG);
  return activeOn({ ...pet, coins: pet.coins + delta, coinLog }, now);
}

/** Books what the daily cap leaves of an earning. */
export function withEarned(pet: Pet, from: CoinLogEntry['from'], amount: number, now: Date): Pet {
  const { gained, dailyCoins } = earnCoins(pet, amount, localDateStr(now));
  return gained > 0 ? { ...withCoins(pet, from, gained, now), dailyCoins } : pet;
}

/** What another day brings: needs that grew, and the ledgers of old days gone. The same record while it is the same day. */
export function withDay(pet: Pet, now: Date): Pet {
  const today = localDateStr(now);
  if (pet.lastDecayDate === today && pet.dailyCoins.date === today) return pet;
  const { states, lastDecayDate } = decayNeeds(pet.states, pet.lastDecayDate, today, pet.behavior.easyMode);
  return {
    ...pet,
    states,
    lastDecayDate,
    dailyInteractions: recentLedgers(pet.dailyInteractions, today),
    dailyCoins: pet.dailyCoins.date === today ? pet.dailyCoins : { date: today, got: 0 },
  };
}

/**
 * Follows the user's growth. `lastPetLevel` is the highest level ever seen: only a new one pays and is written down, and
 * once, however many levels it skipped. What was gained while the pet didn't run brings no coins (`silent`).
 */
export function withLevel(
  pet: Pet,
  { level, stage }: LevelInfo,
  now: Date,
  silent = false,
): { pet: Pet; celebrate: boolean } {
  const grew = stage.id !== pet.stage;
  const grown = grew ? { ...pet, stage: stage.id } : pet;
  if (level <= pet.lastPetLevel) return { pet: grown, celebrate: false };
  const ts = now.toISOString();
  let next = remember({ ...grown, lastPetLevel: level }, { ts, type: 'levelup', level });
  if (!silent) next = withEarned(next, 'levelup', ECONOMY.REWARD_LEVELUP, now);
  if (grew) next = remember(next, { ts, type: 'stage', stage: stage.id, name: stage.name });
  return { pet: next, celebrate: !silent && !(grew && pet.stage === 'sprout') };
}

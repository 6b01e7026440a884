import type { Clock, Day, Iso, Ms } from './common';

export interface PetState {
  version: number; // 1
  states: { hunger: number; mood: number; energy: number }; // 0 to 100, whole; new: 80 each
  intimacy: number; // 0 or more
  stage: PetStage; // new: "sprout"
  appearanceStage: PetStage | null; // set once
  lastPetLevel: number; // 1 to 60, 0 not computed yet
  lastDecayDate: Day; // new: today
  dailyInteractions: Record<Day, DayLedger>; // today and the 3 days before
  history: PetHistoryEntry[]; // oldest first; of interactions the newest 30
  coins: number; // 0 or more
  dailyCoins: { date: Day | ''; got: number }; // `got` at most 120
  name: string; // at most 12 characters
  coinLog?: CoinLogEntry[]; // oldest first, at most 50
  behavior?: PetBehavior;
  petDiaryLastDate?: Day;
  petDiaryRecentQuiet?: number[]; // newest first, at most 14
  activeDays?: Day[]; // days with any coin or history entry, newest first, at most 14
  paidDraw?: number; // lifetime number of the draw that was paid last
}
export type PetStage = 'sprout' | 'growth' | 'bloom' | 'glow';
export interface DayLedger {
  feed: { count: number; foods: Record<string, number>; lastTs: Ms }; // by food id
  pet: { count: number; lastTs: Ms };
  play: { count: number; lastTs: Ms };
}
export type PetHistoryEntry = { ts: Iso } & (
  | { type: 'levelup'; level: number }
  | { type: 'stage'; stage: PetStage; name: string }
  | {
      type: 'interact';
      sub: 'feed' | 'pet' | 'play' | 'pomodoro-feast';
      food: string | null;
      deltas: { hunger?: number; mood?: number; energy?: number };
      intimacyDelta: number;
      line: string;
    }
);
export interface CoinLogEntry {
  t: Ms;
  from: 'feed' | 'interact' | 'pomodoro' | 'txn' | 'exercise' | 'diary' | 'levelup' | 'draw' | 'bonus' | 'streak';
  delta: number; // whole; negative when spent
}
export interface PetBehavior {
  speech: boolean; // default true
  speechDensity: 'quiet' | 'normal' | 'rich'; // default "normal"
  address: string; // at most 12 characters
  easyMode: boolean; // default false
  dnd: { start: Clock; end: Clock }; // default "23:00", "08:00"
  sleepAfter: 'default' | '15m' | '1h' | 'never';
  placard: { tasks: boolean; calendar: boolean; agent: boolean }; // default true
}
export interface PetGacha {
  count: number; // draws ever made
  seen: { body: string[]; face: string[]; mouth: string[]; acc: string[]; color: string[]; soul: string[] }; // part ids, hex colours, body ids; in order of first sight
  stamps?: { ids: string[]; dates: Record<string, Day> }; // by stamp id
  drawnAccessory?: AccessoryId | null;
  undecided?: AppearanceSpec; // the last draw, until it is kept or discarded
  earlier?: AppearanceSpec; // the companion before the present one
}
export interface AppearanceSpec {
  // an absent part follows body and emotion
  body?: 'dog' | 'cat' | 'rabbit' | 'bear' | 'duck';
  bodyColor?: string; // "#" and 6 hex digits
  face?: FaceId | PlacedPart<FaceId>;
  mouth?: MouthId | PlacedPart<MouthId>;
  accessory?: AccessoryId | PlacedPart<AccessoryId>;
}
export type FaceId = 'dot' | 'bean' | 'droopy' | 'almond' | 'wide';
export type MouthId = 'flat' | 'smile' | 'catm' | 'oh' | 'frown' | 'wave' | 'smirk';
export type AccessoryId = 'none' | 'beret' | 'bow' | 'flower' | 'crown' | 'wings' | 'speech' | 'scarf'; // old "balloon" is "speech", "bowtie" is "scarf"
export interface PlacedPart<Id> {
  // units of the 240-unit drawing
  id: Id;
  offsetX?: number; // -40 to 40
  offsetY?: number; // -40 to 40
  scale?: number; // 0.6 to 1.8
  gap?: number; // face only, -30 to 30
  rotate?: number; // accessory only, degrees, -90 to 90
}
export interface FloatSettings extends Partial<FloatBehavior> {
  pos: { x: number; y: number } | null; // whole DIP
  alwaysOnTop: boolean;
}
export interface FloatBehavior {
  // all true by default
  interact: { poke: boolean; pokeCombo: boolean; hold: boolean; approach: boolean; tease: boolean };
  theater: boolean;
  liveliness: 'quiet' | 'normal' | 'drama'; // default "normal"
  timeAware: boolean;
  gazeFollow: boolean;
  focusQuiet: boolean;
}

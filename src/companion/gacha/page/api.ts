import type { AppearanceSpec, Day, PetGacha, PetState } from '../../../shell/store/shared/records';

export type SpendResult =
  { ok: true; coins: number } | { ok: false; reason: 'insufficient' | 'bad-cost'; shortfall: number }; // coins: what is left
export interface GachaPools {
  bodies: NamedPart[];
  faces: NamedPart[];
  mouths: NamedPart[];
  accessories: NamedPart[];
  colors: NamedColor[];
  limitedColors: NamedColor[];
}
export interface NamedPart {
  id: string;
  name: string;
}
export interface NamedColor {
  c: string;
  n: string;
} // "#RRGGBB", name

declare module '../../../shell/start/page/modules' {
  interface Modules {
    LorwenGacha: {
      ECONOMY: Record<
        | 'DRAW_COST'
        | 'REWARD_FEED'
        | 'REWARD_INTERACT'
        | 'REWARD_LEVELUP'
        | 'REWARD_DIARY'
        | 'REWARD_POMODORO'
        | 'REWARD_TXN'
        | 'REWARD_EXERCISE'
        | 'REWARD_STREAK'
        | 'DAILY_CAP'
        | 'MIGRATION_BONUS',
        number
      >;
      pools(): GachaPools;
      isSoul(spec: AppearanceSpec): boolean;
      coinsOf(pet: PetState): number;
      dailyEarned(pet: PetState, today: Day): number;
      earnCoins(
        pet: PetState,
        amount: number,
        today: Day,
      ): { gained: number; coins: number; dailyCoins: PetState['dailyCoins'] }; // changes nothing itself
      spendCoins(pet: PetState, cost: number): SpendResult; // changes nothing itself
      defaultGachaState(): PetGacha;
      migrationFor(stored: PetGacha | null): { init: true; gacha: PetGacha; bonusCoins: number } | { init: false };
    };
    LorwenPetAppearance: { open(): void }; // the dressing room
  }
}

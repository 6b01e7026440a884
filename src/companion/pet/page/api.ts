import type { EmotionId } from '../../../companion/engine/page/api';
import type { SpendResult } from '../../../companion/gacha/page/api';
import type { PetBusDetail } from '../../../shell/bridge/shared/types';
import type { StampDef } from '../shared/stamps';

declare module '../../../shell/modules/page/modules' {
  interface Modules {
    PetBus: {
      emit(type: Exclude<PetBusDetail['type'], 'appearance'>, payload?: PetBusDetail['payload']): void; // pairs under Events
      on(handler: (event: PetBusDetail) => void): void; // later events only
    };
    LorwenPet: {
      refresh(): void;
      rewardStreak(coins: number): number; // coins credited under the daily cap
      buildStateLine(): string; // "" before the pet has started; append it to the system prompt
      adjustReplyEmotion(id: string | null): EmotionId; // before the avatar shows a reply
      spendForDraw(): SpendResult;
      refreshPage(): void;
    };
    PetStamps: { STAMP_DEFS: readonly StampDef[] };
  }
}

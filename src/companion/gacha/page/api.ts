import type * as coins from '../shared/coins';
import type * as drawing from '../shared/draw';
import type * as record from '../shared/record';
import type * as writes from './gacha-record';

declare module '../../../shell/modules/page/modules' {
  interface Modules {
    /** The rules of coins, draws and the dex, and what writes `petGacha`. */
    LorwenGacha: typeof coins &
      typeof drawing &
      typeof record &
      Pick<typeof writes, 'beginGacha' | 'recordDraw' | 'addStamps'>;
    LorwenPetAppearance: { open(): void }; // the dressing room
  }
}

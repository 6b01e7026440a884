import type * as coins from '../shared/coins';
import type * as drawing from '../shared/draw';
import type * as record from '../shared/record';

export type { SpendResult } from '../shared/coins';

declare module '../../../shell/modules/page/modules' {
  interface Modules {
    /** The rules of coins, draws and the dex. They change nothing themselves. */
    LorwenGacha: typeof coins & typeof drawing & typeof record;
    LorwenPetAppearance: { open(): void }; // the dressing room
  }
}

/*
 * Adds three entries to the `Modules` type; being type imports, they load nothing.
 */
import type { PetBus } from './bus';
import type { LorwenPet, PetStamps } from './register';

declare module '../../../shell/modules/page/modules' {
  interface Modules {
    PetBus: typeof PetBus;
    LorwenPet: typeof LorwenPet;
    PetStamps: typeof PetStamps;
  }
}

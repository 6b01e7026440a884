/*
 * Merges `ExerciseModule` into the shared `Modules` interface, for types only.
 */
import type { ExerciseModule } from './register';

declare module '../../../shell/modules/page/modules' {
  interface Modules {
    ExerciseModule: typeof ExerciseModule;
  }
}

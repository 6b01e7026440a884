/*
 * Adds the type of `Zodiac` to the shared `Modules` interface.
 */
import type { renderEntry } from './entry';

declare module '../../../shell/modules/page/modules' {
  interface Modules {
    Zodiac: { renderEntry: typeof renderEntry; openModal(): void };
  }
}

/*
 * Holds the companion's fixed reactions, each a face code with the time it lasts and, for some, an
 * antic or a celebration. Two bare face codes stand beside them, one for calm and one for sleep.
 */
import type { Ms } from '../../../shell/store/shared/records';

/** What the companion shows for a moment, before it is calm again. */
export interface Reaction {
  /** An emotion by its two digits. */
  face: string;
  antic?: string;
  /**
   * Either true or left out, so a plain truth test is enough.
   */
  celebrates?: true;
  lasts: Ms;
}

export const CALM = '02';
/**
 * While this face is shown, the theater starts no feeling and no scene of its own.
 */
export const ASLEEP = '00';

export const POKE: Reaction = { face: '03', lasts: 1100 };
export const OPEN: Reaction = { face: '10', celebrates: true, lasts: 1400 };
export const PAT: Reaction = { face: '10', antic: 'pat', lasts: 1500 };
export const FLIP: Reaction = { face: '21', antic: 'shiver', lasts: 1300 };
export const DROP: Reaction = { face: '12', lasts: 1600 };
export const CANDY: Reaction = { face: '98', lasts: 1600 };
export const TICKLE: Reaction = { face: '10', antic: 'laugh', lasts: 1400 };

export const FEAST: Reaction = { face: '10', antic: 'laugh', celebrates: true, lasts: 1800 };
export const SPARKLE: Reaction = { face: '35', lasts: 1100 };
export const STAR_EYES: Reaction = { face: '98', lasts: 1100 };

export const GREET: Reaction = { face: '10', antic: 'greet', lasts: 1800 };
export const GLANCE: Reaction = { face: '35', lasts: 1500 };
export const TEASED: Reaction = { face: '10', antic: 'dash', lasts: 1600 };
export const TANTRUM: Reaction = { face: '21', antic: 'tantrum', lasts: 2200 };

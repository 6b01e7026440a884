import { ownValue } from '../../../base/data/shared/objects';
import { EMOTIONS, type EyeForm } from './emotions';

/** How an emotion moves. */
interface Profile {
  /** Breathing, relative to scale 1, and its period in seconds. */
  amp: number;
  period: number;
  /** Pauses between blinks in ms; none: never by itself. */
  blink: [min: number, max: number] | null;
  /** The eyes follow what is looked at. */
  gaze: boolean;
  /** Plays antics by itself when left alone. */
  antic: boolean;
}

const row = (amp: number, period: number, blink: Profile['blink'], gaze = true, antic = false): Profile => ({
  amp,
  period,
  blink,
  gaze,
  antic,
});

const MOTION: Record<string, Profile> = {
  calm: row(0.01, 3.4, [2800, 6800], true, true),
  happy: row(0.014, 3, [3200, 7600], true, true),
  angry: row(0.012, 2.6, [1800, 4200]),
  sad: row(0.007, 4.2, [5000, 9000]),
  sleepy: row(0.008, 4.6, null, false),
  shy: row(0.012, 3.2, [3600, 8200]),
  off: row(0.006, 4.8, null, false),
  surprise: row(0.012, 2, [1200, 3000]),
  smug: row(0.008, 3.8, [3200, 7000]),
  bored: row(0.005, 5.2, null, false),
  doubt: row(0.009, 3.6, [2800, 6200]),
  wronged: row(0.007, 4.4, [4000, 8600]),
  star: row(0.016, 2.6, null, true, true),
  love: row(0.015, 2.8, null, true, true),
  dizzy: row(0.009, 3, null, false),
};

export const profileOf = (emotion: string): Profile => ownValue(MOTION, emotion) ?? MOTION.calm!;

export const renderOf = (emotion: string): EyeForm => ownValue(EMOTIONS, emotion)?.render ?? 'plain';

/** Eyes drawn as arcs, lines or doodles are closed or stylised already. */
export const blinkable = (emotion: string): boolean =>
  Object.hasOwn(EMOTIONS, emotion) && renderOf(emotion) === 'plain' && profileOf(emotion).blink !== null;

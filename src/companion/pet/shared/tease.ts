import type { Ms } from '../../../shell/store/shared/records';
import { countStrokes } from './pointer-strokes';

/** In page pixels. */
const NEAR = 420;

const WINDOW_MS = 1100;
const REST_MS = 350;
const CHAIN_MS = 3500;
const MAX_SAMPLES = 32;
const MIN_STROKES = 3;
const MIN_TURNS = 2;
const DIZZY_WAVE = 3;

interface Sample {
  t: Ms;
  x: number;
  y: number;
}

function isWave(samples: readonly Sample[]): boolean {
  const { strokes, turns } = countStrokes(samples);
  return strokes >= MIN_STROKES && turns >= MIN_TURNS;
}

/** Notices a pointer that is waved back and forth near the pet. A fast swipe one way is no wave. */
export class TeaseDetector {
  private samples: Sample[] = [];
  private waves = 0;
  private lastWave = 0;

  /** `x`, `y`: the pointer's way from the pet's middle. `t`: when. */
  feed(x: number, y: number, t: Ms): 'excited' | 'dizzy' | null {
    this.samples = [...this.samples, { t, x, y }].filter((sample) => t - sample.t <= WINDOW_MS).slice(-MAX_SAMPLES);
    if (Math.hypot(x, y) > NEAR || t - this.lastWave < REST_MS || !isWave(this.samples)) return null;
    this.waves = t - this.lastWave > CHAIN_MS ? 1 : this.waves + 1;
    this.lastWave = t;
    this.samples = [];
    if (this.waves < DIZZY_WAVE) return 'excited';
    this.waves = 0;
    return 'dizzy';
  }

  reset(): void {
    this.samples = [];
    this.waves = 0;
    this.lastWave = 0;
  }
}

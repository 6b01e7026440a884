import type { Animator } from './animators';
import type { PoseSpec } from './pose';

export type Range = readonly [min: number, max: number];

export interface EmotionGroup {
  key: string;
  name: string;
  en?: string;
}

export interface Keyframe extends PoseSpec {
  /** ms since the emotion began. */
  at?: number;
}

/** After its last frame: back to the static pose, on with the frame's pose, or to another emotion. */
export type Settle = 'base' | 'hold' | { next: string };

/** An emotion for any character: shapes by slot, colours by token ("@dim"), times in ms. */
export interface EmotionRecord extends PoseSpec {
  id: string;
  name: string;
  group: string;
  desc?: string;
  en?: { name: string; desc: string };
  transition?: number;
  /** false: it neither follows the pointer nor lets the eyes drift. */
  gaze?: boolean;
  /** Eye slots that it rotates through, beginning with the first. */
  pool?: readonly string[];
  poolMs?: Range;
  /** How stiff the eyes' springs are. */
  poolSpeed?: number;
  /** null: it never blinks. */
  blinkMs?: Range | null;
  openness?: number;
  antics?: boolean;
  mouth?: string;
  anims?: readonly Animator[];
  sequence?: { frames: readonly Keyframe[]; settle?: Settle };
}

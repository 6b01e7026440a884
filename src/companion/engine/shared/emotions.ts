import type { MouthId } from '../../../shell/store/shared/records';

export type EyeForm = 'plain' | 'arcUp' | 'sleepLine' | 'arcDown' | 'star' | 'heart' | 'swirl';

/** How an emotion changes a face's own eyes. */
export interface EyeTweaks {
  /** Flattens the eye; negative opens it wider. */
  squint?: number;
  droop?: number;
  pupilDy?: number;
  /** A brow of the emotion's own in place of the face's lid; a positive tilt lowers its outer end. */
  lidTilt?: number;
  lidDy?: number;
  lidLen?: number;
  /** Only this side's brow. */
  lidSide?: 'L' | 'R';
  tear?: boolean;
}

/** What the eyes are drawn from. */
export interface EyeMood {
  render?: EyeForm;
  eye: EyeTweaks;
}

export interface Emotion extends EyeMood {
  id: string;
  name: string;
  render: EyeForm;
  /** Worn when the look names no mouth. */
  mouth: MouthId;
}

const row = (id: string, name: string, render: EyeForm, mouth: MouthId, eye: EyeTweaks = {}): Emotion => ({
  id,
  name,
  render,
  eye,
  mouth,
});

const ROWS = [
  row('calm', '平静', 'plain', 'flat'),
  row('happy', '开心', 'arcUp', 'smile'),
  // The brow's inner end stays above the squinted eye on every face.
  row('angry', '生气', 'plain', 'frown', { squint: 0.6, droop: 0.2, lidTilt: -24, lidDy: -23, lidLen: 16 }),
  row('sad', '失落', 'plain', 'frown', { droop: 0.85, pupilDy: 3 }),
  row('sleepy', '困倦', 'sleepLine', 'flat'),
  row('shy', '害羞', 'arcUp', 'smile'),
  row('off', '离线', 'arcDown', 'flat'),
  row('surprise', '惊讶', 'plain', 'oh', { squint: -0.35, pupilDy: -1.2 }),
  row('smug', '得意', 'plain', 'smirk', { squint: 0.55, droop: 0.15 }),
  row('bored', '无聊', 'sleepLine', 'wave'),
  row('doubt', '疑惑', 'plain', 'wave', { droop: 0.25, lidTilt: -10, lidDy: -22, lidLen: 15, lidSide: 'R' }),
  row('wronged', '委屈', 'plain', 'wave', { droop: 0.9, pupilDy: 3, tear: true }),
  row('star', '星星眼', 'star', 'smile'),
  row('love', '爱心眼', 'heart', 'smile'),
  row('dizzy', '晕', 'swirl', 'wave'),
];

/** The expressions the character can be drawn with. They change no colour. */
export const EMOTIONS: Record<string, Emotion> = Object.fromEntries(ROWS.map((emotion) => [emotion.id, emotion]));
export const EMOTION_IDS = Object.keys(EMOTIONS);
export const EMOTION_LABELS = Object.fromEntries(ROWS.map(({ id, name }) => [id, name]));

/**
 * Eyes between two plain faces, `k` from 0 to 1. Brows change at the middle: a missing one means the face's own lid,
 * which lies between no two brows.
 */
export function lerpEmo({ eye: from }: EyeMood, { eye: to }: EyeMood, k: number): EyeMood {
  const mix = (a = 0, b = 0): number => a + (b - a) * k;
  const { lidTilt, lidDy, lidLen, lidSide } = k < 0.5 ? from : to;
  return {
    render: 'plain',
    eye: {
      squint: mix(from.squint, to.squint),
      droop: mix(from.droop, to.droop),
      pupilDy: mix(from.pupilDy, to.pupilDy),
      lidTilt,
      lidDy,
      lidLen,
      lidSide,
    },
  };
}

import { ownValue } from '../../../base/data/shared/objects';

interface EmotionRow {
  emo: string;
  antic?: string;
  flag?: 'sleep' | 'wake';
}

/**
 * The product's two-digit emotion ids as the engine draws them: life states 00 to 07, emotions 10 to 21, an agent's
 * states 30 to 41, and the level-up. Every other id shows calm.
 */
const EMOTION_MAP: Record<string, EmotionRow> = {
  '00': { emo: 'sleepy', flag: 'sleep' }, // asleep
  '01': { emo: 'calm', flag: 'wake' }, // waking up
  '02': { emo: 'calm' }, // standby
  '03': { emo: 'surprise' }, // curious
  '04': { emo: 'bored' }, // absent-minded
  '06': { emo: 'sleepy', flag: 'sleep' }, // out of energy
  '10': { emo: 'happy' },
  '12': { emo: 'sad' }, // low
  '13': { emo: 'surprise' },
  '14': { emo: 'shy' },
  '19': { emo: 'smug' }, // satisfied
  '21': { emo: 'angry' },
  '30': { emo: 'doubt', antic: 'think' }, // thinking
  '32': { emo: 'calm', antic: 'dash' }, // busy
  '33': { emo: 'happy' }, // task done
  '34': { emo: 'wronged', antic: 'shiver' }, // error
  '35': { emo: 'calm', antic: 'tilt' }, // waiting for input
  '98': { emo: 'star' }, // level-up
};

export const isValidEmotion = (id: string): boolean => Object.hasOwn(EMOTION_MAP, id);

export const engineEmotion = (id: string): string => ownValue(EMOTION_MAP, id)?.emo ?? 'calm';

/** What a character was last told: the id it reports and the engine's emotion. */
export interface Shown {
  num: string;
  emo: string;
}

export interface EmotionPlan {
  next: Shown;
  /** Puts it to sleep, or wakes it; otherwise an emotion to switch to and an antic to play. */
  flag?: 'sleep' | 'wake';
  emotion?: string;
  antic?: string;
}

/** An id that is shown already changes nothing and replays no antic: an agent repeats its states many times a minute. */
export function planEmotion(shown: Shown, id: string): EmotionPlan {
  if (shown.num === id) return { next: shown };
  const { emo, antic, flag } = ownValue(EMOTION_MAP, id) ?? { emo: 'calm' };
  if (flag === 'sleep') return { next: { num: id, emo }, flag };
  // The engine itself brings back the emotion from before its sleep.
  if (flag === 'wake') return { next: { num: id, emo: shown.emo }, flag };
  return { next: { num: id, emo }, emotion: emo === shown.emo ? undefined : emo, antic };
}

import { modules } from '../../../shell/modules/page/modules';
import { Store } from '../../../shell/store/page/store';
import type { AvatarInstance, EmotionId, Mate } from '../../engine/page/api';
import { translateSpec } from '../../engine/shared/looks';
import { FACES } from '../../engine/shared/parts';
import { normalize } from '../../engine/shared/portrait';
import { emotionForNeeds, type Interaction } from '../shared/care';
import { currentPet } from './pet';

const REACTIONS: Record<Interaction, { emotion: string; act(mate: Mate): void }> = {
  feed: { emotion: '19', act: (mate) => mate.bounce() },
  pet: { emotion: '14', act: (mate) => mate.bounce() },
  play: { emotion: '10', act: (mate) => mate.spin() },
};

const CALM = { hunger: 50, mood: 50, energy: 50 };

/** Looked up at each use: a new look rebuilds every character. */
const instance = (name: string): AvatarInstance | undefined => modules.LorwenAvatar?._instances[name];
export const pageMate = (): Mate | null => instance('pet-page')?.mate ?? null;

/** The pet that the user sees now: on its page, or in the panel over another one. */
export function shownPet(): AvatarInstance | undefined {
  return [instance('pet-page'), instance('pet-modal')].find((one) => one?.mate && one.el.offsetWidth > 0);
}

/** The emotion that its needs give it; calm before it has started. */
export const currentMood = (): EmotionId => emotionForNeeds(currentPet()?.states ?? CALM);

/**
 * Its face when nothing moves it. A happy pet looks about with its own eyes, unless their lids droop by nature: it would
 * seem sad.
 */
function restingFace(): EmotionId {
  const mood = currentMood();
  const { face } = normalize(translateSpec(Store.load('petAppearance')));
  return mood === '10' && !FACES[face].eye.lid ? '02' : mood;
}

let pendingFace: ReturnType<typeof setTimeout> | undefined;

/** It keeps the face that it has now. */
export const keepFace = (): void => clearTimeout(pendingFace);

/** The latest plan for its face counts. */
export function planFace(ms: number, act: () => void): void {
  keepFace();
  pendingFace = setTimeout(act, ms);
}

export const faceLater = (emotion: EmotionId, ms: number, then?: () => void): void =>
  planFace(ms, () => {
    shownPet()?.mate?.setEmotion(emotion);
    then?.();
  });

const SETTLED_MS = 6000;
/** Back to its usual face after a while. */
export const settle = (): void => faceLater(restingFace(), SETTLED_MS);

const FIRST_LOOK_MS = 1500;
const LATER_MS = 600;
const LAST_LOOK_MS = 8000;

/** Once the performance is over: how long it takes depends on the character's speed. */
function showMoodAfterActing(wait = FIRST_LOOK_MS): void {
  planFace(wait, () => {
    if (shownPet()?.mate?.acting() && wait < LAST_LOOK_MS) showMoodAfterActing(wait + LATER_MS);
    else faceLater(currentMood(), 0, settle);
  });
}

export function react(type: Interaction): void {
  const mate = shownPet()?.mate;
  if (!mate) return;
  mate.setActive(true);
  mate.keepAlive();
  mate.setEmotion(REACTIONS[type].emotion);
  REACTIONS[type].act(mate);
  showMoodAfterActing();
}

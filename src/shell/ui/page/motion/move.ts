import { gsap } from 'gsap';
import { reducedMotion } from './core';

interface MoveOptions {
  /** Seconds, as everywhere here. */
  duration: number;
  delay?: number;
  ease?: string;
  /** It stays as the last frame has it. */
  stays?: boolean;
}

const SAMPLES = 24;
const curves = new Map<string, string>();

/** A curve of the animation library as the browser takes it. */
export function curveOf(ease: string): string {
  let curve = curves.get(ease);
  if (!curve) {
    const at = gsap.parseEase(ease);
    const points = Array.from({ length: SAMPLES + 1 }, (_, index) => at(index / SAMPLES).toFixed(4));
    curve = `linear(${points.join()})`;
    curves.set(ease, curve);
  }
  return curve;
}

/**
 * Moves elements of lists, which templates redraw at any moment: the browser's own animation measures nothing and leaves
 * no styles behind. null: nothing moves, since it isn't shown or the user wants it so.
 */
export function move(
  element: Element,
  frames: Keyframe[],
  { duration, delay = 0, ease = 'none', stays = false }: MoveOptions,
): Animation | null {
  if (reducedMotion.now || !element.checkVisibility?.()) return null;
  const animation = element.animate(frames, {
    duration: duration * 1000,
    delay: delay * 1000,
    easing: curveOf(ease),
    fill: stays ? 'both' : 'backwards',
  });
  animation.playbackRate = gsap.globalTimeline.timeScale();
  return animation;
}

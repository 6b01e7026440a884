import { gsap } from 'gsap';
import { E_OUT, reducedMotion } from './core';

type Values = Record<string, string | number>;

/** Times in seconds. */
export interface MotionStep {
  /** Elements, or a record of numbers that `onUpdate` draws from. */
  target: Element | readonly Element[] | NodeListOf<Element> | Record<string, unknown>;
  /** Set when the play begins, not only when the step does. */
  from?: Values;
  to: Values;
  duration: number;
  /** How much later each further element begins. */
  stagger?: number;
  /** Such as "power3.out" or "back.out(1.3)". */
  ease?: string;
  /** From the beginning; "-=0.2": before the end of all steps so far; "<": with the step before. Else at that end. */
  at?: number | `${'-' | '+'}=${number}` | '<';
  /** To the end and back until the play is stopped. It has no end that a later step could follow. */
  forever?: boolean;
  onUpdate?: () => void;
}

/**
 * Moves many parts of a drawing after each other, `speed` times as fast as the steps say, while it is shown; lists have
 * `move`. Under reduced motion everything stands at its end at once, and nothing goes on for ever.
 */
export function play(steps: readonly MotionStep[], { speed = 1 } = {}): { kill(): void } {
  // Else the library may leave what `from` says to its next frame.
  const moves = gsap.timeline({ defaults: { ease: E_OUT, lazy: false } });
  for (const { target, from, to, at, forever, ...how } of steps) {
    if (forever && reducedMotion.now) continue;
    const move = { ...to, ...how, ...(forever && { repeat: -1, yoyo: true }) };
    if (from) moves.fromTo(target as gsap.TweenTarget, from, move, at);
    else moves.to(target as gsap.TweenTarget, move, at);
  }
  moves.timeScale(speed);
  if (reducedMotion.now) moves.progress(1);
  return { kill: () => void moves.kill() };
}

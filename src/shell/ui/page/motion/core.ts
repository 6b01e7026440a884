import { gsap } from 'gsap';

/** The curves of the product. The numbers after `back` are how far a movement overshoots. */
export const E_OUT = 'power2.out';
export const E_OUT3 = 'power3.out';
export const E_IN = 'power2.in';
export const E_INOUT = 'power2.inOut';
export const E_BACK = 'back.out(1.5)';
export const E_BACK2 = 'back.out(2.2)';
export const E_BACK3 = 'back.out(3)';
export const SOFT_OUT = 'power1.out';
export const SOFT_IN = 'power1.in';

const preference = window.matchMedia?.('(prefers-reduced-motion: reduce)');
preference?.addEventListener('change', ({ matches }) => console.info('[Motion] reduced motion =', matches));

let forced: boolean | null = null;

export const reducedMotion = {
  /** True while nothing may move: what would move stands at its end at once. */
  get now(): boolean {
    return forced ?? preference?.matches ?? false;
  },
  /** Overrides the system's preference; null follows it. */
  get forced(): boolean | null {
    return forced;
  },
  set forced(value: boolean | null) {
    console.info('[Motion] forceReduce =', value);
    forced = value;
  },
};

/** A duration in seconds, or none under reduced motion. */
export const dur = (seconds: number): number => (reducedMotion.now ? 0 : seconds);

const TRANSFORMS = ['transform', 'translate', 'rotate', 'scale'];

/**
 * Takes inline transforms and the named values back, so that the style sheet governs again. By hand: to measure what
 * isn't shown, the library takes it out of the page, and puts it back behind the marks that templates keep there.
 */
export function clear(elements: readonly (HTMLElement | null | undefined)[], ...values: string[]): void {
  const none = Object.fromEntries([...TRANSFORMS, ...values].map((value) => [value, '']));
  for (const element of elements) {
    if (!element) continue;
    Object.assign(element.style, none);
    // The library measures it anew before it moves it again.
    if (element._gsap) element._gsap.uncache = 1;
  }
}

/**
 * Stops every animation of a section and inside it. Walks the running animations, not the section's elements: a chat
 * has thousands of those.
 */
export function stopInside(section: Element): void {
  for (const tween of gsap.globalTimeline.getChildren(true, true, false) as gsap.core.Tween[])
    if (tween.targets<unknown>().some((target) => target instanceof Element && section.contains(target))) tween.kill();
}

import { gsap } from 'gsap';
import { clear, dur, E_OUT } from './core';

interface LiftOptions {
  y?: number;
  scale?: number;
  shadow?: string;
}

const bound = new WeakSet<HTMLElement>();

const matches = (selector: string): HTMLElement[] => [...document.querySelectorAll<HTMLElement>(selector)];

function bind(card: HTMLElement, { y = -4, scale = 1.012, shadow }: LiftOptions): () => void {
  bound.add(card);
  const style = getComputedStyle(card);
  const lifted = shadow ?? style.getPropertyValue('--shadow-lg');
  const resting = style.boxShadow || 'none';
  const quick = { duration: dur(0.25), ease: E_OUT };
  const prepare = () => [
    { to: gsap.quickTo(card, 'y', quick), up: y, down: 0 },
    { to: gsap.quickTo(card, 'scaleX', quick), up: scale, down: 1 },
    { to: gsap.quickTo(card, 'scaleY', quick), up: scale, down: 1 },
  ];
  // Not before the card is shown: the library measures it.
  let moves: ReturnType<typeof prepare> = [];
  const enter = (): void => {
    if (moves.length === 0) moves = prepare();
    gsap.set(card, { transition: 'none' });
    for (const { to, up } of moves) to(up);
    gsap.to(card, { boxShadow: lifted, ...quick, overwrite: 'auto' });
  };
  const leave = (): void => {
    for (const { to, down } of moves) to(down);
    const end = (): void => clear([card], 'boxShadow', 'transition');
    gsap.to(card, { boxShadow: resting, duration: dur(0.3), ease: E_OUT, overwrite: 'auto', onComplete: end });
  };
  card.addEventListener('pointerenter', enter);
  card.addEventListener('pointerleave', leave);
  return () => {
    bound.delete(card);
    card.removeEventListener('pointerenter', enter);
    card.removeEventListener('pointerleave', leave);
  };
}

/** Cards rise under the pointer. Gives a function for each card bound here that lets go of it. */
export function hoverLift(selector: string, options: LiftOptions = {}): (() => void)[] {
  return matches(selector)
    .filter((card) => !bound.has(card))
    .map((card) => bind(card, options));
}

/** Forgets the mark of bound cards, so that they can be bound anew. */
hoverLift.unbind = (selector: string): void => {
  for (const card of matches(selector)) bound.delete(card);
};

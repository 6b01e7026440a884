import { gsap } from 'gsap';
import { el } from '../../../../base/dom/page/elements';
import { dur, E_BACK3, E_IN, E_OUT, reducedMotion, SOFT_OUT } from './core';

const DOTS = 8;
const DOT_COLORS = 5;
const TICK_LENGTH = 20;

type Part = HTMLElement | null | undefined;

/** The tick of a check mark and how long its line is. */
function tickOf(check: Part): { path: SVGPathElement; length: number } | null {
  const path = check?.querySelector<SVGPathElement>('svg path');
  if (!path) return null;
  let length = TICK_LENGTH;
  try {
    length = path.getTotalLength() || TICK_LENGTH;
  } catch {
    // A path that isn't displayed can't be measured.
  }
  return { path, length };
}

/** The check mark jumps, its tick draws itself, the text is struck through, and confetti flies. */
export function completeTask(item: Part, check?: Part, strike?: Part): void {
  if (!item) return;
  gsap.set([item, check, strike].filter(Boolean), { transition: 'none' });
  const move = gsap.timeline();
  if (check)
    move
      .fromTo(check, { scale: 1 }, { scale: 1.25, duration: dur(0.12), ease: 'none' }, 0)
      .to(check, { scale: 1, duration: dur(0.18), ease: E_BACK3 }, dur(0.12));
  const tick = tickOf(check);
  if (tick) {
    gsap.set(tick.path, { strokeDasharray: tick.length });
    const draw = { strokeDashoffset: 0, duration: dur(0.28), ease: E_OUT };
    move.fromTo(tick.path, { strokeDashoffset: tick.length }, draw, 0);
  }
  if (strike) move.fromTo(strike, { scaleX: 0 }, { scaleX: 1, duration: dur(0.3), ease: E_OUT }, dur(0.1));
  confetti(item, check ?? item);
}

/** The tick and the line through the text withdraw. */
export function undoTask(_item: Part, check?: Part, strike?: Part): void {
  const tick = tickOf(check);
  if (tick) {
    gsap.set(tick.path, { strokeDasharray: tick.length });
    gsap.to(tick.path, { strokeDashoffset: tick.length, duration: dur(0.18), ease: E_IN });
  }
  if (strike) gsap.to(strike, { scaleX: 0, duration: dur(0.2), ease: SOFT_OUT });
}

/** Dots burst from the middle of `anchor`, inside `item`, which must be positioned. */
export function confetti(item: Part, anchor: Part): void {
  if (!item || !anchor || reducedMotion.now) return;
  const box = item.getBoundingClientRect();
  const center = anchor.getBoundingClientRect();
  const place = `left:${center.left - box.left + center.width / 2}px;top:${center.top - box.top + center.height / 2}px`;
  const dots = Array.from({ length: DOTS }, (_, index) => {
    const dot = el('i', {
      class: 'confetti-dot',
      style: `${place};background:var(--confetti-${(index % DOT_COLORS) + 1})`,
    });
    item.append(dot);
    gsap.to(dot, {
      x: gsap.utils.random(-46, 46),
      y: gsap.utils.random(-38, 20),
      scale: gsap.utils.random(0.4, 1.1),
      autoAlpha: 0,
      duration: dur(gsap.utils.random(0.45, 0.7)),
      ease: E_OUT,
      onComplete: () => dot.remove(),
      onInterrupt: () => dot.remove(),
    });
    return dot;
  });
  // Animations stand still in a hidden window.
  setTimeout(() => {
    for (const dot of dots) dot.remove();
  }, 1500);
}

import { gsap } from 'gsap';
import { el } from '../../../../base/dom/page/elements';
import { E_BACK3, E_IN, E_OUT, reducedMotion, SOFT_OUT } from './core';
import { curveOf, move } from './move';

const DOTS = 8;
const DOT_COLORS = 5;
const DOTS_STAY_MS = 1500;
const TICK_LENGTH = 20;

type Part = HTMLElement | null | undefined;

/** The tick of a check mark, with the dashes that hide it and that draw it. */
function tickOf(check: Part): { path: SVGPathElement; hidden: Keyframe; drawn: Keyframe } | null {
  const path = check?.querySelector<SVGPathElement>('svg path');
  if (!path) return null;
  let length = TICK_LENGTH;
  try {
    length = path.getTotalLength() || TICK_LENGTH;
  } catch {
    // A path that isn't displayed can't be measured.
  }
  const strokeDasharray = `${length}`;
  return {
    path,
    hidden: { strokeDasharray, strokeDashoffset: length },
    drawn: { strokeDasharray, strokeDashoffset: 0 },
  };
}

/** The check mark jumps, its tick draws itself, the text is struck through, and confetti flies. */
export function completeTask(item: Part, check?: Part, strike?: Part): void {
  if (!item) return;
  const large = { transform: 'scale(1.25)', offset: 0.4, easing: curveOf(E_BACK3) };
  if (check) move(check, [{}, large, {}], { duration: 0.3 });
  const tick = tickOf(check);
  if (tick) move(tick.path, [tick.hidden, tick.drawn], { duration: 0.28, ease: E_OUT });
  if (strike) move(strike, [{ transform: 'scaleX(0)' }, {}], { duration: 0.3, delay: 0.1, ease: E_OUT });
  confetti(item, check ?? item);
}

/** The tick and the line through the text withdraw. */
export function undoTask(_item: Part, check?: Part, strike?: Part): void {
  const tick = tickOf(check);
  if (tick) move(tick.path, [tick.drawn, tick.hidden], { duration: 0.18, ease: E_IN, stays: true });
  if (strike) move(strike, [{}, { transform: 'scaleX(0)' }], { duration: 0.2, ease: SOFT_OUT, stays: true });
}

/** Dots burst from the middle of `anchor`, inside `item`, which must be positioned. */
export function confetti(item: Part, anchor: Part): void {
  if (!item || !anchor || reducedMotion.now) return;
  const box = item.getBoundingClientRect();
  const center = anchor.getBoundingClientRect();
  const place = `left:${center.left - box.left + center.width / 2}px;top:${center.top - box.top + center.height / 2}px`;
  const { random } = gsap.utils;
  const dots = Array.from({ length: DOTS }, (_, index) =>
    el('i', { class: 'confetti-dot', style: `${place};background:var(--confetti-${(index % DOT_COLORS) + 1})` }),
  );
  item.append(...dots);
  for (const dot of dots) {
    const transform = `translate(${random(-46, 46)}px, ${random(-38, 20)}px) scale(${random(0.4, 1.1)})`;
    move(dot, [{}, { transform, opacity: 0 }], { duration: random(0.45, 0.7), ease: E_OUT, stays: true });
  }
  setTimeout(() => {
    for (const dot of dots) dot.remove();
  }, DOTS_STAY_MS);
}

import { clamp } from '../../../base/data/shared/numbers';
import { svg } from '../../../base/dom/page/elements';

/** The circumference is 100. */
const CIRCLE = { cx: 18, cy: 18, r: 15.9155 };

export const ringDash = (mastery: number): string => `${clamp(Math.round(mastery), 0, 100)},100`;

/** How well a card is mastered, 0 to 100, as a ring that fills clockwise from the top. */
export function masteryRing(mastery: number): SVGSVGElement {
  return svg(
    'svg',
    { class: 'knowledge-ring', viewBox: '0 0 36 36', 'aria-hidden': 'true' },
    svg('circle', { class: 'kmr-track', ...CIRCLE }),
    svg('circle', { class: 'kmr-val', ...CIRCLE, 'stroke-dasharray': ringDash(mastery) }),
  );
}

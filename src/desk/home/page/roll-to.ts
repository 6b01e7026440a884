import { byId } from '../../../base/dom/page/elements';
import { Motion } from '../../../shell/ui/page/motion/motion';

/** Rolls to a number. For none there is a dash, and the next one rolls up from 0. */
export function rollTo(id: string, value: number, none?: '—'): void {
  const element = byId(id);
  if (!element) return;
  // An unchanged value ends a roll that is still running.
  if (none && value === 0) element.dataset.tickV = '0';
  Motion.tickTo(element, value);
  if (none && value === 0) element.textContent = none;
}

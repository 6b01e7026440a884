import type { Call } from '../calls';
import type { Fits } from './row';

/** Whether something that a row says holds for a call. */
export function fits(condition: Fits | undefined, call: Call): boolean {
  if (condition === undefined || condition === true) return condition === true;
  if (condition instanceof RegExp) return condition.test(call.deed);
  return typeof condition === 'function' ? condition(call) : condition.some((one) => fits(one, call));
}

/** Whether one of its words is, or begins like, something. */
export const hasWord =
  (pattern: RegExp) =>
  ({ words }: Pick<Call, 'words'>): boolean =>
    words.some(({ text }) => pattern.test(text));

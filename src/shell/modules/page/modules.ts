import { attempt } from '../../../base/data/shared/attempt';

/**
 * What features publish for each other. Each owner adds its entries in its own `page/api.ts`.
 * Any of them may be missing: a feature that is not built, or failed to start.
 */
// biome-ignore lint/suspicious/noEmptyInterface: filled by declaration merging
export interface Modules {}

export const modules: Partial<Modules> = {};

type Entry<T> = T extends (...args: never[]) => unknown ? T : T extends object ? Partial<T> : T;

const isObject = (value: unknown): value is object => typeof value === 'object' && value !== null;

/**
 * Offers an entry to other features, and under the same page-wide name to the console and the tests. An object adds to
 * the one that is there: several features, or a later script, can fill it.
 */
export function publish<Name extends keyof Modules>(name: Name, entry: Entry<Modules[Name]>): void {
  const known = modules[name];
  if (isObject(known) && isObject(entry)) Object.defineProperties(known, Object.getOwnPropertyDescriptors(entry));
  else Object.assign(modules, { [name]: entry });
  Object.assign(globalThis, { [name]: modules[name] });
}

/** A step that follows something already done, such as telling another feature: its failure is logged and undoes nothing. */
export function followUp(step: () => void): void {
  attempt('后续步骤', step);
}

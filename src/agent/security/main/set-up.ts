import type { SecurityOptions } from './security';

let waiting: (() => SecurityOptions) | null = null;

/** Has the centre loaded and set up by whoever needs it first: the application's start has no time for it. */
export function initSecurityLater(options: () => SecurityOptions): void {
  waiting = options;
}

/** Once: each start of the application has a centre of its own. */
export function takeOptions(): SecurityOptions | undefined {
  const options = waiting?.();
  waiting = null;
  return options;
}

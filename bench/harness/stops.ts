import { setTimeout as pause } from 'node:timers/promises';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import type { Page } from 'playwright-core';
import { median } from './report';

/** The longest time between two turns of the page's event loop while `act` runs there, and `restMs` longer. */
export async function longestPageStop<T>(
  page: Page,
  act: (input: T) => unknown,
  input: T,
  restMs = 0,
): Promise<number> {
  const watch = await page.evaluateHandle(() => {
    const state = { longest: 0, last: performance.now() };
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      state.longest = Math.max(state.longest, performance.now() - state.last);
      state.last = performance.now();
      port2.postMessage(null);
    };
    port2.postMessage(null);
    return { state, stop: () => port1.close() };
  });
  await page.waitForTimeout(50);
  await watch.evaluate(({ state }) => {
    state.longest = 0;
  });
  await page.evaluate(act as never, input);
  await page.waitForTimeout(restMs);
  return watch.evaluate(({ state, stop }) => {
    stop();
    return state.longest;
  });
}

/** The same for this process, in which the application's main process runs, too. */
export async function longestMainStop(act: () => Promise<unknown>): Promise<number> {
  let longest = 0;
  let last = performance.now();
  let isWatching = true;
  const turn = (): void => {
    longest = Math.max(longest, performance.now() - last);
    last = performance.now();
    if (isWatching) setImmediate(turn);
  };
  turn();
  await act();
  // What held it up last has not been noticed yet.
  await new Promise((done) => setImmediate(done));
  isWatching = false;
  return longest;
}

/** The longest stop that nobody notices, in multiples of `parseTime` for 36 MB: some 50 ms on a slower computer. */
export const STOP_GOAL = 1;

const PARSES = 9;
/** Until the system has back what was freed. */
const FREE_MS = 200;

/**
 * How long the same process needs for one plain `JSON.parse` of a text. What a stop is measured against. Leaves no
 * garbage behind: to free some hundred MB would hold up whatever is measured next.
 */
export async function parseTime(text: string): Promise<number> {
  const times = Array.from({ length: PARSES }, () => {
    const start = performance.now();
    JSON.parse(text);
    return performance.now() - start;
  });
  setFlagsFromString('--expose-gc');
  runInNewContext('gc')();
  await pause(FREE_MS);
  return median(times);
}

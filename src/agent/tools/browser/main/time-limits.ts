import { setTimeout as pause } from 'node:timers/promises';

/** For what an action needs. A page that says nothing for so long never will: a script of it doesn't end. */
export const PATIENCE_MS = 10_000;
const POLL_MS = 50;

export class NoAnswer extends Error {}

/** For what the driver would wait for without end. */
export async function inTime<T>(work: Promise<T>, ms: number): Promise<T> {
  const limit = new AbortController();
  const late = pause(ms, undefined, { signal: limit.signal }).then(() => {
    throw new NoAnswer(`等了 ${ms / 1000} 秒没有结果`);
  });
  try {
    return await Promise.race([work, late]);
  } finally {
    limit.abort();
  }
}

export async function until(isDone: () => boolean, end: number): Promise<void> {
  while (!isDone() && Date.now() < end) await pause(POLL_MS);
}

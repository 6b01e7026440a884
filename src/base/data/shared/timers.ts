const LONGEST_TIMER_MS = 2_147_483_647;

/** A time limit that a timer can keep: above 24.8 days it would fire at once. */
export const timerMs = (ms: number): number => Math.min(ms, LONGEST_TIMER_MS);

export const pause = (ms: number): Promise<void> => new Promise((done) => setTimeout(done, ms));

/** Runs a step whose failure must not take its caller down: it is logged, and the answer is undefined. */
export function attempt<T>(step: string, run: () => T): T | undefined {
  try {
    return run();
  } catch (error) {
    console.error(`${step}失败:`, error);
    return undefined;
  }
}

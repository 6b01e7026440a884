import { type RunResult, runProgram } from '../../../../base/process/main/run-program';

/** What a program says that comes to its end in time; null also where it says more than can be looked over. */
export async function wholeAnswer(...call: Parameters<typeof runProgram>): Promise<RunResult | null> {
  const result = await runProgram(...call).catch(() => null);
  return result && !result.timedOut && !result.cut ? result : null;
}

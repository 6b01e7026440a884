import type { Log } from './log';

const CRASH_WINDOW_MS = 60_000;
const CRASH_MAX_PER_WINDOW = 10;

type CrashKind = 'uncaughtException' | 'unhandledRejection';

/** Records failures that nobody caught, at most ten of a kind in a minute. The process goes on. */
export function crashReporter(
  log: Log,
  terminalError: (...args: unknown[]) => void,
  now: () => number = Date.now,
): (kind: CrashKind, value: unknown) => void {
  const throttle = {
    uncaughtException: { windowStart: 0, count: 0, suppressed: 0 },
    unhandledRejection: { windowStart: 0, count: 0, suppressed: 0 },
  };

  return function reportProcessCrash(kind, value) {
    try {
      const state = throttle[kind];
      if (now() - state.windowStart >= CRASH_WINDOW_MS) {
        if (state.suppressed > 0) log.warn(`[兜底] ${kind} 上一窗口另有 ${state.suppressed} 条被节流（防刷屏）`);
        throttle[kind] = { windowStart: now(), count: 1, suppressed: 0 };
      } else if (state.count >= CRASH_MAX_PER_WINDOW) {
        state.suppressed += 1;
        return;
      } else state.count += 1;
      log.error(`[兜底] ${kind}`, value instanceof Error ? value : { value: String(value) });
    } catch (error) {
      terminalError('[main] 错误兜底记录失败:', error);
    }
  };
}

import { setImmediate } from 'node:timers/promises';
import type { MainContext } from './context';

const END_LIMIT_MS = 3000;

/** Gives everybody who ends something the same few seconds. One that fails holds up nobody. */
export async function endTogether(
  stops: readonly (() => void | Promise<void>)[],
  log: MainContext['log'],
): Promise<void> {
  const ends = stops.map(async (stop) => {
    try {
      await stop();
    } catch (error) {
      log.warn('[main] 被吞掉的异常:', error);
    }
  });
  let timer: NodeJS.Timeout | undefined;
  const limit = new Promise<void>((done) => {
    timer = setTimeout(done, END_LIMIT_MS);
  });
  await Promise.race([Promise.all(ends), limit]);
  clearTimeout(timer);
}

/** Writes what still waits, then lets everything that runs come to its end before the application goes. */
export function onQuitRequest({ host, store, log, life }: MainContext): void {
  let begun = false;
  let finished = false;
  let sessionEnds = false;

  async function finish(): Promise<void> {
    const ends = endTogether([...life.onEnd, ...life.onQuit], log);
    // A shell takes the new request only after this one's end.
    await (life.updating ? setImmediate() : ends);
    finished = true;
    host.app.quit();
  }

  host.app.onBeforeQuit((request) => {
    if (finished) return;
    if (!sessionEnds) request.preventDefault();
    if (begun) return;
    begun = true;
    life.quitting = true;
    store.flush();
    void finish();
  });
  host.app.on('session-end', () => {
    sessionEnds = true;
    store.flush();
  });
  host.app.on('will-quit', () => store.flush());
}

import type { MainContext } from './context';

const QUIT_LIMIT_MS = 3000;

/** Writes what still waits, then lets everything that runs come to its end before the application goes. */
export function onQuitRequest({ host, store, log, life }: MainContext): void {
  let begun = false;
  let finished = false;
  let sessionEnds = false;

  async function finish(): Promise<void> {
    const stops = life.onQuit.map(async (stop) => {
      try {
        await stop();
      } catch (error) {
        log.warn('[main] 被吞掉的异常:', error);
      }
    });
    let timer: NodeJS.Timeout | undefined;
    const limit = new Promise<void>((done) => {
      timer = setTimeout(done, QUIT_LIMIT_MS);
    });
    await Promise.race([Promise.all(stops), limit]);
    clearTimeout(timer);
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
    if (life.updating) {
      // The installer has to find the application gone. A shell takes the new request only after this one's end.
      finished = true;
      setImmediate(() => host.app.quit());
    } else void finish();
  });
  host.app.on('session-end', () => {
    sessionEnds = true;
    store.flush();
  });
  host.app.on('will-quit', () => store.flush());
}

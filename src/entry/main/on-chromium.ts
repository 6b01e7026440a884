/*
 * Takes the application from the options to its context in the installed browser. `startEarly`
 * comes first and its result goes into the host; the host, the log and the application are
 * imported only after it.
 */
import { startEarly } from '../../shell/host/main/chromium/early-start';
import type { ChromiumHostOptions } from '../../shell/host/main/chromium/host';
import type { MainContext } from '../../shell/start/main/context';

/** The application in the installed browser. null: it runs already, and that instance came forward. */
export async function startOnChromium(options: ChromiumHostOptions): Promise<MainContext | null> {
  const early = await startEarly(options);
  const { createChromiumHost } = await import('../../shell/host/main/chromium/host');
  const { startProcessLog } = await import('../../shell/log/main/process-log');
  const log = startProcessLog(options.userData);
  const host = createChromiumHost(options, early);
  // Without a listener Node would end at once on these signals.
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => host.app.quit());
  try {
    const { startLorwen } = await import('./lorwen');
    return await startLorwen(host, log);
  } catch (error) {
    // Awaited before the error goes on, because the caller ends the process on it.
    await host.closeBrowser();
    throw error;
  }
}

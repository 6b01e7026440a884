import { type ChromiumHostOptions, createChromiumHost } from '../../shell/host/main/chromium/host';
import { startProcessLog } from '../../shell/log/main/process-log';
import type { MainContext } from '../../shell/start/main/context';

/**
 * The application in the installed browser. null: it runs already, and that instance came forward. What is imported
 * above, and nothing else, is read before the browser starts.
 */
export async function startOnChromium(options: ChromiumHostOptions): Promise<MainContext | null> {
  const log = startProcessLog(options.userData);
  const host = createChromiumHost(options);
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => host.app.quit());
  try {
    await host.startBrowser();
    const { startLorwen } = await import('./lorwen');
    return await startLorwen(host, log);
  } catch (error) {
    await host.closeBrowser();
    throw error;
  }
}

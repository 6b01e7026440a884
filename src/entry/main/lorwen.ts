import type { Host } from '../../shell/host/main/host';
import type { Log } from '../../shell/log/main/log';
import type { MainContext } from '../../shell/start/main/context';
import { startApplication } from '../../shell/start/main/start';

/** The application on any host. null: it runs already, and that instance came forward. */
export function startLorwen(host: Host, log: Log, now?: () => Date): Promise<MainContext | null> {
  return startApplication({ host, log, now, steps: async () => (await import('./steps')).START_STEPS });
}

import { join } from 'node:path';
import { createBridge } from '../../bridge/main/bridge';
import type { Host } from '../../host/main/host';
import type { Log } from '../../log/main/log';
import { type StoreCodec, StoreFiles } from '../../store/main/store-files';
import type { Lifecycle, MainContext } from './context';
import { onQuitRequest } from './quit';
import { runSteps, type StartStep } from './steps';

export interface StartOptions {
  host: Host;
  log: Log;
  codec: StoreCodec;
  steps: readonly StartStep[];
  now?: () => Date;
}

/** Starts the application, or gives null when it runs already: that instance was asked to come forward. */
export async function startApplication(options: StartOptions): Promise<MainContext | null> {
  const { host, log, codec, steps, now = () => new Date() } = options;
  if (!(await host.app.requestSingleInstanceLock())) return null;
  await host.app.whenReady();

  const userData = host.app.path('userData');
  const life: Lifecycle = { mainWindow: null, quitting: false, updating: false, onQuit: [] };
  const context: MainContext = {
    host,
    userData,
    log,
    bridge: createBridge(host),
    store: new StoreFiles({ dir: join(userData, 'data'), log, codec, now }),
    now,
    life,
  };
  onQuitRequest(context);
  runSteps(context, steps);
  return context;
}

/*
 * Brings up the main process in a fixed order: check the user folder, take the single-instance
 * lock, wait for the host, build the shared `MainContext`, then run the feature steps on it. An
 * instance that doesn't get the lock leaves before it builds a store. The context is complete
 * before the first step sees it.
 */
import { join } from 'node:path';
import { attempt } from '../../../base/data/shared/attempt';
import { keepUnfinishedIn } from '../../../base/files/main/unfinished';
import { runJob, useWorkerScript } from '../../../base/process/main/jobs';
import { endAllTrees } from '../../../base/process/main/process-group';
import { createBridge } from '../../bridge/main/bridge';
import type { Host } from '../../host/main/host';
import type { Log } from '../../log/main/log';
import type { ListFile, OpenedList } from '../../store/main/open-list';
import { Secrets } from '../../store/main/secrets';
import { createStorageCipher, isAvailable } from '../../store/main/storage-cipher';
import { StoreFiles } from '../../store/main/store-files';
import { Lifecycle, type MainContext } from './context';
import { requireWritable } from './failure';
import { onQuitRequest } from './quit';
import { runSteps, type StartStep } from './steps';

export interface StartOptions {
  host: Host;
  log: Log;
  /** What follows once the data files are open. */
  steps: () => Promise<readonly StartStep[]>;
  now?: () => Date;
}

/** Starts the application, or gives null when it runs already: that instance was asked to come forward. */
export async function startApplication(options: StartOptions): Promise<MainContext | null> {
  const { host, log, steps, now = () => new Date() } = options;
  const userData = host.app.path('userData');
  // Rejects the whole start when the folder can't be written; a full disk passes.
  requireWritable(userData);
  if (!(await host.app.requestSingleInstanceLock())) return null;
  await host.app.whenReady();

  // Work inside the user folder waits until the lock is held, as another instance may be using the
  // same files.
  attempt('清理残留文件', () => keepUnfinishedIn(join(userData, 'unfinished')));
  useWorkerScript(join(host.app.pagesDir, '../worker.js'));
  const keyPath = join(userData, 'storage.key');
  const secrets = new Secrets(createStorageCipher(host.cipher, keyPath, log), log);
  // Opens a list in a worker job, which gets the path of the key file. The store receives this
  // only when the host's own cipher is unavailable.
  const openBeside = (key: string, path: string): Promise<OpenedList | null> =>
    runJob('open-list', { path, key, keyPath } satisfies ListFile) as Promise<OpenedList | null>;
  const context: MainContext = {
    host,
    userData,
    log,
    bridge: createBridge(host),
    secrets,
    store: new StoreFiles({
      dir: join(userData, 'data'),
      log,
      codec: secrets,
      openBeside: isAvailable(host.cipher) ? undefined : openBeside,
      now,
    }),
    now,
    life: new Lifecycle(),
  };
  context.store.openAhead();
  context.life.onEnd.push(endAllTrees);
  // Bound before the steps are awaited, so that a quit request during their loading already writes
  // the data.
  onQuitRequest(context);
  runSteps(context, await steps());
  return context;
}

import type { Bridge } from '../../bridge/main/bridge';
import type { Host, HostWindow } from '../../host/main/host';
import type { Log } from '../../log/main/log';
import type { Secrets } from '../../store/main/secrets';
import type { StoreFiles } from '../../store/main/store-files';

/** What every main-side feature is given. One for each run of the application. */
export interface MainContext {
  readonly host: Host;
  readonly userData: string;
  readonly log: Log;
  readonly bridge: Bridge;
  /** For secrets in files of a feature's own; `store` encrypts by itself. */
  readonly secrets: Secrets;
  /** The only way to the files of the data folder. */
  readonly store: StoreFiles;
  readonly now: () => Date;
  readonly life: Lifecycle;
}

export interface Lifecycle {
  mainWindow: HostWindow | null;
  /** While false, closing a window only hides it, where the host can bring it back. */
  quitting: boolean;
  /** An update installer was started and has to find the application gone. */
  updating: boolean;
  /** Called when quitting, once the data are written; all together get 3 s. */
  readonly onQuit: (() => void | Promise<void>)[];
}

import type { Dispose } from '../../../base/data/shared/disposers';
import { Listeners } from '../../../base/data/shared/listeners';
import type { Bridge } from '../../bridge/main/bridge';
import type { Host, HostWindow, MenuItem } from '../../host/main/host';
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

/** What lies beside the store and belongs to its data. An export takes it along to another computer. */
export interface ExportPart {
  /** Its field in exports. */
  name: `_${string}`;
  /** `withKeys`: what may hold a key or a login goes along, too. `left`: how many pieces found no room. */
  take(withKeys: boolean): Promise<{ content: unknown; left: number }>;
  /** Puts it in its place, before the data follow. Throws when the disk refuses it. */
  bring(part: unknown): Promise<void>;
}

/** The state of the run that features share. */
export class Lifecycle {
  mainWindow: HostWindow | null = null;
  /** While false, closing a window only hides it, where the host can bring it back. */
  quitting = false;
  /** An update installer was started, once all that ran had ended. It has to find the application gone. */
  updating = false;
  /** Asks the update server; the pages hear the answer. */
  checkForUpdates: () => void = () => {};
  /** What features add to the tray's menu, below the main window's entry. */
  readonly trayEntries: (() => MenuItem)[] = [];
  readonly exportParts: ExportPart[] = [];
  /** Has a feature forget what it still knows of the files beside the store, once these have been cleared. */
  readonly onCleared: Lifecycle['onEnd'] = [];
  /** Ends what the user has set going: when quitting, and before all data are cleared. */
  readonly onEnd: (() => void | Promise<void>)[] = [];
  /** Called when quitting, once the data are written and with `onEnd`; all together get 3 s. */
  readonly onQuit: (() => void | Promise<void>)[] = [];
  /** Work that a reload of the page would cut off from it. */
  readonly tasks = new RunningTasks();
  /** The main window's page takes in nothing more, and will start anew, while tasks go on. */
  readonly pageLeaves = new Listeners<[]>();
  /** The user picked a folder as workspace, by hand. */
  readonly workspacePicked = new Listeners<[path: string]>();
}

export class RunningTasks {
  private count = 0;
  readonly changed = new Listeners<[]>();

  get any(): boolean {
    return this.count > 0;
  }

  /** Settles when none runs any more. */
  async ended(): Promise<void> {
    while (this.any)
      await new Promise<void>((done) => {
        const stop = this.changed.add(() => {
          stop();
          done();
        });
      });
  }

  /** Counts a task as running until its stopper is called. */
  begin(): Dispose {
    let ended = false;
    this.add(1);
    return () => {
      if (!ended) this.add(-1);
      ended = true;
    };
  }

  private add(change: 1 | -1): void {
    this.count += change;
    this.changed.emit();
  }
}

import { Listeners } from '../../../../base/data/shared/listeners';
import { Store } from '../../../../shell/store/page/store';

/** The folder in which the agent works. */
class Workspace {
  readonly onChange = new Listeners<[path: string]>();
  /** Files in it were put back to what they had been. */
  readonly onFilesChange = new Listeners<[]>();

  /** Absolute; null: none chosen yet. */
  get path(): string | null {
    return Store.load('agentCurrentWorkspace') || Store.load('agentLastWorkspace') || null;
  }

  set path(path: string | null) {
    if (!path || path === this.path) return;
    void Store.save('agentCurrentWorkspace', path);
    this.onChange.emit(path);
  }
}

export const workspace = new Workspace();

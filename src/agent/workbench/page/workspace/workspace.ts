import { Listeners } from '../../../../base/data/shared/listeners';
import { keep } from '../../../../shell/store/page/keep';
import { Store } from '../../../../shell/store/page/store';

/** The folder in which the agent works. */
class Workspace {
  readonly onChange = new Listeners<[path: string | null]>();
  /** Files in it were put back to what they had been. */
  readonly onFilesChange = new Listeners<[]>();

  /** Absolute; null: none chosen yet. */
  get path(): string | null {
    return Store.load('agentCurrentWorkspace') || Store.load('agentLastWorkspace') || null;
  }

  set path(path: string | null) {
    if (path) void this.choose(path);
  }

  /** false: the disk didn't take it, and the folder before is back. */
  async choose(path: string): Promise<boolean> {
    if (path === this.path) return true;
    const kept = keep({ agentCurrentWorkspace: path });
    this.onChange.emit(path);
    if (await kept) return true;
    this.onChange.emit(this.path);
    return false;
  }
}

export const workspace = new Workspace();

import type { FloatBehavior } from '../../../shell/store/shared/records';
import { readFloatBehavior } from '../shared/behavior';

/** What the companion's reactions depend on beside itself. */
export class Situation {
  behavior: FloatBehavior = readFloatBehavior(null);
  /** The agent's running tasks by their ids. */
  tasks = new Set<string>();
  /** A focus timer of the user runs. */
  isFocusing = false;
  isShown = true;

  get isAgentBusy(): boolean {
    return this.tasks.size > 0;
  }

  /** The user wants to be left in peace while focusing. */
  get isQuiet(): boolean {
    return this.isFocusing && this.behavior.focusQuiet;
  }
}

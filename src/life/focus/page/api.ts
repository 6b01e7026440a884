/*
 * Adds PomodoroTimer to the shared Modules interface, for type checking only.
 */
import type { PomodoroTimer } from './register';

declare module '../../../shell/modules/page/modules' {
  interface Modules {
    PomodoroTimer: typeof PomodoroTimer;
  }
}

import type { PomodoroTimer, ReflectionModule } from './register';

declare module '../../../shell/modules/page/modules' {
  interface Modules {
    PomodoroTimer: typeof PomodoroTimer;
    ReflectionModule: typeof ReflectionModule;
  }
}

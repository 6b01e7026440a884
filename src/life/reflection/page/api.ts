/*
 * Puts the reflection functions and state on the app-wide Modules type; the imports are types only
 * and load nothing.
 */
import type * as guide from './reflection-guide';
import type { ReflectionModule, reflectionTalk } from './register';

declare module '../../../shell/modules/page/modules' {
  interface Modules
    extends Pick<typeof guide, 'startDailyReflection' | 'handleReflectionAnswer' | 'endDailyReflection'> {
    ReflectionModule: typeof ReflectionModule;
    _dailyReflectionState: typeof reflectionTalk;
  }
}

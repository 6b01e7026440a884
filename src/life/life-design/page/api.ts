import type * as guide from './reflection-guide';
import type { DiaryDraft, dailyReflectionState, LifeDesign } from './register';
import type * as report from './weekly-report';

declare module '../../../shell/modules/page/modules' {
  interface Modules
    extends Pick<typeof guide, 'startDailyReflection' | 'handleReflectionAnswer' | 'endDailyReflection'>,
      Pick<typeof report, 'generateWeeklyReport'>,
      Pick<typeof import('./design-mode'), 'handleLifeDesignInput'> {
    /** The send path asks the guide first, then the design mode. */
    _dailyReflectionState: typeof dailyReflectionState;
    LifeDesign: LifeDesign;
    DiaryDraft: typeof DiaryDraft;
  }
}

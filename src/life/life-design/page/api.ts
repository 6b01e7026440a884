/*
 * Adds this folder's functions and values to the shared Modules interface by declaration merging;
 * types alone, so nothing runs.
 */
import type { DiaryDraft, LifeDesign } from './register';
import type * as report from './weekly-report';

declare module '../../../shell/modules/page/modules' {
  interface Modules
    extends Pick<typeof report, 'generateWeeklyReport'>,
      Pick<typeof import('./design-mode'), 'handleLifeDesignInput'> {
    LifeDesign: LifeDesign;
    DiaryDraft: typeof DiaryDraft;
  }
}

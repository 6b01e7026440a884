import { onClick } from '../../../base/dom/page/elements';
import { registerLater } from '../../../shell/modules/page/later';
import { modules, publish } from '../../../shell/modules/page/modules';
import * as diaryDraft from '../shared/diary-draft';
import type * as mode from './design-mode';
import { modes } from './modes';
import { closeOldReflection, resumeDailyReflection } from './unfinished-reflection';

export const DiaryDraft = { ...diaryDraft };

export const dailyReflectionState = {
  get active(): boolean {
    if (modes.guide.stage === 'asking') closeOldReflection();
    return modes.guide.stage !== 'idle';
  },
  /** All is answered: what is sent now isn't an answer. */
  get isFinishing(): boolean {
    return modes.guide.stage === 'finishing';
  },
};

export interface LifeDesign {
  isActive(): boolean;
  enter: typeof mode.enterLifeDesign;
  exit: typeof mode.exitLifeDesign;
  onSidebarClick: typeof mode.ldSidebarClick;
  startNewRound: typeof mode.ldStartNewRound;
}

export function registerLifeDesign(): void {
  publish('DiaryDraft', DiaryDraft);
  publish('_dailyReflectionState', dailyReflectionState);
  publish('LifeDesign', { isActive: () => modes.isDesigning });
  registerLater({
    name: '人生设计',
    load: () => import('./life-design-mode').then(({ registerLifeDesignMode }) => registerLifeDesignMode()),
    after: ['聊天'],
    entries: ['handleReflectionAnswer'],
    opens: ['startDailyReflection', 'generateWeeklyReport', 'LifeDesign.onSidebarClick'],
  });
  document.addEventListener('store-ready', resumeDailyReflection, { once: true });
  onClick('ai-life-design-btn', () => modules.LifeDesign?.onSidebarClick());
}

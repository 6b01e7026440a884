/*
 * Sets up what the page needs of life design from the start: the state of the mode, a guided talk
 * for the chat and the click on its button. The rest is behind a dynamic import, and design-mode
 * is imported as a type only, so loading this doesn't run it.
 */
import { onClick } from '../../../base/dom/page/elements';
import type { GuidedTalk } from '../../../chat/conversation/page/guided-talk';
import { registerLater } from '../../../shell/modules/page/later';
import { modules, publish } from '../../../shell/modules/page/modules';
import * as diaryDraft from '../shared/diary-draft';
import type * as mode from './design-mode';
import { designMode } from './design-state';

export const DiaryDraft = { ...diaryDraft };

export interface LifeDesign {
  isActive(): boolean;
  enter: typeof mode.enterLifeDesign;
  exit: typeof mode.exitLifeDesign;
  onSidebarClick: typeof mode.ldSidebarClick;
  startNewRound: typeof mode.ldStartNewRound;
}

const lifeDesign: GuidedTalk = {
  name: '人生设计',
  place: 'apart',
  // A getter, since the mode changes after the talk has been published.
  get active() {
    return designMode.isOn;
  },
  hear: (text) => modules.handleLifeDesignInput?.(text),
};

export function registerLifeDesign(): void {
  publish('DiaryDraft', DiaryDraft);
  publish('LifeDesign', { isActive: () => designMode.isOn });
  publish('GuidedTalks', { lifeDesign });
  registerLater({
    name: '人生设计',
    load: () => import('./life-design-mode').then(({ registerLifeDesignMode }) => registerLifeDesignMode()),
    after: ['聊天'],
    opens: ['generateWeeklyReport', 'LifeDesign.onSidebarClick'],
  });
  // Looks the function up at the click, because registerLifeDesignMode publishes it later.
  onClick('ai-life-design-btn', () => modules.LifeDesign?.onSidebarClick());
}

/*
 * Connects the daily reflection with the rest of the app: it publishes the records, the drawing
 * functions and the guided talk, redraws the tab when the store changes, and leaves the guide's
 * own code to be loaded later. The talk object reaches that code through `modules` alone, so it
 * can be asked for its state beforehand.
 */
import type { GuidedTalk } from '../../../chat/conversation/page/guided-talk';
import { registerLater } from '../../../shell/modules/page/later';
import { modules, publish } from '../../../shell/modules/page/modules';
import { registerWayBack } from '../../../shell/recycle/page/trash';
import { Store } from '../../../shell/store/page/store';
import { registerPage } from '../../../shell/ui/page/pages';
import { REFLECTION_CATEGORIES, REFLECTION_QUESTION_BANK } from '../shared/daily-questions';
import { buildSummaryPrompt, pickLatestFiveReflections } from '../shared/portrait';
import { currentGuide } from './guide-state';
import { bindReflectionDialog, openReflectionModal } from './reflection-dialog';
import * as reflections from './reflection-records';
import { bindReflectionTab, renderReflectionList, renderReflectionSummary } from './reflection-tab';
import { closeOldReflection, resumeDailyReflection } from './unfinished-reflection';

/**
 * The spread passes on whatever `reflection-records` exports. `becomePage` relies on finding
 * `getReflections` and `saveReflection` here.
 */
export const ReflectionModule = {
  ...reflections,
  REFLECTION_CATEGORIES,
  REFLECTION_QUESTION_BANK,
  buildSummaryPrompt,
  pickLatestFiveReflections,
  openReflectionModal,
  renderReflectionList,
  renderReflectionSummary,
};

export const reflectionTalk: GuidedTalk = {
  name: '每日一省',
  place: 'chat',
  // Reading this can change the state: questions left from another day are closed first, which
  // sets the guide to idle. That is why the stage is read again afterwards.
  get active() {
    if (currentGuide().stage === 'asking') closeOldReflection();
    return currentGuide().stage !== 'idle';
  },
  // Empty unless the stage is 'finishing', in which `active` is true as well.
  get refusal() {
    return currentGuide().stage === 'finishing' ? '我还在整理你刚才的回答，马上就好' : '';
  },
  hear: (text) => modules.handleReflectionAnswer?.(text),
  end: () => modules.endDailyReflection?.(),
};

export function registerReflection(): void {
  publish('ReflectionModule', ReflectionModule);
  publish('_dailyReflectionState', reflectionTalk);
  publish('GuidedTalks', { reflection: reflectionTalk });
  registerWayBack('reflectionPoint', reflections.restoredPoint);
  registerPage({ route: 'memo', enter: (tab) => tab === 'reflection' && renderReflectionList() });
  bindReflectionTab();
  bindReflectionDialog();
  // This redraws the summary too, so the event below needs only the smaller function.
  Store.on('dailyReflections', renderReflectionList);
  Store.on('dailyReflectionSummaries', renderReflectionSummary);
  // Resuming reads the stored answers, so it has to wait for the store.
  document.addEventListener('store-ready', resumeDailyReflection, { once: true });
  registerLater({
    name: '每日一省',
    // A static import would load the guide at startup.
    load: () => import('./reflection-guide').then(({ registerReflectionGuide }) => registerReflectionGuide()),
    after: ['聊天'],
    entries: ['handleReflectionAnswer'],
    opens: ['startDailyReflection'],
  });
}

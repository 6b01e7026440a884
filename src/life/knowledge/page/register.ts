/*
 * Announces the knowledge module at startup, before the code of its page is there. Light functions
 * are published at once, while those of the page are only listed by name and come with the import
 * in `load`. The buttons of the chat and the Agent page are bound here, so they don't have to wait
 * for the page either.
 */
import { byId, onClick } from '../../../base/dom/page/elements';
import { registerLater } from '../../../shell/modules/page/later';
import { modules, publish } from '../../../shell/modules/page/modules';
import { bindSwitch } from '../../../shell/settings/page/choices';
import { keeping } from '../../../shell/store/page/keep';
import { registerPage } from '../../../shell/ui/page/pages';
import { Sfx } from '../../../shell/ui/page/sound/sfx';
import { showToast } from '../../../shell/ui/page/toast';
import { inviteInfo } from '../shared/invitation';
import { detectUrl, isVideoUrl } from '../shared/links';
import { loadCards } from './cards';
import { activeMessage, endExercise } from './exercise';
import { bindExerciseBanner } from './exercise-banner';

/**
 * Has to run before store-ready is dispatched, since a listener added afterwards would miss it.
 */
export function registerKnowledge(): void {
  publish('KnowledgeModule', { loadCards });
  publish('KnowledgeDistill', { detectUrl, isVideoUrl });
  publish('KnowledgeQuiz', { inviteInfo });
  publish('KnowledgeFeynman', { activeMessage, endExercise });
  registerLater({
    name: '知识库',
    // The dynamic import keeps the page's code out of the startup. Calling registerKnowledgePage
    // then publishes the functions named in the lists below.
    load: () => import('./knowledge-page').then(({ registerKnowledgePage }) => registerKnowledgePage()),
    entries: [
      'KnowledgeModule.bumpNewBadge',
      'KnowledgeDistill.runFromUrl',
      'KnowledgeDistill.collectChatText',
      'KnowledgeFeynman.onAssistantReply',
    ],
    opens: ['KnowledgeAttach.openPicker'],
    // Cards go into their next message or task.
    after: ['聊天', 'Agent'],
  });
  registerPage({ route: 'knowledge', section: 'knowledge-module', later: '知识库' });
  document.addEventListener('store-ready', bindInvitation, { once: true });
  document.addEventListener('store-ready', bindExerciseBanner, { once: true });
  bindButtons();
}

/** Those of the chat and of the Agent page. */
function bindButtons(): void {
  // The function is looked up at each press, not when binding, because the page publishes its own
  // only once it has been loaded.
  onClick('ai-to-knowledge-btn', () => modules.KnowledgeDistill?.collectChatText());
  onClick('ai-knowledge-btn', () => modules.KnowledgeAttach?.openPicker('chat'));
  onClick('ai-quiz-btn', () => modules.KnowledgeAttach?.openPicker('quiz'));
  onClick('agent-knowledge-btn', () => modules.KnowledgeAttach?.openPicker('agent'));
  const button = byId('agent-knowledge-btn');
  if (button) button.hidden = false;
}

/** The setting "考我邀请". */
function bindInvitation(): void {
  // Only an explicit false switches the invitation off; a setting that was never stored counts as
  // on.
  const isOn = (): boolean => Sfx.update()?.quizInviteOn !== false;
  bindSwitch('settings-quiz-invite-on', 'learningRewardSettings', isOn, async (on) => {
    const { kept } = keeping(() => Sfx.update({ quizInviteOn: on }));
    // The toast waits for the storing, so it doesn't confirm a change that wasn't kept.
    if (await kept) showToast(on ? '考我邀请已开' : '考我邀请已关，那行小字不会再出现', 'info');
  });
}

import { registerLater } from '../../../shell/modules/page/later';
import { bindSwitch } from '../../../shell/settings/page/choices';
import { registerPage } from '../../../shell/ui/page/pages';
import { Sfx } from '../../../shell/ui/page/sound/sfx';
import { showToast } from '../../../shell/ui/page/toast';

export function registerKnowledge(): void {
  document.addEventListener('store-ready', bindInvitation, { once: true });
  registerLater({
    name: '知识库',
    load: () => import('./knowledge-page').then(({ registerKnowledgePage }) => registerKnowledgePage()),
  });
  registerPage({ route: 'knowledge', section: 'knowledge-module', later: '知识库' });
}

/** The setting "考我邀请". */
function bindInvitation(): void {
  bindSwitch('settings-quiz-invite-on', Sfx.update()?.quizInviteOn !== false, (on) => {
    Sfx.update({ quizInviteOn: on });
    showToast(on ? '考我邀请已开' : '考我邀请已关，那行小字不会再出现', 'info');
  });
}

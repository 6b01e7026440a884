import { bindSwitch } from '../../../shell/settings/page/choices';
import { Sfx } from '../../../shell/ui/page/sound/sfx';
import { showToast } from '../../../shell/ui/page/toast';

export function registerKnowledge(): void {
  document.addEventListener('store-ready', bindInvitation, { once: true });
}

/** The setting "考我邀请". */
function bindInvitation(): void {
  bindSwitch('settings-quiz-invite-on', Sfx.update()?.quizInviteOn !== false, (on) => {
    Sfx.update({ quizInviteOn: on });
    showToast(on ? '考我邀请已开' : '考我邀请已关，那行小字不会再出现', 'info');
  });
}

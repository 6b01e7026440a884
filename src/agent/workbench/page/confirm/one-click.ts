/*
 * Grants or withdraws the ONE_CLICK categories together, by a button with a dialog or through
 * toggleGrants. It keeps no state of its own: isOneClick in grants tells whether all of them are
 * granted, and setAll calls set for one after the other. initOneClick hooks up the buttons, and
 * showState draws the main one again after a change of the grants or of agentConfig.
 */
import { byId, onClick } from '../../../../base/dom/page/elements';
import { Store } from '../../../../shell/store/page/store';
import { Dialog } from '../../../../shell/ui/page/dialog';
import { showToast } from '../../../../shell/ui/page/toast';
import { ONE_CLICK } from '../../../loop/shared/grants';
import { autonomyLevel } from '../../../shared/agent-settings';
import { grants } from './grants';

const dialog = new Dialog('agent-one-click-modal');

const HINTS = {
  cautious: '谨慎模式下所有操作逐一确认，会话批量授权不可用（设置 → 运行设置 → Agent 自主性 可切换档位）',
  auto: '已是自动模式：工作区内的写入和执行本来就自动执行，无需授权（设置 → 运行设置 → Agent 自主性 可切换档位）',
  granted: '已自动授权本次会话的非高危写入/执行；删除、高危命令、核心文件覆盖仍需单独确认。点击可取消授权。',
  normal: '自动授权本次会话的非高危操作（写入/普通执行）；删除、高危命令、核心文件覆盖仍需单独确认',
};

const level = () => autonomyLevel(Store.load('agentConfig'));

export function initOneClick(): void {
  // Only granting goes through the dialog; withdrawing happens at once.
  onClick('agent-one-click-auth', () => (grants.isOneClick ? void withdraw() : dialog.open()));
  onClick('agent-one-click-confirm', async () => {
    dialog.close();
    await setAll(true);
    showToast('已开启一键授权：本次会话非高危写入/执行将自动批准');
  });
  grants.onChange.add(showState);
  Store.on('agentConfig', () => {
    // What asks for everything is granted nothing, also where tasks run already.
    if (level() === 'cautious') void grants.withdrawAll();
    // Needed besides the onChange listener: a new level with nothing granted emits no change
    // there, yet the button must follow it.
    showState();
  });
  showState();
}

async function setAll(granted: boolean): Promise<void> {
  // Each set emits onChange, so the button is drawn once per category and turns on only when the
  // last missing one is granted.
  for (const category of ONE_CLICK) await grants.set(category, granted);
}

async function withdraw(): Promise<void> {
  await setAll(false);
  showToast('已取消一键授权');
}

/** "/auth". false: withdrawn. */
export async function toggleGrants(): Promise<boolean> {
  // With only some of the categories granted isOneClick is false, so this grants the rest instead
  // of withdrawing.
  await setAll(!grants.isOneClick);
  return grants.isOneClick;
}

function showState(): void {
  const button = byId('agent-one-click-auth', HTMLButtonElement);
  if (!button) return;
  const now = level();
  // Grants can still be there at another level; the button then shows as off and disabled, with
  // that level's own hint.
  const isOn = now === 'normal' && grants.isOneClick;
  button.disabled = now !== 'normal';
  button.textContent = isOn ? '已一键授权' : '一键授权';
  button.title = HINTS[isOn ? 'granted' : now];
  button.classList.toggle('on', isOn);
  button.setAttribute('aria-pressed', String(isOn));
}

import { el } from '../../../../base/dom/page/elements';
import { bridge } from '../../../../shell/bridge/page/bridge';
import type { CcState } from '../../../../shell/bridge/shared/types';
import { Store } from '../../../../shell/store/page/store';
import { showToast } from '../../../../shell/ui/page/toast';

const READY_MS = 2500;
const TOAST_MS = 6000;
const LONGEST_INSTALLATION_MS = 300_000;
const NODE_MISSING = '未检测到 Node.js，超级工具需要它。请前往 https://nodejs.org 安装 LTS 版后重启Lorwen';
const NOT_INSTALLED = '超级工具没能装上，活先由我自己来做，明天再试';

let known: CcState['status'] | undefined;
const chip = el('span', { class: 'tag agent-cc-status', role: 'status', hidden: true });

/** What follows once the tool is switched on; without the program tasks go on as before. */
export function whenSwitchedOn(): string {
  if (known === 'installed') return '已开启超级工具：所有任务将强制交由 Claude Code 执行';
  if (known === 'failed') return `已开启超级工具，不过还用不了：${NOT_INSTALLED}`;
  return '已开启超级工具：装好以后，所有任务将强制交由 Claude Code 执行，在那之前由我自己来做';
}

/** Beside the agent's name: how far the coding CLI is with its installation. */
export async function followCodingCli(): Promise<void> {
  document.querySelector('.agent-name')?.after(chip);
  Store.on('agentForceClaudeCode', tellMissingNode);
  bridge?.ipc.on('cc-install-progress', ({ status, message }) => {
    show(status, message);
    if (status === 'failed' && isWanted()) showToast(NOT_INSTALLED, 'warning', TOAST_MS);
  });
  const state = await bridge?.ipc.invoke('cc-get-status').catch(() => null);
  if (state) show(isLeftOver(state) ? 'pending' : state.status);
}

/** The application has ended during this installation: nothing goes on with it today. */
const isLeftOver = ({ status, lastAttempt }: CcState): boolean =>
  status === 'installing' && Date.now() - lastAttempt > LONGEST_INSTALLATION_MS;

function show(status: CcState['status'], message = ''): void {
  known = status;
  chip.hidden = status !== 'installing' && status !== 'installed';
  chip.classList.toggle('success', status === 'installed');
  chip.textContent = status === 'installed' ? '超级工具已就绪' : message || '正在准备超级工具…';
  if (status === 'installed') setTimeout(() => chip.toggleAttribute('hidden', true), READY_MS);
  tellMissingNode();
}

/** Whoever doesn't use the tool needn't know what it lacks. */
const isWanted = (): boolean => Store.load('agentForceClaudeCode') === true;

function tellMissingNode(): void {
  if (known === 'no-node' && isWanted()) showToast(NODE_MISSING, 'info', TOAST_MS);
}

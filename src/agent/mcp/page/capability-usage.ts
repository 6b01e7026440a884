/*
 * Draws the skills and servers with their last use and a switch for each. The rows are put
 * together from three answers of the main process and the hidden skills in the store. A skill is
 * switched in the store and the list then drawn again from here; a server is switched by the main
 * process, after which `serversChanged` makes its listeners load anew.
 */
import { html, nothing, render } from 'lit-html';
import { errorMessage } from '../../../base/data/shared/objects';
import { byId, setText } from '../../../base/dom/page/elements';
import { bridge } from '../../../shell/bridge/page/bridge';
import { emptyNote } from '../../../shell/settings/page/empty-note';
import { keep } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import { whileBusy } from '../../../shell/ui/page/busy';
import { showToast } from '../../../shell/ui/page/toast';
import { type Capability, capabilities, isIdle, lastUseText, summaryOf } from '../shared/capabilities';
import { serversChanged } from './changes';

const NONE = '还没有使用记录——用过技能或配置 MCP 服务器后，这里会显示每项能力的最近使用时间。';

/** When each skill and server was used last, with a switch for each. */
export async function renderCapabilityUsage(): Promise<void> {
  const list = byId('capability-usage-list')!;
  try {
    // An answer that isn't `ok` counts as an empty list, while one rejected request puts the note
    // below in place of all rows.
    const [ledger, servers, skills] = await Promise.all([
      bridge!.ipc.invoke('agent-usage-ledger'),
      bridge!.ipc.invoke('mcp-server-list'),
      bridge!.ipc.invoke('agent-list-skills', Store.load('agentCurrentWorkspace') || undefined),
    ]);
    const all = capabilities(
      ledger.ok ? ledger.entries : [],
      servers.ok ? servers.servers : [],
      Store.load('agentHiddenSkills', []),
      skills,
    );
    // One time for the summary and the rows, so that they agree on what is idle.
    const now = Date.now();
    setText('capability-usage-summary', summaryOf(all, now));
    if (all.length === 0) render(emptyNote(NONE), list);
    else
      render(
        all.map((capability) => row(capability, now)),
        list,
      );
  } catch (error) {
    render(emptyNote(`使用台账暂不可用：${errorMessage(error)}`), list);
  }
}

function row(capability: Capability, now: number) {
  const { kind, name, lastUsed, count, isOff } = capability;
  const flip = ({ currentTarget }: Event): unknown => whileBusy(currentTarget as HTMLElement, () => toggle(capability));
  return html`<div class="list-row capability ${isOff ? 'off' : ''}">
    <span class="tag">${kind === 'skill' ? '技能' : 'MCP'}</span>
    <span class="grow" title=${name}>${name}</span>
    ${isIdle(capability, now) ? html`<span class="tag warning">闲置</span>` : nothing}
    <span class="hint">${lastUseText(lastUsed, now)}${count ? ` · ${count} 次` : ''}</span>
    <button class="btn btn-sm" type="button" @click=${flip}>${isOff ? '恢复' : '关闭'}</button>
  </div>`;
}

async function toggle({ kind, name, isOff }: Capability): Promise<void> {
  if (kind === 'skill') {
    // The name is taken out in either case, so switching off can't enter it twice.
    const others = Store.load('agentHiddenSkills', []).filter((hidden) => hidden !== name);
    await keep({ agentHiddenSkills: isOff ? others : [...others, name] });
    return renderCapabilityUsage();
  }
  const request = bridge!.ipc.invoke('mcp-server-toggle', { name, disabled: !isOff });
  // null stands for success. A refusal without a text gives undefined, which isn't null and so
  // still ends in the toast, as 「未知」.
  const error = await request.then((answer) => (answer.ok ? null : answer.error), errorMessage);
  if (error === null) serversChanged.emit();
  else showToast(`操作失败：${error || '未知'}`, 'error');
}

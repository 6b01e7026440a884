/*
 * Lists the built-in tools as checkboxes and saves which of them are off. `loadTools` keeps the
 * stored settings in `control`; the chips are drawn from it, and `save` builds the next settings
 * on it, so loading has to succeed before anything can be changed.
 */
import { html, nothing, render } from 'lit-html';
import { inWords } from '../../../base/data/shared/in-words';
import { errorMessage } from '../../../base/data/shared/objects';
import { byId } from '../../../base/dom/page/elements';
import type { BuiltinToolInfo, ToolControl } from '../../../shell/bridge/shared/types';
import { getToolMeta } from '../shared/tool-meta';
import { changed, request, tellFailure, whileSaying } from './requests';

/** What the main process has, for the servers that this card doesn't show. null: it isn't known, so nothing is saved. */
let control: ToolControl | null = null;

const place = (): HTMLElement => byId('security-tools')!;
const saveButton = (): HTMLButtonElement => byId('security-tools-save', HTMLButtonElement)!;

export async function loadTools(): Promise<void> {
  // Settled separately, so the tools are still listed when only the settings fail. Saving needs
  // both.
  const [stored, tools] = await Promise.allSettled([
    request('security:get-tool-control'),
    request('security:list-builtin-tools'),
  ]);
  control = stored.status === 'fulfilled' ? stored.value : null;
  saveButton().disabled = control === null || tools.status === 'rejected';
  if (tools.status === 'rejected') {
    render(html`<p class="hint">工具清单加载失败：${inWords(errorMessage(tools.reason))}</p>`, place());
    return;
  }
  render(
    html`<div class="security-chips">${tools.value.map(toolChip)}</div>
      <p class="hint">
        ${
          control
            ? '勾选 = 启用；取消勾选 = 禁用（新任务生效）。MCP 服务器级管控将在后续版本加入。'
            : '现在读不到已保存的设置，暂时不能修改。'
        }
      </p>`,
    place(),
  );
}

function toolChip({ name, required }: BuiltinToolInfo) {
  // Without `control` this comes out true, so the boxes are drawn checked, but they are also
  // disabled.
  const isOn = !control?.disabledBuiltin.includes(name);
  const title = required ? 'Agent 基本运转所需，不可禁用' : (getToolMeta(name)?.label ?? '');
  return html`<label class="chip ${required ? 'required' : ''}" title=${title}>
    <input type="checkbox" value=${name} .checked=${isOn} ?disabled=${required || !control} />
    ${name}${required ? '（必需）' : nothing}
  </label>`;
}

async function save(): Promise<void> {
  if (!control) return;
  // Disabled boxes are left out, so a required tool doesn't get into the list of disabled ones.
  const off = place().querySelectorAll<HTMLInputElement>('input:not(:checked, :disabled)');
  // Spreading `control` first carries `disabledMcp` along unchanged; leaving it out would lose the
  // settings of the servers.
  const next = { ...control, disabledBuiltin: [...off].map(({ value }) => value) };
  try {
    await request('security:save-tool-control', next);
    // Taken over after the request has succeeded, so a failed save leaves the loaded settings as
    // the base for the next try.
    control = next;
    changed.emit('tools');
  } catch (error) {
    tellFailure('保存失败', error);
  }
}

export function bindToolControl(): void {
  const button = saveButton();
  button.addEventListener('click', () => void whileSaying(button, '保存中…', save));
}

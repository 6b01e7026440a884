/*
 * Draws the stored model presets as rows and carries out what their buttons ask for. Setting up
 * follows an order: the first list is written if need be, then the form is made, then the rows are
 * drawn and follow the store. Deleting a preset or choosing the main model writes to the store,
 * whose events bring the rows up to date. Editing is handed to the form, and tests report to the
 * status line of their row.
 */
import { html, nothing, render } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { byId } from '../../../../base/dom/page/elements';
import { emptyNote } from '../../../../shell/settings/page/empty-note';
import { type Say, testInRow } from '../../../../shell/settings/page/status-line';
import { keep } from '../../../../shell/store/page/keep';
import { Store } from '../../../../shell/store/page/store';
import type { ModelPreset } from '../../../../shell/store/shared/records';
import { showConfirm } from '../../../../shell/ui/page/dialogs';
import { showToast } from '../../../../shell/ui/page/toast';
import { classifyFailure } from '../../shared/connection-test';
import { withoutAnthropic } from '../../shared/model-request';
import { quotaQuery } from '../../shared/plan-quota';
import { isPresetComplete } from '../../shared/presets';
import { getAIConfig } from '../model-client';
import { askService } from './ask-service';
import { PresetForm } from './preset-form';
import { queryQuota } from './quota';
import { isMainModel, loadPresets, savePresets, startPresets } from './stored-presets';

/**
 * Set by initPresets before the first row is drawn, since the buttons for editing and deleting use
 * it.
 */
let form: PresetForm;

/** The card "模型列表": models that the conversations of the Agent page choose from. */
export function initPresets(): void {
  startPresets();
  form = new PresetForm();
  Store.on('aiModelPresets', renderPresets);
  // The main model's tag depends on this record, so a change there must redraw the rows, too.
  Store.on('aiConfig', renderPresets);
  renderPresets();
}

/** With other values it is another row: what a test has said of the former ones doesn't hold for these. */
const rowKey = ({ id, baseUrl, apiKey, model }: ModelPreset): string => [id, baseUrl, apiKey, model].join('\n');

function renderPresets(): void {
  // Seeds are hidden here but remain in what loadPresets gives. Code that writes the list back
  // must start from that full list, or it would drop them.
  const presets = loadPresets().filter(({ isSeed }) => !isSeed);
  const list = presets.length > 0 ? repeat(presets, rowKey, presetRow) : emptyNote('暂无模型预置，请在上方添加');
  render(list, byId('ai-preset-list')!);
}

/**
 * The quota button appears just where quotaQuery finds a query for this address and key. Both are
 * part of the row key, so a change of either makes a new row.
 */
function presetRow(preset: ModelPreset) {
  const { name, baseUrl, apiKey, model } = preset;
  const button = (text: string, act: (event: Event) => void, look = '') =>
    html`<button class="btn btn-sm btn-quiet ${look}" type="button" @click=${act}>${text}</button>`;
  return html`<div class="list-row settings-entry model-preset">
    <div class="settings-entry-about">
      <div class="settings-entry-name">
        ${name} ${isMainModel(preset) ? html`<span class="tag gold">当前主模型</span>` : nothing}
      </div>
      <p class="hint">${baseUrl} · ${model}</p>
    </div>
    <div>
      ${button('编辑', () => void form.edit(preset))}
      ${button('测试', (event) => testInRow(event, (say) => testPreset(preset, say)))}
      ${quotaQuery(baseUrl, apiKey) ? button('额度', (event) => testInRow(event, (say) => queryQuota(preset, say))) : nothing}
      ${button('设为主模型', () => setAsMain(preset))}
      ${button('删除', () => void deletePreset(preset), 'btn-danger')}
    </div>
    <p class="status-line" role="status"></p>
  </div>`;
}

async function testPreset(preset: ModelPreset, say: Say): Promise<void> {
  if (!isPresetComplete(preset)) return say('error', '配置不完整');
  say('loading', '测试中…');
  // An empty result of classifyFailure means that the model has answered; otherwise the result is
  // itself the text to show.
  const failure = classifyFailure(await askService({ about: 'model', endpoint: withoutAnthropic(preset) }));
  say(failure ? 'error' : 'success', failure || '连接成功');
}

/** The card of the main model follows what is stored. */
async function setAsMain({ name, baseUrl, apiKey, model }: ModelPreset): Promise<void> {
  // Laid over the present record, so its other fields, such as the permissions, survive. The
  // values are copied: editing the preset later leaves the main model as it is.
  if (await keep({ aiConfig: { ...getAIConfig(), baseUrl, apiKey, model } }))
    showToast(`已将「${name}」设为主模型`, 'success');
}

async function deletePreset({ id, name }: ModelPreset): Promise<void> {
  const sure = await showConfirm(`删除模型「${name}」？已切换到它的会话会自动回落到主模型。`, '删除模型');
  if (!sure) return;
  // Loaded after the dialog has closed, because the list may have changed while it was open.
  void savePresets(loadPresets().filter((preset) => preset.id !== id));
  // Otherwise the form could still hold the deleted preset, and saving it would append it to the
  // list again.
  form.forget(id);
}

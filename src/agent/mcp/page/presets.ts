/*
 * Lists the presets and applies one at a click. `loadPresets` draws a row for each, with a key
 * field or a hint about the search key where the preset wants one. `applyPreset` reads the key
 * from that row or from the stored search settings and sends it with the preset's id. A success is
 * announced through `reportChange`, whose listeners load the lists again, so the row then shows
 * the preset as configured.
 */
import { html, nothing, render } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { errorMessage } from '../../../base/data/shared/objects';
import { byId } from '../../../base/dom/page/elements';
import { bridge } from '../../../shell/bridge/page/bridge';
import type { McpPresetSummary } from '../../../shell/bridge/shared/types/agent';
import { emptyNote } from '../../../shell/settings/page/empty-note';
import { sayInRow } from '../../../shell/settings/page/status-line';
import { Store } from '../../../shell/store/page/store';
import { whileBusy } from '../../../shell/ui/page/busy';
import { reportChange } from './changes';

const FIRECRAWL_USAGE = 'https://www.firecrawl.dev/app/usage';

/** Servers that one click sets up. The card shows itself once the main process knows of MCP servers. */
export async function loadPresets(): Promise<void> {
  try {
    const answer = await bridge!.ipc.invoke('mcp-preset-list');
    // Any answer shows the card, even one that isn't `ok`. A rejected request never gets here, and
    // leaves the card as hidden as it was.
    byId('settings-mcp-presets')!.hidden = false;
    if (!answer.ok || !Array.isArray(answer.presets)) showNote('预置列表加载失败');
    else if (answer.presets.length === 0) showNote('暂无预置');
    else
      render(
        repeat(answer.presets, ({ id }) => id, presetRow),
        list(),
      );
  } catch (error) {
    showNote(`预置列表加载失败：${errorMessage(error)}`);
  }
}

const list = (): HTMLElement => byId('mcp-preset-list')!;
const showNote = (text: string): unknown => render(emptyNote(text), list());

function presetRow(preset: McpPresetSummary) {
  const { name, tagline, tags, oauth, configured } = preset;
  return html`<div class="list-row settings-entry">
    <div class="settings-entry-about">
      <div class="settings-entry-name">
        ${name} ${tags.map((tag) => html`<span class="tag ${tag.includes('外网') ? 'warning' : ''}">${tag}</span>`)}
        ${configured ? html`<span class="tag success">已配置</span>` : nothing}
      </div>
      ${tagline ? html`<p class="hint">${tagline}</p>` : nothing}
    </div>
    <button class="btn btn-sm" type="button" @click=${(event: Event) => void applyPreset(preset, event)}>
      ${configured ? '重新应用' : '一键应用'}
    </button>
    ${preset.reuseSearchKey ? searchKeyHint(configured) : keyField(preset)}
    ${oauth ? html`<p class="hint">应用后需在 Agent 任务里完成 OAuth 授权再连接（应用成功时会有具体指引）。</p>` : nothing}
    <p class="status-line" role="status"></p>
  </div>`;
}

/**
 * Draws nothing for a preset that takes no key. The hint depends on `configured` first: a preset
 * that is set up says that an empty field keeps the old key, even where the key is optional.
 */
function keyField({ name, needsKey, keyOptional, keyLink, configured }: McpPresetSummary) {
  if (!needsKey && !keyOptional) return nothing;
  const hint = `${name} API Key${configured ? '（不填就用原来的）' : keyOptional ? '（选填）' : ''}`;
  return html`<div class="mcp-key">
    <span class="secret-field">
      <input class="input" type="password" placeholder=${hint} aria-label=${hint} autocomplete="off" />
      <button class="btn btn-sm btn-quiet" type="button" title="显示/隐藏">显示</button>
    </span>
    ${keyLink ? html`<a class="settings-link" href=${keyLink} target="_blank">申请 Key ↗</a>` : nothing}
  </div>`;
}

function searchKeyHint(configured: boolean) {
  return html`<p class="hint">
    Key 复用上方「网页搜索增强」里填的 Firecrawl Key，填好再点应用即可带上 Key，解锁更多次数。
    ${configured ? html`<a class="settings-link" href=${FIRECRAWL_USAGE} target="_blank">查看额度 ↗</a>` : nothing}
  </p>`;
}

/** The key of the web search belongs to one company: no other search's key may reach Firecrawl. */
function firecrawlKey(): string {
  // With no search settings stored, the provider is undefined and the result "".
  const { provider, apiKey = '' } = Store.load('searchConfig') ?? {};
  return provider === 'firecrawl' ? apiKey : '';
}

async function applyPreset(preset: McpPresetSummary, event: Event): Promise<void> {
  const say = sayInRow(event);
  // Has to be read before the first await: the browser resets `currentTarget` to null once the
  // event has been dispatched.
  const button = event.currentTarget as HTMLElement;
  // null in a row without a key field, which then counts as an empty key.
  const field = button.closest('.settings-entry')!.querySelector('input');
  const key = preset.reuseSearchKey ? firecrawlKey() : (field?.value.trim() ?? '');
  // A preset that is configured may be applied with an empty key. With `needsKey` set and nothing
  // configured yet, the same empty key stops here, and no request is made.
  if (preset.needsKey && !key && !preset.configured) {
    say('error', '请先填写 API Key（可点「申请 Key」去官网获取）');
    field?.focus();
    return;
  }
  // Keeps the button busy until the answer is there and told in the row's status line.
  await whileBusy(button, async () => {
    say('loading', '正在应用…');
    const request = bridge!.ipc.invoke('mcp-preset-apply', { id: preset.id, key });
    const done = `「${preset.name}」已配置，下次 Agent 任务即生效`;
    await reportChange(request, say, { done, failed: '应用失败' });
  });
}

import { byId, onClick, setText } from '../../../../base/dom/page/elements';
import { OtherServices } from '../../../../shell/settings/page/other-services';
import type { ModelEndpointConfig, ModelPreset } from '../../../../shell/store/shared/records';
import { showToast } from '../../../../shell/ui/page/toast';
import { isLocalAddress } from '../../shared/address';
import { getBillingHint } from '../../shared/billing-hint';
import { makePresetId } from '../../shared/presets';
import { getProvider } from '../../shared/providers';
import { EndpointFields } from './endpoint-fields';
import { keyHint, modelExample, providerOptions } from './providers';
import { isMainModel, loadPresets, savePresets } from './stored-presets';

/** Adds a model to the list, or changes one of it. */
export class PresetForm {
  private readonly fields = new EndpointFields({
    prefix: 'ai-preset',
    buttonId: 'ai-preset-save',
    others: new OtherServices(null),
  });
  private readonly chooser = byId('ai-preset-provider', HTMLSelectElement)!;
  /** Id of the preset that is being changed; null: a new one. */
  private editing: string | null = null;

  constructor() {
    this.chooser.append(...providerOptions());
    this.chooser.addEventListener('change', () => this.fillFromProvider());
    this.fillFromProvider();
    onClick('ai-preset-save', () => this.save());
    onClick('ai-preset-cancel', () => this.reset());
  }

  edit(preset: ModelPreset): void {
    this.setEditing(preset.id);
    this.chooser.value = (getProvider(preset.provider) ?? getProvider('custom')!).id;
    this.showHints();
    this.fields.show(preset);
    this.fields.input('model').focus();
    showToast(`正在编辑「${preset.name}」`, 'info');
  }

  /** The form lets go of a preset that is no longer there. */
  forget(id: string): void {
    if (this.editing === id) this.reset();
  }

  private reset(): void {
    this.setEditing(null);
    this.fields.show({ baseUrl: this.fields.read().baseUrl });
  }

  private setEditing(id: string | null): void {
    this.editing = id;
    setText('ai-preset-save', id ? '保存修改' : '添加');
    byId('ai-preset-cancel')!.hidden = !id;
  }

  private get provider() {
    return getProvider(this.chooser.value)!;
  }

  private fillFromProvider(): void {
    const { baseUrl, models } = this.provider;
    this.fields.choose((typed) => typed === baseUrl, { baseUrl, model: models[0] ?? '' });
    this.showHints();
  }

  private showHints(): void {
    this.fields.input('apiKey').placeholder = keyHint(this.provider, 'API Key');
    this.fields.input('model').placeholder = modelExample(this.provider, '模型名称');
  }

  private save(): void {
    const endpoint = this.fields.read();
    const needsKey = this.provider.needsKey && !isLocalAddress(endpoint.baseUrl);
    const missing =
      endpoint.baseUrl && endpoint.model
        ? needsKey && !endpoint.apiKey && '该供应商需要 API Key'
        : '请填写 Base URL 与模型名称';
    const hint = getBillingHint(endpoint.baseUrl);
    if (missing || hint) showToast(missing || hint, 'warning');
    if (!missing) void this.store(endpoint, needsKey);
  }

  private async store(endpoint: ModelEndpointConfig, needsKey: boolean): Promise<void> {
    const presets = loadPresets();
    const old = presets.find(({ id }) => id === this.editing);
    const preset: ModelPreset = {
      id: old?.id ?? makePresetId(Date.now()),
      name: `${this.provider.name} · ${endpoint.model}`,
      provider: this.provider.id,
      ...endpoint,
      needsKey,
      createdAt: old?.createdAt ?? new Date().toISOString(),
      isSeed: old?.isSeed ?? false,
    };
    const wasMain = old !== undefined && isMainModel(old);
    const { editing } = this;
    const kept = savePresets(old ? presets.map((each) => (each === old ? preset : each)) : [...presets, preset]);
    this.reset();
    if (!(await kept)) {
      this.setEditing(editing);
      this.fields.show(endpoint);
    } else if (!old) showToast(`已添加模型：${preset.model}`, 'success');
    else if (wasMain) showToast('已保存修改；该模型原是主模型，如需全局生效请重新点「设为主模型」', 'info');
    else showToast(`已保存修改：${preset.model}`, 'success');
  }
}

/*
 * Runs one form that either adds a model preset or changes a stored one. RecordForm keeps track of
 * the open record and calls back here to find, show, read and write it, while the provider chooser
 * and the EndpointFields hold the values themselves. The id of the open record, empty while a
 * model is being added, tells the two modes apart. Saving goes through store, which checks the
 * values, builds the preset and hands the whole list to savePresets.
 */
import { byId, onClick, setText } from '../../../../base/dom/page/elements';
import { OtherServices } from '../../../../shell/settings/page/other-services';
import type { ModelEndpointConfig, ModelPreset } from '../../../../shell/store/shared/records';
import { type Edit, RecordForm } from '../../../../shell/ui/page/record-form';
import { showToast } from '../../../../shell/ui/page/toast';
import { isLocalAddress } from '../../shared/address';
import { getBillingHint } from '../../shared/billing-hint';
import { trimEndpoint } from '../../shared/endpoint';
import { makePresetId } from '../../shared/presets';
import { getProvider } from '../../shared/providers';
import { EndpointFields } from './endpoint-fields';
import { keyHint, modelExample, providerOptions } from './providers';
import { isMainModel, loadPresets, savePresets } from './stored-presets';

type Typed = ModelEndpointConfig & { provider: string };

/** Adds a model to the list, or changes one of it. */
export class PresetForm {
  private readonly fields = new EndpointFields({
    prefix: 'ai-preset',
    buttonId: 'ai-preset-save',
    others: new OtherServices(null),
  });
  private readonly chooser = byId('ai-preset-provider', HTMLSelectElement)!;
  private readonly form = new RecordForm<ModelPreset, Typed>({
    id: 'ai-preset-form',
    keys: ['aiModelPresets'],
    // Looked up in the stored list at each call, so an edit starts from what is stored now and not
    // from the row that was clicked.
    find: (id) => loadPresets().find((preset) => preset.id === id),
    first: () => this.fields.input('model'),
    shown(id) {
      setText('ai-preset-save', id ? '保存修改' : '添加');
      byId('ai-preset-cancel')!.hidden = !id;
    },
    // A preset whose provider is not known shows as 'custom', so that the chooser has an option to
    // stand on. The empty form keeps the chosen provider and its address and clears key and model.
    show: (preset) =>
      preset
        ? { ...trimEndpoint(preset), provider: (getProvider(preset.provider) ?? getProvider('custom')!).id }
        : { provider: this.chooser.value, baseUrl: this.fields.read().baseUrl, apiKey: '', model: '' },
    read: () => ({ provider: this.chooser.value, ...this.fields.read() }),
    // What is missing from the values stays as it stands in the controls. The chooser is set
    // before the hints, because they are made from its value.
    write: ({ provider = this.chooser.value, ...endpoint }) => {
      this.chooser.value = provider;
      this.showHints();
      this.fields.show({ ...this.fields.read(), ...endpoint });
    },
  });

  /**
   * The options must be there before begin, which may write a provider into the chooser: a select
   * can't take a value that it has no option for. Where the form begins with changes, the
   * provider's defaults don't overwrite them.
   */
  constructor() {
    this.chooser.append(...providerOptions());
    this.chooser.addEventListener('change', () => this.fillFromProvider());
    this.form.begin();
    if (!this.form.isChanged) this.fillFromProvider();
    onClick('ai-preset-save', () => this.save());
    onClick('ai-preset-cancel', () => void this.form.open(''));
  }

  async edit({ id, name }: ModelPreset): Promise<void> {
    if (await this.form.open(id)) showToast(`正在编辑「${name}」`, 'info');
  }

  /** The form lets go of a preset that is no longer there. */
  forget(id: string): void {
    // Any other open record stays open.
    if (this.form.id !== id) return;
    this.form.forget();
    this.form.begin();
  }

  private get provider() {
    return getProvider(this.chooser.value)!;
  }

  /** Nothing of it was typed. */
  private fillFromProvider(): void {
    const { baseUrl, models } = this.provider;
    this.fields.choose((typed) => typed === baseUrl, { baseUrl, model: models[0] ?? '' });
    this.showHints();
    // Defaults that were merely filled in are not worth keeping as a change. An open preset or a
    // key in its field is, so the form then holds on to it.
    if (!this.form.id && !this.fields.read().apiKey) this.form.forget();
  }

  private showHints(): void {
    this.fields.input('apiKey').placeholder = keyHint(this.provider, 'API Key');
    this.fields.input('model').placeholder = modelExample(this.provider, '模型名称');
  }

  /**
   * The callback can tell the form just yes or no, so the notice is carried out through a
   * variable. It is shown after the save has succeeded, so a failed one announces nothing.
   */
  private async save(): Promise<void> {
    let notice: [text: string, type: 'success' | 'info'] | undefined;
    const isSaved = await this.form.save((edit) => {
      notice = this.store(edit);
      return notice !== undefined;
    }, '');
    if (isSaved && notice) showToast(...notice);
  }

  /** Gives what to say once it is on the disk; undefined: something is missing. */
  private store({ record: old, values }: Edit<ModelPreset, Typed>): [string, 'success' | 'info'] | undefined {
    const { provider: id, ...endpoint } = values;
    const provider = getProvider(id)!;
    // A local address needs no key, even with a provider that otherwise asks for one. The result
    // is stored with the preset.
    const needsKey = provider.needsKey && !isLocalAddress(endpoint.baseUrl);
    // A text if something is missing, otherwise an empty or false value. Address and model are
    // checked first: with both filled in, needsKey true and an empty key, the text asks for the
    // key; with needsKey false the result is false.
    const missing =
      endpoint.baseUrl && endpoint.model
        ? needsKey && !endpoint.apiKey && '该供应商需要 API Key'
        : '请填写 Base URL 与模型名称';
    const hint = getBillingHint(endpoint.baseUrl);
    // A missing value takes precedence over the billing hint. The hint alone is a warning and
    // doesn't stop the save.
    if (missing || hint) showToast(missing || hint, 'warning');
    if (missing) return undefined;
    // An edit keeps id, creation time and seed mark of the old preset, while the name is made anew
    // from provider and model.
    const preset: ModelPreset = {
      id: old?.id ?? makePresetId(Date.now()),
      name: `${provider.name} · ${endpoint.model}`,
      provider: provider.id,
      ...endpoint,
      needsKey,
      createdAt: old?.createdAt ?? new Date().toISOString(),
      isSeed: old?.isSeed ?? false,
    };
    // Asked of the old values: the main model holds its own copy of address and model, so the
    // edited preset may no longer match it.
    const wasMain = old !== undefined && isMainModel(old);
    const others = loadPresets();
    const isThere = others.some((each) => each.id === preset.id);
    // An edited preset keeps its place in the list. One that has vanished from the list meanwhile
    // is appended again under its old id.
    void savePresets(isThere ? others.map((each) => (each.id === preset.id ? preset : each)) : [...others, preset]);
    if (!old) return [`已添加模型：${preset.model}`, 'success'];
    if (wasMain) return ['已保存修改；该模型原是主模型，如需全局生效请重新点「设为主模型」', 'info'];
    return [`已保存修改：${preset.model}`, 'success'];
  }
}

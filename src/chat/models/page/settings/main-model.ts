/*
 * Wires the form for the main model: `EndpointFields` holds address, key and model, `SettingsCard`
 * fills and reads the form, and two buttons test the model or query its quota. The provider isn't
 * among the values that the card reads; it is worked out from the address each time.
 */
import { byId, onClick } from '../../../../base/dom/page/elements';
import { OtherServices } from '../../../../shell/settings/page/other-services';
import { openSettingsPage } from '../../../../shell/settings/page/pages';
import { bindTest, type Say } from '../../../../shell/settings/page/status-line';
import { getBillingHint } from '../../shared/billing-hint';
import { adviceFor, testFailure } from '../../shared/connection-test';
import { isEndpointComplete } from '../../shared/endpoint';
import { getProvider, PROVIDERS, type ProviderEntry } from '../../shared/providers';
import { EndpointFields } from './endpoint-fields';
import { offerModelNames } from './model-names';
import { keyHint, modelExample, providerOptions } from './providers';
import { queryQuota } from './quota';
import { SettingsCard } from './settings-card';
import { testModel } from './test-model';

/**
 * Only an exact match counts, and any other address belongs to `custom`. Providers without an
 * address are passed over, or a blank field would match them.
 */
const providerOf = (baseUrl: string): ProviderEntry =>
  PROVIDERS.find((provider) => provider.baseUrl && provider.baseUrl === baseUrl) ?? getProvider('custom')!;

/** The card "API 连接": the model that Lorwen talks with. */
export function initMainModel(): void {
  const fields = new EndpointFields({ prefix: 'ai', buttonId: 'ai-test', others: new OtherServices('aiConfig') });
  const chooser = byId('ai-provider', HTMLSelectElement)!;
  const thinking = byId('ai-thinking-default', HTMLInputElement)!;
  chooser.append(...providerOptions());
  onClick('ai-choose-records', () => openSettingsPage('data'));

  // Lets typing that stays with one provider leave the chooser and hints alone.
  let shown: ProviderEntry | undefined;
  const showProvider = (provider: ProviderEntry): void => {
    shown = provider;
    chooser.value = provider.id;
    fields.input('apiKey').placeholder = keyHint(provider, 'sk-…');
    fields.input('model').placeholder = modelExample(provider);
    const keyPage = byId('ai-key-page', HTMLAnchorElement)!;
    keyPage.hidden = !provider.keyPage;
    keyPage.href = provider.keyPage;
  };
  const followAddress = (): void => {
    const provider = providerOf(fields.read().baseUrl);
    if (provider !== shown) showProvider(provider);
  };
  fields.input('baseUrl').addEventListener('input', followAddress);
  chooser.addEventListener('change', () => {
    const provider = getProvider(chooser.value)!;
    const usual = { baseUrl: provider.baseUrl, model: provider.models[0] ?? '' };
    // For `custom` this fits every address that no other provider has, so an own address typed
    // earlier comes back.
    fields.choose((baseUrl) => providerOf(baseUrl) === provider, usual);
    // Values set by code fire no `input` event, so old advice and the provider's hints have to be
    // updated by hand.
    fields.advise(null);
    showProvider(provider);
  });

  offerModelNames(fields);
  new SettingsCard('aiConfig', byId('settings-main-model')!, {
    fill(stored) {
      fields.show(stored);
      // Needed for the same reason: `show` alone wouldn't move the chooser.
      followAddress();
      thinking.checked = stored.thinkingDefault === true;
    },
    read: () => ({ ...fields.read(), thinkingDefault: thinking.checked }),
  });
  // Both buttons write to the same status line.
  bindTest('ai-test', 'ai-test-status', (say) => testMainModel(fields, say));
  bindTest('ai-quota', 'ai-test-status', async (say) => {
    const endpoint = fields.read();
    // The model may be blank here, unlike in the test.
    if (!endpoint.baseUrl || !endpoint.apiKey) return say('error', '查额度需要先填写 Base URL 和 API Key');
    await queryQuota(endpoint, say);
  });
}

async function testMainModel(fields: EndpointFields, say: Say): Promise<void> {
  // Read once, so that the advice and the billing hint are about the address that was tested, even
  // if the fields change meanwhile.
  const endpoint = fields.read();
  if (!isEndpointComplete(endpoint)) {
    say('error', '请先填写完整配置');
    fields.focusFirstBlank();
    return;
  }
  say('loading', '正在测试连接...');
  const outcome = await testModel(endpoint, say);
  fields.advise(adviceFor(outcome, endpoint.baseUrl));
  const hint = getBillingHint(endpoint.baseUrl);
  // Comes after `testModel` is done with `say`, and only on success, so a failure stays readable.
  if (hint && !testFailure(outcome)) say('warning', `连接成功 ✓ ${hint}`);
}

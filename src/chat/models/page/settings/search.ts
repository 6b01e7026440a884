/*
 * Lets the user choose a search service and enter its key, stores both through a SettingsCard and
 * tries them out with a request. Switching services sets the former key aside in OtherServices and
 * brings back the one kept for the new service. Saving and testing read the same controls, so a
 * test takes the key as typed, stored or not.
 */
import { parseJson } from '../../../../base/data/shared/objects';
import { byId, el, setText } from '../../../../base/dom/page/elements';
import { OtherServices } from '../../../../shell/settings/page/other-services';
import { bindTest } from '../../../../shell/settings/page/status-line';
import { SILENCE } from '../../shared/connection-test';
import { hasResults, keyName, refusalText, SEARCH_SERVICES, searchProvider } from '../../shared/search-services';
import { askService } from './ask-service';
import { SettingsCard } from './settings-card';

/** The card "网页搜索增强": a search service of the user's own. Without one, the built-in search is used. */
export function initSearchSettings(): void {
  const chooser = byId('search-provider', HTMLSelectElement)!;
  const key = byId('search-api-key', HTMLInputElement)!;
  const read = () => ({ provider: searchProvider(chooser.value), apiKey: key.value.trim() });
  const others = new OtherServices('searchConfig');
  // The provider on display. When the chooser reports a change, its value is already the new one,
  // so the former must be remembered here.
  let shown = '';
  const showProvider = (): void => {
    const { provider } = read();
    shown = provider;
    const { description, keyPage, keyPageText } = SEARCH_SERVICES[provider];
    setText('search-key-name', keyName(provider));
    setText('search-description', description);
    key.placeholder = `${keyName(provider)}，留空用兜底搜索`;
    const link = byId('search-key-page', HTMLAnchorElement)!;
    link.href = keyPage;
    link.textContent = keyPageText;
  };

  // Must precede the SettingsCard, which sets the chooser as soon as it is made.
  chooser.append(...Object.entries(SEARCH_SERVICES).map(([id, { name }]) => el('option', { value: id }, name)));
  // With 'a' on display and key 'k1', choosing 'b' sets 'k1' aside under 'a', then shows the key
  // kept for 'b' or none. showProvider comes last because it overwrites the remembered provider.
  // The event bubbles to the card after this, so the card saves the new pair.
  chooser.addEventListener('change', () => {
    if (key.value.trim()) others.leave(shown, { apiKey: key.value.trim() });
    key.value = others.comeBack(({ service }) => service === chooser.value)?.apiKey ?? '';
    showProvider();
  });
  new SettingsCard('searchConfig', byId('settings-search-service')!, {
    fill(stored) {
      chooser.value = searchProvider(stored.provider);
      // Setting the value moves the caret, so a field that differs merely by outer spaces is left
      // alone.
      if (key.value.trim() !== (stored.apiKey ?? '')) key.value = stored.apiKey ?? '';
      showProvider();
    },
    read,
  });

  bindTest('search-test', 'search-test-status', async (say) => {
    const { provider, apiKey } = read();
    if (!apiKey) return say('error', `请先填写 ${keyName(provider)}`);
    say('loading', '正在测试...');
    const outcome = await askService({ about: 'search', provider, apiKey });
    if ('silence' in outcome) return say('error', `测试失败：${SILENCE[outcome.silence]}`);
    const { status, body } = outcome;
    if (status < 200 || status > 299) return say('error', `测试失败：${refusalText(status, body)}`);
    // An answer with a good status but no results is a warning: the service replied, yet nothing
    // could be read from it.
    if (hasResults(provider, parseJson(body))) say('success', '测试成功 ✓');
    else say('warning', '请求成功但未解析到结果');
  });
}

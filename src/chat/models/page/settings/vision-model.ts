/*
 * Connects the fields and the switch for the picture model with their stored record and their
 * test. Saving and testing share one read function; the test then lets resolveVisionConfig settle
 * which endpoint applies, given the main model.
 */
import { byId } from '../../../../base/dom/page/elements';
import { OtherServices } from '../../../../shell/settings/page/other-services';
import { bindTest } from '../../../../shell/settings/page/status-line';
import { adviceFor } from '../../shared/connection-test';
import { resolveVisionConfig, trimEndpoint } from '../../shared/endpoint';
import { getAIConfig } from '../model-client';
import { isVisionConfigComplete } from '../vision-model';
import { EndpointFields } from './endpoint-fields';
import { offerModelNames } from './model-names';
import { SettingsCard } from './settings-card';
import { testModel } from './test-model';

/** The card "Vision 识图模型": what describes pictures to a model that reads text alone. */
export function initVisionModel(): void {
  const fields = new EndpointFields({
    prefix: 'ai-vision',
    buttonId: 'ai-vision-test',
    others: new OtherServices('visionConfig'),
  });
  const enabled = byId('ai-vision-enabled', HTMLInputElement)!;
  // With a key but no address, the main model's present address is read and thus stored. With
  // neither, the address stays empty.
  const read = () => {
    const endpoint = fields.read();
    // A key without an address is for the main model's service, also when that is another one some day.
    const baseUrl = endpoint.baseUrl || (endpoint.apiKey && trimEndpoint(getAIConfig()).baseUrl);
    return { ...endpoint, baseUrl, enabled: enabled.checked };
  };
  offerModelNames(fields);
  new SettingsCard('visionConfig', byId('settings-vision-model')!, {
    fill(stored) {
      fields.show(stored);
      // Just an explicit false unticks the box; a record without the field counts as enabled.
      enabled.checked = stored.enabled !== false;
    },
    read,
  });
  bindTest('ai-vision-test', 'ai-vision-test-status', async (say) => {
    const endpoint = resolveVisionConfig(getAIConfig(), read());
    if (!isVisionConfigComplete(endpoint)) return say('error', '请先填写完整配置（含 Vision 或主模型）');
    say('loading', '正在测试...');
    const outcome = await testModel(endpoint, say);
    // The source tells whose endpoint was tested. Advice is given for the card's own, not for one
    // taken from the main model.
    if (endpoint.source === 'vision') fields.advise(adviceFor(outcome, endpoint.baseUrl));
  });
}

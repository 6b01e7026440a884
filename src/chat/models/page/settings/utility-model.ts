/*
 * Connects the fields for the background model with their stored record and their test button. The
 * card saves what is typed, while the test reads the fields directly and turns to the main model
 * when they are incomplete.
 */
import { byId } from '../../../../base/dom/page/elements';
import { OtherServices } from '../../../../shell/settings/page/other-services';
import { bindTest } from '../../../../shell/settings/page/status-line';
import { adviceFor } from '../../shared/connection-test';
import { isEndpointComplete, trimEndpoint } from '../../shared/endpoint';
import { withoutAnthropic } from '../../shared/model-request';
import { getAIConfig } from '../model-client';
import { EndpointFields } from './endpoint-fields';
import { offerModelNames } from './model-names';
import { SettingsCard } from './settings-card';
import { testModel } from './test-model';

/** The card "小工具模型": a cheaper model for work in the background. */
export function initUtilityModel(): void {
  const others = new OtherServices('aiUtilityModel');
  const fields = new EndpointFields({ prefix: 'ai-utility', buttonId: 'ai-utility-test', others });
  offerModelNames(fields);
  new SettingsCard('aiUtilityModel', byId('settings-utility-model')!, {
    fill: (stored) => fields.show(stored),
    read: () => fields.read(),
  });
  bindTest('ai-utility-test', 'ai-utility-test-status', async (say) => {
    const own = fields.read();
    const isOwn = isEndpointComplete(own);
    // One endpoint or the other as a whole: a half-filled one is not completed from the main
    // model.
    const endpoint = isOwn ? own : trimEndpoint(getAIConfig());
    if (!isEndpointComplete(endpoint)) return say('error', '请先填写完整配置（含小工具或主模型）');
    say('loading', isOwn ? '正在测试…' : '小工具未完整配置，按主模型测试…');
    const outcome = await testModel(withoutAnthropic(endpoint), say, isOwn ? undefined : '连接成功 ✓（主模型回落）');
    // Advice concerns these fields, so a test of the main model gives none.
    if (isOwn) fields.advise(adviceFor(outcome, endpoint.baseUrl));
  });
}

import type { Say } from '../../../../shell/settings/page/status-line';
import type { ModelEndpointConfig } from '../../../../shell/store/shared/records';
import { type TestOutcome, testFailure } from '../../shared/connection-test';
import { type ModelRequest, modelRequest, speaksAnthropic } from '../../shared/model-request';
import { ask } from './ask';

/** The least that a model can be asked. */
export const GREETING = { messages: [{ role: 'user', content: 'hi' }], max_tokens: 5 };

export const greeting = (endpoint: ModelEndpointConfig, anthropic = speaksAnthropic(endpoint.baseUrl)): ModelRequest =>
  modelRequest({ endpoint, anthropic, body: GREETING });

/** Says whether a model answers. */
export async function testModel(request: ModelRequest, say: Say, success = '连接成功 ✓'): Promise<TestOutcome> {
  const outcome = await ask(request);
  const failure = testFailure(outcome);
  say(failure ? 'error' : 'success', failure ? `连接失败：${failure}` : success);
  return outcome;
}

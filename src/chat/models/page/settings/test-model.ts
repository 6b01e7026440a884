import type { Say } from '../../../../shell/settings/page/status-line';
import { adviceFor, testFailure } from '../../shared/connection-test';
import type { ModelRequest } from '../../shared/model-request';
import { ask } from './ask';
import type { EndpointFields } from './endpoint-fields';

/** The least that a model can be asked. */
export const GREETING = { messages: [{ role: 'user', content: 'hi' }], max_tokens: 5 };

/** Whether a model answers. What is wrong is also said under the field that it concerns. */
export async function testModel(
  request: ModelRequest,
  fields: EndpointFields,
  say: Say,
  success = '连接成功 ✓',
): Promise<boolean> {
  fields.advise(null);
  const outcome = await ask(request);
  const failure = testFailure(outcome);
  say(failure ? 'error' : 'success', failure ? `连接失败：${failure}` : success);
  fields.advise(adviceFor(outcome, request.url));
  return failure === '';
}

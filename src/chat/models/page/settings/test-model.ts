import type { Say } from '../../../../shell/settings/page/status-line';
import { type TestOutcome, testFailure } from '../../shared/connection-test';
import type { ModelRequest } from '../../shared/model-request';
import { ask } from './ask';

/** The least that a model can be asked. */
export const GREETING = { messages: [{ role: 'user', content: 'hi' }], max_tokens: 5 };

/** Says whether a model answers. */
export async function testModel(request: ModelRequest, say: Say, success = '连接成功 ✓'): Promise<TestOutcome> {
  const outcome = await ask(request);
  const failure = testFailure(outcome);
  say(failure ? 'error' : 'success', failure ? `连接失败：${failure}` : success);
  return outcome;
}

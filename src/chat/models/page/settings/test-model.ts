import type { Say } from '../../../../shell/settings/page/status-line';
import type { ModelEndpointConfig } from '../../../../shell/store/shared/records';
import { type TestOutcome, testFailure } from '../../shared/connection-test';
import { gettingAlong } from '../../shared/getting-along';
import { ModelError } from '../../shared/model-error';
import { type ModelCall, modelRequest, speaksAnthropic } from '../../shared/model-request';
import { ask } from './ask';

/** The least that a model can be asked. */
export const GREETING = { messages: [{ role: 'user', content: 'hi' }], max_tokens: 5 };

export const greeting = (endpoint: ModelEndpointConfig, anthropic = speaksAnthropic(endpoint.baseUrl)): ModelCall => ({
  endpoint,
  anthropic,
  body: GREETING,
});

/** Asks like those who use the model later: a service that is good for them is good here. Never rejects. */
export async function greet(call: ModelCall): Promise<TestOutcome> {
  let outcome: TestOutcome = { silence: 'unreachable' };
  const send = async (asked: ModelCall): Promise<void> => {
    outcome = await ask(modelRequest(asked));
    const failure = testFailure(outcome);
    if (failure && 'status' in outcome)
      throw new ModelError(outcome.status < 300 ? null : outcome.status, failure, outcome.body);
  };
  await gettingAlong(call, send).catch(() => {});
  return outcome;
}

/** Says whether a model answers. */
export async function testModel(call: ModelCall, say: Say, success = '连接成功 ✓'): Promise<TestOutcome> {
  const outcome = await greet(call);
  const failure = testFailure(outcome);
  say(failure ? 'error' : 'success', failure ? `连接失败：${failure}` : success);
  return outcome;
}

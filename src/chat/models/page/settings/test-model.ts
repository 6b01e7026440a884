/*
 * Sends a test request to a model, puts the result into words for the status line and hands back
 * the raw answer, from which callers draw their advice. Callers check beforehand that the endpoint
 * is complete.
 */
import type { ServiceAnswer } from '../../../../shell/bridge/shared/types';
import type { Say } from '../../../../shell/settings/page/status-line';
import type { ModelEndpointConfig } from '../../../../shell/store/shared/records';
import { testFailure } from '../../shared/connection-test';
import { askService } from './ask-service';

/** Says whether a model answers. */
export async function testModel(
  endpoint: ModelEndpointConfig,
  say: Say,
  success = '连接成功 ✓',
): Promise<ServiceAnswer> {
  const answer = await askService({ about: 'model', endpoint });
  const failure = testFailure(answer);
  say(failure ? 'error' : 'success', failure ? `连接失败：${failure}` : success);
  return answer;
}

/*
 * Asks a provider for the state of a subscription plan and reports it through say. The query that
 * quotaQuery finds for the endpoint serves twice: its absence means that the endpoint isn't
 * supported, and its parse reads the answer.
 */
import { parseJson } from '../../../../base/data/shared/objects';
import type { Say } from '../../../../shell/settings/page/status-line';
import type { ModelEndpointConfig } from '../../../../shell/store/shared/records';
import { SILENCE } from '../../shared/connection-test';
import { quotaQuery, quotaText } from '../../shared/plan-quota';
import { askService } from './ask-service';

/** Tells how much of a subscription plan is used up. */
export async function queryQuota(endpoint: ModelEndpointConfig, say: Say): Promise<void> {
  const query = quotaQuery(endpoint.baseUrl, endpoint.apiKey);
  if (!query) return say('error', '不支持额度查询（仅套餐端点：Kimi/智谱/MiniMax/OpenCode Go）');
  say('loading', '查询额度中…');
  const outcome = await askService({ about: 'quota', endpoint });
  // A silent outcome carries neither status nor body, so it has to be dealt with before these are
  // taken out.
  if ('silence' in outcome)
    return say(
      'error',
      outcome.silence === 'timeout' ? '查询超时：服务无响应' : `网络错误：${SILENCE[outcome.silence]}`,
    );
  const { status, body } = outcome;
  // Must come before the general check, which would report a 401 without the hint about the kind
  // of key.
  if (status === 401 || status === 403)
    return say(
      'error',
      `认证失败（HTTP ${status}）：Key 无效，或该 Key 是按量 Key——套餐额度仅 Token Plan 订阅 Key 可查`,
    );
  if (status < 200 || status > 299) return say('error', `查询失败（HTTP ${status}）`);
  // A status of 200 may still bring a body without a usable quota; parse decides.
  const result = query.parse(parseJson(body));
  say(result.ok ? 'success' : 'error', result.ok ? quotaText(result) : result.error);
}

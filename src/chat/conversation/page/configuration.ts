import { getAIConfig } from '../../models/page/model-client';
import { isLocalAddress } from '../../models/shared/address';
import { isEndpointComplete } from '../../models/shared/endpoint';
import { guidedTalk } from './guided-talk';

/** Whether a model is set. Nobody is asked whether it answers. */
export const isConfigured = (): boolean => isEndpointComplete(getAIConfig());

/** Whoever has given a key believes that all is done. */
export function lacksOnlyName(): boolean {
  const config = getAIConfig();
  return !config.model && isEndpointComplete({ ...config, model: '?' });
}

const isReachable = (): boolean => navigator.onLine || isLocalAddress(getAIConfig().baseUrl ?? '');

/** Why a message can't go out now, "" when it can. A talk in the chat hears its answers without a model. */
export function sendRefusal(): string {
  const refusal = guidedTalk()?.refusal;
  if (refusal !== undefined) return refusal;
  if (!isConfigured()) return '请先在设置页配置 AI';
  return isReachable() ? '' : '网络已断开，AI 功能暂时不可用';
}

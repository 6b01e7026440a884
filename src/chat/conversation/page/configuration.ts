import { modules } from '../../../shell/modules/page/modules';
import { getAIConfig } from '../../models/page/model-client';
import { isLocalAddress } from '../../models/shared/address';
import { isEndpointComplete } from '../../models/shared/endpoint';

/** Whether a model is set. Nobody is asked whether it answers. */
export const isConfigured = (): boolean => isEndpointComplete(getAIConfig());

/** Whoever has given a key believes that all is done. */
export function lacksOnlyName(): boolean {
  const config = getAIConfig();
  return !config.model && isEndpointComplete({ ...config, model: '?' });
}

const isReachable = (): boolean => navigator.onLine || isLocalAddress(getAIConfig().baseUrl ?? '');

/** Why a message can't go out now, "" when it can. The reflection guide takes its answers without a model. */
export function sendRefusal(): string {
  const guide = modules._dailyReflectionState;
  if (guide?.active) return guide.isFinishing ? '我还在整理你刚才的回答，马上就好' : '';
  if (!isConfigured()) return '请先在设置页配置 AI';
  return isReachable() ? '' : '网络已断开，AI 功能暂时不可用';
}

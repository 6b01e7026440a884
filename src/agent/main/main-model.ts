/*
 * Puts together the model settings for the agent's unattended work from the stored `aiConfig` and
 * `agentConfig`. Nothing is kept between calls.
 */
import { loadUtilityModelConfig } from '../../chat/models/main/utility-model';
import { isEndpointComplete } from '../../chat/models/shared/endpoint';
import { resolveActiveConfig, resolveThinking } from '../../chat/models/shared/presets';
import type { AgentApiConfig } from '../../shell/bridge/shared/types';
import type { StoreFiles } from '../../shell/store/main/store-files';
import { agentSettings } from '../shared/agent-settings';

/** The user's main model, for what the agent does while nobody watches; null while it isn't set up. */
export function mainModel(store: Pick<StoreFiles, 'read'>): AgentApiConfig | null {
  const main = store.read('aiConfig');
  const active = resolveActiveConfig(main, null, null);
  // An incomplete endpoint gives null, not a half-filled config, so callers have to handle null
  // before they start any work.
  if (!isEndpointComplete(active)) return null;
  const { baseUrl, apiKey, model } = active;
  const thinking = resolveThinking(active, main, null);
  // The address, key and model come from the resolved endpoint, not straight from the stored
  // config, which serves only to resolve it and its thinking.
  return {
    baseUrl,
    apiKey,
    model,
    thinkingEnabled: thinking.supported,
    thinkingProvider: thinking.provider,
    qwenWebSearch: agentSettings(store.read('agentConfig') ?? undefined).qwenWebSearch,
    utilityModel: loadUtilityModelConfig(store),
  };
}

import { recordOf } from '../../../base/data/shared/objects';
import { trimmed } from '../../../base/data/shared/text';
import type { AiConfig, ModelEndpointConfig, VisionConfig } from '../../../shell/store/shared/records';
import { isLocalAddress, serviceOf } from './address';

/** Whether a model can be called. A service at home, such as Ollama, needs no key. */
export function isEndpointComplete(endpoint: Partial<ModelEndpointConfig> | null | undefined): boolean {
  const { baseUrl, apiKey, model } = endpoint ?? {};
  return Boolean(baseUrl && model && (apiKey || isLocalAddress(baseUrl)));
}

/** The three texts of a stored record or a form, whatever else they hold. */
export function trimEndpoint(source: unknown): ModelEndpointConfig {
  const { baseUrl, apiKey, model } = recordOf(source);
  return { baseUrl: trimmed(baseUrl), apiKey: trimmed(apiKey), model: trimmed(model) };
}

interface VisionEndpoint extends ModelEndpointConfig {
  source: 'vision' | 'main';
}

/** The vision model; each field that it lacks comes from the main model, but no key goes to another service. */
export function resolveVisionConfig(main: Partial<AiConfig> = {}, vision: Partial<VisionConfig> = {}): VisionEndpoint {
  const usual = trimEndpoint(main);
  const own = trimEndpoint(vision.enabled === false ? {} : vision);
  const baseUrl = own.baseUrl || usual.baseUrl;
  const isForMain = baseUrl === usual.baseUrl || serviceOf(baseUrl) === serviceOf(usual.baseUrl);
  return {
    baseUrl,
    apiKey: own.apiKey || (isForMain ? usual.apiKey : ''),
    model: own.model || usual.model,
    source: vision.enabled !== false && (vision.baseUrl || vision.apiKey || vision.model) ? 'vision' : 'main',
  };
}

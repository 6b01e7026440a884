import { recordOf } from '../../../base/data/shared/objects';
import { trimmed } from '../../../base/data/shared/text';
import type { AiConfig, ModelEndpointConfig, VisionConfig } from '../../../shell/store/shared/records';
import { isLocalAddress } from './address';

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

/** The vision model; each field that it lacks comes from the main model. */
export function resolveVisionConfig(main: Partial<AiConfig> = {}, vision: Partial<VisionConfig> = {}): VisionEndpoint {
  const enabled = vision.enabled !== false;
  const field = (name: keyof ModelEndpointConfig): string =>
    (enabled && vision[name]?.trim()) || (main[name] ?? '').trim();
  const own = enabled && Boolean(vision.baseUrl || vision.apiKey || vision.model);
  return {
    baseUrl: field('baseUrl'),
    apiKey: field('apiKey'),
    model: field('model'),
    source: own ? 'vision' : 'main',
  };
}
